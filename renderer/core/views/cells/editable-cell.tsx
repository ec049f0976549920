import { type KeyboardEvent, type MouseEvent, useState } from 'react';
import { translate } from '#renderer/i18n/translate.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { hover_reveal_classes } from '#renderer/ui/hover-reveal.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { box_attributes, type CellLayout, cell_layout, control_box_attributes, value_props } from './cell-box.ts';
import { CellChoice } from './cell-choice.tsx';
import { comes_from_control, has_text_selection, row_is_selected_first, row_opens } from './cell-focus.ts';
import type { CellInputProps } from './cell-inputs.tsx';
import type { FieldCellProps } from './cell-props.ts';
import {
  CLICK_TO_EDIT_TYPES,
  has_form_inline_editor,
  has_in_cell_select,
  is_empty_value,
  refusal_of,
} from './edit-values.ts';
import { InCellSelect } from './enum-editor.tsx';
import { FieldValue } from './field-value.tsx';
import { KeepLine } from './keep-line.tsx';
import { useLeftEdits } from './left-edits.ts';
import { OpenEditor } from './open-editor.tsx';
import { useCellEdit } from './use-cell-edit.ts';
import { read_text_list } from './value-parts.ts';

const BUTTON = merge_classes(
  icon_button_classes({ row: true }),
  hover_reveal_classes({ group: 'cell', overlay: true, focusWithin: false, transition: false }),
  'end-[var(--cell-button-end,1px)] bg-surface-raised transition-none -outline-offset-2',
);
const BUTTON_CLASSES: Record<CellLayout, string> = {
  line: `${BUTTON} inset-y-0 my-auto`,
  card: `${BUTTON} inset-y-0 my-auto`,
  tall: `${BUTTON} top-1`,
  sheet: `${BUTTON} top-[var(--field-pad-y,4px)]`,
};

const UNNOTICED_BUTTON_CLASSES = '-ms-1 size-0 shrink-0';

const BUTTON_ROOM = 'pe-[calc(var(--row-btn-size)+2px)]!';
const BUTTON_ROOM_WHILE_SHOWN =
  'hover:pe-[calc(var(--row-btn-size)+2px)] has-[>[data-slot=field-cell-plus]:focus-visible]:pe-[calc(var(--row-btn-size)+2px)] [@media(hover:none)]:pe-[calc(var(--row-btn-size)+2px)]';
/** In a row that a press selects first, it edits nothing yet. */
const TEXT_CURSOR = 'cursor-text in-[[data-takes-press]:not([aria-current])]:cursor-pointer';
const REFUSED_CLASSES = 'rounded-sm outline-1 -outline-offset-1! outline-error';

const NO_HOVER = matchMedia('(hover: none)').matches;

/** A field that can be edited: its value with a button, or its editor. Its parent follows the language for it. */
export function EditableCell(props: { cell: FieldCellProps }) {
  const { descriptor, place = 'table' } = props.cell;
  const in_form = has_form_inline_editor(descriptor, place);
  const edit = useCellEdit(props.cell, in_form);
  const { cell } = edit;

  const choice = edit.conflict && <CellChoice cell={cell} edit={edit} />;
  if (in_form) {
    return (
      <>
        <OpenEditor cell={cell} edit={edit} />
        {choice}
      </>
    );
  }
  const is_select = !edit.editing && has_in_cell_select(descriptor, place);
  return (
    <>
      {is_select && (
        <div ref={edit.boxRef} {...control_box_attributes(cell, 'editable')}>
          <InCellSelect cell={cell} edit={edit} />
        </div>
      )}
      {!is_select && (edit.editing ? <OpenEditor cell={cell} edit={edit} /> : <ReadBox cell={cell} edit={edit} />)}
      {edit.unsettled && <KeepLine input={edit.refused && !edit.editing ? 'refused' : 'active'} />}
      {choice}
    </>
  );
}

function ReadBox({ cell, edit }: CellInputProps) {
  // The button is invisible until the cell is hovered or focused, so until then it is only an empty tab stop.
  const [noticed, set_noticed] = useState(NO_HOVER);
  const { descriptor, value, place, inviteVide } = cell;
  const { type, label } = descriptor;
  const is_list = type === 'text_array';
  const refusal_key = edit.conflict ? 'core.field_cell.changed_hint' : 'core.field_cell.commit_refused';
  const refusal = edit.refused ? translate(refusal_key) : undefined;

  const button = {
    id: cell.id,
    'data-slot': is_list ? 'field-cell-plus' : 'field-edit-trigger',
    'aria-description': refusal,
    onClick: begin,
    // A list's editor takes the focus at once, and with it the letter that opened it.
    onKeyDown: (event: KeyboardEvent) => (event.key === 'F2' || (is_list && is_letter(event))) && begin(event),
  };
  function begin(event: MouseEvent | KeyboardEvent) {
    event.stopPropagation();
    edit.begin();
  }

  if (inviteVide && is_empty_value(type, is_list ? read_text_list(descriptor, value).items : value)) {
    return (
      <div ref={edit.boxRef} {...box_attributes(cell, 'empty', refusal && REFUSED_CLASSES)} title={refusal}>
        <button
          type="button"
          {...button}
          className="inline-flex min-w-0 cursor-pointer items-center gap-1 rounded-sm text-accent hover:underline"
        >
          <Icon.Plus className="size-3.5" />
          <span className="truncate">{inviteVide}</span>
        </button>
      </div>
    );
  }

  const layout = cell_layout(cell);
  const name = translate(is_list ? 'core.field_cell.add_aria' : 'core.field_cell.edit_aria', { label });
  const Glyph = is_list ? Icon.Plus : Icon.Pencil;
  const notice = noticed ? undefined : () => set_noticed(true);
  const edit_on_press = (event: MouseEvent<HTMLElement>) => {
    // The second click of a double one opens the row. It also selects a word.
    const is_for_row = event.detail > 1 ? row_opens(event.currentTarget) : has_text_selection();
    if (is_for_row || comes_from_control(event) || row_is_selected_first(event.currentTarget)) return;
    // The row must know that it isn't a press on the row alone, which would take its selection back.
    event.preventDefault();
    edit.begin();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button serves the keyboard
    <div
      ref={edit.boxRef}
      {...box_attributes(
        cell,
        'editable',
        `${TEXT_CURSOR} ${button_room(is_list, layout)} ${refusal ? REFUSED_CLASSES : ''}`,
      )}
      title={refusal}
      onPointerEnter={notice}
      onClick={CLICK_TO_EDIT_TYPES.includes(type) ? edit_on_press : undefined}
      // The box has the focus after an edit.
      onKeyDown={(event) => event.key === 'F2' && event.target === event.currentTarget && begin(event)}
    >
      <FieldValue
        {...value_props(cell)}
        emptyText={place === 'form' ? translate('core.field_cell.enter') : undefined}
      />
      <button
        type="button"
        {...button}
        aria-label={name}
        title={is_list ? name : undefined}
        className={noticed ? BUTTON_CLASSES[layout] : UNNOTICED_BUTTON_CLASSES}
        onFocus={notice}
      >
        {noticed && <Glyph />}
      </button>
    </div>
  );
}

const is_letter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey;

/** Wrapping chips always leave room for the button: their lines must not jump under the pointer. */
function button_room(is_list: boolean, layout: CellLayout): string {
  if (is_list) return layout === 'sheet' ? BUTTON_ROOM : BUTTON_ROOM_WHILE_SHOWN;
  return layout === 'card' ? BUTTON_ROOM : '';
}

/** A boolean has no edit state: every toggle is committed. */
export function BooleanCell({ cell }: { cell: FieldCellProps }) {
  const checked = Boolean(cell.value);
  const left = useLeftEdits(cell, () => null);
  async function toggle(value: boolean) {
    const record = left.edited_record();
    const refusal = await refusal_of(cell.onCommit?.(value));
    // While it is on screen, a refused toggle simply stays as it was.
    if (refusal && left.has_left()) left.keep({ value, seen: cell.value, record, ...refusal });
  }
  return (
    <div {...box_attributes(cell, 'editable')}>
      <span className="flex items-center gap-2">
        <Checkbox.Root
          id={cell.id}
          aria-label={cell.descriptor.label}
          checked={checked}
          onCheckedChange={(next) => toggle(next === true)}
        />
        <span className="text-text-secondary">
          {translate(checked ? 'core.field_cell.boolean_yes' : 'core.field_cell.boolean_no')}
        </span>
      </span>
    </div>
  );
}
