/*
 * Shows the values of several related fields in one cell, and lets the user fill in one of them
 * without leaving it. The cell is either a line of chips with a "plus" menu or the editor of a
 * single member, and `edited_key` decides which. A choice in `AddMenu` is reported only once the
 * menu has closed; it sets the key, `FieldCell` takes the place of the chips, and settling clears
 * the key again. The focus is then brought back to the cell, unless the user has gone elsewhere.
 */
import { clsx } from 'clsx';
import { type KeyboardEvent, type Ref, useEffect, useId, useMemo, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { hover_reveal_classes } from '#renderer/ui/hover-reveal.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { CELL_BOX_CLASS } from '../cells/cell-rules.ts';
import { ChipList } from '../cells/chip-list.tsx';
import { FieldCell } from '../cells/field-cell.tsx';
import { field_value, resolve_descriptors_for_row, row_as_seen } from '../model/field-descriptor.ts';
import { column_icon, FIELD_FAMILIES } from '../model/field-families.ts';
import type { FieldDescriptor, FieldFamily, Row } from '../model/types.ts';
import { can_add_in_family, family_chips } from './family-values.ts';
import type { RowCallbacks } from './types.ts';

type FamilyCellProps = Pick<RowCallbacks, 'onCommitCell'> & {
  famille: FieldFamily;
  sources: readonly FieldDescriptor[];
  row: Row;
  hauteurAuContenu?: boolean;
  /** Names the row to screen readers. */
  rowLabel: string;
};

const CELL_CLASSES = 'group/cell relative flex min-w-0 flex-1 text-small -outline-offset-2';
const LINE_CLASSES = merge_classes(CELL_BOX_CLASS, CELL_CLASSES, 'h-(--row-h) items-center');
const TALL_CLASSES = merge_classes(CELL_BOX_CLASS, CELL_CLASSES, 'min-h-(--row-h) items-start py-1');
const PLUS_CLASSES = merge_classes(
  icon_button_classes({ row: true, detached: true }),
  hover_reveal_classes({ group: 'cell', overlay: true, focusWithin: false, whileSelfOpen: true, transition: false }),
  'end-[var(--cell-button-end,1px)]',
);
/** While the button shows, the chips make room for it, or it would cover their "+N". */
const PLUS_ROOM_CLASSES = 'hover:pe-[calc(var(--row-btn-size)+var(--cell-button-end,1px)+3px)]';

/** The values of every member of a field family as one line of chips, with a menu that edits one member in place. */
export function FamilyCell({ famille, sources, row, onCommitCell, hauteurAuContenu, rowLabel }: FamilyCellProps) {
  const cell = useRef<HTMLDivElement>(null);
  const plus = useRef<HTMLButtonElement>(null);
  const [edited_key, set_edited_key] = useState<string | null>(null);
  // Memoised because the chips depend on this array: a new one at each render would have them
  // rebuilt each time.
  const members = useMemo(() => resolve_descriptors_for_row(sources, row), [sources, row]);
  const chips = useMemo(() => family_chips(famille, members, row), [famille, members, row]);
  const addable = members.filter((member) => can_add_in_family(member, row[member.key], onCommitCell !== undefined));
  // Looked up among the members that can be added to now, not among all of them. An enum that has
  // just received a value is no longer blank, so it leaves the list and its editor closes.
  const edited = addable.find(({ key }) => key === edited_key);
  // Clears a key that no longer matches during the render itself, and React then renders again at
  // once. Left in place, the key would reopen the editor as soon as the member became addable
  // again. The null check keeps this from looping.
  if (edited_key !== null && !edited) set_edited_key(null);

  // Remembers the previous state, so that the effect acts only on the step from editing to not
  // editing and not on the first render.
  const was_editing = useRef(false);
  const is_editing = edited !== undefined;
  useEffect(() => {
    const has_ended = was_editing.current && !is_editing;
    was_editing.current = is_editing;
    if (!has_ended) return;
    // When the focused editor is removed, the focus falls back to the body. Only then, or when the
    // focus is still inside the cell, is it moved to the plus button, or to the cell if there is
    // no button left.
    const frame = requestAnimationFrame(() => {
      const focused = document.activeElement;
      const user_moved_on = focused && focused !== document.body && !cell.current?.contains(focused);
      if (!user_moved_on) (plus.current ?? cell.current)?.focus();
    });
    // Drops the pending focus if the cell unmounts or a new edit starts before the frame comes.
    return () => cancelAnimationFrame(frame);
  }, [is_editing]);

  if (edited) {
    return (
      <div ref={cell} data-slot="family-cell" data-state="editing" className="flex min-w-0 flex-1">
        <FieldCell
          value={field_value(edited, row)}
          descriptor={edited}
          onCommit={
            onCommitCell && ((value, seen) => onCommitCell(row_as_seen(row, edited.key, seen), edited.key, value))
          }
          onSettled={() => set_edited_key(null)}
          rangeeHaute={hauteurAuContenu}
          ouvreAuMontage
        />
      </div>
    );
  }

  // Members without a limit add nothing to the list, and the strictest limit holds for the shared
  // line: 5 and 3 give 3. The empty list is handled apart, as `Math.min()` without arguments is
  // Infinity.
  const limits = members.flatMap(({ chipsLimite }) => chipsLimite ?? []);
  // The cell is a tab stop only when it has no add button and some chip has a provenance to open.
  // Otherwise -1 still allows the focus to be set from code, which the effect above relies on.
  const is_tab_stop = addable.length === 0 && chips.some(({ provenance }) => provenance);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys only forward to a control inside the cell
    <div
      ref={cell}
      data-slot="family-cell"
      tabIndex={is_tab_stop ? 0 : -1}
      onKeyDown={open_first_provenance}
      className={clsx(hauteurAuContenu ? TALL_CLASSES : LINE_CLASSES, addable.length > 0 && PLUS_ROOM_CLASSES)}
    >
      {chips.length === 0 ? (
        <span className="text-text-secondary">—</span>
      ) : (
        <ChipList
          items={chips}
          alignement={hauteurAuContenu ? 'haut' : 'centre'}
          limite={limits.length > 0 ? Math.min(...limits) : undefined}
          widthKey={FIELD_FAMILIES[famille].masterKey}
          colonneFusionnee
        />
      )}
      {addable.length > 0 && (
        <AddMenu ref={plus} famille={famille} members={addable} rowLabel={rowLabel} onChoose={set_edited_key} />
      )}
    </div>
  );
}

/**
 * Reacts only to keys pressed on the cell itself; those that bubble up from a control inside are
 * left to it. The default is prevented because Space would scroll the page.
 */
function open_first_provenance(event: KeyboardEvent<HTMLElement>): void {
  if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
  event.preventDefault();
  event.currentTarget.querySelector<HTMLElement>('[data-slot="provenance-trigger"]')?.click();
}

type AddMenuProps = {
  ref: Ref<HTMLButtonElement>;
  famille: FieldFamily;
  members: readonly FieldDescriptor[];
  rowLabel: string;
  onChoose(key: string): void;
};

function AddMenu({ ref, famille, members, rowLabel, onChoose }: AddMenuProps) {
  const t = useTranslate();
  const description_id = useId();
  // Carries the choice from the item to the closing of the menu. A ref is enough, since nothing
  // drawn depends on it.
  const chosen = useRef<string | null>(null);
  const name = t('core.table_view.add_to_named', { name: FIELD_FAMILIES[famille].label });
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger
        ref={ref}
        data-slot="family-cell-plus"
        aria-label={name}
        aria-describedby={description_id}
        title={name}
        className={PLUS_CLASSES}
      >
        <Icon.Plus />
      </DropdownMenu.Trigger>
      <span id={description_id} hidden>
        {t('core.table_view.row_named', { name: rowLabel })}
      </span>
      <DropdownMenu.Content
        align="end"
        onClick={(event) => event.stopPropagation()}
        // The editor opens once the menu is gone, or the menu would take the focus back from it.
        onCloseAutoFocus={(event) => {
          // Closed without a choice, the menu keeps its default and gives the focus back to its
          // button.
          if (chosen.current === null) return;
          event.preventDefault();
          onChoose(chosen.current);
          // Reset, or the next close without a choice would open the same editor again.
          chosen.current = null;
        }}
      >
        <DropdownMenu.Header>{t('core.table_view.choose_field')}</DropdownMenu.Header>
        {members.map((member) => {
          const Glyph = column_icon(member);
          const choose = () => {
            chosen.current = member.key;
          };
          return (
            <DropdownMenu.Item key={member.key} onSelect={choose}>
              <Glyph className="size-4 text-text-secondary" />
              {member.label}
            </DropdownMenu.Item>
          );
        })}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}
