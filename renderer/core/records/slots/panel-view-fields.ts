/*
 * Prepares a table's declared SQL columns for a record panel's view. One function merges each
 * declaration with the matching runtime field into a descriptor, the other copies values stored
 * under a source name to the declared key, so that descriptors and rows agree on the same keys.
 */
import { group_from_legacy_key } from '#renderer/core/views/model/group-paths.ts';
import { row_extender } from '#renderer/core/views/model/row-identity.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { declared_key, describe_message, format_message } from '#renderer/i18n/translate.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';

type SqlColumns = Pick<TableDeclaration, 'champs_sql'>;

/** One descriptor for each declared column. What the declaration says wins over the runtime field. */
export function panel_view_descriptors(
  { champs_sql = [] }: SqlColumns,
  locale: string,
  runtime_fields: readonly FieldDescriptor[] = [],
): FieldDescriptor[] {
  const runtime_by_key = new Map(runtime_fields.map((field) => [field.key, field]));
  return champs_sql.map((column) => {
    // The column's own key is tried first, then the name it is stored under.
    const runtime = runtime_by_key.get(column.key) ?? runtime_by_key.get(column.source_field ?? column.key);
    // Undefined members are filtered out below, so the runtime value survives them. An explicit
    // false is kept: `sortable: false` overrides a runtime true.
    const when_declared = {
      group: column.group_key && group_from_legacy_key(column.group_key),
      sensible: column.sensitive,
      sortable: column.sortable,
      filterable: column.filterable,
      hidden: column.hidden,
      defaultHidden: column.default_hidden,
      columnWidth: column.column_width,
    } satisfies Partial<FieldDescriptor>;
    // The order of the spreads sets the priority. `editable` comes last and follows the runtime
    // field alone; a column without one is read-only.
    return {
      ...runtime,
      key: column.key,
      label: format_message(describe_message(declared_key(column.label_key)), locale),
      type: column.type,
      ...Object.fromEntries(Object.entries(when_declared).filter(([, value]) => value !== undefined)),
      editable: runtime ? runtime.editable : false,
    };
  });
}

const with_renamed_values = row_extender();

/** Gives each row the columns whose value is stored under another name. */
export function with_source_fields({ champs_sql = [] }: SqlColumns, rows: readonly Row[]): readonly Row[] {
  const renamed = champs_sql.flatMap(({ key, source_field }) => (source_field ? { key, source_field } : []));
  // With nothing renamed the caller gets the same array back, not a copy.
  if (renamed.length === 0) return rows;
  return rows.map((row) => {
    const values: Record<string, unknown> = {};
    // Only an undefined value is filled in. For key `a` stored as `b`, `{ b: 5 }` yields 5 for
    // `a`, while `{ a: null, b: 5 }` keeps its null.
    for (const { key, source_field } of renamed) if (row[key] === undefined) values[key] = row[source_field];
    return with_renamed_values(row, values);
  });
}
