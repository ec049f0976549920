/*
 * Checks a row of process input against its declared fields and converts relation values to the
 * contract's form. check_process_row stops at the first fault, in the order of the declaration,
 * and adds the process and field to the message. Errors from validate_row_relations pass through
 * without that addition.
 */
import { IngestRelation, RELATIONS_PER_DOCUMENT_MAX } from '#contract/documents/ingest.ts';
import { is_full_date } from '#contract/kit/full-dates.ts';
import { is_list, is_record, is_text_list } from '#renderer/core/views/model/unknown-values.ts';
import type { ProcessFormField } from '#renderer/manifest/types/projection.ts';
import type { ConfirmedProcess } from './types.ts';

/** Throws at the first value of the row that breaks its field's declaration. Read-only fields are not checked. */
export function check_process_row({ id, rows_input }: Pick<ConfirmedProcess, 'id' | 'rows_input'>, row: unknown): void {
  if (!is_record(row)) throw new Error(`Ligne de processus invalide : ${id}`);
  for (const field of rows_input?.fields ?? []) {
    const fault = field.read_only ? undefined : field_fault(field, row[field.key]);
    if (fault) throw new Error(`${fault} : ${id}.${field.key}`);
  }
}

function field_fault(field: ProcessFormField, value: unknown): string | undefined {
  const { field_type, required, max_length = Infinity, max_items = Infinity } = field;
  const is_absent = value === null || value === undefined || value === '';
  // A required list must also hold at least one value, while an optional empty list goes on to the
  // checks below.
  if (required && (is_absent || (is_list(value) && value.length === 0))) return 'Champ de ligne requis';
  if (is_absent) return undefined;

  if (field_type === 'relation') {
    // Run only for its errors: the converted relations are dropped here and the row keeps its own
    // values.
    validate_row_relations(value, field.max_items);
    return undefined;
  }
  if (field_type === 'text_array') {
    if (!is_text_list(value)) return 'Type de champ de ligne invalide';
    // For a list, max_length limits each text and max_items the number of texts.
    if (value.some((item) => item.length > max_length)) return 'Valeur de ligne trop longue';
    return value.length > max_items ? 'Trop de valeurs de ligne' : undefined;
  }
  if (typeof value !== 'string') return 'Type de champ de ligne invalide';
  if (value.length > max_length) return 'Champ de ligne trop long';
  // Only dates have a further check on their form. Other field types pass as any string within the
  // length.
  return field_type === 'date' && !is_full_date(value) ? 'Date de ligne invalide' : undefined;
}

/** Turns the values of a relation field into the relations sent with a document. Throws on too many or a repeat. */
export function validate_row_relations(values: unknown, max_items = RELATIONS_PER_DOCUMENT_MAX): IngestRelation[] {
  // A field can lower the contract's limit but not raise it, because the smaller of the two
  // applies.
  if (!is_list(values) || values.length > Math.min(max_items, RELATIONS_PER_DOCUMENT_MAX)) {
    throw new Error('Nombre de relations de ligne invalide');
  }
  const seen = new Set<string>();
  return values.map((value) => {
    // Object() turns null or undefined into an empty object, so the destructuring cannot throw and
    // the contract's parse judges the missing members.
    const { type_code, sens, cible } = Object(value);
    const relation = IngestRelation.parse({ type_code, ...(sens && { sens }), target_noeud_id: cible?.noeud_id });
    // A missing 'sens' counts as 'sortant', so the same type and target given once without it and
    // once with 'sortant' is a repeat.
    const key = [relation.type_code, relation.target_noeud_id, relation.sens ?? 'sortant'].join(':');
    if (seen.has(key)) throw new Error('Relation de ligne répétée');
    seen.add(key);
    return relation;
  });
}
