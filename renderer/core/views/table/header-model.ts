import type { Translate } from '#renderer/i18n/use-translate.ts';
import { collect_conditions } from '../model/filter-apply.ts';
import type { FieldDescriptor, FilterCondition, FilterTree, ReaderState, Row, SortSpec } from '../model/types.ts';
import type { TableSelection } from './table-selection.ts';
import type { InteractiveTableProps, TableColumnEntry } from './types.ts';
import type { ColumnResizer } from './use-column-widths.ts';

/** What the header row and its menus know of the table. */
export type HeaderModel = {
  table: InteractiveTableProps;
  columns: readonly TableColumnEntry[];
  visible: readonly FieldDescriptor[];
  stickyCount: number;
  adaptive: boolean;
  /** The fields with a condition directly under the root of the filter. */
  filteredKeys: ReadonlySet<string>;
  sorts: readonly SortSpec[];
  onSortsChange(sorts: SortSpec[]): void;
  /** Absent when rows cannot be selected. */
  selection?: TableSelection;
  resizer: ColumnResizer;
  onToggleGroup(key: string): void;
  hasActions: boolean;
  hasRows: boolean;
  /** In display order, without the rows of collapsed groups. */
  rows: readonly Row[];
};

/** The conditions on a field at any depth, finished or not. */
export function field_conditions(descriptor: FieldDescriptor, tree: FilterTree | undefined): FilterCondition[] {
  return tree ? collect_conditions([descriptor], tree, false).filter(({ field }) => field === descriptor.key) : [];
}

/** One description for each sorted member, such as "Statut, croissant, rang 2". */
export function sort_descriptions(t: Translate, members: readonly FieldDescriptor[], sorts: readonly SortSpec[]) {
  const text = sorts.length > 1 ? 'core.table_view.sort_description_rank' : 'core.table_view.sort_description';
  return members.flatMap(({ key, label }) => {
    const index = sorts.findIndex((sort) => sort.key === key);
    const direction = t(sorts[index]?.desc ? 'core.table_view.descending' : 'core.table_view.ascending');
    return index === -1 ? [] : t(text, { name: label, direction, rank: index + 1 });
  });
}

/** The worst state among the delegated readers that the current sorts and filter rely on. */
export function pending_reader_state(
  members: readonly FieldDescriptor[],
  sorts: readonly SortSpec[],
  tree: FilterTree | undefined,
): ReaderState | undefined {
  const states = members.flatMap((member) => {
    const reader = member.lectureGlobale;
    if (!reader) return [];
    const for_sort = sorts.some(({ key }) => key === member.key) ? [reader.etat({ type: 'tri' })] : [];
    const for_filter = field_conditions(member, tree)
      .filter(({ operator, value }) => operator === 'is_empty' || operator === 'is_not_empty' || value)
      .map((condition) => reader.etat({ type: 'filtre', condition }));
    return [...for_sort, ...for_filter];
  });
  const first = (statut: ReaderState['statut']) => states.find((state) => state.statut === statut);
  return first('echec') ?? first('partiel') ?? first('calcul');
}
