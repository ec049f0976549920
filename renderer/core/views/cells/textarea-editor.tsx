import { type ReactElement, useRef } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Textarea } from '#renderer/ui/input.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import type { FieldDescriptor } from '../model/types.ts';
import { EditorPopover } from './cell-popover.tsx';
import { value_to_edit_text } from './edit-values.ts';

export type CellTextareaEditorProps = {
  descriptor: Pick<FieldDescriptor, 'label' | 'type'>;
  value: unknown;
  /** The cell's read box; it must accept a ref. */
  anchor: ReactElement;
  onCommitDraft: (text: string) => void;
  onCancel: () => void;
  id?: string;
  /** The value shown is one that was just refused. */
  invalid?: boolean;
};

/** Edits a text in a bubble under its cell. Enter and leaving keep what was typed; Shift+Enter breaks the line. */
export function CellTextareaEditor(props: CellTextareaEditorProps) {
  const { descriptor, value, anchor, onCommitDraft, onCancel, id, invalid } = props;
  const t = useTranslate();
  const box = useRef<HTMLTextAreaElement>(null);
  const initial = useRef(value_to_edit_text(descriptor.type, value)).current;
  // Null until something is typed: the box rewrites line ends, which must not count as a change.
  const typed = useRef<string>(null);
  useUnsavedInput(() => (typed.current ?? initial) !== initial);
  const commit = () => (typed.current === null && !invalid ? onCancel() : onCommitDraft(typed.current ?? initial));
  const name = t('core.field_cell.edit_aria', { label: descriptor.label });
  // A title's editor leaves the rows below in view.
  const is_line = descriptor.type === 'text';

  return (
    <EditorPopover
      data-slot="field-cell-editor"
      aria-label={name}
      anchor={anchor}
      onLeave={commit}
      onCancel={onCancel}
      className="flex p-0"
      onOpenAutoFocus={(event) => {
        event.preventDefault();
        const element = box.current;
        element?.focus();
        element?.setSelectionRange(element.value.length, element.value.length);
        element?.scrollTo(0, element.scrollHeight);
      }}
    >
      <Textarea
        ref={box}
        id={id}
        rows={is_line ? 1 : 3}
        aria-label={name}
        aria-invalid={invalid || undefined}
        defaultValue={initial}
        onChange={(event) => {
          typed.current = event.target.value;
        }}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          commit();
        }}
        className={`${is_line ? 'min-h-0' : 'min-h-[max(4rem,3lh+10px)]'} field-sizing-content max-h-[16rem] resize-none border-transparent px-2 py-1 text-small -outline-offset-2 wrap-anywhere aria-invalid:outline-error`}
      />
    </EditorPopover>
  );
}
