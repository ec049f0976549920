/*
 * Takes records and field descriptors through a chain of hooks and hands the resulting lines to a
 * grid. The order is fixed by what each step needs: held rows replace the data first, columns and
 * widths follow, then sorting, search and paging yield the list, on which selection, the active
 * row and the row layout build. The grid calls back for each line it draws, which becomes a group
 * row or a data row. With server paging the rows are taken as one page of a larger whole, so
 * search, selection and the client footer are off. The helpers at the end work out the columns and
 * the message for an empty table.
 */
import { type MouseEvent, useContext, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAppearanceOrDefaults } from '#renderer/shell/state/shell-accessors.ts';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import type { Row } from '../model/types.ts';
import { useViewSettings } from '../model/view-settings.ts';
import { AdaptiveWidthsContext } from './adaptive-widths.tsx';
import { root_conditions } from './column-filter.ts';
import { DataRow } from './data-row.tsx';
import { useEditedRecords } from './edited-records.ts';
import { GroupRow } from './group-row.tsx';
import { client_counters, server_counters } from './page-counters.ts';
import { first_line_style, is_plain_click, uncover_focused_control } from './row-layout.ts';
import { SelectionSummary, TableToolbar } from './table-bars.tsx';
import {
  elastic_column_key,
  grid_style,
  row_action_count,
  row_actions_width,
  sticky_count,
  table_columns,
} from './table-columns.ts';
import { type RenderItem, TableGrid } from './table-grid.tsx';
import { TableHeader } from './table-header.tsx';
import { ClientFooter, ServerFooter } from './table-paging.tsx';
import { toggled } from './table-rows.ts';
import { useTableSelection } from './table-selection.ts';
import type { InteractiveTableProps } from './types.ts';
import { useActiveRowId } from './use-active-row-id.ts';
import { useActiveRowInView } from './use-active-row-in-view.ts';
import { useColumnWidths } from './use-column-widths.ts';
import { useDrawnColumns } from './use-drawn-columns.ts';
import { useGridMetrics } from './use-grid-metrics.ts';
import { useHeldRows } from './use-held-rows.ts';
import { usePressedRow } from './use-pressed-row.ts';
import { useRowLayout } from './use-row-layout.ts';
import { useTableRows, useTableSorts } from './use-table-rows.ts';

/**
 * Shared, because an empty array written in the call would be a new one on each render and look
 * like a change to anything that compares by identity.
 */
const NO_KEYS: readonly string[] = [];

/** A list of records as a table that the user sorts, searches, groups, selects and edits. It fills its parent's height. */
export function InteractiveTable<Item extends Row>(typed_props: InteractiveTableProps<Item>) {
  const given: InteractiveTableProps = typed_props;
  const { rows, hold, holds } = useHeldRows(given);
  // From here on only `props` may be read for rows: the rows can differ from the given ones, and
  // mixing both would let widths, selection and lines disagree. The caller's own object is kept
  // when nothing was replaced.
  const props = rows === given.data ? given : { ...given, data: rows };
  const { data, getRowId, serverPagination, filterTree, showToolbar = true } = props;
  const t = useTranslate();
  const settings = useViewSettings();
  const appearance = useAppearanceOrDefaults();
  // The format set for the view wins over the one of the whole application.
  const date_pattern = settings.dateFormat ?? appearance.dateFormat;
  const adaptive = useContext(AdaptiveWidthsContext) || props.largeurs_adaptatives === true;
  // Selection is on unless the prop is exactly false, but server paging turns it off whatever the
  // prop says.
  const selectable = props.rowSelectionEnabled !== false && !serverPagination;
  const { area, probe, row_height, area_width, available, overflows } = useGridMetrics();

  const { visible, columns, toggle_column_group } = useTableColumns(props);
  const sticky = sticky_count(columns, props.stickyColumnCount);
  const elastic_key = elastic_column_key(columns, props.elasticColumn);
  // Only fields with a condition at the root of the filter tree count. The set keeps its identity
  // while the tree does.
  const filtered_keys = useMemo(() => new Set(root_conditions(filterTree).map(({ field }) => field)), [filterTree]);
  const { measured, widths, resizer } = useColumnWidths(props, {
    columns,
    rows: data,
    adaptive,
    available,
    area_width,
    date_pattern,
    date_display: settings.dateDisplay,
    hidden_icons: props.hiddenIconFieldKeys ?? NO_KEYS,
    sticky_count: sticky,
    filtered_keys,
    server_paged: serverPagination !== undefined,
    selectable,
    elastic_key,
    declared: props.declaredSizing,
  });

  const [own_query, set_own_query] = useState('');
  // An empty `globalFilter` still wins over the text typed here, since `??` passes over null and
  // undefined only. With server paging the query stays empty, so the loaded page is not searched
  // again.
  const query = serverPagination ? '' : (props.globalFilter ?? own_query);
  const { sorts, set_sorts } = useTableSorts(props);
  // Sorts, query and held rows all go in here, and `list` comes out as the lines to draw, group
  // lines included. Its count is therefore not a count of records.
  const { matching, page, is_paged, list, toggle_group } = useTableRows(props, {
    ...{ visible, sorts, query, date_pattern, holds },
  });
  const selection = useTableSelection(props, selectable, matching, list.rows);
  const { active_id, set_active } = useActiveRowId(props);
  useActiveRowInView(props, { area, active_id, matching, page, list, row_height });
  const record_of_line = useEditedRecords(props, visible[0]);
  const pressed_row_id = usePressedRow(area);
  // Looked up when called, not on each render, so the record comes from the current data. It is
  // undefined if the press hit no row or the row has gone since.
  const pressed_row = () => data.find((row) => getRowId(row) === pressed_row_id());
  // These objects are shared by all data rows. What differs from row to row, such as selected or
  // active, is passed separately where the row is rendered.
  const { layout, controls, events } = useRowLayout(props, {
    columns,
    visible,
    widths,
    sticky_count: sticky,
    adaptive,
    selectable,
    active_id,
    set_active,
    pressed_row,
    select: selection.click,
    toggle_group,
  });

  const page_index = serverPagination?.pageIndex ?? page.index;
  // A ref and not state, since remembering the page must not cause a render. It starts at the
  // current page, so mounting does not scroll.
  const scrolled_page = useRef(page_index);
  // Runs before the browser paints, so a new page is not seen at the old scroll position. Going
  // from index 0 to 1 scrolls to the top, while new data on the same page leaves the position
  // alone.
  useLayoutEffect(() => {
    if (scrolled_page.current !== page_index) area.current?.scrollTo({ top: 0 });
    scrolled_page.current = page_index;
  }, [area, page_index]);

  const server_texts = serverPagination && server_counters(t, serverPagination, data.length);
  // Several pages always get a footer. A single one, such as 30 rows at 50 a page, gets it only
  // when the rows overflow the area.
  const has_client_footer = is_paged && (page.pages > 1 || overflows);
  const client_texts = has_client_footer ? client_counters(t, page, data.length, selection.ids.size) : undefined;
  // Without a footer the text is empty. The hook still has to be called on each render, so the
  // condition is in its argument.
  useAnnounceOnChange((server_texts ?? client_texts)?.announcement ?? '');

  const action_count = row_action_count(props);
  // Undefined means there is no column for actions. The grid then gets no track for it, and the
  // column count below leaves it out.
  const actions_width = action_count === undefined ? undefined : row_actions_width(action_count);
  // A width from the map wins over the measured size. The comparison with undefined lets a fill
  // floor of 0 make a column grow too.
  const tracks = measured.map(({ key, size, fill_floor }) => ({
    width: widths.get(key) ?? size,
    grows: key === elastic_key || fill_floor !== undefined,
  }));
  const is_measured = layout.settings.hauteurAuContenu;
  // The count goes in as 0 when rows take the height of their content or when all rows are drawn,
  // so the hook treats both like a table without lines.
  const drawn = useDrawnColumns(tracks, area_width, is_measured || props.renderAllRows ? 0 : list.count);

  // Positions count from 1, and the header row is the first.
  const first_position = 2 + (serverPagination ? serverPagination.pageIndex * serverPagination.pageSize : 0);
  const render_item: RenderItem = (item, index, key, ref) => {
    // On the server's third page of 50, the first position is 2 + 2 × 50 = 102, so the line at
    // index 4 gets 106. Without server paging the line at index 0 gets 2.
    const line = { ref, index, position: first_position + index };
    // A group line carries no record, so it has to be returned before an id is asked for.
    if (item.kind === 'group') return <GroupRow key={key} {...line} item={item} onToggle={events.toggle_group} />;
    const id = getRowId(item.row);
    // Selected means ticked, active means previewed, and a row can be either, both or neither.
    const selected = selection.ids.has(id);
    return (
      <DataRow
        key={key}
        {...line}
        row={item.row}
        id={id}
        displayIndex={item.display_index}
        selected={selected}
        selectedAlone={selected && selection.ids.size === 1}
        active={id === active_id}
        columnCount={drawn.count}
        layout={layout}
        controls={controls}
        events={events}
      />
    );
  };

  /** A click beside the rows, or one that belongs to no row because they moved under the pointer. */
  function press_beside_rows(event: MouseEvent): void {
    // Data rows handle their own clicks, so the search climbs from the target to an enclosing row.
    // The message for an empty table has that role too, so a click on it changes nothing.
    const is_on_row = event.target instanceof Element && event.target.closest('[role="row"]') !== null;
    if (is_on_row || !is_plain_click(event)) return;
    const row = pressed_row() ?? null;
    // With b active and no pressed row, `row` is null and differs from the active id, so the
    // preview ends. If the pressed row is the active one already, nothing is set.
    if (active_id !== (row && getRowId(row))) set_active(row);
  }

  // The invisible first element is there to be measured: it has the height of a row and the width
  // of the actions column. The server's row count is given as -1, which ARIA defines as unknown.
  // The arrangement is a string, so sorts with the same content compare as equal even when their
  // array is new.
  return (
    <div data-slot="table-view" className="relative flex h-full min-h-0 min-w-0 flex-1 flex-col text-small">
      <div ref={probe} className="invisible absolute h-(--row-h)" style={{ width: actions_width }} />
      {showToolbar && !serverPagination && (
        <TableToolbar query={own_query} onQueryChange={set_own_query} actions={props.actions} />
      )}
      <TableGrid
        area={area}
        areaProps={{ onClick: press_beside_rows, onFocus: uncover_focused_control, ...drawn.area_events }}
        gridProps={{
          'aria-multiselectable': selectable || undefined,
          'aria-rowcount': serverPagination ? -1 : list.count + 1,
          'aria-colcount': columns.length + (actions_width ? 1 : 0),
          style: { ...grid_style(tracks, sticky, actions_width, available), ...first_line_style(is_measured) },
        }}
        selecting={selection.ids.size > 0}
        header={
          <TableHeader
            table={props}
            columns={columns}
            visible={visible}
            stickyCount={sticky}
            adaptive={adaptive}
            filteredKeys={filtered_keys}
            sorts={sorts}
            onSortsChange={set_sorts}
            selection={selectable ? selection : undefined}
            resizer={resizer}
            onToggleGroup={toggle_column_group}
            hasActions={controls.has_actions}
            hasRows={list.count > 0}
            rows={list.rows}
          />
        }
        empty={<EmptyRow table={props} width={area_width} />}
        list={list}
        getRowId={getRowId}
        renderItem={render_item}
        rowHeight={row_height}
        measured={is_measured}
        arrangement={JSON.stringify([sorts, query, page_index])}
        renderAll={props.renderAllRows === true}
        holdRow={hold}
        recordOfLine={record_of_line}
      />
      {selection.ids.size > 0 && (
        <SelectionSummary ids={selection.ids} spec={props.selectionActions} onClear={selection.clear} />
      )}
      {server_texts && <ServerFooter texts={server_texts} paging={serverPagination} />}
      {client_texts && (
        <ClientFooter
          texts={client_texts}
          index={page.index}
          pages={page.pages}
          size={props.pageSize ?? 50}
          isGrouped={Boolean(props.groupDescriptor)}
          onSizeChange={(size) => props.onPageSizeChange?.(size)}
          onIndexChange={(index) => props.onPageIndexChange?.(index)}
        />
      )}
    </div>
  );
}

function useTableColumns(props: InteractiveTableProps) {
  const { descriptors, column_layout, typeDeTable, unmergedFieldKeys, colorRules } = props;
  // The default is read on each render, not just the first, so a later change of it takes effect
  // while no explicit value is given.
  const expandedFieldFamilies = props.expandedFieldFamilies ?? props.defaultExpandedFieldFamilies;
  const locale = useLocale();
  // Column groups start folded, and what the user unfolds is lost when the table unmounts.
  const [expanded_groups, set_expanded_groups] = useState<ReadonlySet<string>>(new Set());
  // A descriptor without `hidden` counts as visible. Only an explicit true takes it out.
  const visible = useMemo(() => descriptors.filter(({ hidden }) => hidden !== true), [descriptors]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the labels of families follow the locale
  const columns = useMemo(() => {
    // Built inside the memo from its listed dependencies. As a dependency itself, this object
    // would be new on each render and defeat the memo.
    const settings = { column_layout, typeDeTable, expandedFieldFamilies, unmergedFieldKeys, colorRules };
    return table_columns(visible, settings, expanded_groups);
  }, [
    visible,
    column_layout,
    typeDeTable,
    expandedFieldFamilies,
    unmergedFieldKeys,
    colorRules,
    expanded_groups,
    locale,
  ]);
  // Starts from the latest set and not from the rendered one, so two toggles before the next
  // render both count.
  const toggle_column_group = (key: string) => set_expanded_groups((keys) => toggled(keys, key));
  return { visible, columns, toggle_column_group };
}

/**
 * Tells three cases apart: no data at all, data of which no row matches, and a server page beyond
 * the last one. The call to action appears only in the first.
 */
function EmptyRow({ table, width }: { table: InteractiveTableProps; width?: number }) {
  const t = useTranslate();
  // An empty page at index 3 means the rows before it ran out, not that there are none, so it must
  // not count as having no data.
  const is_past_the_end = (table.serverPagination?.pageIndex ?? 0) > 0;
  const has_no_data = table.data.length === 0 && !is_past_the_end;
  let title = table.emptyFilterLabel ?? t('core.table_view.empty_filter');
  if (has_no_data) title = table.emptyLabel ?? t('core.table_view.empty');
  // Comes last so that it overrides both other titles, including labels given by the caller.
  if (is_past_the_end) title = t('core.table_view.no_more_rows');
  // Where there are rows, and none is shown, it was the search.
  const description = has_no_data ? table.emptyDescription : t('core.view_toolbar.searched_columns');
  // Sticky and no wider than the area, so the message stays in view when wide columns are scrolled
  // sideways.
  return (
    <div role="row" data-slot="empty-row" className="sticky left-0" style={{ maxWidth: width }}>
      <div role="gridcell" className="px-2 py-3">
        <EmptyState
          title={title}
          description={is_past_the_end ? undefined : description}
          cta={has_no_data ? table.emptyCta : undefined}
          headingLevel="h6"
          density="band"
        />
      </div>
    </div>
  );
}
