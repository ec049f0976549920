/*
 * Builds the folded view of a family: its values as one list of chips, and the buttons that start
 * adding to it. The summary resolves the fields for the row, draws their chips and, for the
 * classification, offers a menu of fields that can still take a value; the chosen key goes back to
 * the parent, which opens the editor. Relations have their own button, which opens a panel. Both
 * buttons take care of the focus when their menu or panel closes, and that sets the order of their
 * steps.
 */
import { useEffect, useRef, useState } from 'react';
import { focus_is_lost } from '#renderer/core/views/cells/cell-focus.ts';
import { ChipList } from '#renderer/core/views/cells/chip-list.tsx';
import { field_value, resolve_descriptors_for_row } from '#renderer/core/views/model/field-descriptor.ts';
import { column_icon, FIELD_FAMILIES, family_icon } from '#renderer/core/views/model/field-families.ts';
import type { FieldDescriptor, FieldFamily, Row, ValueChip } from '#renderer/core/views/model/types.ts';
import { value_chips } from '#renderer/core/views/model/value-chips.ts';
import { can_add_in_family } from '#renderer/core/views/table/family-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { RelationAddPanel } from '../relations/relation-add-panel.tsx';
import type { RelationAddInputs } from '../relations/relation-add-state.ts';

/** The values of all fields as one list. `members` are resolved for the row. */
export function member_chips(famille: FieldFamily, members: readonly FieldDescriptor[], row: Row): ValueChip[] {
  const options = { fallbackIcon: family_icon(famille), inclureOrigine: true, inclureNomChamp: true };
  // The chips follow the order of the fields, and a field without chips adds nothing.
  return members.flatMap((member) => value_chips(member, field_value(member, row), options));
}

/** The smallest count at which the back end cut one of the lists. */
export function smallest_limit(members: readonly FieldDescriptor[]): number | undefined {
  // Fields without a limit drop out, so limits of 50, none and 20 give 20. The test for an empty
  // list is needed because `Math.min()` without arguments is Infinity.
  const limits = members.flatMap(({ chipsLimite }) => chipsLimite ?? []);
  return limits.length > 0 ? Math.min(...limits) : undefined;
}

export type FamilySummaryCellProps = {
  famille: FieldFamily;
  /**
   * Not yet resolved for the row; the component does that itself.
   */
  sources: readonly FieldDescriptor[];
  row: Row;
  canCommit?: boolean;
  /**
   * Gets the key of the chosen field, after the menu has closed.
   */
  onPickField: (key: string) => void;
  disabled?: boolean;
  enveloppe?: boolean;
};

/** The chips of a folded family, with a menu of the classification fields that can still take a value. */
export function FamilySummaryCell(props: FamilySummaryCellProps) {
  const { famille, sources, row, canCommit = false, onPickField, disabled = false, enveloppe = false } = props;
  const members = resolve_descriptors_for_row(sources, row);
  const chips = member_chips(famille, members, row);
  // Other families never get the menu, even if one of their fields could take a value, and neither
  // does a disabled block.
  const offers_fields = famille === 'classification' && !disabled;
  const candidates = members.filter((member) => offers_fields && can_add_in_family(member, row[member.key], canCommit));
  return (
    <div
      data-slot="family-cell"
      data-family={famille}
      className={`flex min-w-0 justify-between gap-1 text-small ${enveloppe ? 'items-start' : 'items-center'}`}
    >
      {chips.length === 0 ? (
        <span className="text-text-secondary">—</span>
      ) : (
        <ChipList items={chips} limite={smallest_limit(members)} enveloppe={enveloppe} colonneFusionnee />
      )}
      {candidates.length > 0 && <FieldMenu famille={famille} fields={candidates} onPick={onPickField} />}
    </div>
  );
}

type FieldMenuProps = { famille: FieldFamily; fields: readonly FieldDescriptor[]; onPick: (key: string) => void };

/**
 * Splits a choice into two steps: selecting an item only notes its key, and the close handler
 * reports it.
 */
function FieldMenu({ famille, fields, onPick }: FieldMenuProps) {
  const t = useTranslate();
  // A ref, because the close handler must read the key just noted and nothing on screen depends on
  // it.
  const chosen = useRef<string | null>(null);
  const name = t('core.vertical_sheet.add_to_named', { name: FIELD_FAMILIES[famille].label });
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <Button variant="icon" data-slot="family-cell-plus" aria-label={name} title={name}>
          <Icon.Plus />
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content
        align="end"
        data-slot="family-field-menu"
        // The editor opens once the menu is gone, or the menu would take the focus back from it.
        onCloseAutoFocus={(event) => {
          // Closed without a choice, for example with Escape: the menu then gives the focus back
          // to its button as usual.
          if (chosen.current === null) return;
          event.preventDefault();
          onPick(chosen.current);
          // Cleared so that closing the menu later without a choice does not report the old field
          // again.
          chosen.current = null;
        }}
      >
        <DropdownMenu.Label>{t('core.vertical_sheet.choose_field')}</DropdownMenu.Label>
        {fields.map((field) => {
          const Glyph = column_icon(field);
          const choose = () => {
            chosen.current = field.key;
          };
          return (
            <DropdownMenu.Item key={field.key} data-field-key={field.key} onSelect={choose}>
              <Glyph className="size-4 text-text-secondary" />
              {field.label}
            </DropdownMenu.Item>
          );
        })}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

export type RelationsFamilyAddButtonProps = { relationAjout: RelationAddInputs; disabled?: boolean };

/**
 * Opens the panel that adds a relation and takes the focus back when it closes. The panel is
 * mounted only while open, so each opening starts it afresh.
 */
export function RelationsFamilyAddButton({ relationAjout, disabled = false }: RelationsFamilyAddButtonProps) {
  const t = useTranslate();
  const button = useRef<HTMLButtonElement>(null);
  // 'unused' is kept apart from 'closed' so that the effect can tell a button just mounted from a
  // panel just closed. With a plain boolean, mounting the sheet could pull the focus here.
  const [panel, set_panel] = useState<'unused' | 'open' | 'closed'>('unused');
  useEffect(() => {
    // Only when the focus is lost: if closing the panel left it on another control, it stays
    // there.
    if (panel === 'closed' && focus_is_lost()) button.current?.focus();
  }, [panel]);

  const name = t('core.vertical_sheet.add_to_named', { name: FIELD_FAMILIES.relations.label });
  // Each step of the panel mounts its anchor anew, so the anchor is a box over the button and not the button itself.
  const anchor = <span className="absolute inset-0" />;
  return (
    <span className="relative inline-flex">
      <Button
        ref={button}
        variant="icon"
        data-slot="family-cell-plus"
        aria-label={name}
        aria-haspopup="dialog"
        aria-expanded={panel === 'open'}
        title={name}
        disabled={disabled}
        onClick={() => set_panel('open')}
      >
        <Icon.Plus />
      </Button>
      {panel === 'open' && <RelationAddPanel {...relationAjout} anchor={anchor} onClose={() => set_panel('closed')} />}
    </span>
  );
}
