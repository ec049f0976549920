/*
 * Draws the relations of one record as chips, either as one list cut to a few lines or as groups
 * under a title. Rows that come without a prepared grouping are first turned into badges, with the
 * proposals in front. One chip function is then handed to whichever layout the mode picks, so a
 * badge follows the same rules in all of them. Each chip looks up the approvals in its context and
 * offers one removal button per relation type it carries. A removal only calls back to the caller,
 * who must pass a new list for the chip to go.
 */
import { type ReactNode, useId, useRef, useState } from 'react';
import type { RelationStatus } from '#contract/directory/relation-reads.ts';
import { bind_block_approval, useApprobationRelations } from '#renderer/core/views/cells/approval-context.ts';
import { force_focus } from '#renderer/core/views/cells/cell-focus.ts';
import { CHIP_PREFIX_SEPARATOR } from '#renderer/core/views/cells/cell-rules.ts';
import { ProvenanceChip } from '#renderer/core/views/cells/provenance-chip.tsx';
import { ProvenanceMarker } from '#renderer/core/views/cells/provenance-marker.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { nature_icon } from '#renderer/manifest/runtime/natures.ts';
import { BADGE_BASE_CLASSES, badge_size_classes } from '#renderer/ui/badge-tones.ts';
import { Button } from '#renderer/ui/button.tsx';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Tag } from '#renderer/ui/tag.tsx';
import type { RelationBadge, RelationBadgeGroup, RelationBadgeGrouping } from './relation-badges.ts';
import { proposed_relation_provenance } from './relation-cells.ts';
import { useBadgeLines } from './use-badge-lines.ts';

/** One relation of one type. */
export type RelationEntry = {
  type: string;
  cible_id: string;
  libelle: string;
  nature: string;
  table_id?: string;
  /** False: drawn as a plain value. */
  typee: boolean;
  /** All relation ids of the chip, whatever their type. To remove one relation, use its type and target. */
  relation_ids: readonly string[];
  /**
   * Used only when `status` is 'proposed': these ids then make up the provenance that is bound to
   * the approvals.
   */
  ids_proposees: readonly string[];
  status: RelationStatus;
};

export type RelationsGrouping = 'type_relation' | 'type_entite';

export type RelationsTableauProps = {
  /**
   * Wins over `rangees` whenever it is given, even when it holds no badge at all.
   */
  regroupement?: RelationBadgeGrouping;
  /** Used without `regroupement`; only the collapsed mode shows them. */
  rangees?: readonly RelationEntry[];
  /**
   * Collapsed when left out. 'type_relation' also draws the entity groups flagged
   * `source_non_arete`, ahead of the relation type groups.
   */
  mode?: 'replie' | RelationsGrouping;
  fallbackIcon?: GlyphComponent | null;
  /** The add control. */
  plus?: ReactNode;
  /** The back end cut the list at this many relations. */
  limite?: number;
  label?: string;
  /**
   * Called once per press, with the fields of the chip and the one type whose button was pressed.
   * Without this callback no chip has a removal button.
   */
  onRetirer?: (relation: RelationEntry) => void;
  disabled?: boolean;
  /** In the grouped modes, draws the editable cell of a field of plain values in place of its chips. */
  sourceCell?: (descriptor: FieldDescriptor) => ReactNode;
};

/**
 * Spread on the collapsed list and on the list of each group, so that both wrap alike and can be
 * found by the same attribute. The outline is off because the collapsed list receives the focus
 * from code.
 */
const BADGE_LIST = { 'data-badges-liste': '', className: 'flex min-w-0 flex-wrap items-start gap-1 outline-none' };

/**
 * Gives plain rows the shape of a prepared grouping. Proposed rows rank 0 and the others 1, and
 * the sort is stable: approved A, proposed B, approved C come out as B, A, C.
 */
export function badges_from_rows(rows: readonly RelationEntry[]): RelationBadgeGrouping {
  const rank = ({ status }: RelationEntry) => (status === 'proposed' ? 0 : 1);
  // The spread copies the rows, so the caller's array keeps its order. The index in `cle` keeps
  // the React keys distinct when two rows have the same type and target. An empty type gives an
  // empty `types`, hence a chip without type text or removal button.
  const badges = [...rows]
    .sort((a, b) => rank(a) - rank(b))
    .map(({ type, typee, ...relation }, index) => ({
      ...relation,
      cle: `${type}:${relation.cible_id}:${index}`,
      types: type ? [type] : [],
      source_non_arete: !typee,
    }));
  // No groups are worked out from rows, so the grouped modes have nothing to draw from `rangees`.
  return { badges, par_type_relation: [], par_type_entite: [] };
}

/** The relations of one record as chips: cut to three lines, or grouped by relation type or by entity type. */
export function RelationsTableau(props: RelationsTableauProps) {
  const { regroupement, rangees = [], mode = 'replie', plus, limite, label, sourceCell } = props;
  const t = useTranslate();
  const { badges, par_type_relation, par_type_entite } = regroupement ?? badges_from_rows(rangees);
  const by_entity = mode === 'type_entite';
  // Passes all the props on, so that a chip gets the callback, the fallback icon and the disabled
  // flag. `mode` is set again after them because its default was applied above and `props` may not
  // hold it.
  const chip = (badge: RelationBadge) => <BadgeChip key={badge.cle} {...props} mode={mode} badge={badge} />;

  const field_groups = par_type_entite
    .filter((group) => by_entity || group.source_non_arete)
    .map((group) => {
      // Only groups flagged `source_non_arete` may have an editable cell. When `sourceCell` is
      // missing or returns nothing, the group falls back to its chips.
      const cell = group.source_non_arete && sourceCell?.(group.descriptor);
      const contents = cell
        ? [
            <div key="cell" className="w-full">
              {cell}
            </div>,
          ]
        : group.badges.map(chip);
      // By entity, the add control stands in the title line of each group that holds relations.
      // The other modes draw it once, at the bottom.
      return <RelationsGroup key={group.cle} groupe={group} badges={contents} plus={!group.source_non_arete && plus} />;
    });

  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of chips, not of form fields
    <div role="group" data-slot="relations-tableau" aria-label={label} className="flex min-w-0 flex-col gap-1">
      {mode === 'replie' ? <CollapsedList badges={badges} chip={chip} /> : field_groups}
      {mode === 'type_relation' &&
        par_type_relation.map((group) => (
          <RelationsGroup key={group.cle} groupe={group} badges={group.badges.map(chip)} />
        ))}
      {limite !== undefined && (
        <span
          title={t('core.chip_overflow.limited_more', { count: limite })}
          className="self-start text-meta text-text-secondary"
        >
          {`${limite}+`}
        </span>
      )}
      {!by_entity && plus && <div className="flex justify-end">{plus}</div>}
    </div>
  );
}

/**
 * `useBadgeLines` splits the badges into those to draw and those that the button only counts. Its
 * last argument turns false on expansion, and nothing here sets it back: the list stays open until
 * it is unmounted.
 */
function CollapsedList({
  badges,
  chip,
}: {
  badges: readonly RelationBadge[];
  chip: (badge: RelationBadge) => ReactNode;
}) {
  const t = useTranslate();
  const list = useRef<HTMLDivElement>(null);
  const [expanded, set_expanded] = useState(false);
  const [visible, hidden] = useBadgeLines(list, badges, !expanded);

  function expand() {
    set_expanded(true);
    // The button is about to disappear, so the focus moves to the list.
    if (list.current) force_focus(list.current);
  }

  return (
    <div ref={list} data-slot="relations-badges" {...BADGE_LIST}>
      {visible.map(chip)}
      {badges.length === 0 && <NoRelation />}
      {hidden.length > 0 && (
        <button
          type="button"
          data-slot="relations-plus-autres"
          onClick={expand}
          className={merge_classes(
            BADGE_BASE_CLASSES,
            badge_size_classes('compact'),
            'cursor-pointer border-border-strong text-text-secondary hover:bg-accent-subtle hover:text-text-primary',
          )}
        >
          {t('core.vertical_sheet.more_others', { count: hidden.length })}
        </button>
      )}
    </div>
  );
}

export type RelationsGroupProps = { groupe: RelationBadgeGroup; badges: readonly ReactNode[]; plus?: ReactNode };

/**
 * The visible title also names the group for assistive tools. Its id comes from `useId`, so two
 * groups with the same title on a page do not clash. Without badges the group keeps its title and
 * shows a dash.
 */
export function RelationsGroup({ groupe, badges, plus }: RelationsGroupProps) {
  const title_id = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of chips, not of form fields
    <div role="group" aria-labelledby={title_id} data-slot="relations-groupe" className="flex min-w-0 flex-col">
      <div className="flex min-h-(--ibtn-sm-size) items-center justify-between gap-2 text-meta text-text-secondary">
        <span id={title_id} className="min-w-0 wrap-anywhere">
          {groupe.libelle}
        </span>
        {plus}
      </div>
      <div {...BADGE_LIST}>{badges.length > 0 ? badges : <NoRelation />}</div>
    </div>
  );
}

function NoRelation() {
  return (
    <span data-slot="relations-vide" className="text-small text-text-secondary">
      —
    </span>
  );
}

type BadgeChipProps = Pick<RelationsTableauProps, 'mode' | 'fallbackIcon' | 'onRetirer' | 'disabled'> & {
  badge: RelationBadge;
};

function BadgeChip({ badge, mode, fallbackIcon, onRetirer, disabled = false }: BadgeChipProps) {
  const t = useTranslate();
  const approvals = useApprobationRelations();
  // What is left in `relation` after this split lacks just `type` and `typee` to be a
  // `RelationEntry`, which is how the removal below builds its argument.
  const { cle: _, types, source_non_arete, ...relation } = badge;
  const { libelle, nature, status, ids_proposees } = relation;

  // Under the title of a relation type the type would be said twice, so the chip shows the label
  // alone. In the other modes, the label Acme with the types cite and loue reads as Acme, the
  // separator, then "cite, loue".
  const names_types = mode !== 'type_relation' && types.length > 0;
  const text = names_types ? `${libelle}${CHIP_PREFIX_SEPARATOR}${types.join(', ')}` : libelle;
  // Grouped by entity, or for a plain value, there is no icon at all. Otherwise the fallback is
  // used only when the nature has none.
  const icon = mode === 'type_entite' || source_non_arete ? null : (nature_icon(nature) ?? fallbackIcon);
  const proposed = status === 'proposed';
  // Left undefined for any status but 'proposed'. This value decides below whether the tag is
  // wrapped with its approval marker or drawn bare.
  const provenance = proposed ? bind_block_approval(proposed_relation_provenance(ids_proposees), approvals) : undefined;
  // A plain value is not a relation, and a badge without types has no type to name in the request,
  // so neither gets a button even when the callback is there.
  const removable = onRetirer !== undefined && !source_non_arete && types.length > 0;

  // Built once because it is drawn in either branch below. The title holds the whole text, which
  // the label may truncate.
  const tag = (
    <Tag
      size="compact"
      icon={icon}
      state={proposed ? 'proposed' : undefined}
      title={text}
      className="max-w-max flex-[1_1_12ch]"
    >
      <span className="truncate leading-chrome">{text}</span>
    </Tag>
  );
  return (
    <span
      data-slot="relation-badge"
      className={`flex min-w-0 max-w-max flex-wrap items-center gap-0.5 ${removable ? 'flex-auto' : 'flex-[1_1_12ch]'}`}
    >
      {provenance ? (
        <ProvenanceChip
          provenance={provenance}
          libelle={text}
          gestes={<ProvenanceMarker provenance={provenance} libelle={text} sans_bulle />}
        >
          {tag}
        </ProvenanceChip>
      ) : (
        tag
      )}
      {removable && (
        <span data-slot="relation-retraits" className="inline-flex gap-1">
          {types.map((type) => {
            // Names both the type and the target, so that the buttons of a chip with two types can
            // be told apart.
            const name = t('core.vertical_sheet.remove_relation', { type, name: libelle });
            // `relation_ids` still covers all the types of the chip here; only `type` says which
            // relation was meant. `typee` is true because `removable` has ruled out plain values.
            const remove = () => onRetirer({ ...relation, type, typee: true });
            return (
              <Button key={type} variant="icon" aria-label={name} tooltip={name} disabled={disabled} onClick={remove}>
                <Icon.X />
              </Button>
            );
          })}
        </span>
      )}
    </span>
  );
}
