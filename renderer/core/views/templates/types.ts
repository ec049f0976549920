import type { ReactNode } from 'react';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import type { StatResult } from '../model/stat.ts';
import type {
  CalendarGrain,
  ColumnVisibility,
  FieldDescriptor,
  FilterTree,
  GroupGrain,
  GroupSpec,
  Row,
  SortSpec,
  StatAggregate,
  TableDisplay,
  ViewSettings,
  ViewTemplate,
} from '../model/types.ts';
import type {
  ConsultationSpec,
  RowCallbacks,
  RowSource,
  TableOnlyProps,
  TableServerPagination,
} from '../table/types.ts';
import type { RowActions } from './use-row-actions.ts';

type ChartKeys = {
  chartXKey: string | null;
  chartCategoryKey: string | null;
  chartMeasureKeys: readonly string[];
  chartSplitKey: string | null;
};

/** Any other tone is accepted and gets no colour of its own. */
export type StatTone = 'success' | 'warning' | 'neutral' | (string & {});

type StatSettings = {
  statMeasureKey: string | null;
  statAggregate: StatAggregate;
  /** Replaces the line under the figure, its tone, or both. */
  statCaption?: (stat: StatResult) => { detail?: string | null; tone?: StatTone } | null | undefined;
};

/** Lists and maps should keep their identity between renders: rows are prepared again when one changes. */
export type DataViewBodyProps<Item extends Row = Row> = Omit<RowSource<Item>, 'data'> &
  RowCallbacks<Item> &
  TableOnlyProps<Item> &
  Partial<ChartKeys & StatSettings> & {
    /** Absent while the first read runs. */
    data?: readonly Item[];
    template?: ViewTemplate;
    isLoading?: boolean;
    isError?: boolean;
    errorMessage?: string | null;
    onRetry?(): void;
    loadingLabel?: string | MessageDescriptor;
    /** The `data-slot` of the loading element. */
    loadingSlot?: string;
    errorTitle?: string | MessageDescriptor;
    emptyTitle?: string | MessageDescriptor;
    emptyDescription?: ReactNode;
    emptyCta?: ReactNode;
    /** Shown when there are rows, but the filter keeps none. */
    emptyFilterTitle?: string;
    /** Shown when the filter or the quick search keeps none. */
    emptyFilterLabel?: string;
    /** The host's quick search. Without it the table shows a search field of its own. */
    globalFilter?: string;
    filterTree?: FilterTree;
    /** Evaluated in place of `filterTree`, which stays the one shown and edited. */
    filterTreeForEvaluation?: FilterTree;
    sorts?: readonly SortSpec[];
    groupRules?: readonly GroupSpec[];
    pivotKey?: string | null;
    calendarGrain?: CalendarGrain;
    /** Forces the light, read-only table. */
    consultation?: ConsultationSpec<Item>;
    /** Forces the table; the server has filtered and ordered the rows. */
    serverPagination?: TableServerPagination;
    /** Absent or null: as set in the appearance preferences. */
    tableDisplay?: TableDisplay | null;
    columnVisibility?: ColumnVisibility;
    columnOrder?: readonly string[];
  };

export type DataViewProps<Item extends Row = Row> = DataViewBodyProps<Item> & { settings?: ViewSettings };

type Rows = Pick<RowSource, 'descriptors' | 'data'>;
type OpenableRows = RowSource & Omit<RowCallbacks, 'onCommitCell'> & { emptyFilterLabel?: string };

type CardRows = OpenableRows & RowActions & { active_id?: string | null };

export type KanbanViewProps = CardRows & { pivotKey: string | null };

export type GalleryViewProps = CardRows & {
  groupDescriptor?: FieldDescriptor | null;
  groupGrain?: GroupGrain;
  groupInterval?: number | null;
};

export type CalendarViewProps = OpenableRows & { pivotKey: string | null; grain?: CalendarGrain };

export type TimelineViewProps = OpenableRows & { pivotKey: string | null; groupKey?: string | null };

/** `template` is "line" or "bars". */
export type ChartViewProps = Rows & ChartKeys & { template: ViewTemplate; emptyFilterLabel?: string };

export type StatViewProps = Rows & StatSettings & { fullscreen?: boolean };

/** What the data view hands to a template other than the table; `data` is filtered, searched and sorted. */
export type TemplateProps = KanbanViewProps &
  GalleryViewProps &
  CalendarViewProps &
  TimelineViewProps &
  ChartViewProps &
  StatViewProps;
