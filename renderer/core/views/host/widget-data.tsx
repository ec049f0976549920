import { memo, useDeferredValue, useMemo } from 'react';
import type { Row } from '../model/types.ts';
import { AdaptiveWidthsProvider } from '../table/adaptive-widths.tsx';
import { DataView as PlainDataView } from '../templates/data-view.tsx';
import type { WidgetDerived } from './widget-derived.ts';
import { FORWARDED_PROPS, type ViewWidgetProps } from './widget-props.ts';
import type { WidgetState } from './widget-state.ts';

const MemoDataView = memo(PlainDataView<Row>);

type WidgetDataProps = { widget: ViewWidgetProps; state: WidgetState; derived: WidgetDerived; serverMode: boolean };

/** Connects the data view to a widget's state. Every prop keeps its identity until its own value changes. */
export function WidgetData({ widget, state: { config, paging, handlers }, derived, serverMode }: WidgetDataProps) {
  const { evaluateFilters } = widget;
  const { filterTree } = config;
  // A keystroke redraws the search field first; the rows follow, and are skipped when another key comes before.
  const globalFilter = useDeferredValue(config.globalFilter);
  const evaluated_tree = useMemo(() => evaluateFilters?.(filterTree), [evaluateFilters, filterTree]);
  return (
    <AdaptiveWidthsProvider active={widget.largeurs_adaptatives ?? false}>
      <MemoDataView
        {...Object.fromEntries(FORWARDED_PROPS.map((name) => [name, widget[name]]))}
        {...derived.shown}
        {...paging}
        {...handlers.table}
        {...(!serverMode && handlers.local_table)}
        descriptors={widget.descriptors}
        getRowId={widget.getRowId ?? default_row_id}
        actions={widget.dataActions}
        globalFilter={globalFilter}
        filterTreeForEvaluation={evaluated_tree}
        onFilterTreeChange={handlers.toolbar.onFilterTreeChange}
        onSortsChange={handlers.toolbar.onSortsChange}
        settings={derived.settings}
        tableDisplay={config.tableDisplay}
        columnSizing={config.columnSizing}
        familyColumnSizing={config.familyColumnSizing}
        hiddenIconFieldKeys={config.hiddenIconFieldKeys}
        stickyColumnCount={config.stickyColumnCount}
      />
    </AdaptiveWidthsProvider>
  );
}

const generated_ids = new WeakMap<Row, string>();
let generated_count = 0;

/** A row without an `id` gets one that lasts as long as the row object does. */
function default_row_id(row: Row): string {
  if (typeof row.id === 'string' || typeof row.id === 'number') return String(row.id);
  const id = generated_ids.get(row) ?? `row-${++generated_count}`;
  generated_ids.set(row, id);
  return id;
}
