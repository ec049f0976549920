import {
  COMPARISON_LIMITS,
  type ComparisonField,
  type ComparisonRecord,
  type ComparisonResponse,
  type RecordMatch,
} from '#contract/documents/comparison-and-duplicates.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';

export type RecordComparisonPayload = ComparisonResponse;
/** `rang` is 0 for the new file, and counts the existing records from 1. */
export type ComparisonColumn = { record: ComparisonRecord; rang: number };
export type ComparisonRow = { champ: ComparisonField; descriptor: FieldDescriptor };
/** The index of the chosen column, by field code. */
export type ComparisonChoices = Readonly<Record<string, number>>;
export type DescriptorSource =
  Readonly<Record<string, FieldDescriptor>> | ((code: string) => FieldDescriptor | null | undefined);

type Columns = readonly ComparisonColumn[];

/** The new file first, then the existing records. */
export function comparison_columns({ records }: RecordComparisonPayload): ComparisonColumn[] {
  const added = records.find(({ role }) => role === 'new');
  const existing = records.filter(({ role }) => role === 'existing').slice(0, COMPARISON_LIMITS.records);
  return [
    ...(added ? [{ record: added, rang: 0 }] : []),
    ...existing.map((record, index) => ({ record, rang: index + 1 })),
  ];
}

export function comparison_fields({ fields }: RecordComparisonPayload): ComparisonField[] {
  return fields
    .filter((field, index) => fields.findIndex(({ code }) => code === field.code) === index)
    .slice(0, COMPARISON_LIMITS.fields);
}

/** Fields without a descriptor are left out. */
export function comparison_rows(payload: RecordComparisonPayload, source: DescriptorSource): ComparisonRow[] {
  return comparison_fields(payload).flatMap((champ) => {
    const descriptor = typeof source === 'function' ? source(champ.code) : own(source, champ.code);
    return descriptor ? [{ champ, descriptor: read_only_descriptor(descriptor) }] : [];
  });
}

/** "constructor" is a valid field code, so inherited properties must not be read. */
function own<Value>(map: Readonly<Record<string, Value>>, code: string): Value | undefined {
  return Object.hasOwn(map, code) ? map[code] : undefined;
}

export const comparison_cell = (record: ComparisonRecord, code: string) => own(record.cells, code);

export function read_only_descriptor(descriptor: FieldDescriptor): FieldDescriptor {
  const { provenance_valeurs, provenance_valeurs_pour, ajoutRelation, readEmptyText, ...others } = descriptor;
  return { ...others, readOnly: true };
}

/** Falls back to the first record that can be kept; -1 when there is none. */
export function kept_column_index(columns: Columns, kept?: string): number {
  const ids = columns.map(({ record }) => (record.role === 'existing' ? record.record_id : null));
  return kept !== undefined && ids.includes(kept) ? ids.indexOf(kept) : ids.findIndex((id) => id !== null);
}

/** The column whose file the kept record receives. */
export function content_column_index(columns: Columns, kept_index: number): number {
  const index = columns.findIndex(({ record }) => record.role === 'new');
  return index === -1 ? kept_index : index;
}

/** The kept record's value, else the first value that a column has. */
export function default_choice(columns: Columns, code: string, kept_index: number): number {
  const filled = columns.map(({ record }) => comparison_cell(record, code)?.state === 'value');
  if (filled[kept_index]) return kept_index;
  return filled.includes(true) ? filled.indexOf(true) : Math.max(0, content_column_index(columns, kept_index));
}

export function effective_choices(
  columns: Columns,
  fields: readonly ComparisonField[],
  kept_index: number,
  choices: ComparisonChoices = {},
): ComparisonChoices {
  const entries = fields
    .filter(({ merge_mode }) => merge_mode === 'choice')
    .map(({ code }) => {
      const choice = own(choices, code) ?? -1;
      return [code, columns[choice] ? choice : default_choice(columns, code, kept_index)];
    });
  return Object.fromEntries(entries);
}

export function match_tone({ kind, similarity }: RecordMatch): 'warning' | 'neutral' {
  return kind === 'near' && similarity !== null ? 'warning' : 'neutral';
}
