import { useCallback, useMemo, useState } from 'react';
import type { ViewDisplayProps } from '#renderer/core/views/host/library-props.ts';
import type { ViewToolbarProps } from '#renderer/core/views/host/toolbar-props.ts';
import { column_menu_entries, type FamilyFoldState } from '#renderer/core/views/model/family-columns.ts';
import {
  default_chart_keys,
  default_pivot_key,
  shown_chart_keys,
} from '#renderer/core/views/model/templates-and-pivots.ts';
import type { FieldDescriptor, ViewConfig, ViewSettings } from '#renderer/core/views/model/types.ts';
import { view_candidates } from '#renderer/core/views/model/view-candidates.ts';
import type { FilterValueOptions, PageSize } from '#renderer/core/views/table/types.ts';
import type { DataViewProps } from '#renderer/core/views/templates/types.ts';

export type GeneratedViewInputs = {
  descripteurs: readonly FieldDescriptor[];
  /** Already sanitised. */
  config: ViewConfig;
  /** Should keep its identity, like `apres_regroupement`: every handler is built from them. */
  set_config: (change: (previous: ViewConfig) => ViewConfig) => void;
  type_de_table: string;
  options_filtres: FilterValueOptions;
  /** Called before a field family is folded or unfolded. */
  apres_regroupement?: () => void;
};

/** Turns one view configuration into the props of the toolbar, the data view and the views menu. */
export function useGeneratedViewAdapter(inputs: GeneratedViewInputs) {
  const { descripteurs: descriptors, config, set_config, type_de_table: typeDeTable, apres_regroupement } = inputs;
  const { template, dateDisplay, dateFormat, density, columnVisibility, columnOrder, unmergedFieldKeys } = config;
  const [page, set_page] = useState<{ pageIndex: number; pageSize: PageSize }>({ pageIndex: 0, pageSize: 50 });
  const onPageIndexChange = useCallback(
    (pageIndex: number) => set_page((now) => (now.pageIndex === pageIndex ? now : { ...now, pageIndex })),
    [],
  );
  const onPageSizeChange = useCallback((pageSize: PageSize) => set_page({ pageIndex: 0, pageSize }), []);

  const handlers = useMemo(() => config_handlers(set_config, apres_regroupement), [set_config, apres_regroupement]);
  const candidates = useMemo(() => view_candidates(descriptors, template), [descriptors, template]);
  const defaults = useMemo(
    () => ({ pivotKey: default_pivot_key(descriptors, template), ...default_chart_keys(descriptors, template) }),
    [descriptors, template],
  );
  const settings = useMemo(() => ({ dateDisplay, dateFormat, density }), [dateDisplay, dateFormat, density]);
  const columns = useMemo(
    () => column_menu_entries({ descriptors, columnVisibility, columnOrder, unmergedFieldKeys, typeDeTable }),
    [descriptors, columnVisibility, columnOrder, unmergedFieldKeys, typeDeTable],
  );

  // The defaults are shown but never written, so a view keeps its own keys for the templates that can use them.
  const has_pivot = candidates.pivotCandidates.some(({ key }) => key === config.pivotKey);
  const shared = {
    template,
    columnVisibility,
    columnOrder,
    unmergedFieldKeys,
    typeDeTable,
    ...handlers.shared,
    pivotKey: has_pivot ? config.pivotKey : defaults.pivotKey,
    ...shown_chart_keys(config, defaults),
    chartSplitKey: config.chartSplitKey,
    calendarGrain: config.calendarGrain,
    statMeasureKey: config.statMeasureKey,
    statAggregate: config.statAggregate,
    colorRules: config.colorRules,
    groupRules: config.groupKeys,
    expandedFieldFamilies: config.expandedFieldFamilies,
    stickyColumnCount: config.stickyColumnCount,
    globalFilter: config.globalFilter,
    filterTree: config.filterTree,
    sorts: config.sorts,
    filterValueOptions: inputs.options_filtres,
  };
  const { tableDisplay, columnSizing, familyColumnSizing, hiddenIconFieldKeys } = config;

  return {
    modifier_config: handlers.merge,
    templates: candidates.availableTemplates,
    barre: { descriptors, ...shared, ...candidates, ...handlers.toolbar } satisfies ViewToolbarProps,
    donnees: {
      ...shared,
      settings,
      tableDisplay,
      columnSizing,
      familyColumnSizing,
      hiddenIconFieldKeys,
      ...page,
      onPageIndexChange,
      onPageSizeChange,
      ...handlers.data_view,
    } satisfies Partial<DataViewProps>,
    menu_vues: {
      settings,
      tableDisplay,
      ...handlers.menu,
      columnIcons: { columns, hiddenKeys: hiddenIconFieldKeys, onChange: handlers.set_hidden_icons },
    } satisfies ViewDisplayProps,
  };
}

function config_handlers(set_config: GeneratedViewInputs['set_config'], before_folding?: () => void) {
  const merge = (changes: Partial<ViewConfig>) => set_config((previous) => ({ ...previous, ...changes }));
  const set =
    <Key extends keyof ViewConfig>(key: Key) =>
    (value: ViewConfig[Key]) =>
      merge({ [key]: value });
  const update =
    <Key extends 'columnSizing' | 'familyColumnSizing'>(key: Key) =>
    (next: ViewConfig[Key] | ((current: ViewConfig[Key]) => ViewConfig[Key])) =>
      set_config((previous) => ({ ...previous, [key]: typeof next === 'function' ? next(previous[key]) : next }));

  return {
    merge,
    set_hidden_icons: set('hiddenIconFieldKeys'),
    shared: {
      onFilterTreeChange: set('filterTree'),
      onSortsChange: set('sorts'),
      onStickyColumnCountChange: set('stickyColumnCount'),
    },
    toolbar: {
      onTemplateChange: set('template'),
      onGlobalFilterChange: set('globalFilter'),
      onColumnVisibilityChange: set('columnVisibility'),
      onColumnOrderChange: set('columnOrder'),
      onColumnGroupingChange({ expandedFieldFamilies, unmergedFieldKeys }: FamilyFoldState) {
        before_folding?.();
        merge({ expandedFieldFamilies: [...expandedFieldFamilies], unmergedFieldKeys: [...unmergedFieldKeys] });
      },
      onGroupRulesChange: set('groupKeys'),
      onPivotChange: set('pivotKey'),
      onCalendarGrainChange: set('calendarGrain'),
      onChartXKeyChange: set('chartXKey'),
      onChartCategoryKeyChange: set('chartCategoryKey'),
      onChartMeasureKeysChange: set('chartMeasureKeys'),
      onChartSplitKeyChange: set('chartSplitKey'),
      onStatMeasureKeyChange: set('statMeasureKey'),
      onStatAggregateChange: set('statAggregate'),
      onColorRulesChange: set('colorRules'),
    },
    data_view: {
      onHideColumn: (key: string) =>
        set_config((previous) => ({ ...previous, columnVisibility: { ...previous.columnVisibility, [key]: false } })),
      onColumnSizingChange: update('columnSizing'),
      onFamilyColumnSizingChange: update('familyColumnSizing'),
    },
    menu: {
      onSettingsChange: ({ dateDisplay, dateFormat, density }: ViewSettings) =>
        merge({ dateDisplay, dateFormat, density }),
      onTableDisplayChange: set('tableDisplay'),
    },
  };
}
