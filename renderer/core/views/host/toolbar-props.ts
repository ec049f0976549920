import type { ReactNode } from 'react';
import type { ViewRef } from '#renderer/manifest/runtime/object-actions.ts';
import type { ColumnsPanelInputs } from '../columns/columns-model.ts';
import type {
  CalendarGrain,
  ColorRule,
  FieldDescriptor,
  FilterTree,
  GroupSpec,
  SortSpec,
  StatAggregate,
  ViewTemplate,
} from '../model/types.ts';
import type { FilterValueOptions } from '../table/types.ts';

type Candidates = readonly FieldDescriptor[];
type KeyHandler = (key: string | null) => void;

/** Each handler receives the whole new value. A section whose handler is absent is not offered. */
export type ViewToolbarProps = Omit<ColumnsPanelInputs, 'announce' | 'read_only' | 'read_only_message'> & {
  view_ref?: ViewRef;
  viewName?: ReactNode;
  /** Offers nothing but a flat list of conditions, for a filter that the server evaluates. */
  filterOnly?: boolean;

  template: ViewTemplate;
  availableTemplates: readonly ViewTemplate[];
  onTemplateChange: (template: ViewTemplate) => void;
  globalFilter: string;
  onGlobalFilterChange: (text: string) => void;
  initial_columns_open?: boolean;

  filterCandidates?: Candidates;
  filterTree?: FilterTree;
  onFilterTreeChange?: (tree: FilterTree) => void;
  filterValueOptions?: FilterValueOptions;

  pivotCandidates?: Candidates;
  pivotKey?: string | null;
  onPivotChange?: (key: string) => void;
  calendarGrain?: CalendarGrain;
  onCalendarGrainChange?: (grain: CalendarGrain) => void;
  groupCandidates?: Candidates;
  groupRules?: readonly GroupSpec[];
  onGroupRulesChange?: (rules: GroupSpec[]) => void;

  axisCandidates?: Candidates;
  measureCandidates?: Candidates;
  splitCandidates?: Candidates;
  chartXKey?: string | null;
  onChartXKeyChange?: KeyHandler;
  chartCategoryKey?: string | null;
  onChartCategoryKeyChange?: KeyHandler;
  chartMeasureKeys?: readonly string[];
  onChartMeasureKeysChange?: (keys: string[]) => void;
  chartSplitKey?: string | null;
  onChartSplitKeyChange?: KeyHandler;
  statMeasureKey?: string | null;
  onStatMeasureKeyChange?: KeyHandler;
  statAggregate?: StatAggregate;
  onStatAggregateChange?: (aggregate: StatAggregate) => void;

  sortCandidates?: Candidates;
  sorts?: readonly SortSpec[];
  onSortsChange?: (sorts: SortSpec[]) => void;
  colorRuleCandidates?: Candidates;
  onColorRulesChange?: (rules: ColorRule[]) => void;

  /** Placed among the tools; the trash and the primary action are at the far end. */
  directActions?: ReactNode;
  trashAction?: ReactNode;
  primaryAction?: ReactNode;
  /** Adds "Graphe" to the layout menu. */
  onOpenGraph?: () => void;
};
