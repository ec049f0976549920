import { useMutation, useQueryClient } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { useRef, useState } from 'react';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { CapabilityError, type CapabilityErrorInfo } from '#renderer/app/errors/capability-error.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InterruptOutcomeText, useRunInterruption } from '#renderer/modules/processes/selection/run-interruption.tsx';
import { selection_store_key } from '#renderer/modules/processes/selection/selection-store.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { useNotice } from '#renderer/ui/notices.tsx';
import { Toast, ToastCloseButton, type ToastRootProps } from '#renderer/ui/toast.tsx';
import { DOCUMENTS_TABLE_ID } from '../data/document-tables.ts';
import { delete_document, purge_document, restore_document } from '../data/lifecycle-client.ts';
import { useSharedLotImport } from '../import/batch-context.ts';
import { DOCUMENT_PURGE_NOTICE } from '../views/purge-notice.tsx';
import { DOCUMENT_TRASH_NOTICE } from '../views/trash-notice.tsx';

export type LifecycleDocument = { id: string; title: string };
/** One of several that end in one notice: their own would replace each other faster than they can be drawn. */
type ChangedDocument = LifecycleDocument & { is_one_of_many?: boolean };

export type DocumentLifecycleOptions = {
  before_restore?: () => void;
  /** Called when a restore has queued a new run. */
  on_reprocess_queued?: (run: { document_id: string; run_id: string }) => void;
};

export type DocumentLifecycleSurface = ReturnType<typeof useDocumentLifecycle>['surface'];

type LifecycleNotice =
  | { tone: 'success'; key: TextKey; title: string; count?: number }
  | { tone: 'error'; key: TextKey; error: Error; count?: number };

const trash_document_mutation = async ({ id }: LifecycleDocument) => value_or_throw(await delete_document(id));
const restore_document_mutation = async ({ id }: ChangedDocument) => value_or_throw(await restore_document(id));
const purge_document_mutation = async ({ id }: LifecycleDocument) => value_or_throw(await purge_document(id));

/** Moves a document to the trash, restores it or purges it. `rendu` holds the confirmations and the notices. */
export function useDocumentLifecycle({ before_restore, on_reprocess_queued }: DocumentLifecycleOptions = {}) {
  const t = useTranslate();
  const client = useQueryClient();
  const keys = useQueryKeys();
  const batch_store = useSharedLotImport();
  const interruption = useRunInterruption(selection_store_key(useCompanyId(), DOCUMENTS_TABLE_ID, 'row-menu'));
  const { notice, show, toastProps } = useNotice<LifecycleNotice>();
  const [to_trash, set_to_trash] = useState<LifecycleDocument>();
  const [to_purge, set_to_purge] = useState<LifecycleDocument>();

  function reread({ id }: LifecycleDocument) {
    const stale = [
      keys.documents.root,
      keys.fondsVectorise,
      keys.categoriesEnExces(DOCUMENTS_TABLE_ID),
      keys.documentView(id),
      keys.documentRaw(id),
      keys.documentMeta(id),
      keys.operationsRecent,
      keys.approvals,
    ];
    return Promise.all(stale.map((queryKey) => client.invalidateQueries({ queryKey })));
  }
  function succeed(key: TextKey, document: ChangedDocument) {
    if (!document.is_one_of_many) show({ tone: 'success', key, title: document.title });
    return reread(document);
  }
  /** The list is read again too: a colleague may have been faster, and it would offer the same action for ever. */
  const fail = (key: TextKey) => (error: Error, document: ChangedDocument) => {
    if (!document.is_one_of_many) show({ tone: 'error', key, error });
    void reread(document);
  };

  const trash = useMutation({
    mutationFn: trash_document_mutation,
    onSuccess: (_result, document) => {
      batch_store.retirer_document(document.id);
      void succeed('documentation.documentation_home.lifecycle_moved_to_trash', document);
    },
    onError: fail('documentation.documentation_home.deletion_failed'),
    onSettled: () => {
      set_to_trash(undefined);
      // Opened before it is read again, the trash would not hold the document.
      client.removeQueries({ queryKey: keys.documents.home('trash'), type: 'inactive' });
    },
  });
  // Until the trash is read again, it still shows the document, whose button may be pressed a second time.
  const restoring = useRef(new Set<string>());
  const restore = useMutation({
    mutationFn: restore_document_mutation,
    onMutate: () => before_restore?.(),
    onSuccess: ({ queued, document_id, run_id }, document) => {
      const is_reread = succeed('documentation.documentation_home.lifecycle_restored', document);
      void is_reread.then(() => restoring.current.delete(document.id));
      if (queued && run_id) on_reprocess_queued?.({ document_id, run_id });
    },
    onError: (error, document) => {
      restoring.current.delete(document.id);
      fail('documentation.documentation_home.restoration_failed')(error, document);
    },
  });
  async function restore_all(documents: readonly LifecycleDocument[]) {
    const waiting = documents.filter(({ id }) => !restoring.current.has(id));
    for (const { id } of waiting) restoring.current.add(id);
    const is_one_of_many = waiting.length > 1;
    const outcomes = await Promise.allSettled(
      waiting.map((document) => restore.mutateAsync({ ...document, is_one_of_many })),
    );
    if (!is_one_of_many) return;
    const failures = outcomes.filter((outcome) => outcome.status === 'rejected');
    const [first] = failures;
    if (first) {
      const key = 'documentation.documentation_home.restorations_failed';
      show({ tone: 'error', key, error: first.reason, count: failures.length });
    } else {
      const key = 'documentation.documentation_home.lifecycle_all_restored';
      show({ tone: 'success', key, title: '', count: outcomes.length });
    }
  }
  const purge = useMutation({
    mutationFn: purge_document_mutation,
    onSuccess: (_result, document) => void succeed('documentation.documentation_home.lifecycle_purged', document),
    onError: fail('documentation.documentation_home.purge_failed'),
    onSettled: () => set_to_purge(undefined),
  });

  const { prepare_object_action, on_object_outcome, requestInterrupt, outcome } = interruption;
  const surface = {
    request_delete: (document: LifecycleDocument) => set_to_trash(document),
    request_purge: (document: LifecycleDocument) => set_to_purge(document),
    request_restore: (...documents: LifecycleDocument[]) => void restore_all(documents),
    /** Rejects when the restore fails. */
    async restore_and_wait(document: LifecycleDocument): Promise<void> {
      await restore.mutateAsync(document);
    },
    interruption: { prepare_object_action, on_object_outcome, requestInterrupt },
    notify_menu_failure: (error: CapabilityErrorInfo) =>
      show({
        tone: 'error',
        key: 'documentation.documentation_home.menu_action_failed',
        error: new CapabilityError(error),
      }),
  };

  const shown_title = (document: { title: string } | undefined) =>
    document?.title || t('documentation.documentation_home.document');

  const rendu = (
    <>
      {notice && (
        <ClosableToast
          {...toastProps}
          data-slot="lifecycle-notice"
          tone={notice.value.tone}
          type={notice.value.tone === 'error' ? 'foreground' : 'background'}
        >
          {notice.value.tone === 'error'
            ? t(notice.value.key, { message: notice.value.error.message, count: notice.value.count })
            : t(notice.value.key, { title: shown_title(notice.value), count: notice.value.count })}
        </ClosableToast>
      )}
      {outcome && (
        <ClosableToast
          open
          duration={Number.POSITIVE_INFINITY}
          onOpenChange={(open) => open || interruption.clear_outcome()}
          data-slot="interrupt-notice"
          tone={outcome.failure ? 'warning' : 'info'}
        >
          <InterruptOutcomeText outcome={outcome} />
        </ClosableToast>
      )}
      {interruption.dialog}
      {to_trash && (
        <DestructiveConfirmDialog
          open
          onOpenChange={() => set_to_trash(undefined)}
          title={t('documentation.documentation_home.delete_document_title')}
          description={t('documentation.documentation_home.delete_document_description', {
            title: shown_title(to_trash),
          })}
          details={DOCUMENT_TRASH_NOTICE}
          confirmLabel={t('documentation.documentation_home.delete')}
          pending={trash.isPending}
          onConfirm={() => trash.mutate(to_trash)}
        />
      )}
      {to_purge && (
        <DestructiveConfirmDialog
          open
          onOpenChange={() => set_to_purge(undefined)}
          title={t('documentation.documentation_home.purge_title')}
          description={
            <Message
              value={describe_message('documentation.documentation_home.purge_description', {
                irreversible: <strong>{t('documentation.documentation_home.irreversible')}</strong>,
                title: shown_title(to_purge),
              })}
            />
          }
          details={DOCUMENT_PURGE_NOTICE}
          confirmLabel={t('documentation.documentation_home.purge_confirm')}
          confirmPhrase={to_purge.title}
          pending={purge.isPending}
          onConfirm={() => purge.mutate(to_purge)}
        />
      )}
    </>
  );
  return { surface, rendu };
}

function ClosableToast({ children, ...props }: ToastRootProps & { children: ReactNode }) {
  return (
    <Toast.Root {...props}>
      <Toast.Title>{children}</Toast.Title>
      <ToastCloseButton />
    </Toast.Root>
  );
}
