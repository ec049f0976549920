import { is_full_date } from '#contract/kit/full-dates.ts';
import type { NotebookFieldType } from '#contract/notebook/schema.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';

type Values = Record<string, unknown>;

export type RowColumn = {
  code: string;
  label: string;
  field_type: string;
  cardinality: string;
  is_required: boolean;
  /** The codes that may be chosen, for a column that has a value list. */
  choices: string[];
};

/** The columns in use. Where the firm has its own version of a platform's value, that one says whether it is active. */
export const row_columns = (tx: FirmTransaction, table_id: string): Promise<RowColumn[]> =>
  tx.rows(
    `select code, label, type_champ as field_type, cardinalite as cardinality, is_required, array(
       select code from (
         select distinct on (code) code, actif from lists_valeurs
         where referentiel_id = attribute.referentiel_id order by code, company_id nulls last
       ) as value where actif
     ) as choices
     from table_columns join types_attributs as attribute on attribute.id = attribute_id
     where table_id = $1 and deprecated_at is null order by position`,
    [table_id],
  );

type ValueRule = { holds: (value: unknown) => boolean; expected: string };

const is_text = (value: unknown): value is string => typeof value === 'string';
const MOMENT = /^\d{4}-\d{2}-\d{2}(T\d{2}:\d{2}(:\d{2}(\.\d+)?)?(Z|[+-]\d{2}:?\d{2})?)?$/;
/** The suffix of a date of which only the month or the year is known. */
const PERIOD_STARTS: Readonly<Record<string, string>> = { jour: '', mois: '-01', annee: '-01-01' };

function is_date_with_precision(value: unknown): boolean {
  if (typeof value !== 'object' || value === null || Object.keys(value).length !== 2) return false;
  const { date, precision } = Object(value);
  const end = Object.hasOwn(PERIOD_STARTS, precision) ? PERIOD_STARTS[precision] : undefined;
  return end !== undefined && is_full_date(date) && date.endsWith(end);
}

const TEXT: ValueRule = { holds: is_text, expected: 'un texte' };
const RULES: Record<NotebookFieldType, ValueRule> = {
  text: TEXT,
  text_multiline: TEXT,
  enum: TEXT,
  text_array: { holds: (value) => Array.isArray(value) && value.every(is_text), expected: 'une liste de textes' },
  number: { holds: (value) => Number.isFinite(value), expected: 'un nombre' },
  boolean: { holds: (value) => typeof value === 'boolean', expected: 'vrai ou faux' },
  date: { holds: is_full_date, expected: 'une date (AAAA-MM-JJ)' },
  timestamp: {
    holds: (value) =>
      is_text(value) && MOMENT.test(value) && is_full_date(value.slice(0, 10)) && !Number.isNaN(Date.parse(value)),
    expected: 'une date et une heure (AAAA-MM-JJTHH:MM)',
  },
  date_precision: { holds: is_date_with_precision, expected: 'une date et sa précision (jour, mois ou annee)' },
};

/**
 * Throws on values that the columns do not accept. Empty values pass: they clear a field. The details of a refusal name
 * the codes to choose from, since an external assistant sees no list.
 */
export function check_values(values: Values, columns: readonly RowColumn[]): void {
  for (const [code, value] of Object.entries(values)) {
    const column = columns.find((candidate) => candidate.code === code);
    if (!column) {
      const colonnes = columns.map((known) => known.code);
      throw refuse('refus_metier', `Cette table n’a pas de colonne « ${code} ».`, { colonnes });
    }
    if (value === null || value === undefined) continue;
    const is_list = column.cardinality === 'multiple' && column.field_type !== 'text_array';
    if (is_list && !Array.isArray(value)) throw refuse('refus_metier', `« ${column.label} » attend une liste.`);
    for (const item of is_list && Array.isArray(value) ? value : [value]) check_value(item, column);
  }
}

function check_value(value: unknown, { label, field_type, choices }: RowColumn): void {
  const rule = Object.entries(RULES).find(([type]) => type === field_type)?.[1];
  if (rule && !rule.holds(value)) throw refuse('refus_metier', `« ${label} » attend ${rule.expected}.`);
  if (field_type === 'enum' && !choices.some((choice) => choice === value)) {
    throw refuse('refus_metier', `« ${label} » n’a pas de valeur « ${value} » dans sa liste.`, { valeurs: choices });
  }
}

/** The error message starts with the column's code, which the form uses to find its field. */
export function check_required(values: Values, columns: readonly RowColumn[]): void {
  // Every object has a `constructor`, and a column may be called so.
  const is_given = (code: string) => Object.hasOwn(values, code) && !is_empty(values[code]);
  const missing = columns.find(({ code, is_required }) => is_required && !is_given(code));
  if (missing) throw refuse('REQUIRED_VALUE', `${missing.code} (« ${missing.label} ») est obligatoire.`);
}

const is_empty = (value: unknown) =>
  value === undefined ||
  value === null ||
  (is_text(value) && value.trim() === '') ||
  (Array.isArray(value) && value.length === 0);

export const without_empty = (values: Values): Values =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== null && value !== undefined));
