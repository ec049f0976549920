import { type KeyboardEvent, type ReactElement, type RefObject, useEffect, useId, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Input } from './input.tsx';
import { merge_classes } from './merge-classes.ts';
import { Tooltip } from './tooltip.tsx';
import { useUnsavedInput } from './unsaved-input.ts';

export type EditableTitleProps = {
  value: string;
  /** Receives the new name, trimmed and changed, and the one that it replaces; without it the title is read-only. */
  onCommit?: (name: string, seen: string) => void;
  readOnly?: boolean;
  readOnlyReason?: string;
  /** A line under the field. */
  hint?: string;
  /** Accessible name of the title's button. */
  label?: string;
  /** Accessible name of the field. */
  inputLabel?: string;
  /** Makes the editing state controlled. */
  editing?: boolean;
  onEditingChange?: (editing: boolean) => void;
  /** One line, with the whole name in a tooltip when it is cut. */
  truncate?: boolean;
  hoverTone?: 'accent' | 'neutral';
  slot?: string;
};

const HOVER_CLASSES = { accent: 'hover:bg-accent-subtle', neutral: 'hover:bg-text-primary/8' };

/** A title that is edited in place. It inherits its font. */
export function EditableTitle(props: EditableTitleProps) {
  const { value, onCommit, readOnlyReason, truncate = false, hoverTone = 'accent', slot = 'editable-title' } = props;
  const translate = useTranslate();
  const label = props.label ?? translate('ui.editable_title.rename');
  const [own_editing, set_own_editing] = useState(false);
  const title_id = useId();
  const text_id = useId();
  const title = useRef<HTMLButtonElement>(null);
  const text = useRef<HTMLSpanElement>(null);
  const returns_focus = useRef(false);

  const read_only = props.readOnly || !onCommit;
  const editing = !read_only && (props.editing ?? own_editing);

  const ask_for = (next: boolean) => {
    if (props.editing === undefined) set_own_editing(next);
    props.onEditingChange?.(next);
  };

  useEffect(() => {
    if (editing || !returns_focus.current) return;
    title.current?.focus({ preventScroll: true });
    returns_focus.current = false;
  }, [editing]);

  if (editing) {
    return (
      <TitleField
        value={value}
        name={props.inputLabel ?? label}
        hint={props.hint}
        slot={slot}
        onCommit={onCommit}
        onClose={(by_keyboard) => {
          returns_focus.current = by_keyboard;
          ask_for(false);
        }}
      />
    );
  }

  const text_classes = truncate ? 'block min-w-0 truncate' : undefined;
  const shown = read_only ? (
    <span
      ref={text}
      data-slot={slot}
      data-readonly="true"
      title={truncate ? undefined : readOnlyReason}
      className={merge_classes('min-w-0', text_classes)}
    >
      {value}
    </span>
  ) : (
    <button
      ref={title}
      type="button"
      id={title_id}
      data-slot={slot}
      aria-label={label}
      // "Renommer Conclusions": the accessible name includes the visible text, for screen readers and voice control.
      aria-labelledby={`${title_id} ${text_id}`}
      title={truncate ? undefined : label}
      onClick={() => ask_for(true)}
      className={merge_classes(
        'relative -mx-1 min-w-0 max-w-[calc(100%+2*var(--spacing-1))] cursor-text rounded-sm px-1 text-start transition-colors duration-fast',
        'before:absolute before:top-1/2 before:left-1/2 before:size-full before:min-h-(--target-min) before:min-w-(--target-min) before:-translate-1/2',
        HOVER_CLASSES[hoverTone],
      )}
    >
      <span ref={text} id={text_id} data-slot={`${slot}-text`} className={text_classes}>
        {value}
      </span>
    </button>
  );
  if (!truncate) return shown;
  return (
    <CutTitleTooltip
      text={read_only && readOnlyReason ? `${value} — ${readOnlyReason}` : value}
      always={Boolean(read_only && readOnlyReason)}
      slot={`${slot}-tooltip`}
      cut_text={text}
      quiet={returns_focus}
    >
      {shown}
    </CutTitleTooltip>
  );
}

type TitleFieldProps = {
  value: string;
  name: string;
  hint?: string;
  slot: string;
  onCommit?: (name: string, seen: string) => void;
  onClose: (by_keyboard: boolean) => void;
};

/** Mounted for one edit: it starts from the current name and ignores later changes to it. */
function TitleField({ value, name, hint, slot, onCommit, onClose }: TitleFieldProps) {
  const [text, set_text] = useState(value);
  const [seen] = useState(value);
  const field = useRef<HTMLInputElement>(null);
  const done = useRef(false);
  useUnsavedInput(text !== value);

  useEffect(() => {
    field.current?.focus({ preventScroll: true });
    field.current?.select();
  }, []);

  const finish = (by_keyboard: boolean, commits: boolean) => {
    // Closing makes the field lose its focus, which must not commit a second time.
    if (done.current) return;
    done.current = true;
    onClose(by_keyboard);
    const new_name = text.trim();
    if (commits && new_name !== '' && new_name !== value) onCommit?.(new_name, seen);
  };

  const on_key_down = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    finish(true, event.key === 'Enter');
  };

  return (
    <span data-slot={slot} className="flex min-w-0 flex-col items-start gap-0.5">
      <Input
        ref={field}
        value={text}
        aria-label={name}
        data-captures-escape="true"
        onChange={(event) => set_text(event.target.value)}
        onKeyDown={on_key_down}
        onBlur={() => finish(false, true)}
        className="field-sizing-content min-h-0 w-auto min-w-[min(16ch,100%)] max-w-full rounded-sm px-1 py-0 text-[length:inherit] focus-visible:-outline-offset-1"
      />
      {hint && <span className="text-small font-normal text-text-secondary">{hint}</span>}
    </span>
  );
}

type CutTitleTooltipProps = {
  text: string;
  /** Shows the tooltip even when the name isn't truncated. */
  always: boolean;
  slot: string;
  cut_text: RefObject<HTMLElement | null>;
  /** Set while focus returns from the field, so that the tooltip doesn't open. */
  quiet: RefObject<boolean>;
  children: ReactElement;
};

function CutTitleTooltip({ text, always, slot, cut_text, quiet, children }: CutTitleTooltipProps) {
  const [open, set_open] = useState(false);

  const needs_tooltip = () => {
    const element = cut_text.current;
    return always || (element !== null && element.scrollWidth > element.clientWidth);
  };

  return (
    <Tooltip.Root open={open} onOpenChange={(next) => set_open(next && !quiet.current && needs_tooltip())}>
      <Tooltip.Trigger>{children}</Tooltip.Trigger>
      <Tooltip.Content data-slot={slot}>{text}</Tooltip.Content>
    </Tooltip.Root>
  );
}
