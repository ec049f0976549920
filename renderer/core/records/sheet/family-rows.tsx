/*
 * Shows one family of fields on a sheet as a block with a title band that folds and unfolds it.
 * The descriptors are narrowed to the visible fields of the family and resolved for the row; from
 * these come the chips, the relation badges and the decision whether there is a body at all. The
 * state is whether the block is folded, which field was picked for editing and how relations are
 * grouped. Picking a field in the folded summary puts its editor in the summary's place until it
 * settles, and then the focus is brought back into the body if it was lost. A new record id
 * discards all of this state.
 */
import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { bind_block_approvals, useApprobationRelations } from '#renderer/core/views/cells/approval-context.ts';
import { focus_cell, focus_is_lost } from '#renderer/core/views/cells/cell-focus.ts';
import { FieldCell, type FieldCellProps } from '#renderer/core/views/cells/field-cell.tsx';
import { ApprobationGroupee } from '#renderer/core/views/cells/grouped-approval.tsx';
import { SHEET_GRID_CLASSES, SheetRow } from '#renderer/core/views/cells/sheet-row.tsx';
import {
  field_value,
  resolve_descriptor_for_row,
  resolve_descriptors_for_row,
  visible_fields,
} from '#renderer/core/views/model/field-descriptor.ts';
import { column_icon, FIELD_FAMILIES, family_icon, field_family } from '#renderer/core/views/model/field-families.ts';
import type { FieldDescriptor, FieldFamily, Row } from '#renderer/core/views/model/types.ts';
import { can_add_in_family } from '#renderer/core/views/table/family-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { SECTION_BAND_CLASSES } from '#renderer/ui/band-classes.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { has_renderable_content } from '#renderer/ui/renderable-content.ts';
import { TRANSPOSED_SHEET_CLASSES } from '#renderer/ui/sheet-classes.ts';
import type { RelationAddInputs } from '../relations/relation-add-state.ts';
import { group_relation_badges } from '../relations/relation-badges.ts';
import { type RelationEntry, type RelationsGrouping, RelationsTableau } from '../relations/relation-chips.tsx';
import { FamilySummaryCell, member_chips, RelationsFamilyAddButton, smallest_limit } from './family-summary.tsx';
import type { FieldCommit } from './field-list.tsx';

export type LignesDeFamilleProps = {
  famille: FieldFamily;
  /** All fields of the sheet; the block keeps those of its family. */
  descriptors: readonly FieldDescriptor[];
  row: Row;
  regime: 'consultation' | 'creation';
  /**
   * Without it the cells get no commit handler, and the check for fields that can take a value is
   * told that nothing can be saved.
   */
  onCommit?: FieldCommit;
  /** Used in the creation regime only. */
  onRetirerRelation?: (relation: RelationEntry) => void;
  /** The record shown; a change resets the block. */
  ficheId?: string;
  /**
   * Its presence alone keeps the body of a folded relations block, since the button that adds a
   * relation needs a place even when there are no badges.
   */
  relationAjout?: RelationAddInputs;
  disabled?: boolean;
  /** Folded at first; by default only the relations are. */
  groupedByDefault?: boolean;
  modeRelationsInitial?: RelationsGrouping;
  actions?: ReactNode;
  meta?: ReactNode;
};

const GROUPING_LABELS = {
  type_relation: 'core.vertical_sheet.by_relation_type',
  type_entite: 'core.vertical_sheet.by_entity_type',
} as const;

const PADDED_BODY = `${TRANSPOSED_SHEET_CLASSES.conteneur} border-b border-border-subtle py-1`;

/** The fields of one family on a sheet: one summary while folded, one row per field or per group while unfolded. */
export function LignesDeFamille(props: LignesDeFamilleProps) {
  // The key makes React mount a new block when the record changes: going from 'a' to 'b' drops the
  // fold, the picked field and the grouping. Without an id the key stays the same and the state
  // outlives a change of row.
  return <FamilyBlock key={props.ficheId} {...props} />;
}

function FamilyBlock(props: LignesDeFamilleProps) {
  const { famille, row, regime, onCommit, relationAjout, disabled = false, actions, meta } = props;
  const t = useTranslate();
  const id = useId();
  const is_relations = famille === 'relations';
  // Read on mount only. Changing the prop later has no effect unless the record id changes too.
  const [grouped, set_grouped] = useState(props.groupedByDefault ?? is_relations);
  const [picked_key, set_picked_key] = useState<string | null>(null);
  const [grouping, set_grouping] = useState(props.modeRelationsInitial ?? 'type_relation');

  const fields = visible_fields(props.descriptors).filter((field) => field_family(field) === famille);
  // Two lists are kept on purpose: `fields` for the parts that resolve a field for the row
  // themselves, `members` for what is worked out here.
  const members = resolve_descriptors_for_row(fields, row);
  // Computed while unfolded as well, because the title band offers the grouped approval in both
  // states.
  const chips = bind_block_approvals(member_chips(famille, members, row), useApprobationRelations());
  const relations = is_relations ? group_relation_badges(fields, row) : undefined;
  // Looked up on each render instead of storing the descriptor, so a picked field that is hidden
  // or leaves the family falls back to the summary by itself.
  const picked = fields.find(({ key }) => key === picked_key);
  const can_add =
    !disabled && members.some((member) => can_add_in_family(member, row[member.key], onCommit !== undefined));
  // Relations count their badges, other families their chips. An empty family still has a summary
  // when something can be added, as the button to do so sits in it.
  const has_summary = relations
    ? relations.badges.length > 0 || relationAjout !== undefined
    : chips.length > 0 || can_add;
  // A folded family with no value and nothing to add shows its title band alone. Unfolded, the
  // body is present even if it is empty.
  const has_body = !grouped || picked !== undefined || has_summary;

  const body = useRef<HTMLDivElement>(null);
  const had_pick = useRef(false);
  // Acts only on the change from a picked field to none, which is why the previous state is kept
  // in a ref and updated after the test. On the first run there was no pick, so mounting never
  // moves the focus. If the user has already moved on to another control, the focus is not lost
  // and stays there.
  useEffect(() => {
    if (had_pick.current && picked_key === null && focus_is_lost()) focus_cell(body.current);
    had_pick.current = picked_key !== null;
  }, [picked_key]);

  // The id must match the `htmlFor` of the row below, which ties the label to its cell. The field
  // is resolved for the row here, so callers pass the unresolved one.
  const cell_props = (field: FieldDescriptor): FieldCellProps => ({
    id: `${id}-${field.key}`,
    place: 'inspector',
    descriptor: resolve_descriptor_for_row(field, row),
    value: field_value(field, row),
    onCommit: onCommit && ((value, seen) => onCommit(field.key, value, seen)),
  });

  function body_content(): ReactNode {
    // Relations come first because one table draws them folded and unfolded; just its mode
    // changes, for example from 'replie' to 'type_entite'.
    if (relations) {
      return (
        <RelationsTableau
          regroupement={relations}
          mode={grouped ? 'replie' : grouping}
          fallbackIcon={family_icon(famille)}
          limite={smallest_limit(members)}
          label={t('core.vertical_sheet.relations_table')}
          onRetirer={regime === 'creation' ? props.onRetirerRelation : undefined}
          disabled={disabled}
          plus={relationAjout && <RelationsFamilyAddButton relationAjout={relationAjout} disabled={disabled} />}
          sourceCell={(field) => <FieldCell {...cell_props(field)} />}
        />
      );
    }
    // Must be tested before `grouped`: the block is still folded while the picked field is edited.
    // Settling clears the pick, which brings the summary back and lets the effect above restore
    // the focus.
    if (picked) return <FieldCell {...cell_props(picked)} ouvreAuMontage onSettled={() => set_picked_key(null)} />;
    if (grouped) {
      const summary = { famille, row, disabled, sources: fields, canCommit: onCommit !== undefined };
      return <FamilySummaryCell {...summary} onPickField={set_picked_key} enveloppe />;
    }
    // Reading shows pairs of terms and definitions, hence a `dl`. A creation form holds labelled
    // inputs instead, so its rows go in a plain `div`; the `semantique` of each row has to agree
    // with this choice.
    const Grid = regime === 'creation' ? 'div' : 'dl';
    return (
      <Grid className={SHEET_GRID_CLASSES}>
        {fields.map((field) => (
          <SheetRow
            key={field.key}
            data-slot="ligne-de-famille"
            semantique={regime === 'creation' ? 'formulaire' : 'definition'}
            libelle={field.label}
            title={field.label}
            icone={column_icon(field)}
            htmlFor={`${id}-${field.key}`}
          >
            <FieldCell {...cell_props(field)} />
          </SheetRow>
        ))}
      </Grid>
    );
  }

  const FamilyIcon = family_icon(famille);
  const { label } = FIELD_FAMILIES[famille];
  return (
    <div data-slot={`lignes-de-famille-${famille}`} data-grouped={grouped}>
      <div
        data-slot="family-title"
        className={merge_classes(SECTION_BAND_CLASSES.rangee, 'flex flex-wrap items-center gap-x-2')}
      >
        <h3 className="flex min-w-0 grow">
          <button
            type="button"
            data-slot="family-toggle"
            aria-label={label}
            title={label}
            aria-expanded={!grouped}
            aria-controls={has_body ? `${id}-corps` : undefined}
            className={merge_classes(
              'flex min-h-[calc(var(--row-h)-1px)] min-w-0 grow items-center rounded-sm text-start outline-offset-1',
              SECTION_BAND_CLASSES.ecart,
              SECTION_BAND_CLASSES.survol,
            )}
            onClick={() => {
              // The pick is cleared along with the fold. Otherwise the editor of that one field
              // would remain in place of the unfolded rows, since a pick wins over the fold.
              set_picked_key(null);
              set_grouped(!grouped);
            }}
          >
            <FamilyIcon data-slot="family-icon" className={SECTION_BAND_CLASSES.icone} />
            <span className={SECTION_BAND_CLASSES.titre}>{label}</span>
            <Icon.ChevronDown
              data-slot="family-chevron"
              className={merge_classes(
                SECTION_BAND_CLASSES.fleche,
                'transition-transform duration-fast',
                grouped && '-rotate-90',
              )}
            />
          </button>
        </h3>
        {is_relations && !grouped && <GroupingSwitch value={grouping} onChange={set_grouping} />}
        {has_renderable_content(meta) && (
          <span data-slot="family-meta" className="text-meta text-text-secondary tabular-nums">
            {meta}
          </span>
        )}
        <div data-slot="family-actions" className="ms-auto flex shrink-0 items-center gap-1 empty:hidden">
          <ApprobationGroupee valeurs={chips} />
          {actions}
        </div>
      </div>
      {has_body && (
        <div
          ref={body}
          id={`${id}-corps`}
          data-slot={grouped ? 'family-body' : 'family-rows'}
          className={grouped || is_relations ? PADDED_BODY : TRANSPOSED_SHEET_CLASSES.conteneur}
        >
          {body_content()}
        </div>
      )}
    </div>
  );
}

/**
 * Holds no state of its own. The grouping lives in the block, so it is kept when the relations are
 * folded, which removes this menu, and unfolded again.
 */
function GroupingSwitch({
  value,
  onChange,
}: {
  value: RelationsGrouping;
  onChange: (value: RelationsGrouping) => void;
}) {
  const t = useTranslate();
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger
        data-slot="relations-mode-trigger"
        aria-label={t('core.common.label_detail', {
          label: t('core.vertical_sheet.group_by'),
          detail: t(GROUPING_LABELS[value]),
        })}
        className={merge_classes(
          'flex min-h-[calc(var(--row-h)-1px)] items-center gap-0.5 rounded-sm px-1 text-meta text-text-secondary',
          SECTION_BAND_CLASSES.survol,
        )}
      >
        {t(GROUPING_LABELS[value])}
        <Icon.ChevronDown className="size-3" />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start">
        <DropdownMenu.RadioGroup value={value}>
          {(['type_relation', 'type_entite'] as const).map((choice) => (
            <DropdownMenu.RadioItem key={choice} value={choice} onSelect={() => onChange(choice)}>
              {t(GROUPING_LABELS[choice])}
              <DropdownMenu.ItemIndicator />
            </DropdownMenu.RadioItem>
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}
