/*
 * Turns a parsed query into SQL text with numbered parameters, without running it. Table and
 * column names are looked up in the map of readable tables before they enter a statement, and an
 * unknown one throws a `RestError`. Both statements share the same joins and conditions, so the
 * count matches the rows before paging. The order of the steps matters, because each placed value
 * takes the next number.
 */
import type { Filter, RestQuery, Selected } from './parse-query.ts';
import type { ReadableTable } from './readable-tables.ts';
import { RestError } from './rest-error.ts';

export type Statement = { sql: string; values: unknown[] };

/**
 * Builds the two statements of a read: the rows as one JSON string, and their total count. Names come only from the
 * list of readable columns; values are parameters.
 */
export function build_select(tables: Map<string, ReadableTable>, name: string, query: RestQuery) {
  const table = require_table(tables, name);
  const values: unknown[] = [];
  // `push` returns the new length, which is the number of the value just added: the first gets
  // `$1`.
  const place = (value: unknown) => `$${values.push(value)}`;

  const selected: Selected[] =
    query.select.length > 0 ? query.select : [...table.columns.keys()].map((column) => ({ column }));
  const embeds = selected.filter((item) => 'embed' in item);
  const fields = selected.map((item) => {
    if ('column' in item) return `'${item.column}', ${column_of(table, name, item.column)}`;
    const other = require_table(tables, item.embed);
    const inside = item.columns.map((column) => `'${column}', ${column_of(other, item.embed, column)}`);
    const value = `json_build_object(${inside.join(', ')})`;
    // A left join without a match leaves `id` null, so the embed becomes null instead of an object
    // full of nulls.
    return `'${item.embed}', case when ${item.embed}.id is not null then ${value} end`;
  });

  // Keeps one condition per filter at the same index, which the joins and `where` below use to
  // find the filter's embed.
  const conditions = query.filters.map((filter) => {
    const owner = filter.embed ?? name;
    if (filter.embed && !embeds.some(({ embed }) => embed === filter.embed)) throw not_embedded(filter.embed);
    return condition(require_table(tables, owner), owner, filter, place);
  });
  const joins = embeds.map(({ embed, is_inner }) => {
    const key = table.references.get(embed);
    if (key === undefined) throw not_embedded(embed);
    const on = [`${embed}.id = ${name}.${key}`];
    // Without "!inner", a condition on the embedded row hides only the embedded row.
    if (!is_inner) on.push(...conditions.filter((_, index) => query.filters[index]?.embed === embed));
    return `${is_inner ? 'join' : 'left join'} ${embed} on ${on.join(' and ')}`;
  });
  // The other conditions already stand in the `on` of a left join; repeated here, they would drop
  // the parent rows too.
  const where = conditions.filter((_, index) => {
    const embed = query.filters[index]?.embed;
    return embed === undefined || embeds.some((item) => item.embed === embed && item.is_inner);
  });

  const source = [`from ${name}`, ...joins, where.length > 0 ? `where ${where.join(' and ')}` : ''].join(' ');
  // The values are copied before `limit` and `offset` add theirs, as Postgres rejects parameters
  // that a statement doesn't use. With two `eq` filters and a limit, the count gets two values and
  // the rows get three.
  const total: Statement = { sql: `select count(*) as total ${source}`, values: [...values] };

  const order = query.order.map(
    ({ column, is_descending }) => `${column_of(table, name, column)} ${is_descending ? 'desc' : 'asc'}`,
  );
  // A limit of 0 is still applied; only an undefined one is left out.
  const page = [
    order.length > 0 ? `order by ${order.join(', ')}` : '',
    query.limit === undefined ? '' : `limit ${place(query.limit)}`,
    query.offset === 0 ? '' : `offset ${place(query.offset)}`,
  ];
  // `json_agg` gives null over no rows, hence the `[]`. `served` counts this page only.
  const rows: Statement = {
    sql: `select coalesce(json_agg(item), '[]')::text as body, count(*) as served
      from (select json_build_object(${fields.join(', ')}) as item ${source} ${page.join(' ')}) as answer`,
    values,
  };
  return { rows, total };
}

function require_table(tables: Map<string, ReadableTable>, name: string): ReadableTable {
  const table = tables.get(name);
  if (!table) throw new RestError('PGRST205', `Could not find the table 'public.${name}' in the schema cache`);
  return table;
}

function column_of(table: ReadableTable, owner: string, column: string): string {
  if (!table.columns.has(column)) throw new RestError('42703', `column ${owner}.${column} does not exist`);
  return `${owner}.${column}`;
}

const not_embedded = (embed: string) =>
  new RestError('PGRST100', `'${embed}' is not an embedded resource in this request`);

/** Values arrive as text and are cast to the column's type, so that its index is used. */
function condition(table: ReadableTable, owner: string, filter: Filter, place: (value: unknown) => string): string {
  const column = column_of(table, owner, filter.column);
  const type = table.columns.get(filter.column);
  const { test } = filter;
  // `is` takes a keyword in SQL, not a parameter, so it adds nothing to `values`.
  const positive =
    test.kind === 'is'
      ? `${column} is ${test.value}`
      : test.kind === 'eq'
        ? `${column} = ${place(test.value)}::text::${type}`
        : `${column} = any (${place(test.values)}::text[]::${type}[])`;
  // Where the column is null, `eq` yields null and so does its negation, so neither form returns
  // the row.
  return filter.is_negated ? `not (${positive})` : positive;
}
