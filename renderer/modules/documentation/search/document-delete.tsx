import { useMutation, useQueryClient } from '@tanstack/react-query';
import { createContext, type ReactNode, useCallback, useState } from 'react';
import { read_document_record } from '#renderer/app/clients/documents-read.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { delete_document } from '../data/lifecycle-client.ts';
import { DOCUMENT_TRASH_NOTICE } from '../views/trash-notice.tsx';

type NamedDocument = { id: string; title: string };
export type RequestDelete = (document: NamedDocument) => unknown;

async function delete_search_document(id: string): Promise<void> {
  const result = await delete_document(id);
  if (!result.ok) throw new CapabilityError(result.error);
}

/** Moves a document to the trash once the user has confirmed. A failure shows in the dialog, which stays open. */
export function useDocumentDelete(): { requestDelete: RequestDelete; dialog: ReactNode } {
  const t = useTranslate();
  const client = useQueryClient();
  const [target, set_target] = useState<NamedDocument | null>(null);
  const deletion = useMutation({
    mutationFn: delete_search_document,
    onSuccess: () => set_target(null),
    // After a failure too: only the answer may have been lost, and the search would go on showing the document.
    onSettled: () => void client.invalidateQueries(),
  });

  // An earlier request that comes late doesn't change which document the open dialog asks about.
  const requestDelete = useCallback<RequestDelete>((document) => set_target((asked) => asked ?? document), []);

  function close() {
    if (deletion.isPending) return;
    deletion.reset();
    set_target(null);
  }

  const title = target?.title || t('search.use_document_delete.document');
  const dialog = (
    <DestructiveConfirmDialog
      open={target !== null}
      onOpenChange={close}
      title={t('search.use_document_delete.title')}
      description={t('search.use_document_delete.description', { title })}
      details={
        <>
          {DOCUMENT_TRASH_NOTICE}
          {deletion.error && (
            <InlineAlert tone="error" slot="document-delete-error">
              {t('documentation.documentation_home.deletion_failed', { message: deletion.error.message })}
            </InlineAlert>
          )}
        </>
      }
      confirmLabel={t('search.use_document_delete.delete')}
      pending={deletion.isPending}
      onConfirm={() => target && deletion.mutate(target.id)}
    />
  );
  return { requestDelete, dialog };
}

/** Undefined outside a `DocumentDeleteScope`. */
export const DOCUMENT_DELETE_REQUEST_CONTEXT = createContext<RequestDelete | undefined>(undefined);

/** Lets the cited sources below it ask for the deletion of their document. */
export function DocumentDeleteScope({ children }: { children: ReactNode }) {
  const { requestDelete, dialog } = useDocumentDelete();
  // A stored source holds the title of its day; it serves only when the current one cannot be read.
  const request = useCallback<RequestDelete>(
    async ({ id, title }) => {
      const record = await read_document_record(id, 'title').catch(() => null);
      requestDelete({ id, title: typeof record?.title === 'string' ? record.title : title });
    },
    [requestDelete],
  );
  return (
    <DOCUMENT_DELETE_REQUEST_CONTEXT value={request}>
      {children}
      {dialog}
    </DOCUMENT_DELETE_REQUEST_CONTEXT>
  );
}
