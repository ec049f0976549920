import { useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { DOCUMENT_TEXT_MAX } from '#contract/documents/document-fields.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import {
  CapabilityError,
  type CapabilityErrorInfo,
  capability_refusal,
  refusal_sentence,
} from '#renderer/app/errors/capability-error.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { UnsavedEditsDialog } from '#renderer/shell/state/unsaved-edits-dialog.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { LazyBoundary } from '#renderer/ui/lazy-boundary.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { useNotice } from '#renderer/ui/notices.tsx';
import { Toast } from '#renderer/ui/toast.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import type { DocumentViewRecord } from '../data/document-queries.ts';
import { type CurrentDocument, read_current_document, replace_seen_text } from '../data/text-replacement.ts';
import { EarlyField } from './early-field.tsx';
import { OtherText } from './other-text.tsx';
import { TextSkeleton } from './text-skeleton.tsx';

export const DOCUMENT_SAVE_MAX_LENGTH = DOCUMENT_TEXT_MAX;

const LazyEditorSurface = lazy_component(
  async () => (await import('#renderer/ui/editor/editor-surface.tsx')).EditorSurface,
);

const SAVE_ERROR_KEYS = new Map<string, TextKey>([
  ['payload_too_large', 'documentation.document_view.save_too_large'],
  ['content_conflict', 'documentation.document_view.save_content_conflict'],
  ['not_found', 'documentation.document_view.save_not_found'],
  ['RESSOURCE_EN_CORBEILLE', 'documentation.document_view.save_trashed'],
  ['invalid_input', 'documentation.document_view.save_invalid_input'],
  ['network_error', 'documentation.document_view.save_network_error'],
]);

/** Why the text could not be saved. */
function save_refusal(error: CapabilityErrorInfo): CapabilityError {
  const known = SAVE_ERROR_KEYS.get(error.code);
  if (!known && refusal_sentence(error)) return new CapabilityError(error);
  return capability_refusal(error.code, known ?? 'documentation.document_view.save_failed');
}

export type TextEditing = ReturnType<typeof useTextEditing>;

/** Editing a document's text, from "Éditer" to the new version. It replaces no text that this person has not seen. */
export function useTextEditing(document_id: string, shown_text: string) {
  const keys = useQueryKeys();
  const client = useQueryClient();
  const { notice, show, toastProps } = useNotice<'saved' | 'no_change'>();
  const [opening, set_opening] = useState(false);
  /** What the editor began with. Another `round` is another editor. */
  const [begun, set_begun] = useState<{ text: string; round: number } | null>(null);
  const [other, set_other] = useState<CurrentDocument | null>(null);
  const seen = useRef(new Set<string>());
  const view_key = keys.documentView(document_id);

  function begin_with(text: string) {
    seen.current.add(text);
    set_other(null);
    set_begun((former) => ({ text, round: (former?.round ?? 0) + 1 }));
  }

  function show_current(current: CurrentDocument) {
    client.setQueryData<DocumentViewRecord | null>(view_key, (record) => record && { ...record, ...current });
  }

  /** Reads the text again first: the one on screen may be as old as its tab. */
  async function begin() {
    set_opening(true);
    show(null);
    const current = await read_current_document(document_id, shown_text).finally(() => set_opening(false));
    seen.current.clear();
    if (current.ok) {
      show_current(current.value);
      if (is_editable(current.value)) begin_with(current.value.content_markdown ?? '');
    } else if (current.error.code === 'not_found') {
      void client.invalidateQueries({ queryKey: view_key });
    } else {
      // Without an answer the text at hand will do: saving compares again.
      begin_with(shown_text);
    }
  }

  function leave() {
    set_begun(null);
    set_other(null);
  }

  /** Throws what the editor should show. */
  async function save(content_markdown: string) {
    show(null);
    if (content_markdown.trim() === '')
      throw capability_refusal('invalid_input', 'documentation.document_view.save_empty');
    if (content_markdown.length > DOCUMENT_SAVE_MAX_LENGTH) {
      throw capability_refusal('payload_too_large', 'documentation.document_view.save_max_size');
    }
    const result = await replace_seen_text({ document_id, content_markdown }, seen.current);
    if ('changed' in result) {
      show_current(result.changed);
      set_other(result.changed);
      throw capability_refusal('content_conflict', 'documentation.document_view.text_changed');
    }
    if (!result.ok) throw save_refusal(result.error);

    // Otherwise the former text would show, and could be edited, until the read returns.
    client.setQueryData<DocumentViewRecord | null>(view_key, (record) => record && { ...record, content_markdown });
    const changed = [view_key, keys.documentRaw(document_id), keys.documentStatus(document_id), keys.operationsRecent];
    const outline = [keys.documentStructure(document_id), keys.documentStructureHn(document_id)];
    for (const queryKey of [...changed, ...outline]) void client.invalidateQueries({ queryKey });
    show(result.value.no_change ? 'no_change' : 'saved');
  }

  return {
    document_id,
    opening,
    begun,
    begin,
    leave,
    save,
    /** The text that somebody else has saved meanwhile. */
    other,
    accept_other: () => void seen.current.add(other?.content_markdown ?? ''),
    go_on_from_other: () => begin_with(other?.content_markdown ?? ''),
    notice: notice && <SaveNotice is_saved={notice.value === 'saved'} toastProps={toastProps} />,
  };
}

/** The text of a file, and that of a document in the trash, can only be read. */
export const is_editable = ({ content_raw, deleted_at }: Pick<CurrentDocument, 'content_raw' | 'deleted_at'>) =>
  content_raw === null && deleted_at === null;

type SaveNoticeProps = { is_saved: boolean; toastProps: ReturnType<typeof useNotice>['toastProps'] };

function SaveNotice({ is_saved, toastProps }: SaveNoticeProps) {
  const t = useTranslate();
  return (
    <Toast.Root {...toastProps} type="background" tone={is_saved ? 'success' : 'info'} data-slot="save-notice">
      <Toast.Title>
        {t(is_saved ? 'documentation.document_view.save_success' : 'documentation.document_view.save_no_change')}
      </Toast.Title>
    </Toast.Root>
  );
}

type MarkdownEditorPanelProps = {
  readView: ReactNode;
  editable: boolean;
  /** The host holds this state, because it must keep the panel mounted while there is unsaved text. */
  editing: TextEditing;
};

export function MarkdownEditorPanel({ readView, editable, editing }: MarkdownEditorPanelProps) {
  const t = useTranslate();
  const [dirty, set_dirty] = useState(false);
  /** What drops the typed text, once the person has agreed. */
  const [dropping, set_dropping] = useState<{ drop: () => void } | null>(null);
  useUnsavedInput(dirty);
  const edit_button = useFocusAfter(editing.begun !== null);
  const ask_before = (drop: () => void) => (dirty ? set_dropping({ drop }) : drop());

  const { begun, other, opening, begin, leave, save } = editing;
  const early_field = useRef<HTMLTextAreaElement>(null);
  const [ready, set_ready] = useState<typeof begun>(null);
  const is_awaited = opening || (begun !== null && begun !== ready);
  const early_typing = is_awaited && <EarlyField ref={early_field} />;
  if (begun) {
    return (
      <div data-slot="markdown-editor" data-mode="edition" className="h-full">
        {early_typing}
        <LazyBoundary
          errorMessage={t('core.editor.load_failed')}
          fallback={<TextSkeleton label={t('core.editor.preparing')} />}
        >
          <LazyEditorSurface
            key={begun.round}
            value={begun.text}
            onSave={save}
            onCancel={() => ask_before(leave)}
            onSaved={leave}
            onDirtyChange={set_dirty}
            earlyField={early_field}
            onReady={() => set_ready(begun)}
            aboveText={(save_now) =>
              other && (
                <OtherText
                  other={other}
                  former={begun.text}
                  onKeepMine={
                    save_now &&
                    (() => {
                      editing.accept_other();
                      save_now();
                    })
                  }
                  onGoOn={() => ask_before(editing.go_on_from_other)}
                />
              )
            }
          />
        </LazyBoundary>
        <UnsavedEditsDialog
          open={dropping !== null}
          onKeep={() => set_dropping(null)}
          onDiscard={() => {
            set_dropping(null);
            dropping?.drop();
          }}
        />
      </div>
    );
  }
  return (
    <div data-slot="markdown-editor" data-mode="lecture" className="flex flex-col gap-2">
      {early_typing}
      {editable && (
        <Button
          ref={edit_button}
          size="sm"
          aria-label={t('core.editor.edit_body')}
          className="self-end"
          disabled={opening}
          onClick={begin}
        >
          <Icon.Pencil className="size-3.5" />
          {t('core.editor.edit')}
        </Button>
      )}
      {readView}
    </div>
  );
}

/** For a control that comes back when `active` ends: it takes the focus, unless that has gone elsewhere. */
function useFocusAfter(active: boolean) {
  const control = useRef<HTMLButtonElement>(null);
  const was_active = useRef(active);
  useEffect(() => {
    const has_no_focus = document.activeElement === document.body;
    if (was_active.current && !active && has_no_focus) control.current?.focus({ preventScroll: true });
    was_active.current = active;
  }, [active]);
  return control;
}
