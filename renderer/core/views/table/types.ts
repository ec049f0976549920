import type { HTMLAttributes, ReactNode } from 'react';
import type { RelationInputDeclaration } from '../cells/cell-editors.tsx';
import type { GroupingSpec } from '../model/row-groups.ts';
import type {
  ColorRule,
  ColumnFormat,
  ColumnLayoutItem,
  FamilyColumnSizing,
  FieldDescriptor,
  FieldFamily,
  FilterTree,
  GroupGrain,
  Row,
  SortSpec,
  TableDisplay,
} from '../model/types.ts';

/** A named block of the saved column layout. */
export type ColumnGroup = { key: string; label: string };

export type FieldColumnEntry = {
  kind: 'field';
  descriptor: FieldDescriptor;
  display_format?: ColumnFormat;
  /** Set on the members of an expanded group; the first one carries the group's toggle. */
  expanded_from?: ColumnGroup & { is_first: boolean };
};

export type FamilyColumnEntry = {
  kind: 'family';
  famille: FieldFamily;
  descriptor: FieldDescriptor;
  sources: readonly FieldDescriptor[];
};

export type GroupColumnEntry = {
  kind: 'group';
  descriptor: FieldDescriptor;
  sources: readonly FieldDescriptor[];
  display_format?: ColumnFormat;
};

/** One displayed column: a field, the merged fields of a family, or the fields of a collapsed group. */
export type TableColumnEntry = FieldColumnEntry | FamilyColumnEntry | GroupColumnEntry;

/** Widths in px by column key. */
export type ColumnSizing = Readonly<Record<string, number>>;

export type PageSize = 50 | 100 | 'all';

export type TableServerPagination = {
  /** From 0. */
  pageIndex: number;
  pageSize: number;
  hasPrevious: boolean;
  hasNext: boolean;
  isFetching: boolean;
  onPrevious(): void;
  onNext(): void;
  /** Names the order that the server imposes. */
  orderLabel: string;
};

export type SelectionActions = {
  label: string;
  actions: readonly { id: string; label: string; run(ids: string[]): void }[];
  /** A last, non-interactive line of the menu. */
  hint?: string;
};

export type FilterValueOptions = (descriptor: FieldDescriptor) => readonly { value: string; label: string }[];

// Callbacks that receive a row are declared as methods, so that a screen may give them its own row type.

/** What every template is given. */
export type RowSource<Item extends Row = Row> = {
  descriptors: readonly FieldDescriptor[];
  data: readonly Item[];
  /** Must depend on the row alone. */
  getRowId(row: Item): string;
};

export type RowCallbacks<Item extends Row = Row> = {
  onOpenRow?(row: Item, options: { newTab: boolean }): void;
  /** The accessible name of the control that opens the row. */
  openRowLabel?(row: Item): string;
  onCommitCell?(row: Item, key: string, value: unknown): unknown;
};

/** What a data view hands unchanged to the interactive table, and to no other template. */
export type TableOnlyProps<Item extends Row = Row> = {
  /** Turns virtual rendering off. */
  renderAllRows?: boolean;
  rowIdentityLabel?(row: Item): string;
  /** False where `onOpenRow` shows the row in place: no button then offers a new tab. */
  opensTabs?: boolean;
  onDeleteRow?(row: Item): void;
  deleteRowLabel?(row: Item): string;
  rowActions?(row: Item): ReactNode;
  /** How many buttons `rowActions` draws at most; it sets the width of the actions column. */
  rowActionsCount?: number;
  /** The row shown in a preview. */
  activeRowId?: string | null;
  onActiveRowChange?(row: Item | null): void;
  onRowPointerEnter?(row: Item): void;
  onRowPointerLeave?(row: Item): void;
  onSelectionChange?(ids: string[]): void;
  selectionActions?: SelectionActions;
  rowSelectionEnabled?: boolean;
  /** Declarations for the relation editor, by the key of the field that it edits. */
  relation_inputs?: Readonly<Record<string, RelationInputDeclaration>>;
  /** `shown`: the rows as the user sees them, in order. */
  columnMenuExtras?(column_key: string, shown: readonly Item[]): ReactNode;
  /** Shown at the end of the table's own toolbar. */
  actions?: ReactNode;
  columnSizing?: ColumnSizing;
  onColumnSizingChange?(sizing: ColumnSizing): void;
  familyColumnSizing?: FamilyColumnSizing;
  onFamilyColumnSizingChange?(sizing: FamilyColumnSizing): void;
  column_layout?: readonly ColumnLayoutItem[] | null;
  /** Field families are merged only in a table of kind "entites". */
  typeDeTable?: string;
  expandedFieldFamilies?: readonly FieldFamily[];
  defaultExpandedFieldFamilies?: readonly FieldFamily[];
  unmergedFieldKeys?: readonly string[];
  hiddenIconFieldKeys?: readonly string[];
  /** The field whose column takes the free width. */
  elasticColumn?: string;
  /** Those of the widths in `columnSizing` that nobody has chosen: such a column grows to its content where there is room. */
  declaredSizing?: ColumnSizing;
  /** Counts fields: a merged column counts as many as it holds. */
  stickyColumnCount?: number;
  onStickyColumnCountChange?(count: number): void;
  onFilterTreeChange?(tree: FilterTree): void;
  filterValueOptions?: FilterValueOptions;
  onSortsChange?(sorts: SortSpec[]): void;
  onHideColumn?(key: string): void;
  /** Reports the displayed rows whose id is a UUID, whenever their ids or statuses change. */
  onPageRowsChange?(ids: string[], rows: Item[]): void;
  pageSize?: PageSize;
  onPageSizeChange?(size: PageSize): void;
  pageIndex?: number;
  onPageIndexChange?(index: number): void;
  colorRules?: readonly ColorRule[];
};

export type InteractiveTableProps<Item extends Row = Row> = RowSource<Item> &
  RowCallbacks<Item> &
  TableOnlyProps<Item> & {
    /** Spreads the available width over the columns. */
    largeurs_adaptatives?: boolean;
    emptyLabel?: string;
    emptyFilterLabel?: string;
    emptyDescription?: ReactNode;
    emptyCta?: ReactNode;
    /** A quick search kept by the caller; it replaces the text of the table's own toolbar. */
    globalFilter?: string;
    showToolbar?: boolean;
    /** A single grouping level over all rows: it turns paging off, which `groupSpecs` does not. */
    groupDescriptor?: FieldDescriptor | null;
    groupGrain?: GroupGrain;
    groupInterval?: number | null;
    groupSpecs?: readonly GroupingSpec[];
    /** Shown and edited in the header. The caller has already applied it to `data`. */
    filterTree?: FilterTree;
    sorts?: readonly SortSpec[];
    tableDisplay?: TableDisplay;
    serverPagination?: TableServerPagination;
  };

export type ConsultationColumn<Item extends Row = Row> = {
  key: string;
  label: string;
  /** Returning nothing leaves the entry out of the stacked layout. */
  render(row: Item): ReactNode;
  /** In the stacked layout the label is hidden, and entries flow side by side when all are compact. */
  compact?: boolean;
  alignRight?: boolean;
  /** This column names the row. */
  rowHeader?: boolean;
  cellClassName?: string;
};

export type ConsultationRowAttributes = HTMLAttributes<HTMLElement> & {
  [name: `data-${string}`]: string | number | boolean | undefined;
};

/** A light, read-only table whose cells the caller draws. */
export type ConsultationSpec<Item extends Row = Row> = {
  caption: string;
  /** "vertical" stacks each row as a definition list. */
  layout?: 'vertical' | 'table';
  columns: readonly ConsultationColumn<Item>[];
  rowAttributes?(row: Item): ConsultationRowAttributes;
  renderRowDetail?(row: Item): ReactNode;
};
