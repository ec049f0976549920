/*
 * Wraps the back end's classification and category calls for the renderer and turns their failures
 * into texts for a person. The classification calls go through `call_classement`, which throws;
 * the category calls go through `call_categories`, which returns a `CallResult` instead. Label
 * edits pass from `write_labels` to `write_list_edit` with a reader and a writer for one record,
 * and end in a replacement of the whole list. For documents, `classify_document` stands in
 * between: it checks the categories before anything is written. Both styles of failure end in
 * `taxonomy_error` or a similar maker of `CapabilityErrorInfo`.
 */
import { ZodError, z } from 'zod';
import {
  ASSIGNMENT_APPROVE_CALL,
  ASSIGNMENT_REFUSE_CALL,
  type AssignmentApproveRequest,
  type AssignmentApproveResponse,
  type AssignmentRefuseRequest,
  type AssignmentRefuseResponse,
  CLASSIFICATION_LIST_CALL,
  CLASSIFICATION_REPLACE_CALL,
  type ClassificationListRequest,
  type ClassificationListResponse,
  type ClassificationReplaceRequest,
  type ClassificationReplaceResponse,
} from '#contract/classification/assignments.ts';
import {
  CATEGORY_ATTACH_CALL,
  CATEGORY_CREATE_CALL,
  CATEGORY_DELETE_CALL,
  CATEGORY_DETACH_CALL,
  CATEGORY_UPDATE_CALL,
  CategoryLinkRow,
  type CategoryRecord,
  CategoryRow,
  TAXONOMY_CATALOG_CALL,
  TAXONOMY_CATALOG_OFFSET_MAX,
  TAXONOMY_CATALOG_PAGE,
  type TaxonomyCatalogRequest,
} from '#contract/classification/categories.ts';
import { UPDATE_DOCUMENT_TAXONOMY_PROCEDURE } from '#contract/classification/procedures.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import {
  type CallResult,
  type CapabilityErrorInfo,
  capability_error_from_message,
  make_capability_error,
} from '../errors/capability-error.ts';
import { canonical_error_code } from '../errors/error-codes.ts';
import { capability_error_from_invoke, read_invoke_error_body } from '../errors/invoke-errors.ts';
import { RefusedCall, refused_call } from '../errors/refused-call.ts';
import { invoke_function, post_procedure } from './function-calls.ts';
import { type ValueEdit, write_list_edit } from './list-edits.ts';

/** A failure of the classification functions. */
export class ClassementError extends RefusedCall {}

/** Calls a classification function. Throws a `ClassementError`, or a `ZodError` for an invalid request or response. */
export async function call_classement<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  request: z.input<Q>,
  marks: RequestMarks = {},
): Promise<z.output<A>> {
  try {
    return await invoke_function(call, request, undefined, mark_headers(marks));
  } catch (error) {
    // A schema failure keeps its own type, because `replacement_error` gives it a different text
    // from a refusal by the back end.
    if (error instanceof ZodError) throw error;
    throw await refused_call(error, describe_message('app.invoke_errors.unreachable'), ClassementError);
  }
}

export const classement_lister = (
  request: z.input<typeof ClassificationListRequest>,
): Promise<ClassificationListResponse> => call_classement(CLASSIFICATION_LIST_CALL, request);

export const classement_approuver = (request: AssignmentApproveRequest): Promise<AssignmentApproveResponse> =>
  call_classement(ASSIGNMENT_APPROVE_CALL, request);

/** The response holds a receipt, with which the refusal can be undone for a few seconds. */
export const classification_reject = (request: AssignmentRefuseRequest): Promise<AssignmentRefuseResponse> =>
  call_classement(ASSIGNMENT_REFUSE_CALL, request);

export const classement_remplacer = (
  request: ClassificationReplaceRequest,
  marks?: RequestMarks,
): Promise<ClassificationReplaceResponse> => call_classement(CLASSIFICATION_REPLACE_CALL, request, marks);

/** Changes to a document's classification. Omitted fields are left unchanged. */
export type DocumentClassificationInput = {
  categoriesPrimary?: readonly string[];
  tags?: readonly string[];
  description?: string;
};

/** Writes the classification of a document, once its categories fit the firm's plan. */
export async function classify_document(
  document_id: string,
  { categoriesPrimary, tags, description }: DocumentClassificationInput,
  firm_categories: readonly string[],
  category_cap: number,
  current_categories: readonly string[] = [],
  marks?: RequestMarks,
): Promise<CallResult<void>> {
  // An omitted list stays undefined and is neither checked nor replaced. An empty list is still a
  // value, so it goes on as a request to clear the categories.
  const categories = categoriesPrimary && trimmed(categoriesPrimary);
  const fault = categories && categories_fault(categories, firm_categories, category_cap, current_categories);
  // The check returns before the first write, so a refused category also leaves the tags and the
  // description untouched.
  if (fault) return { ok: false, error: fault };
  // An empty array is truthy, so clearing the last tag still reaches the replacement.
  if (categories || tags) {
    try {
      await classement_remplacer({ document_id, categories, etiquettes: tags && trimmed(tags) }, marks);
    } catch (error) {
      return { ok: false, error: replacement_error(error) };
    }
  }
  // The description goes in a second call, after the lists. If that call fails, the error is
  // returned although the lists have already been replaced. An empty description is not the same
  // as an omitted one: it is sent.
  if (description !== undefined) {
    // The lists were dealt with above, so this call carries null for both and a value for the
    // description alone.
    const request = {
      p_document_id: document_id,
      p_categories_primary: null,
      p_tags: null,
      p_description: description.trim(),
    };
    const headers = marks && mark_headers(marks);
    const { error } = await post_procedure(UPDATE_DOCUMENT_TAXONOMY_PROCEDURE, request, undefined, headers);
    if (error) return { ok: false, error: taxonomy_error(error) };
  }
  return { ok: true, value: undefined };
}

/** The labels of a record's categories or tags, as a person saw and left them. */
export type LabelsEdit = ValueEdit<readonly string[]>;
/**
 * One of the three ids names the record. Where several are given, the document comes first, then
 * the `noeud_id`, then the `ligne_id`.
 */
type ClassifiedIds = Pick<ClassificationReplaceRequest, 'document_id' | 'noeud_id' | 'ligne_id'>;
type LabelKind = 'categories' | 'etiquettes';

/** The most values that one read returns; no record has that many. */
const LABELS_READ = 200;

/** The categories or tags that the record has now. */
export async function read_labels(ids: ClassifiedIds, kind: LabelKind): Promise<string[]> {
  const { document_id, noeud_id, ligne_id = '' } = ids;
  // Follows the same order of ids as the key in `write_labels`, so that the record read is the one
  // the key stands for.
  const ressource = document_id ? { document_id } : noeud_id ? { noeud_id } : { ligne_id };
  const { valeurs } = await classement_lister({ ressource, limite: LABELS_READ });
  // The answer mixes categories and tags in one list; `classement` tells them apart.
  return valeurs.filter(({ classement }) => classement === kind).map(({ libelle }) => libelle);
}

/** Calls `write` with the record's present labels, changed as the person changed theirs, and with the present ones. */
export function write_labels<Result>(
  ids: ClassifiedIds,
  kind: LabelKind,
  edit: LabelsEdit,
  write: (labels: string[], now: readonly string[], marks: RequestMarks) => Promise<Result>,
): Promise<Result> {
  // The kind is part of the key, so the categories and the tags of one record count as two
  // separate lists. Tags of document 42 give "etiquettes 42", its categories "categories 42".
  const key = [kind, ids.document_id ?? ids.noeud_id ?? ids.ligne_id].join(' ');
  // The read is handed over as a function, not as a result, so the present labels are fetched when
  // `write_list_edit` asks for them and not before.
  return write_list_edit(key, edit, () => read_labels(ids, kind), write);
}

/** Adds and removes categories or tags of one record. What others have added or removed meanwhile stays as it is. */
export const edit_classification = (ids: ClassifiedIds, kind: LabelKind, edit: LabelsEdit) =>
  write_labels(ids, kind, edit, (labels, _, marks) => classement_remplacer({ ...ids, [kind]: labels }, marks));

/** The same for a document, whose categories are first checked against the firm's plan. */
export async function edit_document_labels(
  document_id: string,
  kind: LabelKind,
  edit: LabelsEdit,
  { categories, cap }: { categories: readonly string[]; cap: number },
): Promise<CallResult<void>> {
  // `classify_document` reports a bad category or a failed replacement in its result. The catch is
  // for what is thrown outside that, such as a failed read in `read_labels`, so that callers get
  // one form of failure.
  try {
    // `now` serves as the current categories of the check, so labels that the record holds at that
    // moment count as already assigned, whoever added them. For tags it has no effect, since no
    // categories are given and the check is skipped.
    return await write_labels({ document_id }, kind, edit, (labels, now, marks) =>
      classify_document(
        document_id,
        kind === 'categories' ? { categoriesPrimary: labels } : { tags: labels },
        categories,
        cap,
        now,
        marks,
      ),
    );
  } catch (error) {
    return { ok: false, error: replacement_error(error) };
  }
}

/**
 * Blank entries are dropped after trimming: [" Bail ", " "] becomes ["Bail"]. Duplicates are kept.
 */
const trimmed = (texts: readonly string[]) => texts.map((text) => text.trim()).filter(Boolean);

/** Labels that the document already has are never refused, even if the plan or its cap has changed since. */
function categories_fault(
  categories: readonly string[],
  firm_categories: readonly string[],
  cap: number,
  current: readonly string[],
): CapabilityErrorInfo | undefined {
  const refuse = (key: TextKey, parameters?: Record<string, unknown>) =>
    make_capability_error('invalid_input', describe_message(key, parameters));
  // All comparisons here ignore case, so "bail" fits a plan that has "Bail".
  const known = new Set(firm_categories.map((label) => label.toLowerCase()));
  const assigned = new Set(trimmed(current).map((label) => label.toLowerCase()));
  // The cap and the plan are held against newly added labels, which is what lets old ones stay.
  const added = categories.filter((label) => !assigned.has(label.toLowerCase()));

  // A document that has categories must keep at least one, but one that has none may stay without.
  if (assigned.size > 0 && categories.length === 0) return refuse('app.taxonomy.at_least_one');
  // With a cap of 2, a document that already has 4 categories may go down to 3, because nothing is
  // added. Swapping one of the 4 for a new one is refused, as is adding a third to a document with
  // 2.
  if (categories.length > cap && added.length > 0) return refuse('app.taxonomy.too_many', { count: cap });
  // The first label outside the plan is enough to refuse, and the message names it.
  const category = added.find((label) => !known.has(label.toLowerCase()));
  return category === undefined ? undefined : refuse('app.taxonomy.outside_vocabulary', { category });
}

/**
 * Turns what the replacement or the read threw into an error to show. It accepts anything, since a
 * catch gives no type.
 */
function replacement_error(error: unknown): CapabilityErrorInfo {
  if (error instanceof ClassementError) {
    // Just the message goes to `taxonomy_error`, so the table of database codes plays no part. The
    // code that comes out is then overwritten with the canonical form of the one the back end
    // gave, so callers can still tell refusals apart.
    return Object.assign(taxonomy_error({ message: error.message }), { code: canonical_error_code(error.code) });
  }
  // Borrows the code for invalid fields, which gives the person a readable text instead of the
  // schema's own details.
  if (error instanceof ZodError) return taxonomy_error({ code: '22023' });
  return make_capability_error('internal_error', describe_message('app.taxonomy.classification_failed'));
}

/** Every category of the firm in alphabetical order, or a failure; never a partial list. */
export async function list_categories(): Promise<CallResult<CategoryRow[]>> {
  const read = await read_catalogue('categories', CategoryRow, 'Catalogue des Catégories trop volumineux.');
  // Sorting comes after the last page, because the order must hold across the whole list and not
  // within each page.
  return read.ok ? { ok: true, value: read.value.toSorted((a, b) => FRENCH.compare(a.label, b.label)) } : read;
}

/**
 * Accented letters sort with their plain ones: "Échéances" comes before "Fiscal", where a
 * comparison of character codes would put it after "Z". One collator serves all comparisons, as
 * building one is costly.
 */
const FRENCH = new Intl.Collator('fr');

/** Every parent-child link between categories. */
export const list_category_relations = (): Promise<CallResult<CategoryLinkRow[]>> =>
  read_catalogue('relations', CategoryLinkRow, 'Relations des Catégories trop volumineuses.');

/**
 * Reads one projection page after page until a page comes back short. The caller gets all the rows
 * or an error, with `overflow` as the message when the catalogue exceeds the highest offset.
 */
async function read_catalogue<R extends z.ZodType>(
  projection: TaxonomyCatalogRequest['projection'],
  row: R,
  overflow: string,
): Promise<CallResult<z.output<R>[]>> {
  // Both projections use the same call, so its response schema is replaced here with a list of the
  // rows that this projection returns.
  const call = { ...TAXONOMY_CATALOG_CALL, response: z.array(row) };
  const rows: z.output<R>[] = [];
  for (let offset = 0; offset <= TAXONOMY_CATALOG_OFFSET_MAX; offset += TAXONOMY_CATALOG_PAGE) {
    const page = await call_categories(call, { projection, offset });
    // A failed page throws away the rows read so far, since a shortened list would look complete
    // to the caller.
    if (!page.ok) return page;
    rows.push(...page.value);
    // A page that isn't full must be the last. If the total is an exact multiple of the page size,
    // one more request is made and its empty page ends the loop.
    if (page.value.length < TAXONOMY_CATALOG_PAGE) return { ok: true, value: rows };
  }
  // Reached when even the page at the highest offset was full. Whether more rows follow can't be
  // known then, so it counts as too many.
  return { ok: false, error: taxonomy_error({ message: overflow }) };
}

export const category_create = (
  label: string,
  description: string,
  marks?: RequestMarks,
): Promise<CallResult<CategoryRecord>> => call_categories(CATEGORY_CREATE_CALL, { label, description }, marks);

export const category_update = (
  category_id: string,
  fields: { label?: string; description?: string },
  marks?: RequestMarks,
): Promise<CallResult<CategoryRecord>> => call_categories(CATEGORY_UPDATE_CALL, { category_id, ...fields }, marks);

/**
 * Deletes a category. Its records move to the category with the given label, or just lose it. `shown_uses` is their number,
 * as the person has seen it.
 */
export async function category_delete(
  category_id: string,
  reattach_to_label?: string | null,
  shown_uses?: number,
): Promise<CallResult<void>> {
  // Null, undefined and a blank label all mean that there is no target, and the records just lose
  // the category.
  const label = reattach_to_label?.trim().toLowerCase();
  let reattach_to_id: string | null = null;
  if (label) {
    const categories = await list_categories();
    if (!categories.ok) return categories;
    // Exactly one category must match, ignoring case and outer spaces. Two matches are refused
    // like none, because picking one could move the records to the wrong category.
    const [target, ...others] = categories.value.filter((category) => category.label.trim().toLowerCase() === label);
    if (!target || others.length > 0) {
      const error = make_capability_error('invalid_input', describe_message('app.taxonomy.category_not_found'));
      return { ok: false, error };
    }
    reattach_to_id = target.id;
  }
  // `as const` keeps the type of `confirmation` as that one word; otherwise it would widen to any
  // string.
  const request = { category_id, reattach_to_id, shown_uses, confirmation: 'SUPPRIMER' } as const;
  return done(call_categories(CATEGORY_DELETE_CALL, request));
}

export const category_attach_relation = (parent_id: string, child_id: string): Promise<CallResult<void>> =>
  done(call_categories(CATEGORY_ATTACH_CALL, { parent_id, child_id }));

export const category_detach_relation = (parent_id: string, child_id: string): Promise<CallResult<void>> =>
  done(call_categories(CATEGORY_DETACH_CALL, { parent_id, child_id }));

/**
 * Drops the value of a success, for callers that promise none, and passes a failure on unchanged.
 */
async function done(call: Promise<CallResult<unknown>>): Promise<CallResult<void>> {
  const result = await call;
  return result.ok ? { ok: true, value: undefined } : result;
}

async function call_categories<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  request: z.input<Q>,
  marks: RequestMarks = {},
): Promise<CallResult<z.output<A>>> {
  // The request is checked before the call, so that a `ZodError` caught below can be put down to
  // the answer and not to what the person typed.
  if (!call.request.safeParse(request).success) return { ok: false, error: taxonomy_error({ code: '22023' }) };
  try {
    return { ok: true, value: await invoke_function(call, request, undefined, mark_headers(marks)) };
  } catch (error) {
    return { ok: false, error: await category_error(call.path, error) };
  }
}

async function category_error(path: string, error: unknown): Promise<CapabilityErrorInfo> {
  if (error instanceof ZodError) {
    // The answer didn't fit its schema. The details are for the console, and the person gets the
    // general text, because an empty object has neither code nor message.
    console.error(path, error);
    return taxonomy_error({});
  }
  const body = await read_invoke_error_body(error);
  // Codes outside the table take the general route for function calls below.
  if (body && is_database_code(body.code)) return taxonomy_error(body);
  return capability_error_from_invoke(error, describe_message('app.invoke_errors.unreachable'));
}

/** User-facing errors for database codes, when editing categories. */
const DATABASE_ERRORS = {
  '42501': ['no_tenant', 'app.errors.admin_only'],
  '23505': ['invalid_input', 'app.taxonomy.duplicate_label'],
  '22023': ['invalid_input', 'app.taxonomy.invalid_fields'],
  '23514': ['invalid_input', 'app.taxonomy.invalid_fields'],
} as const;

/**
 * `Object.hasOwn` leaves out inherited names, so a code such as "toString" doesn't pass as a key
 * of the table.
 */
function is_database_code(code: unknown): code is keyof typeof DATABASE_ERRORS {
  return typeof code === 'string' && Object.hasOwn(DATABASE_ERRORS, code);
}

function taxonomy_error({ code, message }: { code?: unknown; message?: unknown }): CapabilityErrorInfo {
  // A known code wins over any message: "23505" gives the text on duplicate labels even if the
  // database sent its own wording. The order of the checks matters, as the message is looked at
  // once the code has settled nothing.
  if (is_database_code(code)) {
    const [canonical_code, text] = DATABASE_ERRORS[code];
    return make_capability_error(canonical_code, describe_message(text));
  }
  // The client library gives an empty code, and the browser's own English text, when no answer came.
  if (code === '') return make_capability_error('network_error', describe_message('app.invoke_errors.unreachable'));
  if (typeof message === 'string' && message !== '') return capability_error_from_message('internal_error', message);
  return make_capability_error('internal_error', describe_message('app.errors.database_access'));
}
