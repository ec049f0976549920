import { useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { capability_refusal } from '#renderer/app/errors/capability-error.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useMarkTabEdited } from '#renderer/shell/state/edited-tabs.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { LazyBoundary } from '#renderer/ui/lazy-boundary.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { useNotice } from '#renderer/ui/notices.tsx';
import { Toast } from '#renderer/ui/toast.tsx';
import type { DocumentViewRecord } from '../data/document-queries.ts';
import { post_republish_document } from '../data/ingest-client.ts';
import { TextSkeleton } from './text-skeleton.tsx';

export const DOCUMENT_SAVE_MAX_LENGTH = 4_000_000;

const LazyEditorSurface = lazy_component(
  async () => (await import('#renderer/ui/editor/editor-surface.tsx')).EditorSurface,
);

const SAVE_ERROR_KEYS = new Map<string, TextKey>([
  ['payload_too_large', 'documentation.document_view.save_too_large'],
  ['content_conflict', 'documentation.document_view.save_content_conflict'],
  ['not_found', 'documentation.document_view.save_not_found'],
  ['invalid_input', 'documentation.document_view.save_invalid_input'],
  ['network_error', 'documentation.document_view.save_network_error'],
]);

export function save_error_message(code: string): TextKey {
  return SAVE_ERROR_KEYS.get(code) ?? 'documentation.document_view.save_failed';
}

/** `save` publishes a text as the document's new version; it throws what the editor should show. */
export function useBodySave(document_id: string): { save: (text: string) => Promise<void>; notice: ReactNode } {
  const t = useTranslate();
  const keys = useQueryKeys();
  const client = useQueryClient();
  const { notice, show, toastProps } = useNotice<'saved' | 'no_change'>();

  async function save(content_markdown: string) {
    show(null);
    if (content_markdown.trim() === '')
      throw capability_refusal('invalid_input', 'documentation.document_view.save_empty');
    if (content_markdown.length > DOCUMENT_SAVE_MAX_LENGTH) {
      throw capability_refusal('payload_too_large', 'documentation.document_view.save_max_size');
    }
    const result = await post_republish_document({ document_id, content_markdown });
    if (!result.ok) throw capability_refusal(result.error.code, save_error_message(result.error.code));

    // Otherwise the former text would show, and could be edited, until the read returns.
    const view_key = keys.documentView(document_id);
    client.setQueryData<DocumentViewRecord | null>(view_key, (record) => record && { ...record, content_markdown });
    const changed = [view_key, keys.documentRaw(document_id), keys.documentStatus(document_id), keys.operationsRecent];
    const outline = [keys.documentStructure(document_id), keys.documentStructureHn(document_id)];
    for (const queryKey of [...changed, ...outline]) void client.invalidateQueries({ queryKey });
    show(result.value.no_change ? 'no_change' : 'saved');
  }

  const is_saved = notice?.value === 'saved';
  return {
    save,
    notice: notice && (
      <Toast.Root {...toastProps} type="background" tone={is_saved ? 'success' : 'info'} data-slot="save-notice">
        <Toast.Title>
          {t(is_saved ? 'documentation.document_view.save_success' : 'documentation.document_view.save_no_change')}
        </Toast.Title>
      </Toast.Root>
    ),
  };
}

type MarkdownEditorPanelProps = {
  value: string;
  readView: ReactNode;
  editable: boolean;
  onSave: (text: string) => Promise<void>;
  /** The host holds this state, because it must keep the panel mounted while there is unsaved text. */
  editing: boolean;
  onEditingChange: (editing: boolean) => void;
};

export function MarkdownEditorPanel(props: MarkdownEditorPanelProps) {
  const { value, readView, editable, onSave, editing, onEditingChange } = props;
  const t = useTranslate();
  const [dirty, set_dirty] = useState(false);
  useMarkTabEdited(dirty);

  if (editing) {
    const leave = () => onEditingChange(false);
    return (
      <div data-slot="markdown-editor" data-mode="edition" className="h-full">
        <LazyBoundary
          errorMessage={t('core.editor.load_failed')}
          fallback={<TextSkeleton label={t('core.editor.preparing')} />}
        >
          <LazyEditorSurface value={value} onSave={onSave} onCancel={leave} onSaved={leave} onDirtyChange={set_dirty} />
        </LazyBoundary>
      </div>
    );
  }
  return (
    <div data-slot="markdown-editor" data-mode="lecture" className="flex flex-col gap-2">
      {editable && (
        <Button
          size="sm"
          aria-label={t('core.editor.edit_body')}
          className="self-end"
          onClick={() => onEditingChange(true)}
        >
          <Icon.Pencil className="size-3.5" />
          {t('core.editor.edit')}
        </Button>
      )}
      {readView}
    </div>
  );
}
