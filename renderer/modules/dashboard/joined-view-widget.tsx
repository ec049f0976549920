import { useCallback, useMemo, useState } from 'react';
import { useStableByJson } from '#renderer/core/records/slots/stable-json.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { ViewWidgetProps } from '#renderer/core/views/host/widget-props.ts';
import { find_field, is_column_visible } from '#renderer/core/views/model/field-descriptor.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { find_view, type SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { GeneratedTable } from '#renderer/manifest/declared-modules.ts';
import { criterion_keys } from '#renderer/modules/tables/columns/relation-criteria.ts';
import type { GeneratedRow } from '#renderer/modules/tables/fields/generated-rows.ts';
import { useNodeColumns } from '#renderer/modules/tables/generated/node-columns.ts';
import type { GeneratedTableData } from '#renderer/modules/tables/generated/use-generated-table.ts';
import { block_state } from '#renderer/modules/tables/sql/block-state.ts';

type JoinedViewProps = Omit<ViewWidgetProps, 'data'> & {
  table: GeneratedTable;
  read: GeneratedTableData;
  /** Those that may be chosen in the block. */
  views: readonly SavedViewDescriptor[];
  config: ViewConfig;
  data: readonly GeneratedRow[] | undefined;
};

/** A view of an entity table, with the classification and relation columns that its criteria or its own search need. */
export function JoinedViewWidget({ table, read, views, data, ...widget }: JoinedViewProps) {
  const { descriptors: fields } = widget;
  const t = useTranslate();
  const [{ config, view_id }, set_shown] = useState({ config: widget.config, view_id: widget.viewId });
  const note_config = useCallback<NonNullable<ViewWidgetProps['onConfigChange']>>(
    (config, view_id) => set_shown({ config, view_id }),
    [],
  );
  // What is typed in the block is looked for in the columns that it has: others would come in at the first letter.
  const { globalFilter } = config;
  const is_searched =
    table.classification.length > 0 &&
    globalFilter.trim() !== '' &&
    find_view(views, view_id)?.config.globalFilter === globalFilter;
  const needed = useStableByJson(criterion_keys(config).filter((key) => !find_field(fields, key)));
  const is_joined = read.profil.data !== undefined && (is_searched || needed.length > 0);
  const joined = useMemo(() => (is_joined ? table : { ...table, classification: [], natures: [] }), [table, is_joined]);
  const columns = useNodeColumns({
    table: joined,
    fields,
    rows: data,
    config,
    selected_id: null,
    can_add_relations: false,
  });
  const descriptors = useMemo(() => {
    const classified = is_searched ? columns.classification.descriptors : [];
    const added = columns.descriptors.filter(({ key }) => needed.includes(key) || find_field(classified, key));
    return [...fields, ...added.map((column) => (column.lectureGlobale ? { ...column, defaultHidden: true } : column))];
  }, [fields, needed, is_searched, columns.descriptors, columns.classification.descriptors]);

  const reads = [
    { error: read.lignes.error, refetch: read.retry },
    columns.classification.read_query,
    columns.related.applicabilite,
  ];
  const is_joining =
    is_joined && (columns.relations_pending || columns.is_incomplete || columns.classification.read_query.isLoading);
  const shows_relations = descriptors.some(
    (column) => column.lectureGlobale && is_column_visible(column, config.columnVisibility),
  );
  const state = block_state(config.filterTree, descriptors, reads, read.lignes.isPending || is_joining, t);
  return (
    <ViewWidget
      {...widget}
      {...state}
      descriptors={descriptors}
      data={columns.rows}
      sourceNotice={!state.isLoading && !state.isError && columns.criteria_notice}
      onConfigChange={note_config}
      onPageRowsChange={shows_relations ? columns.related.onPageRowsChange : undefined}
    />
  );
}
