import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { MENU_SEPARATOR_CLASSES } from '#renderer/ui/menu-classes.ts';
import { Select, select_trigger_classes } from '#renderer/ui/select.tsx';
import type { EnumOption, FieldDescriptor } from '../model/types.ts';
import { value_text } from '../model/unknown-values.ts';
import { CELL_CONTROL_CLASSES } from './cell-box.ts';
import { focus_is_lost } from './cell-focus.ts';
import { type CellInputProps, FreeEntryInput } from './cell-inputs.tsx';
import { KEEP_EVENTS_INSIDE } from './cell-popover.tsx';
import { clip_line } from './cell-rules.ts';
import { CHIP_TEXT_CLASSES, SHRINKING_CHIP_CLASSES } from './value-chip.tsx';

/** The value of the item that switches to free text. It is never committed. */
export const FREE_ENTRY_SENTINEL = '__field-cell:saisie-libre__';

const IN_CELL_CLASSES =
  'h-(--row-h) max-h-full w-full min-w-0 gap-1 border-transparent bg-transparent px-2 py-0 -outline-offset-2 hover:border-border-strong hover:bg-surface-raised focus-visible:border-border-strong focus-visible:bg-surface-raised aria-expanded:border-border-strong aria-expanded:bg-surface-raised';
const CLOSED_IN_CELL_CLASSES = select_trigger_classes({ className: IN_CELL_CLASSES });
const OPENING_KEYS = ['ArrowDown', 'ArrowUp', 'F2'];
const CHEVRON = <Icon.ChevronDown className="size-3.5 text-text-secondary" />;

/** The field's options; where free text is allowed, a current value that is none of them comes first. */
function enum_options(descriptor: FieldDescriptor, current: string, t: Translate): readonly EnumOption[] {
  const known = descriptor.dynamicOptions ?? descriptor.enumValues ?? [];
  const options = known.filter(({ value, inactive }) => !inactive || value === current);
  if (!descriptor.enumCustomEntry || current === '' || options.some(({ value }) => value === current)) return options;
  const columns = descriptor.enumColumns?.headers.map(() => ({
    text: '—',
    title: t('core.field_cell.free_entry_title'),
    spoken: t('core.field_cell.free_entry_spoken'),
  }));
  return [{ value: current, label: clip_line(current), columns }, ...options];
}

/** Chooses the value of an enum: always there in a form, opened by an edit elsewhere. */
export function EnumEditor({ cell, edit }: CellInputProps) {
  const t = useTranslate();
  const { descriptor } = cell;
  const trigger = useRef<HTMLButtonElement>(null);
  const [free_entry, set_free_entry] = useState(edit.editing && edit.refused !== null);
  // The list closes right after that item was chosen, which must not cancel the edit.
  const free_entry_chosen = useRef(false);
  const focus_at_first = !edit.editing && cell.ouvreAuMontage === true;
  useEffect(() => {
    if (focus_at_first) trigger.current?.focus();
  }, [focus_at_first]);

  const current = value_text(cell.value);
  const has_options = (descriptor.dynamicOptions ?? descriptor.enumValues ?? []).length > 0;
  if (descriptor.enumCustomEntry && (free_entry || !has_options || edit.refused)) {
    const back_to_list = () => {
      set_free_entry(false);
      requestAnimationFrame(() => focus_is_lost() && trigger.current?.focus());
    };
    return (
      <FreeEntryInput
        cell={cell}
        edit={edit}
        focus={edit.editing || free_entry || focus_at_first}
        onDone={free_entry ? back_to_list : undefined}
      />
    );
  }

  const options = enum_options(descriptor, current, t);
  const position = options.findIndex(({ value }) => value === current);
  const label = options[position]?.label ?? clip_line(current);
  function choose(item: string) {
    free_entry_chosen.current = item === FREE_ENTRY_SENTINEL;
    const option = item === '' ? undefined : options[Number(item)];
    if (free_entry_chosen.current) set_free_entry(true);
    else if (option && option.value !== current) edit.finish({ value: option.value, typed: false });
  }

  return (
    <Select.Root
      value={position === -1 ? '' : String(position)}
      onValueChange={choose}
      open={edit.editing || undefined}
      onOpenChange={(open) => {
        if (!open && edit.editing && !free_entry_chosen.current) edit.cancel();
      }}
    >
      <Select.Trigger
        ref={trigger}
        id={cell.id}
        aria-label={edit.editing ? t('core.field_cell.edit_aria', { label: descriptor.label }) : descriptor.label}
        className={CELL_CONTROL_CLASSES[edit.editing ? 'editing' : 'form']}
      >
        <span className={label ? 'text-text-primary' : undefined}>
          {label || (cell.place === 'form' ? t('core.field_cell.choose') : '—')}
        </span>
        {CHEVRON}
      </Select.Trigger>
      <OptionList descriptor={descriptor} options={options} />
    </Select.Root>
  );
}

/** A select inside a table cell. Until it is opened it is only a button that looks like one. */
export function InCellSelect({ cell, edit }: CellInputProps) {
  const t = useTranslate();
  const { descriptor } = cell;
  const button = useRef<HTMLButtonElement>(null);
  const [open, set_open] = useState(false);

  const current = value_text(cell.value);
  const options = enum_options(descriptor, current, t);
  const position = options.findIndex(({ value }) => value === current);
  const option = options[position];
  const label = option?.label ?? clip_line(current);
  const attributes = {
    id: cell.id,
    'aria-label': option?.tone
      ? t('core.common.label_detail', { label: descriptor.label, detail: label })
      : descriptor.label,
    title: option?.tone && option.description,
  };
  const content = option?.tone ? (
    <span className="flex">
      <Badge size="compact" tone={option.tone} processState={option.processState} className={SHRINKING_CHIP_CLASSES}>
        <span className={CHIP_TEXT_CLASSES}>{label}</span>
      </Badge>
    </span>
  ) : (
    <span className={label ? 'text-text-primary' : 'text-text-secondary'}>
      {label || (descriptor.inCellSelect?.placeholder ?? '—')}
    </span>
  );

  if (!open) {
    const open_by_key = (event: KeyboardEvent) => {
      if (!OPENING_KEYS.includes(event.key)) return;
      event.preventDefault();
      set_open(true);
    };
    return (
      <button
        ref={button}
        type="button"
        role="combobox"
        aria-expanded={false}
        data-slot="trigger"
        {...attributes}
        className={CLOSED_IN_CELL_CLASSES}
        onClick={() => set_open(true)}
        onKeyDown={open_by_key}
      >
        {content}
        {CHEVRON}
      </button>
    );
  }

  function choose(item: string) {
    const chosen = item === '' ? undefined : options[Number(item)];
    if (!chosen || chosen.value === current) return;
    edit.send({ value: chosen.value, typed: false });
    cell.onEditEnd?.();
  }
  function close() {
    set_open(false);
    requestAnimationFrame(() => focus_is_lost() && button.current?.focus());
  }
  return (
    <Select.Root open value={position === -1 ? '' : String(position)} onValueChange={choose} onOpenChange={close}>
      <Select.Trigger {...attributes} className={IN_CELL_CLASSES}>
        {content}
        {CHEVRON}
      </Select.Trigger>
      <OptionList descriptor={descriptor} options={options} />
    </Select.Root>
  );
}

/** Items are known by their position: a stored value may be empty or repeated, which a select does not allow. */
function OptionList({ descriptor, options }: { descriptor: FieldDescriptor; options: readonly EnumOption[] }) {
  const { enumColumns, enumCustomEntry } = descriptor;
  return (
    <Select.Content columns={enumColumns} {...KEEP_EVENTS_INSIDE}>
      {options.map(({ icon: Glyph, label, title, columns, textValue }, position) => (
        <Select.Item
          // biome-ignore lint/suspicious/noArrayIndexKey: the position is the item's value
          key={position}
          value={String(position)}
          title={title}
          columns={columns}
          textValue={textValue ?? label}
        >
          {Glyph && <Glyph className="me-2 inline size-4 align-text-bottom text-text-secondary" />}
          {label}
        </Select.Item>
      ))}
      {enumCustomEntry && (
        <>
          <Select.Separator className={MENU_SEPARATOR_CLASSES} />
          <Select.Item value={FREE_ENTRY_SENTINEL}>{enumCustomEntry.label}</Select.Item>
        </>
      )}
    </Select.Content>
  );
}
