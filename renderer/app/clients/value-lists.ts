import { is_uuid } from '#contract/kit/uuid-form.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { is_record } from '#renderer/core/views/model/unknown-values.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import { type ConceptLabelRequest, concept_label_request_key, concept_labels_read } from './concept-labels.ts';

/** Maximum number of values in a list. Reads ask for one more, to detect overflow. */
export const VALUE_LIST_MAX = 500;
export const VALUE_CODE_MAX_LENGTH = 128;
export const VALUE_LABEL_MAX_LENGTH = 200;

/** A value of a list; one of the firm replaces that of the platform with the same code. */
export type ValueListValue = {
  code: string;
  label: string;
  origine: 'systeme' | 'cabinet';
  /** Only when a whole list is read, inactive values included. */
  description?: string | null;
  actif?: boolean;
  created_at?: string;
  updated_at?: string;
  /** Only when the active values of lists are read. */
  metadata?: Record<string, unknown> | null;
};

/** The list that a row belongs to: one object, or a list of which the first counts. */
type EmbeddedList = { code?: unknown } | readonly { code?: unknown }[] | null;

/** A value as it is stored. Rows of older data may hold anything for code and label. */
export type ValueRow = {
  id: unknown;
  code: unknown;
  label: unknown;
  pack?: string | null;
  ordre: number;
  company_id: string | null;
  metadata?: unknown;
  lists_referentiels?: EmbeddedList;
};

type WholeRow = ValueRow & {
  code: string;
  label: string;
  description: string | null;
  actif: boolean;
  created_at: string;
  updated_at: string;
};

const WHOLE_LIST_COLUMNS =
  'id,code,label,pack,description,actif,company_id,ordre,created_at,updated_at,lists_referentiels!inner(code)';
const ACTIVE_COLUMNS = 'id,code,label,pack,ordre,company_id,metadata,lists_referentiels!inner(code)';

/** Every value of one list, active or not, of the platform and of the firm. */
export async function read_value_list(list_code: string, signal?: AbortSignal): Promise<ValueListValue[]> {
  const query = backend_client
    .from('lists_valeurs')
    .select(WHOLE_LIST_COLUMNS)
    .eq('lists_referentiels.code', list_code)
    .limit(VALUE_LIST_MAX + 1);
  const { data, error } = await (signal ? query.abortSignal(signal) : query).overrideTypes<WholeRow[]>();
  if (error) throw new Error(error.message);
  const { rows } = await with_labels(data, signal);
  if (rows.length > VALUE_LIST_MAX) {
    throw new Error(`La liste de valeurs dépasse la limite de ${VALUE_LIST_MAX} valeurs.`);
  }
  return rows.sort(by_order).map(({ code, label, company_id, description, actif, created_at, updated_at }) => ({
    code,
    label,
    origine: origin_of(company_id),
    description,
    actif,
    created_at,
    updated_at,
  }));
}

export type ActiveValueLists = {
  /** By list code, in the order asked. */
  valeurs: Record<string, ValueListValue[]>;
  /** The labels in the current language, by the key of their concept. */
  label_map: Record<string, string>;
  revision_fingerprint: string;
};

/** The values that forms offer, of several lists at once. */
export async function read_active_value_lists(
  list_codes: readonly string[],
  signal?: AbortSignal,
): Promise<ActiveValueLists> {
  if (list_codes.length === 0) return { valeurs: {}, label_map: {}, revision_fingerprint: '' };
  const query = backend_client
    .from('lists_valeurs')
    .select(ACTIVE_COLUMNS)
    .in('lists_referentiels.code', list_codes)
    .eq('actif', true)
    .limit((VALUE_LIST_MAX + 1) * list_codes.length);
  const { data, error } = await (signal ? query.abortSignal(signal) : query).overrideTypes<ValueRow[]>();
  if (error) throw new Error(error.message);
  const { rows, labels, revision_fingerprint } = await with_labels(data, signal);
  return {
    valeurs: group_values_by_list(rows, list_codes),
    label_map: Object.fromEntries(labels),
    revision_fingerprint,
  };
}

const UNIVERSAL_PACK = 'universel';

/** The rows with their labels in the current language. Rows without a proper id keep the stored one. */
async function with_labels<R extends ValueRow>(rows: readonly R[], signal?: AbortSignal) {
  const asked = rows.map((row) => ({ row, request: label_request(row) }));
  const requests = asked.flatMap(({ request }) => request ?? []);
  const { labels, revision_fingerprint } = await concept_labels_read(requests, get_locale(), signal);
  const labelled = asked.map(({ row, request }) => {
    if (!request) return row;
    const label = labels.get(concept_label_request_key(request));
    if (label === undefined) throw new Error('CONCEPT_LABELS_RESPONSE: valeur sans libellé');
    return { ...row, label };
  });
  return { rows: labelled, labels, revision_fingerprint };
}

function label_request({ id, pack }: ValueRow): ConceptLabelRequest | null {
  if (!is_uuid(id)) return null;
  return { kind: 'list_value', source_id: id, system: !pack || pack === UNIVERSAL_PACK ? null : pack };
}

/** What a form offers of one list: a value for each code, the firm's own before the platform's, in display order. */
export function normalize_value_list(rows: readonly ValueRow[], max = VALUE_LIST_MAX): ValueListValue[] {
  const kept = new Map<string, ValueRow & { code: string; label: string }>();
  for (const row of rows) {
    const { code, label, company_id } = row;
    if (!is_text_within(code, VALUE_CODE_MAX_LENGTH) || !is_text_within(label, VALUE_LABEL_MAX_LENGTH)) continue;
    const known = kept.get(code);
    if (!known || (known.company_id === null && company_id !== null)) kept.set(code, { ...row, code, label });
  }
  return [...kept.values()]
    .sort(by_order)
    .slice(0, max)
    .map(({ code, label, company_id, metadata }) => ({
      code,
      label,
      origine: origin_of(company_id),
      metadata: object_or_null(metadata),
    }));
}

/** An entry for each list asked for, even without any value. */
export function group_values_by_list(
  rows: readonly ValueRow[],
  list_codes: readonly string[],
): Record<string, ValueListValue[]> {
  const of_list = (code: string) => rows.filter(({ lists_referentiels }) => list_code_of(lists_referentiels) === code);
  return Object.fromEntries(list_codes.map((code) => [code, normalize_value_list(of_list(code))]));
}

function list_code_of(list: EmbeddedList | undefined): string | undefined {
  const first = Array.isArray(list) ? list[0] : list;
  const code: unknown = first && 'code' in first ? first.code : undefined;
  return typeof code === 'string' ? code : undefined;
}

const FRENCH = new Intl.Collator('fr');

const by_order = (one: { ordre: number; label: string }, other: { ordre: number; label: string }) =>
  one.ordre - other.ordre || FRENCH.compare(one.label, other.label);

const origin_of = (company_id: string | null) => (company_id ? 'cabinet' : 'systeme');

const is_text_within = (value: unknown, max: number): value is string =>
  typeof value === 'string' && value !== '' && value.length <= max;

const object_or_null = (value: unknown): Record<string, unknown> | null => (is_record(value) ? { ...value } : null);
