import { CLASSIFICATIONS_PAGE_SIZE } from '#contract/classification/assignments.ts';
import { runs_of } from '#contract/kit/lists.ts';
import { ClassificationKind } from '#contract/kit/text-patterns.ts';
import { ClassementError, list_categories } from '#renderer/app/clients/classification.ts';
import { read_classification_limits } from '#renderer/app/clients/classification-limits.ts';
import { read_classification_data, TYPE_HIERARCHIQUE } from '#renderer/app/clients/document-classifications.ts';
import type { EnumOption } from '#renderer/core/views/model/types.ts';
import { is_one_of } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import type { TableClassificationCap } from '#renderer/manifest/types/table.ts';

/** The most records that one read accepts. */
export const CLASSIFICATION_ID_BATCH = 50;

/** "node": entities of the graph. "row": rows of one of the firm's own tables. */
export type ClassifiedRecordKind = 'node' | 'row';

export type ClassificationRule = Pick<TableClassificationCap, 'code' | 'plafond_max' | 'obligatoire'>;

/** One category or tag of one record; `noeud_id` also holds the id of a row. */
export type RecordClassificationValue = {
  id: string;
  noeud_id: string;
  classement: ClassificationKind;
  libelle: string;
  provenance: string;
  approbation: string | null;
};

export type TableClassification = {
  /** The records that were read: only for these does the absence of a value mean that there is none. */
  record_ids: readonly string[];
  values: RecordClassificationValue[];
  /** The firm's categories, when the table takes them. */
  options: EnumOption[];
  /** The firm's cap, by classification code. */
  limits: Record<string, number>;
};

export const database_access_error = () => new Error(translate('app.errors.database_access'));

/** Anything malformed fails the whole read: an editor that started from part of the values would erase the others. */
export async function read_table_classification(
  table_id: string,
  declarations: readonly ClassificationRule[],
  record_ids: readonly string[],
  kind: ClassifiedRecordKind,
  signal: AbortSignal,
): Promise<TableClassification> {
  const [values, options, limits] = await Promise.all([
    read_values(record_ids, kind, signal),
    declarations.some(({ code }) => code === TYPE_HIERARCHIQUE) ? read_category_options() : [],
    Promise.all(declarations.map(async (rule) => [rule.code, await read_cap(table_id, rule, kind)] as const)),
  ]);
  return { record_ids, values, options, limits: Object.fromEntries(limits) };
}

async function read_values(record_ids: readonly string[], kind: ClassifiedRecordKind, signal: AbortSignal) {
  const values: RecordClassificationValue[] = [];
  for (const batch of runs_of(record_ids, CLASSIFICATION_ID_BATCH)) {
    for (let offset = 0; ; offset += CLASSIFICATIONS_PAGE_SIZE) {
      signal.throwIfAborted();
      const page = await read_classification_data(
        kind === 'node'
          ? { projection: 'classifications', node_ids: batch, offset }
          : { projection: 'row_classifications', row_ids: batch, offset },
      );
      values.push(...page.map((record) => checked_value(record, batch, kind)));
      if (page.length < CLASSIFICATIONS_PAGE_SIZE) break;
    }
  }
  return values;
}

function checked_value(
  record: Record<string, unknown>,
  batch: readonly string[],
  kind: ClassifiedRecordKind,
): RecordClassificationValue {
  const { id, classement, libelle, provenance, approbation } = record;
  const noeud_id = kind === 'node' ? record.noeud_id : record.ligne_id;
  const has_texts = typeof id === 'string' && typeof libelle === 'string' && typeof provenance === 'string';
  const has_approval = approbation === null || typeof approbation === 'string';
  if (has_texts && has_approval && is_one_of(batch, noeud_id) && is_one_of(ClassificationKind.options, classement)) {
    return { id, noeud_id, classement, libelle, provenance, approbation };
  }
  throw database_access_error();
}

async function read_category_options(): Promise<EnumOption[]> {
  const categories = await list_categories();
  if (!categories.ok) throw new ClassementError(categories.error.code, categories.error.message);
  return categories.value.map(({ label }) => ({ value: label, label }));
}

async function read_cap(table_id: string, { code, plafond_max }: ClassificationRule, kind: ClassifiedRecordKind) {
  if (!is_one_of(ClassificationKind.options, code)) throw database_access_error();
  const answer = await read_classification_limits(
    kind === 'node'
      ? { projection: 'limit', table: table_id, vocabulary: code }
      : { projection: 'row_limit', table_id, vocabulary: code },
  );
  const cap = Number(answer);
  if (!Number.isInteger(cap) || cap < 1 || cap > plafond_max) throw database_access_error();
  return cap;
}
