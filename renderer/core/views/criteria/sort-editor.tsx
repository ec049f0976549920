/*
 * Edits the list of sorts, one line per sort, in order of priority. The sorts come in through
 * props and no copy is edited here: adding a line calls onSortsChange directly, while replacing,
 * moving and removing go through the lines of useOrderedLines. Both paths start from the active
 * sorts, those whose field is still a candidate. A field is offered to a line only if no other
 * line uses it, which lets the field key identify the line.
 */
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnouncer } from '#renderer/ui/announcer.ts';
import { find_field } from '../model/field-descriptor.ts';
import { is_date_type, sort_direction_labels } from '../model/field-types.ts';
import { MAX_SORTS } from '../model/sorting.ts';
import type { FieldDescriptor, SortSpec } from '../model/types.ts';
import {
  AddCriterionButton,
  CRITERION_LINE_CLASSES,
  CriteriaList,
  CriteriaScroller,
  CriterionDragHandle,
  EmptyCriteria,
  RemoveCriterionButton,
} from './criterion-line.tsx';
import { FieldPicker } from './field-picker.tsx';
import { useOrderedLines } from './line-order.ts';
import { ChoicePicker, CriterionRankLabel } from './picker-trigger.tsx';
import { active_criteria, field_type_hint, free_fields } from './ranked-fields.ts';

export type SortEditorProps = {
  candidates: readonly FieldDescriptor[];
  sorts: readonly SortSpec[];
  onSortsChange: (sorts: SortSpec[]) => void;
};

const DIRECTIONS = ['asc', 'desc'] as const;

export function SortEditor({ candidates, sorts, onSortsChange }: SortEditorProps) {
  const t = useTranslate();
  const announce = useAnnouncer();
  // The edits below must build on this list and not on sorts, or a sort that has no visible line
  // would be handed back with them.
  const active = active_criteria(sorts, candidates);
  const lines = useOrderedLines({
    items: active,
    onChange: onSortsChange,
    datasetKey: 'sortKey',
    // A key can serve as marker because the pickers and the add button offer unused fields. It has
    // to match the data-sort-key attribute set on the line below.
    markerOf: ({ key }) => key,
    onMoved: ({ key }, position, total) =>
      announce(t('core.view_toolbar.sort_moved', { name: find_field(candidates, key)?.label ?? key, position, total })),
  });

  // The first free field in candidate order: with fee, due and title as candidates and a sort on
  // fee, it is due. It is undefined once MAX_SORTS is reached or no field is free, and the list
  // then has no add button.
  const next_field = active.length < MAX_SORTS ? free_fields(candidates, active)[0] : undefined;
  const footer = next_field && (
    <AddCriterionButton
      label={t('core.view_toolbar.add_sort')}
      onAdd={() => onSortsChange([...active, default_sort(next_field)])}
    />
  );

  return (
    <CriteriaScroller>
      <CriteriaList role="group" aria-label={t('core.view_toolbar.sort_by')} footer={footer}>
        {lines.length === 0 && <EmptyCriteria>{t('core.view_toolbar.no_active_sort')}</EmptyCriteria>}
        {lines.map(({ item: { key, desc }, ...line }, index) => {
          const field = find_field(candidates, key);
          // The active sorts were filtered with the same lookup, so this mainly tells the type
          // checker that field exists.
          if (!field) return null;
          const name = field.label;
          const labels = sort_direction_labels(field.type);
          const direction = desc ? 'desc' : 'asc';
          return (
            <div
              key={line.id}
              data-slot="sort-rank"
              data-rank={index + 1}
              data-sort-key={key}
              className={CRITERION_LINE_CLASSES}
            >
              <CriterionDragHandle
                label={t('core.view_toolbar.reorder_sort_named', { name })}
                enabled={lines.length > 1}
                onPointerDown={line.start_drag}
                onMove={line.move}
              />
              <CriterionRankLabel label={t(index === 0 ? 'core.view_toolbar.sort_by' : 'core.view_toolbar.then_by')} />
              <FieldPicker
                candidates={free_fields(candidates, active, key)}
                value={key}
                hint={field_type_hint}
                onChange={(chosen_key) => {
                  // The picker also lists the line's own field, but this lookup leaves it out.
                  // Choosing the same field again therefore finds nothing and keeps the direction:
                  // a due date set to ascending is not reset to descending.
                  const chosen = find_field(free_fields(candidates, active), chosen_key);
                  if (chosen) line.replace(default_sort(chosen));
                }}
                className="w-[13rem] shrink-0 grow"
              />
              <ChoicePicker
                options={DIRECTIONS.map((value) => ({ value, label: labels[value] }))}
                value={direction}
                onChange={(chosen) => line.replace({ key, desc: chosen === 'desc' })}
                label={labels[direction]}
                ariaLabel={t('core.view_toolbar.sort_order_named', { name, direction: labels[direction] })}
                heading={t('core.view_toolbar.order')}
                className="min-w-[9.5rem] shrink-0"
              />
              <RemoveCriterionButton
                label={t('core.view_toolbar.remove_sort_named', { name })}
                title={t('core.view_toolbar.remove_this_sort')}
                onRemove={line.remove}
              />
            </div>
          );
        })}
      </CriteriaList>
    </CriteriaScroller>
  );
}

/** Dates start with the most recent. */
function default_sort({ key, type }: FieldDescriptor): SortSpec {
  // A due date gives desc true and a fee gives desc false. This applies to added lines and to
  // lines whose field changes, so a direction chosen for the former field is not carried over.
  return { key, desc: is_date_type(type) };
}
