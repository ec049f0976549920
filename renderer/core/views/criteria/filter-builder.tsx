import { useLayoutEffect, useRef } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnouncer } from '#renderer/ui/announcer.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { start_pointer_reorder } from '#renderer/ui/pointer-reorder.ts';
import {
  add_filter_node,
  count_filter_nodes,
  FILTER_TREE_MAX_DEPTH,
  FILTER_TREE_MAX_NODES,
  is_filter_group,
  new_condition_id,
  new_group_id,
  remove_filter_node,
  reorder_filter_node,
  set_group_conjunction,
  update_filter_condition,
} from '../model/filter-tree.ts';
import type { FieldDescriptor, FilterConjunction, FilterGroup, FilterNode, FilterTree } from '../model/types.ts';
import {
  AddCriterionButton,
  CRITERION_LINE_CLASSES,
  CriteriaList,
  CriteriaScroller,
  CriterionDragHandle,
  EmptyCriteria,
  RemoveCriterionButton,
} from './criterion-line.tsx';
import { blank_condition, FilterConditionRow } from './filter-condition-row.tsx';
import type { ValueOptionsFor } from './filter-value-editor.tsx';
import { ChoicePicker } from './picker-trigger.tsx';

export type FilterBuilderProps = {
  /** The first one is the field of every new condition. */
  candidates: readonly FieldDescriptor[];
  filterTree: FilterTree;
  onFilterTreeChange: (tree: FilterTree) => void;
  valueOptionsFor?: ValueOptionsFor;
  allowGroups?: boolean;
  allowedConjunctions?: readonly FilterConjunction[];
};

const FILTER_CONJUNCTIONS: readonly FilterConjunction[] = ['and', 'or', 'not'];

const CONJUNCTION_LABELS = {
  and: 'core.filter_builder.conjunction_and',
  or: 'core.filter_builder.conjunction_or',
  not: 'core.filter_builder.conjunction_not',
} as const;

const CONJUNCTION_PREFIXES = {
  and: 'core.filter_builder.and',
  or: 'core.filter_builder.or',
  not: 'core.filter_builder.not',
} as const;

/** From this depth on, the column of the prefix words is narrower. */
const DENSE_PREFIX_DEPTH = 3;

/** Edits nested groups of conditions. Unfinished conditions are kept: the view ignores them. */
export function FilterBuilder(props: FilterBuilderProps) {
  const t = useTranslate();
  const announce = useAnnouncer();

  // A drag outlives the render in which it began.
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });

  function place(moved_id: string, target_id: string, before: boolean) {
    const { filterTree, onFilterTreeChange } = latest.current;
    const reordered = reorder_filter_node(filterTree, moved_id, target_id, before);
    if (reordered === filterTree) return;
    onFilterTreeChange(reordered);
    announce(t('core.filter_builder.condition_moved'));
  }

  const is_full = count_filter_nodes(props.filterTree) >= FILTER_TREE_MAX_NODES;
  return (
    <div data-slot="filter-builder" className="flex min-w-0 flex-col gap-2">
      <h3 className="text-meta text-text-secondary uppercase tracking-wide">{t('core.filter_builder.filters')}</h3>
      <CriteriaScroller>
        <FilterGroupEditor builder={props} group={props.filterTree} depth={0} isFull={is_full} onPlace={place} />
      </CriteriaScroller>
    </div>
  );
}

type FilterGroupEditorProps = {
  builder: FilterBuilderProps;
  group: FilterGroup;
  depth: number;
  isFull: boolean;
  onPlace: (moved_id: string, target_id: string, before: boolean) => void;
};

function FilterGroupEditor(props: FilterGroupEditorProps) {
  const { builder, group, depth, isFull, onPlace } = props;
  const { candidates, filterTree: tree, onFilterTreeChange: change, allowGroups = true } = builder;
  const t = useTranslate();
  const blank = blank_condition(candidates[0]);
  const total = group.children.length;
  const add = (node: FilterNode) => change(add_filter_node(tree, group.id, node));
  const full = isFull ? t('core.filter_builder.full') : undefined;

  const footer = (
    <>
      <AddCriterionButton
        label={t('core.filter_builder.add_filter')}
        obstacle={full ?? (blank ? undefined : t('core.filter_builder.no_property'))}
        onAdd={() => blank && add({ id: new_condition_id(), ...blank })}
      />
      {allowGroups && depth < FILTER_TREE_MAX_DEPTH - 1 && (
        <AddCriterionButton
          label={t('core.filter_builder.add_group')}
          obstacle={full}
          onAdd={() => add({ id: new_group_id(), conjunction: 'and', children: [] })}
        />
      )}
    </>
  );

  return (
    <CriteriaList data-slot="filter-group" data-depth={depth} footer={footer} className={group_frame_classes(depth)}>
      <div className={CRITERION_LINE_CLASSES}>
        <ConjunctionPicker
          conjunction={group.conjunction}
          allowed={builder.allowedConjunctions ?? FILTER_CONJUNCTIONS}
          onChange={(conjunction) => change(set_group_conjunction(tree, group.id, conjunction))}
        />
        {depth > 0 && (
          <RemoveCriterionButton
            label={t('core.filter_builder.remove_group')}
            onRemove={() => change(remove_filter_node(tree, group.id))}
          />
        )}
      </div>
      {total === 0 && <EmptyCriteria>{t('core.filter_builder.no_filter')}</EmptyCriteria>}
      {group.children.map((child, index) => (
        <div key={child.id} data-filter-key={child.id} className="flex items-start gap-2">
          <div className="flex h-[max(var(--row-h),24px)] shrink-0 items-center gap-1">
            <CriterionDragHandle
              label={t('core.filter_builder.reorder_row', { position: index + 1, total })}
              enabled={total > 1}
              onPointerDown={(event) =>
                start_pointer_reorder(event, { key: child.id, datasetKey: 'filterKey', place: onPlace })
              }
              onMove={(offset) => {
                const sibling = group.children[index + offset];
                if (sibling) onPlace(child.id, sibling.id, offset < 0);
              }}
            />
            <span
              aria-hidden="true"
              className={merge_classes(
                'flex justify-end text-small text-text-secondary',
                depth < DENSE_PREFIX_DEPTH ? 'w-[2.75rem]' : 'w-[2rem] text-meta',
              )}
            >
              {t(index === 0 ? 'core.filter_builder.where' : CONJUNCTION_PREFIXES[group.conjunction])}
            </span>
          </div>
          {is_filter_group(child) ? (
            <FilterGroupEditor {...props} group={child} depth={depth + 1} />
          ) : (
            <FilterConditionRow
              condition={child}
              candidates={candidates}
              valueOptionsFor={builder.valueOptionsFor}
              onChange={(changes) => change(update_filter_condition(tree, child.id, changes))}
              onRemove={() => change(remove_filter_node(tree, child.id))}
            />
          )}
        </div>
      ))}
    </CriteriaList>
  );
}

/** Neighbouring levels differ in their fill. */
function group_frame_classes(depth: number): string | undefined {
  if (depth === 0) return undefined;
  return merge_classes(
    'grow rounded-md border p-2',
    depth % 2 === 1 ? 'border-accent/25 bg-accent-subtle/50' : 'border-border-subtle bg-surface-raised',
  );
}

type ConjunctionPickerProps = {
  conjunction: FilterConjunction;
  onChange: (conjunction: FilterConjunction) => void;
  allowed: readonly FilterConjunction[];
};

function ConjunctionPicker({ conjunction, onChange, allowed }: ConjunctionPickerProps) {
  const t = useTranslate();
  const label = t(CONJUNCTION_LABELS[conjunction]);
  const offered = FILTER_CONJUNCTIONS.filter((value) => allowed.includes(value));
  if (offered.length <= 1) return <span className="text-small text-text-secondary">{label}</span>;
  return (
    <ChoicePicker
      options={offered.map((value) => ({ value, label: t(CONJUNCTION_LABELS[value]) }))}
      value={conjunction}
      onChange={onChange}
      label={label}
      ariaLabel={t('core.filter_builder.conjunction_named', { name: label })}
      className="grow"
    />
  );
}
