import { DESIGNATION_KEYS, entity_designation } from '#contract/directory/designations.ts';
import {
  GENERATED_ENTITIES_CALL,
  GENERATED_ROWS_WINDOW,
  GeneratedEntitiesRequest,
  GeneratedEntitiesResponse,
  GeneratedEntityRow,
} from '#contract/directory/entity-listing.ts';
import { post_function } from '#renderer/app/clients/function-calls.ts';
import { fetch_all_windows } from '#renderer/app/clients/windowed-reads.ts';
import { parse_date_precision } from '#renderer/core/views/model/date-precision.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { is_finite_number, is_list, is_record, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';

export const GENERATED_ROWS_CEILING = 50_000;
export const DESIGNATION_INPUT_MAX_CHARS = 4096;
export const ATTRIBUTE_CODE_PATTERN = /^[a-z_]+$/;
/** The most values of one attribute that a row may hold. */
const MULTIPLE_VALUES_MAX = 100;
/** In characters of JSON. Above what a record can store, since an editor that starts from null would erase the value. */
const STRUCTURED_VALUE_MAX_CHARS = 131_072;

/** An attribute with one of these codes is stored under "a_" and its code. */
const NODE_COLUMNS = ['noeud_id', 'statut', 'created_at', 'updated_at', 'sensibles'];
const ROW_COLUMNS = ['nature', 'nature_code', 'designation', 'projection_conditions_verifiees'];

/** One entity: the columns of its node, and a value for each field. */
export type GeneratedRow = Row &
  Record<'noeud_id' | 'nature' | 'statut' | 'created_at' | 'updated_at' | 'designation', string> & {
    projection_conditions_verifiees: true;
  };

type Fields = readonly FieldDescriptor[];

/** The answer is not checked here: the caller does that while the next window is on its way. */
export async function fetch_lignes_generees(request: GeneratedEntitiesRequest, signal?: AbortSignal): Promise<unknown> {
  const { data, error } = await post_function(GENERATED_ENTITIES_CALL, GeneratedEntitiesRequest.parse(request), {
    signal,
  });
  if (error) throw error;
  return data;
}

/** Every entity of the table's natures. The firm is that of the session: its id only belongs to the caller's query. */
export async function read_generated_rows(
  table: Pick<TableDeclaration, 'natures' | 'label'>,
  fields: Fields,
  _company_id: string,
  signal?: AbortSignal,
  designation_keys: readonly string[] = ['label'],
): Promise<GeneratedRow[]> {
  const natures = [...table.natures];
  if (natures.length === 0 || !natures.every(is_code)) {
    throw new Error(translate('app.generated_list.errors.invalid_natures'));
  }
  check_attribute_codes(fields);

  const is_sensitive = (key: string) => fields.some((field) => field.key === key && field.sensible);
  const asked = [...DESIGNATION_KEYS.filter((key) => designation_keys.includes(key)), ...fields.map(({ key }) => key)];
  const codes = [...new Set(asked)].filter((key) => !is_sensitive(key));
  const shape = row_shaper(fields, codes);

  function window_after(last?: GeneratedEntityRow): Promise<unknown> {
    // The timestamp goes back as it came: cut to milliseconds, it would repeat or skip rows.
    const cursor = { after_updated_at: last?.updated_at ?? null, after_noeud_id: last?.noeud_id ?? null };
    return fetch_lignes_generees({ natures, codes, limit: GENERATED_ROWS_WINDOW, ...cursor }, signal);
  }

  let next: Promise<unknown> | undefined;
  return fetch_all_windows({
    windowSize: GENERATED_ROWS_WINDOW,
    ceiling: GENERATED_ROWS_CEILING,
    label: translate('app.generated.rows_of', { table: table.label }),
    signal,
    async fetchWindow() {
      const answer = await (next ?? window_after());
      if (is_list(answer) && answer.length === GENERATED_ROWS_WINDOW) {
        // The server reads the next window while this one is checked and shaped.
        const last = GeneratedEntityRow.safeParse(answer.at(-1));
        if (!last.success)
          throw new Error(translate('app.generated_list.errors.invalid_cursor'), { cause: last.error });
        next = window_after(last.data);
        // Its failure is thrown by the next turn; if this turn ends the read, nobody waits for it.
        next.catch(() => {});
        await next_task();
      }
      return parse_window(answer).map(shape);
    },
  });
}

/** Throws a sentence for the user: the schema's own messages are in English. */
export function parse_window(answer: unknown): GeneratedEntityRow[] {
  const parsed = GeneratedEntitiesResponse.safeParse(answer);
  if (parsed.success) return parsed.data;
  const [row, member] = parsed.error.issues[0]?.path ?? [];
  const fault = (key: TextKey) => new Error(translate(key), { cause: parsed.error });
  if (row === undefined) throw fault('app.generated_list.errors.invalid_response');
  if (member === 'attributs') throw fault('app.generated_list.errors.invalid_attribute_projection');
  throw fault('app.generated_list.errors.invalid_row');
}

/** Lets a request that was just started leave the page. A timer would be slowed down in a background window. */
function next_task(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

export function check_attribute_codes(fields: readonly Pick<FieldDescriptor, 'key'>[]): void {
  if (fields.every(({ key }) => is_code(key))) return;
  throw new Error(translate('app.generated_list.errors.invalid_attribute_code'));
}

function is_code(code: string): boolean {
  return ATTRIBUTE_CODE_PATTERN.test(code);
}

/** Returns the function that flattens an entity whose attributes were read for `codes`. */
export function row_shaper(fields: Fields, codes: readonly string[]): (entity: GeneratedEntityRow) => GeneratedRow {
  const name_keys = DESIGNATION_KEYS.filter((key) => codes.includes(key));
  const columns = fields.map((field) => ({
    field,
    key: NODE_COLUMNS.includes(field.key) ? `a_${field.key}` : field.key,
  }));
  const unnamed = translate('generated.creation.unnamed');

  // Copying a finished object is several times faster than adding some forty keys to each of 50,000 rows.
  const keys = [...columns.map(({ key }) => key), ...NODE_COLUMNS, ...ROW_COLUMNS];
  const blank: Row = Object.fromEntries(keys.map((key) => [key, null]));

  return ({ attributs, ...node }) => {
    const values: Record<string, unknown> = { ...blank };
    for (const { field, key } of columns) {
      values[key] = field.sensible ? null : listed_value(field, own_entry(attributs, field.key));
    }
    const name_parts: Record<string, unknown> = {};
    for (const key of name_keys) {
      const value = attributs[key];
      name_parts[key] = cut_designation_input(key === 'prenoms' && is_record(value) ? value.valeurs : value, key);
    }
    const designation = entity_designation(name_parts) ?? unnamed;
    return Object.assign(values, node, {
      designation,
      nature_code: node.nature,
      projection_conditions_verifiees: true as const,
    });
  };
}

/** Texts are kept whole, because a cell's editor starts from them. */
function listed_value(field: FieldDescriptor, value: unknown): unknown {
  if (value === null || value === undefined) return null;
  if (field.cardinalite === 'multiple') return listed_values(field, value);
  return typeof value !== 'object' || JSON.stringify(value).length <= STRUCTURED_VALUE_MAX_CHARS ? value : null;
}

function listed_values({ type }: FieldDescriptor, value: unknown): { valeurs: unknown[]; total: number } {
  const { valeurs, total } = is_record(value) ? value : { valeurs: null, total: null };
  const is_counted = typeof total === 'number' && Number.isSafeInteger(total);
  if (!is_list(valeurs) || valeurs.length > MULTIPLE_VALUES_MAX || !is_counted || total < valeurs.length) {
    throw new Error(translate('app.generated_list.errors.invalid_cardinality'));
  }
  const parsed = valeurs.map(type === 'date_precision' ? parse_date_precision : parse_scalar);
  if (parsed.includes(null)) throw new Error(translate('app.generated_list.errors.invalid_value'));
  return { valeurs: parsed, total };
}

function parse_scalar(value: unknown): unknown {
  return typeof value === 'string' || typeof value === 'boolean' || is_finite_number(value) ? value : null;
}

/** Bounds one input of a designation, whatever was stored. */
export function cut_designation_input(value: unknown, key: string): unknown {
  if (typeof value === 'string') return value.slice(0, DESIGNATION_INPUT_MAX_CHARS);
  if (is_list(value)) return value.slice(0, MULTIPLE_VALUES_MAX).map((item) => cut_designation_input(item, key));
  if (!is_record(value)) return value;
  return key === 'prenoms' ? null : JSON.stringify(value).slice(0, DESIGNATION_INPUT_MAX_CHARS);
}
