import { type ReactNode, useCallback, useRef, useState } from 'react';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useShellActions, useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import { useAnnouncer } from '#renderer/ui/announcer.ts';
import { Button } from '#renderer/ui/button.tsx';
import { copy_text } from '#renderer/ui/copy-text.ts';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Toast } from '#renderer/ui/toast.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import { refusal_of, value_to_edit_text } from './edit-values.ts';
import { type EditedRecord, KeepLeftEditContext, type LeftEdit } from './left-edits.ts';
import { has_record_opener } from './record-openers.ts';
import { OneValue, WholeValue } from './value-choice.tsx';

type KeptEdit = LeftEdit & { id: number; is_writing?: boolean };

/**
 * Keeps the values that were refused after their cell had left the screen, with its record or its tab. A notice stays until
 * the person has decided about each.
 */
export function LeftEditsProvider({ children }: { children: ReactNode }) {
  const t = useTranslate();
  const announce = useAnnouncer();
  const last_id = useRef(0);
  const [edits, set_edits] = useState<readonly KeptEdit[]>([]);
  const [is_open, set_open] = useState(false);
  useUnsavedInput(edits.length > 0);

  const keep = useCallback((edit: LeftEdit) => {
    last_id.current += 1;
    const id = last_id.current;
    set_edits((list) => [...list, { ...edit, id }]);
  }, []);
  const change = (id: number, changes: Partial<KeptEdit>) =>
    set_edits((list) => list.map((edit) => (edit.id === id ? { ...edit, ...changes } : edit)));
  const drop = ({ id }: KeptEdit) => set_edits((list) => list.filter((edit) => edit.id !== id));

  async function write(edit: KeptEdit) {
    const { id, cell, value, reason } = edit;
    // The person has seen the newer value here.
    const seen = reason instanceof ValueConflict ? reason.value : edit.seen;
    change(id, { is_writing: true });
    // A list is sent as an edit of the one that is stored.
    const is_list = cell.descriptor.type === 'text_array';
    const refusal = await refusal_of(is_list ? cell.onCommit?.(value) : cell.onCommit?.(value, seen ?? null));
    if (refusal) return change(id, { is_writing: false, seen, reason: refusal.reason });
    drop(edit);
    announce(t('core.left_edits.written', { field: cell.descriptor.label }));
  }

  const count = edits.length;
  // Left open, it would come back by itself with the next value.
  if (is_open && count === 0) set_open(false);
  /** Those that replace no other value than the one that the person has seen. */
  const unchanged = edits.filter(({ reason, is_writing }) => !is_writing && !(reason instanceof ValueConflict));
  return (
    <KeepLeftEditContext value={keep}>
      {children}
      {count > 0 && (
        <Toast.Root
          // Another value is announced anew.
          noticeId={edits.at(-1)?.id}
          open
          type="foreground"
          tone="warning"
          duration={Number.POSITIVE_INFINITY}
          data-slot="left-edits-notice"
          className={is_open ? 'invisible' : undefined}
        >
          <Toast.Title>{t('core.left_edits.title', { count })}</Toast.Title>
          <Toast.Description>{edits.map(edit_name).at(-1)}</Toast.Description>
          <Toast.Action asChild altText={t('core.left_edits.show')}>
            <Button size="sm" onClick={() => set_open(true)}>
              {t('core.left_edits.show')}
            </Button>
          </Toast.Action>
        </Toast.Root>
      )}
      <Dialog.Root open={is_open} onOpenChange={set_open}>
        <Dialog.Content frame className="max-w-[640px]">
          <Dialog.Header>
            <Dialog.Title band>{t('core.left_edits.title', { count })}</Dialog.Title>
          </Dialog.Header>
          <Dialog.Body>
            <Dialog.Description>{t('core.left_edits.description')}</Dialog.Description>
            {edits.map((edit) => (
              <LeftEditCard
                key={edit.id}
                edit={edit}
                onWrite={() => void write(edit)}
                onDrop={() => drop(edit)}
                onLeave={() => set_open(false)}
              />
            ))}
          </Dialog.Body>
          <Dialog.Footer>
            {unchanged.length > 1 && (
              <Button size="sm" onClick={() => unchanged.forEach((edit) => void write(edit))}>
                {t('core.left_edits.write_all')}
              </Button>
            )}
            <Dialog.Close asChild>
              <Button size="sm">{t('core.left_edits.later')}</Button>
            </Dialog.Close>
          </Dialog.Footer>
        </Dialog.Content>
      </Dialog.Root>
    </KeepLeftEditContext>
  );
}

const edit_name = ({ cell, record }: LeftEdit) => [cell.descriptor.label, record?.label].filter(Boolean).join(' — ');

/** The way back to a record; undefined once its tab is closed. */
function useWayBack(record: EditedRecord | null): (() => void) | undefined {
  const { requestOpenRecord, activateTab } = useShellActions();
  const { primary, secondary } = useWorkspaceSplit();
  if (!record) return undefined;
  const { label, table, row_id, tab_id, show } = record;
  if (table && row_id && has_record_opener(table)) return () => requestOpenRecord({ table, row_id, label });
  if (!tab_id || ![...primary.tabs, ...secondary.tabs].some(({ id }) => id === tab_id)) return undefined;
  return () => {
    activateTab(tab_id);
    show?.();
  };
}

type LeftEditCardProps = { edit: KeptEdit; onWrite: () => void; onDrop: () => void; onLeave: () => void };

function LeftEditCard({ edit, onWrite, onDrop, onLeave }: LeftEditCardProps) {
  const t = useTranslate();
  const { cell, record, value, reason, is_writing } = edit;
  const go_back = useWayBack(record);
  const is_changed = reason instanceof ValueConflict;
  const name = edit_name(edit);

  return (
    <section
      aria-label={name}
      data-slot="left-edit"
      className="flex min-w-0 shrink-0 flex-col gap-2 rounded-md border border-border-strong bg-surface-raised p-3 text-small"
    >
      <p className="font-semibold wrap-anywhere">{name}</p>
      <InlineAlert tone="warning" slot="left-edit-reason">
        {is_changed && t('core.left_edits.changed')}
        {!is_changed && (reason ? <Message value={error_user_message(reason)} /> : t('core.left_edits.refused'))}
      </InlineAlert>
      {is_changed && (
        <OneValue name={t('core.field_cell.changed_stored')}>
          <WholeValue cell={cell} value={reason.value} />
        </OneValue>
      )}
      <OneValue name={t('core.field_cell.changed_mine')}>
        <WholeValue cell={cell} value={value} />
      </OneValue>
      <div className="flex flex-wrap justify-end gap-2">
        {go_back && (
          <Button
            size="sm"
            className="me-auto"
            onClick={() => {
              onLeave();
              go_back();
            }}
          >
            {t('core.left_edits.go_back')}
          </Button>
        )}
        <Button size="sm" onClick={() => copy_text(value_to_edit_text(cell.descriptor.type, value))}>
          {t('core.left_edits.copy')}
        </Button>
        <Button size="sm" disabled={is_writing} onClick={onDrop}>
          {t(is_changed ? 'core.field_cell.keep_stored' : 'core.left_edits.drop')}
        </Button>
        <Button size="sm" disabled={is_writing} onClick={onWrite}>
          {t(is_changed ? 'core.field_cell.keep_mine' : 'core.left_edits.write')}
        </Button>
      </div>
    </section>
  );
}
