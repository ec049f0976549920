import { type ClipboardEvent, type FocusEvent, type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { has_full_year } from '#contract/kit/full-dates.ts';
import {
  DATE_PRECISIONS,
  type DatePrecision,
  type DatePrecisionValue,
  date_precision_from_day,
  parse_date_precision,
  period_overlaps_bounds,
} from '#renderer/core/views/model/date-precision.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { is_one_of } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Select } from '#renderer/ui/select.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import { useHeldPress } from '#renderer/ui/use-held-press.ts';
import { read_date } from './date-typing.ts';
import { usePressEnd } from './use-press-end.ts';

export type DatePrecisionEditorProps = {
  /** Any stored value; an unreadable one opens the editor empty. */
  value: unknown;
  descriptor: Pick<FieldDescriptor, 'label' | 'dateMin' | 'dateMax'>;
  /** Null clears the field. */
  onCommit: (value: DatePrecisionValue | null) => void;
  onCancel: () => void;
  /** Given to the date input, for an outside label. */
  id?: string;
  className?: string;
};

type Draft = {
  /** Kept whole across changes of precision, so that going back to "jour" shows the same day. */
  day: string;
  year: string;
  precision: DatePrecision;
  /** The browser reports a half-typed date as an empty value, which must not clear the field. */
  incomplete: boolean;
  /** The user wanted to confirm a short year. Until then it counts as still being typed. */
  refused: boolean;
};

/** It stands among the lines of a sheet. */
const CONTROL_CLASSES = 'min-h-[calc(var(--row-h)+4px)] px-2 py-0 text-small';

const ERASING_KEYS = ['Backspace', 'Delete'];

const PRECISIONS = {
  jour: { label_key: 'core.field_cell.day', input_type: 'date', first_day: '' },
  mois: { label_key: 'core.field_cell.month', input_type: 'month', first_day: '-01' },
  annee: { label_key: 'core.field_cell.year', input_type: 'text', first_day: '-01-01' },
} as const;

export function DatePrecisionEditor({
  value,
  descriptor,
  onCommit,
  onCancel,
  id,
  className,
}: DatePrecisionEditorProps) {
  const t = useTranslate();
  const alert_id = useId();
  const editor = useRef<HTMLFieldSetElement>(null);
  const input = useRef<HTMLInputElement>(null);
  // Closing the editor blurs it, and that blur must not confirm.
  const closing = useRef(false);
  const at_press_end = usePressEnd();
  const [choosing, set_choosing] = useState(false);
  const [draft, set_draft] = useState(() => initial_draft(value));
  const [stored_day] = useState(draft.day);
  const [stored_precision] = useState(draft.precision);
  useUnsavedInput(
    draft.incomplete || draft.day !== stored_day || (draft.day !== '' && draft.precision !== stored_precision),
  );

  useEffect(() => input.current?.focus(), []);

  const { label } = descriptor;
  const { precision } = draft;
  const text = { jour: draft.day, mois: draft.day.slice(0, 7), annee: draft.year }[precision];
  const has_short_year = text !== '' && draft.day !== stored_day && !has_full_year(text);
  const candidate = has_short_year ? null : date_precision_from_day(draft.day, precision);
  const is_wrong = draft.incomplete || (candidate ? !period_overlaps_bounds(candidate, descriptor) : text !== '');
  const invalid = is_wrong && (!has_short_year || draft.refused);
  const fault = t(
    has_short_year && precision === 'jour' ? 'core.field_cell.date_expected' : 'core.field_cell.date_invalid',
  );
  const validity = { 'aria-invalid': invalid || undefined, 'aria-describedby': invalid ? alert_id : undefined };

  // A form around the editor isn't sent without the date.
  useEffect(() => input.current?.setCustomValidity(is_wrong ? fault : ''));

  function change(changes: Partial<Draft>) {
    closing.current = false;
    set_draft((current) => ({ ...current, refused: false, ...changes }));
  }

  function read_input({ value: typed, validity: { badInput } }: HTMLInputElement) {
    const day = typed && typed + PRECISIONS[precision].first_day;
    change({ day, incomplete: badInput, ...(precision === 'annee' && { year: typed }) });
  }

  /** "03/2026" is a month, whatever was chosen. */
  function paste(event: ClipboardEvent) {
    const date = read_date(event.clipboardData.getData('text').trim());
    // A field of the browser doesn't show a text that is no date.
    if (!date) return change({ incomplete: true, refused: true });
    event.preventDefault();
    const { first_day: day, precision: pasted } = date;
    flushSync(() => change({ day, year: day.slice(0, 4), precision: pasted, incomplete: false }));
    // Each precision has an input of its own.
    input.current?.focus();
  }

  function choose_precision(chosen: string) {
    if (is_one_of(DATE_PRECISIONS, chosen))
      change({ precision: chosen, year: draft.day.slice(0, 4), incomplete: false });
  }

  function confirm() {
    if (input.current?.validity.badInput) return change({ incomplete: true });
    if (is_wrong) return change({ refused: true });
    closing.current = true;
    onCommit(candidate);
  }

  useHeldPress(editor, !choosing, () => {
    if (!is_wrong && !input.current?.validity.badInput) return false;
    confirm();
    input.current?.focus();
    return true;
  });

  function cancel() {
    closing.current = true;
    onCancel();
  }

  function handle_key(event: KeyboardEvent) {
    // While the list of precisions is open, Escape closes only that list.
    if (event.target instanceof Node && !event.currentTarget.contains(event.target)) return;
    const action = event.key === 'Escape' ? cancel : event.key === 'Enter' && event.target === input.current && confirm;
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  }

  function handle_blur({ currentTarget: group, target, relatedTarget }: FocusEvent) {
    if (closing.current || choosing || !group.contains(target)) return;
    // When the user switches to another window, the focused element stays inside the group.
    if (!group.contains(relatedTarget) && !group.contains(document.activeElement))
      at_press_end(() => closing.current || confirm());
  }

  return (
    <fieldset
      ref={editor}
      data-slot="date-precision-editor"
      data-captures-escape=""
      aria-label={t('core.field_cell.edit_aria', { label })}
      {...validity}
      tabIndex={-1}
      onKeyDown={handle_key}
      onBlur={handle_blur}
      className={merge_classes('flex min-w-0 flex-wrap items-center gap-2 outline-none', className)}
    >
      <div className="flex min-w-0 grow basis-88 flex-wrap gap-2">
        <Input
          key={precision}
          ref={input}
          id={id}
          type={PRECISIONS[precision].input_type}
          inputMode={precision === 'annee' ? 'numeric' : undefined}
          aria-label={t('core.field_cell.date_aria', { label })}
          {...validity}
          value={text}
          onChange={(event) => read_input(event.currentTarget)}
          onPaste={paste}
          // Emptying the last part of a half-typed date fires no change event.
          onKeyUp={(event) => draft.incomplete && ERASING_KEYS.includes(event.key) && read_input(event.currentTarget)}
          className={`${CONTROL_CLASSES} min-w-0 grow basis-56 aria-invalid:border-error`}
        />
        <Select.Root value={precision} onValueChange={choose_precision} open={choosing} onOpenChange={set_choosing}>
          <Select.Trigger
            aria-label={t('core.field_cell.precision_aria', { label })}
            className={`${CONTROL_CLASSES} h-auto w-28 min-w-0 shrink-0`}
          >
            <Select.Value />
            <Icon.ChevronDown className="size-4 shrink-0" />
          </Select.Trigger>
          <Select.Content>
            {DATE_PRECISIONS.map((option) => (
              <Select.Item key={option} value={option}>
                {t(PRECISIONS[option].label_key)}
              </Select.Item>
            ))}
          </Select.Content>
        </Select.Root>
      </div>
      <div className="flex gap-2">
        <Button size="sm" variant="primary" disabled={invalid} onClick={confirm}>
          {t('core.field_cell.validate')}
        </Button>
        <Button size="sm" onClick={cancel}>
          {t('core.field_cell.cancel')}
        </Button>
      </div>
      {invalid && (
        <InlineAlert
          tone="error"
          slot="date-precision-error"
          density="inline"
          messageId={alert_id}
          className="text-small"
        >
          {fault}
        </InlineAlert>
      )}
    </fieldset>
  );
}

function initial_draft(value: unknown): Draft {
  const { date, precision } = parse_date_precision(value) ?? { date: '', precision: 'jour' };
  return { day: date, year: date.slice(0, 4), precision, incomplete: false, refused: false };
}
