/*
 * Reads and changes the relations between entities through server functions, and hands every
 * outcome back as a `CallResult`. Each exported operation first parses its input with a zod
 * schema, and a rejected input is answered locally with no request sent. What passes goes to
 * `call_relations`, which posts it, separates transport errors from empty and malformed answers,
 * and parses the answer before the caller sees it. The writes share one path, `write`, and one
 * message for bad input, while the reads choose their own. The calls share no mutable state and
 * need no order among themselves.
 */
import type { z } from 'zod';
import {
  RELATION_APPLICABILITY_CALL,
  RELATION_COLUMN_CALL,
  RELATION_TABLE_TARGETS_CALL,
  RELATION_TARGETS_CALL,
  RELATIONS_READ_CALL,
  RelationApplicabilityRequest,
  type RelationApplicabilityResponse,
  RelationColumnRequest,
  type RelationColumnResponse,
  type RelationDirection,
  RelationsReadRequest,
  type RelationsReadResponse,
  type RelationTableTargetsResponse,
  RelationTargetsRequest,
  type RelationTargetsResponse,
} from '#contract/directory/relation-reads.ts';
import {
  RELATION_APPROVE_CALL,
  RELATION_POSE_CALL,
  RELATION_REFUSE_CALL,
  type RelationApproveRequest,
  type RelationApproveResponse,
  type RelationPoseRequest,
  type RelationPoseResponse,
  type RelationRefuseRequest,
  type RelationRefuseResponse,
  UNDO_RECEIPT_CALL,
  type UndoReceiptRequest,
  type UndoReceiptResponse,
} from '#contract/directory/relation-writes.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import { describe_message, format_message, type MessageDescriptor, type TextKey } from '#renderer/i18n/translate.ts';
import { type CallResult, type CapabilityErrorInfo, make_capability_error } from '../errors/capability-error.ts';
import { capability_error_from_invoke, read_invoke_error_body } from '../errors/invoke-errors.ts';
import { type CallBody, post_function } from './function-calls.ts';
import { RELATIONS_ERROR_MAP, relation_input_error, strip_code_prefixes } from './relation-errors.ts';

/**
 * Takes the type of the answer's schema, not of its value, so a signature can name the contract
 * constant with `typeof` and get the parsed output type.
 */
type Result<A extends z.ZodType> = Promise<CallResult<z.output<A>>>;

/**
 * These are descriptors, not finished text, so building them once at load is enough:
 * `relation_error` formats its fallback with the locale in force when the error occurs.
 */
const SAVE_FAILED = describe_message('app.relations.save_failed');
const SEARCH_FAILED = describe_message('app.relations.search_targets_failed');

/** The relation types that an entity of a nature can have. */
export async function relations_applicabilite(
  nature: string,
  signal?: AbortSignal,
  sens?: RelationDirection,
): Result<typeof RelationApplicabilityResponse> {
  const request = RelationApplicabilityRequest.safeParse({ nature_source: nature, sens });
  if (!request.success) return refused(relation_input_error('app.relations.invalid_nature', { nature }));
  // `nature_source` comes from the parsed data, so whatever the schema makes of it is what is
  // sent; `sens` goes out as the caller gave it.
  const body = { nature_source: request.data.nature_source, sens };
  const fallback = describe_message('app.relations.read_applicability_failed');
  return call_relations(RELATION_APPLICABILITY_CALL, body, fallback, signal);
}

export type TypeTargetsRequest = { type_code: string; terme: string; limite?: number };

/** What a relation of one type can point to. */
export async function relations_cibles(
  targets: TypeTargetsRequest,
  signal?: AbortSignal,
): Result<typeof RelationTargetsResponse> {
  const request = RelationTargetsRequest.safeParse(targets);
  if (!request.success) return refused(relation_input_error('app.relations.invalid_target_search'));
  return call_relations(RELATION_TARGETS_CALL, request.data, SEARCH_FAILED, signal);
}

/** The row is given by its id, or by its nature as long as it doesn't exist. */
export type TableTargetsRequest = {
  ressource: string;
  /**
   * Both ways of naming the row are optional here, so the compiler accepts neither or both.
   * Whether such a request goes out is decided by the schema at run time.
   */
  ligne_id?: string;
  nature_ligne?: string;
  table: string;
  terme: string;
  limite?: number;
};

/** What a row can be related to in another table. */
export async function relations_cibles_table(
  targets: TableTargetsRequest,
  signal?: AbortSignal,
): Result<typeof RelationTableTargetsResponse> {
  // This is the schema that `relations_cibles` uses too, so it has to accept both shapes: a search
  // by `type_code`, and one by table and row. Changing it for one search also changes the other.
  const request = RelationTargetsRequest.safeParse(targets);
  if (!request.success) return refused(relation_input_error('app.relations.invalid_table_target_search'));
  return call_relations(RELATION_TABLE_TARGETS_CALL, request.data, SEARCH_FAILED, signal);
}

/** The relations of up to 100 rows. */
export async function relations_lire(
  read: RelationsReadRequest,
  signal?: AbortSignal,
): Result<typeof RelationsReadResponse> {
  const request = RelationsReadRequest.safeParse(read);
  // Several fields can be wrong at once, so `read_fault` reduces the issues to one text; the other
  // calls here have a single message for any bad input.
  if (!request.success) return refused(relation_input_error(read_fault(request.error.issues)));
  const fallback = describe_message('app.relations.read_failed');
  return call_relations(RELATIONS_READ_CALL, request.data, fallback, signal);
}

/** Sorts or filters a whole table by one of its relation columns, or searches the values of that column. */
export async function relations_colonne(
  criterion: RelationColumnRequest,
  signal?: AbortSignal,
): Result<typeof RelationColumnResponse> {
  const request = RelationColumnRequest.safeParse(criterion);
  if (!request.success) return refused(relation_input_error('app.relations.invalid_column_criterion'));
  const fallback = describe_message('app.relations.read_column_failed');
  return call_relations(RELATION_COLUMN_CALL, request.data, fallback, signal);
}

export const relations_poser = (relation: RelationPoseRequest): Result<typeof RelationPoseResponse> =>
  write(RELATION_POSE_CALL, relation);

export const approuver_relations = (decision: RelationApproveRequest): Result<typeof RelationApproveResponse> =>
  write(RELATION_APPROVE_CALL, decision);

/** The response holds a receipt, with which the refusal can be undone for a few seconds. */
export const refuser_relations = (decision: RelationRefuseRequest): Result<typeof RelationRefuseResponse> =>
  write(RELATION_REFUSE_CALL, decision);

/** Undoes a refusal of relations, or of classification values. */
export const annuler_refus = (receipt: UndoReceiptRequest): Result<typeof UndoReceiptResponse> =>
  write(UNDO_RECEIPT_CALL, receipt);

/**
 * The schema comes from the call itself, so another write needs only its call constant. Any failed
 * check gives the same message, whatever the field. No abort signal is taken, so a caller can't
 * cancel a write through this function.
 */
async function write<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  value: z.input<Q>,
): Result<A> {
  const request = call.request.safeParse(value);
  if (!request.success) return refused(relation_input_error('app.relations.incomplete'));
  return call_relations(call, request.data, SAVE_FAILED);
}

/**
 * The return type is the failure branch alone, so it fits the result of any call, whatever its
 * value type.
 */
const refused = (error: CapabilityErrorInfo): { ok: false; error: CapabilityErrorInfo } => ({ ok: false, error });

/** Calls a relations function; it never throws. `fallback` is shown when the failure has no message of its own. */
export async function call_relations<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  body: CallBody<Q>,
  fallback: MessageDescriptor,
  signal?: AbortSignal,
): Result<A> {
  const { data, error } = await post_function(call, body, { signal });
  if (error) return refused(await relation_error(error, fallback));
  // Caught here, an empty answer gets the caller's fallback and isn't logged as a breach of
  // contract. Other falsy values, such as `false` or `0`, go on to the schema.
  if (data === null || data === undefined || data === '') {
    return refused(make_capability_error('internal_error', fallback));
  }
  const parsed = call.response.safeParse(data);
  if (parsed.success) return { ok: true, value: parsed.data };
  // A path `relations/abc` gives the operation `abc` and the log label
  // `RELATIONS_ABC_SORTIE_NON_CONFORME`. A path without the prefix is used whole.
  const operation = call.path.replace('relations/', '');
  console.error(`RELATIONS_${operation.toUpperCase()}_SORTIE_NON_CONFORME`, parsed.error);
  const invalid = describe_message('app.relations.invalid_response', { operation });
  return refused(make_capability_error('internal_error', invalid));
}

/**
 * Tries the sources of a message from the most specific to the most general: a generic validation
 * refusal gets the fallback, a code in `RELATIONS_ERROR_MAP` gets its own text, and anything else
 * goes through the conversion shared with other clients.
 */
async function relation_error(error: unknown, fallback: MessageDescriptor): Promise<CapabilityErrorInfo> {
  // When no body can be read, both names are undefined, the next two tests fail, and the general
  // conversion decides.
  const { code, message } = (await read_invoke_error_body(error)) ?? {};
  // Only this exact sentence is replaced, because it tells the user nothing. An `invalid_input`
  // with any other message keeps going and can still show its own words.
  if (code === 'invalid_input' && message === 'Input validation failed') return make_capability_error(code, fallback);
  // The code comes from outside, so only the map's own keys count: with a plain lookup, a code
  // such as `toString` would find an inherited function.
  if (typeof code === 'string' && Object.hasOwn(RELATIONS_ERROR_MAP, code)) {
    // An entry may return nothing for a message it doesn't handle, and the general conversion then
    // takes over. A message that isn't a string is passed as an empty one.
    const mapped = RELATIONS_ERROR_MAP[code]?.(typeof message === 'string' ? message : '');
    if (mapped) return mapped;
  }
  const info = await capability_error_from_invoke(error, fallback);
  return { ...info, message: strip_code_prefixes(info.message, format_message(fallback, get_locale())) };
}

/** The message for each validation issue ("path code") of a read; the first match is shown. */
const READ_FAULTS: readonly [finding: RegExp, text: TextKey][] = [
  [/^sens custom$/, 'app.relations.direction_requires_tables'],
  [/^tables custom$/, 'app.relations.invalid_tables'],
  [/^tables too_big$/, 'app.relations.too_many_tables'],
  [/^tables (too_small|invalid_type)$/, 'app.relations.invalid_tables'],
  [/^tables\.\d/, 'app.relations.invalid_table'],
  [/^ligne_ids too_big$/, 'app.relations.too_many_rows'],
  [/^ligne_ids\.\d/, 'app.relations.invalid_row_id'],
  [/^ligne_ids /, 'app.relations.invalid_row_ids'],
  [/^ressource /, 'app.relations.unknown_resource'],
];

/**
 * Turns each issue into a string, for example path `['tables', 2]` with code `invalid_type` into
 * `tables.2 invalid_type`. The order of `READ_FAULTS` decides, not that of the issues: given
 * `ressource invalid_type` and `tables too_big`, the text is the one for too many tables. Narrow
 * patterns must therefore stay above broad ones, since `/^ligne_ids /` also matches `ligne_ids
 * too_big`.
 */
function read_fault(issues: z.core.$ZodIssue[]): TextKey {
  const findings = issues.map(({ path, code }) => `${path.join('.')} ${code}`);
  const fault = READ_FAULTS.find(([pattern]) => findings.some((finding) => pattern.test(finding)));
  // An issue on the request as a whole, such as an unrecognised key, has an empty path. Its string
  // starts with a space, matches no pattern and ends up here.
  return fault?.[1] ?? 'app.relations.unknown_fields';
}
