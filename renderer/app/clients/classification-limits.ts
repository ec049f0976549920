/*
 * Reads and saves the cap on how many values of a vocabulary a record may have, and counts the
 * documents above it. Reads pass through `read_limit`, which returns undefined when a contract
 * refuses the data, so each caller must check the value before using it. Saving calls a database
 * procedure instead. On both paths failures become a `cap_error` with a translated message. The
 * remaining functions choose the counter, stored code, wording or minimum that suits a table,
 * vocabulary, role or record.
 */
import { ZodError } from 'zod';
import {
  CLASSIFICATION_LIMITS_CALL,
  type ClassificationLimitsRequest,
  type ClassificationLimitsResponse,
} from '#contract/classification/assignments.ts';
import { SET_VOCABULARY_CAP_PROCEDURE } from '#contract/classification/procedures.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { CLASSIFICATION_HARD_CAPS, ClassificationKind } from '#contract/kit/text-patterns.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { universal_classification_code } from '#renderer/manifest/classification-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { ClassifyingModule } from '#renderer/manifest/types/classification-kinds.ts';
import { type RoleRead, role_lock } from './auth-identity.ts';
import { cap_error, cap_failure } from './cap-errors.ts';
import { invoke_function, post_procedure } from './function-calls.ts';

/** Where a classification value comes from. These texts are French in every language. */
export const PROVENANCE_ORIGIN_LABELS: Readonly<Record<string, string>> = {
  manuelle: 'Saisie manuelle',
  extraite: 'Extraite du document',
  inferee: 'Inférée par l’analyse',
  importee: 'Importée',
  enrichie: 'Enrichie par l’analyse',
};

const DOCUMENTS = 'documents';
/**
 * Tells the id of a firm's own table from a declared name. Exactly 36 hex digits or hyphens are
 * needed, so 'documents' is read as a name.
 */
const TABLE_ID = /^[0-9a-f-]{36}$/i;

export const read_classification_limits = (
  request: ClassificationLimitsRequest,
): Promise<ClassificationLimitsResponse> => invoke_function(CLASSIFICATION_LIMITS_CALL, request);

/** How many values of a vocabulary a record of the table may have. The table is declared, or one of the firm's own. */
export async function read_vocabulary_cap(table: string, vocabulary: ClassificationKind): Promise<number> {
  const label = classification_limits_title(vocabulary);
  const cap = await read_limit(
    TABLE_ID.test(table)
      ? { projection: 'row_limit', table_id: table, vocabulary }
      : { projection: 'limit', table, vocabulary },
    translate('app.classification_limits.read_failed', { label }),
    vocabulary,
  );
  // An undefined from `read_limit` fails the first check, so a refused contract and a number out
  // of bounds end in the same "unreadable" error.
  const is_cap = typeof cap === 'number' && cap >= 1 && cap <= CLASSIFICATION_HARD_CAPS[vocabulary];
  if (!is_cap)
    throw cap_error('lecture', null, translate('app.classification_limits.unreadable', { label }), vocabulary);
  return cap;
}

/** Returns undefined when a contract refuses the request or the response. */
async function read_limit(request: ClassificationLimitsRequest, fallback: string, vocabulary?: ClassificationKind) {
  try {
    // The `await` is needed: without it a rejected promise would leave the function before the
    // `catch` could handle it.
    return await read_classification_limits(request);
  } catch (error) {
    // The caller words this case itself. Other errors first go through `cap_failure`, which is
    // awaited because the code may have to be read from the response's body.
    if (error instanceof ZodError) return undefined;
    throw cap_error('lecture', await cap_failure(error), fallback, vocabulary);
  }
}

/** Returns the cap as it was saved. */
export async function save_vocabulary_cap(
  table: string,
  vocabulary: ClassificationKind,
  value: number,
  marks: RequestMarks = {},
): Promise<number> {
  const label = classification_limits_title(vocabulary);
  const parameters = { p_table: table, p_vocabulaire: vocabulary, p_valeur: value };
  const { data, error } = await post_procedure(
    SET_VOCABULARY_CAP_PROCEDURE,
    parameters,
    undefined,
    mark_headers(marks),
  );
  // Unlike in `read_limit`, the error is passed on directly, because a procedure's error carries
  // its own code.
  if (error)
    throw cap_error('ecriture', error, translate('app.classification_limits.save_failed', { label }), vocabulary);
  // With null as the failure, `cap_error` finds no code and uses the "unreadable" text under the
  // code 'internal_error'.
  if (typeof data !== 'number' || !Number.isInteger(data))
    throw cap_error('ecriture', null, translate('app.classification_limits.unreadable', { label }), vocabulary);
  return data;
}

/**
 * These two take no arguments, so `classification_excess_reader` can hand them out as they are,
 * and a caller gets the same function each time.
 */
export const count_documents_over_category_cap = (): Promise<number> => count_documents_over('excess');
export const count_documents_over_tag_cap = (): Promise<number> => count_documents_over('excess_labels');

async function count_documents_over(projection: 'excess' | 'excess_labels'): Promise<number> {
  // An undefined from `read_limit` becomes NaN, which the check below turns into an error instead
  // of a count.
  const count = Number(await read_limit({ projection }, translate('app.classification_limits.count_failed')));
  if (!Number.isSafeInteger(count))
    throw cap_error('lecture', null, translate('app.classification_limits.count_unreadable'));
  return count;
}

type ExcessReader = () => Promise<number>;

/** Returns the function that counts the records above their cap, or null where they are not counted. */
export function classification_excess_reader(table: string, vocabulary: string): ExcessReader | null {
  // Categories depend on the table alone. Tags on 'documents' give the tag counter, while tags on
  // 'legal_persons' give null.
  if (vocabulary === universal_classification_code('hierarchique')) {
    return category_excess_reader(table);
  }
  const is_tags = vocabulary === universal_classification_code('entree_libre');
  return table === DOCUMENTS && is_tags ? count_documents_over_tag_cap : null;
}

/**
 * Null means that nothing is counted for this table, which differs from a count of zero.
 */
export function category_excess_reader(table: string): ExcessReader | null {
  return table === DOCUMENTS ? count_documents_over_category_cap : null;
}

/** The code under which categories are stored. */
export function hierarchical_type_code(modules: readonly ClassifyingModule[] = MODULE_MANIFEST): ClassificationKind {
  // The manifest's code is checked against the vocabularies that the contract knows. If it is not
  // among them, this throws, so callers never receive an unusable code.
  const code = ClassificationKind.safeParse(universal_classification_code('hierarchique', modules));
  if (code.success) return code.data;
  throw new Error(translate('app.classification_limits.universal_type_missing'));
}

/** Completes sentences such as "Impossible de lire le plafond …". */
export function classification_limits_title(vocabulary: string): string {
  // Any code other than that of tags is worded as categories, even an unknown one.
  const is_tags = vocabulary === universal_classification_code('entree_libre');
  return translate(is_tags ? 'app.classification_limits.tags_of' : 'app.classification_limits.categories_of');
}

/** Why the user may not change a cap; null for an administrator. */
export function classification_limits_rights_message(role: RoleRead): string | null {
  const lock = role_lock(role);
  // A null lock passes through unchanged, so null still means that the user may edit.
  return lock && translate(lock);
}

export type ClassifiedRecord = { categories_primary?: unknown };

/**
 * The field's type is unknown, so a missing, null or non-array value counts as no category, just
 * like an empty array.
 */
export function has_primary_categories({ categories_primary }: ClassifiedRecord): boolean {
  return Array.isArray(categories_primary) && categories_primary.length > 0;
}

/** The minimum number of categories: a classified record must keep at least one. */
export function primary_categories_min(record: ClassifiedRecord): number | undefined {
  // A record without categories has no minimum and may stay unclassified.
  return has_primary_categories(record) ? 1 : undefined;
}
