import { useCallback, useMemo } from 'react';
import { process_state_columns } from '#renderer/core/processes/process-states.ts';
import {
  association_source,
  relation_table_key,
  table_of_relation_key,
} from '#renderer/core/records/relations/relation-cells.ts';
import { relation_table_descriptors } from '#renderer/core/records/relations/relation-descriptors.ts';
import { type ReachableTable, useRelationsLignes } from '#renderer/core/records/relations/relation-rows.ts';
import { attach_cell_provenance } from '#renderer/core/records/sheet/cell-provenance.ts';
import { panel_view_descriptors } from '#renderer/core/records/slots/panel-view-fields.ts';
import { find_field, is_column_visible } from '#renderer/core/views/model/field-descriptor.ts';
import { FIELD_FAMILIES } from '#renderer/core/views/model/field-families.ts';
import { available_templates } from '#renderer/core/views/model/templates-and-pivots.ts';
import type { FieldDescriptor, Row, ViewConfig } from '#renderer/core/views/model/types.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { MANIFEST_TABLES, table_has_natures } from '#renderer/manifest/module-lookups.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import { useRelationAdder } from '../columns/relation-adder.ts';
import { useRelationColumnReads } from '../columns/relation-columns.ts';
import { criterion_keys } from '../columns/relation-criteria.ts';
import type { CommitCell, SqlReadTableProps } from './sql-table-props.ts';

type Fields = readonly FieldDescriptor[];

const NONE: readonly never[] = [];

export function string_row_id({ id }: Row): string {
  return typeof id === 'string' ? id : '';
}

/** The entity tables that a SQL table relates to through an association table of its own. */
export function relation_tables_of_sql_table({ id: table_id, champs_sql = [] }: TableDeclaration) {
  return MANIFEST_TABLES.filter(table_has_natures)
    .filter(({ id }) =>
      champs_sql.some(({ key }) => key === relation_table_key(id) && association_source(table_id, key)),
    )
    .map(({ id, labels, natures }) => ({ id, label: localized(labels), natures }));
}

export function has_relation_columns({ disposition_colonnes }: TableDeclaration): boolean {
  const layout = disposition_colonnes?.layout ?? [];
  return layout.some((item) => 'group' in item && item.source === 'applicable_relations');
}

function names_relation_column({ champs_sql = [] }: TableDeclaration, config: ViewConfig): boolean {
  return criterion_keys(config).some((key) => table_of_relation_key(key) && !champs_sql.some((own) => own.key === key));
}

/** The declared, run-time, process and relation columns of a SQL table, for one state of its view. */
export function useSqlColumns(props: SqlReadTableProps, config: ViewConfig, in_trash: boolean, commit: CommitCell) {
  const { table, relations, mode = 'complet' } = props;
  const runtime_fields = props.champs_runtime ?? props.source_sql.champs_runtime ?? NONE;
  const locale = useLocale();
  const is_drawn = props.render_view === undefined;
  const layout = table.disposition_colonnes?.layout ?? NONE;
  // A block has them only where its view needs them, and shows those that the view names.
  const is_needed = is_drawn || names_relation_column(table, config);
  const has_relations = is_needed && has_relation_columns(table);

  const surcharges = useMemo(() => relations?.surcharges?.(commit), [relations, commit]);
  const libelle = useCallback((row: Row) => relations?.libelle?.(row) ?? localized(table.labels), [relations, table]);
  const { ajout_pour } = useRelationAdder({ ressource: table.id, identifiant: string_row_id, libelle, surcharges });
  const can_add = is_drawn && has_relations && mode === 'complet';
  const adder = useMemo(() => (can_add ? { ajout_pour } : undefined), [can_add, ajout_pour]);

  const { declared, extra, processes, associated } = useMemo(() => {
    const associated = relation_tables_of_sql_table(table);
    const overridden = adder ? associated.filter(({ id }) => surcharges?.[id]) : [];
    const gestures = relation_table_descriptors(overridden, adder);
    const declared = panel_view_descriptors(table, locale, runtime_fields).map((field) => {
      const { ajoutRelationFor, lockedFor } = find_field(gestures, field.key) ?? {};
      return ajoutRelationFor ? { ...field, ajoutRelationFor, lockedFor } : field;
    });
    const processes = is_drawn ? process_state_columns(table.id, layout) : [];
    const is_taken = ({ key }: FieldDescriptor) =>
      find_field(processes, key) || table.champs_sql?.some((field) => field.key === key || field.source_field === key);
    const extra = runtime_fields.filter((field) => !is_taken(field));
    return { declared, extra, processes, associated: associated.map(({ id }) => id) };
  }, [table, layout, locale, runtime_fields, adder, surcharges, is_drawn]);

  // A template that the fields do not allow is shown as a table.
  const template = available_templates([...declared, ...extra]).includes(config.template) ? config.template : 'table';
  const build_relation_columns = useCallback(
    (tables: readonly ReachableTable[]) =>
      relation_table_descriptors(
        tables.filter(({ id }) => !associated.includes(id)),
        adder,
      ).map((column) => ({ ...column, defaultHidden: !is_drawn })),
    [associated, adder, is_drawn],
  );
  const natures = has_relations ? table.natures : NONE;
  const related = useRelationsLignes(table.id, natures, build_relation_columns, template, config.columnVisibility);
  const criteria = useRelationColumnReads({
    ressource: table.id,
    descriptors: related.descriptors,
    sorts: config.sorts,
    filterTree: config.filterTree,
    identifiant: string_row_id,
  });

  const shows_processes = template === 'table' && !in_trash;
  const descriptors = useMemo(() => {
    const own = [...declared, ...(shows_processes ? processes : []), ...extra];
    return attach_cell_provenance(table.id, with_relation_columns(own, criteria.descriptors));
  }, [table.id, declared, shows_processes, processes, extra, criteria.descriptors]);

  return {
    descriptors,
    related,
    has_relations,
    relations_pending: natures.length > 0 && related.applicabilite.data === undefined,
    /** The ids of the tables whose relations the rows carry themselves. */
    associated,
    has_process_columns: processes.length > 0,
    criteria_notice: criteria.avertissement,
  };
}

export function with_relation_columns(fields: Fields, relation_columns: Fields): Fields {
  const added = relation_columns.filter(({ key }) => !find_field(fields, key));
  const last = fields.findLastIndex(({ key }) => table_of_relation_key(key) !== undefined);
  return fields.toSpliced(last === -1 ? fields.length : last + 1, 0, ...added);
}

/** Whether the view shows the state of some process, in the merged column or in one of its own. */
export function shows_process_states(
  descriptors: Fields,
  { columnVisibility, unmergedFieldKeys }: ViewConfig,
): boolean {
  const { groupe, masterKey } = FIELD_FAMILIES.processes;
  const columns = descriptors.filter(({ group }) => group === groupe);
  const is_merged_shown = columnVisibility[`__group_${groupe}`] !== false && columnVisibility[masterKey] !== false;
  return (
    (is_merged_shown || columns.some(({ key }) => unmergedFieldKeys.includes(key))) &&
    columns.some((column) => is_column_visible(column, columnVisibility))
  );
}
