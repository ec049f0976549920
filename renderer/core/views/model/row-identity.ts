import { replaceEqualDeep } from '@tanstack/react-query';
import { same_list } from '#contract/kit/lists.ts';
import { is_list, is_record } from './unknown-values.ts';

/**
 * The `structuralSharing` of a query that lists rows: an unchanged row keeps its identity, so it is not redrawn. The
 * cache's own rule compares by position, and replaces every row as soon as one is added at the top.
 */
export function share_rows_by_id(previous: unknown, next: unknown): unknown {
  if (!is_list(previous) || !is_list(next)) return replaceEqualDeep(previous, next);
  const id_of = (row: unknown) => (is_record(row) ? row.id : undefined);
  let by_id: Map<unknown, unknown> | undefined;
  const shared = next.map((row, index) => {
    if (id_of(previous[index]) === id_of(row)) return replaceEqualDeep(previous[index], row);
    by_id ??= new Map(previous.map((known) => [id_of(known), known]));
    return replaceEqualDeep(by_id.get(id_of(row)), row);
  });
  // The very list that was read keeps its identity too, if nothing in it is known already.
  return [previous, next].find((known) => same_list(shared, known)) ?? shared;
}

/**
 * Makes a function that copies a row with added fields. It returns the same copy for as long as the row is the same
 * and the fields are equal, so that computing a whole list again only redraws the rows that changed.
 */
export function row_extender() {
  const copies = new WeakMap<object, { fields: object; copy: object }>();
  return <Item extends object, Fields extends object>(row: Item, fields: Fields): Item & Fields => {
    const kept = copies.get(row);
    if (kept && replaceEqualDeep(kept.fields, fields) === kept.fields) return kept.copy as Item & Fields;
    const copy = { ...row, ...fields };
    copies.set(row, { fields, copy });
    return copy;
  };
}
