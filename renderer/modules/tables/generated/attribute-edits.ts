import { GENERATED_ROWS_WINDOW } from '#contract/directory/entity-listing.ts';
import type { RequestMarks } from '#contract/kit/request-marks.ts';
import { write_list_edit } from '#renderer/app/clients/list-edits.ts';
import { replace_values } from '#renderer/app/clients/value-edits.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { is_list, is_record } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { fetch_lignes_generees, parse_window } from '../fields/generated-rows.ts';

/** Sorts before every id. */
const FIRST_ID = '00000000-0000-0000-0000-000000000000';

/**
 * Writes what a person has made of a record's attribute, given the row that they saw: no other value is replaced. A list
 * such as given names is sent whole, and keeps what others have added or removed meanwhile.
 */
export function write_attribute_edit<Result>(
  row: Row,
  code: string,
  value: unknown,
  write: (value: unknown, marks: RequestMarks) => Promise<Result>,
  field?: Pick<FieldDescriptor, 'contraintes'>,
): Promise<Result> {
  const place = `${String(row.noeud_id)} ${code}`;
  if (!is_list(value)) {
    const in_capitals = field?.contraintes?.uppercase;
    const edit = { seen: { valeur: row[code] ?? null }, changes: { valeur: value }, in_capitals };
    return replace_values(place, edit, ({ valeur }, marks) => write(valeur, marks));
  }
  const edit = { before: listed_values(row[code]), after: value };
  const write_list = (values: readonly unknown[], _now: readonly unknown[], marks: RequestMarks) =>
    write(values, marks);
  return write_list_edit(place, edit, () => read_values(row, code), write_list);
}

const listed_values = (value: unknown): readonly unknown[] => {
  const values = is_record(value) ? value.valeurs : value;
  return is_list(values) ? values : [];
};

/** Records come in the order of their last change, so this one is among those changed since the row was read. */
async function read_values({ noeud_id, nature, updated_at }: Row, code: string): Promise<readonly unknown[]> {
  let cursor = { after_updated_at: String(updated_at), after_noeud_id: FIRST_ID };
  for (;;) {
    const request = { natures: [String(nature)], codes: [code], limit: GENERATED_ROWS_WINDOW, ...cursor };
    const records = parse_window(await fetch_lignes_generees(request));
    const record = records.find((entry) => entry.noeud_id === noeud_id);
    if (record) return listed_values(record.attributs[code]);
    const last = records.at(-1);
    if (!last || records.length < GENERATED_ROWS_WINDOW) throw new Error(translate('app.errors.database_access'));
    cursor = { after_updated_at: last.updated_at, after_noeud_id: last.noeud_id };
  }
}
