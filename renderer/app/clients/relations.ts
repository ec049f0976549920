import type { z } from 'zod';
import {
  RelationApplicabilityRequest,
  RelationApplicabilityResponse,
  RelationColumnRequest,
  RelationColumnResponse,
  type RelationDirection,
  RelationsReadRequest,
  RelationsReadResponse,
  RelationTableTargetsResponse,
  RelationTargetsRequest,
  RelationTargetsResponse,
} from '#contract/directory/relation-reads.ts';
import {
  RelationApproveRequest,
  RelationApproveResponse,
  RelationPoseRequest,
  RelationPoseResponse,
  RelationRefuseRequest,
  RelationRefuseResponse,
  UndoReceiptRequest,
  UndoReceiptResponse,
} from '#contract/directory/relation-writes.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import { describe_message, format_message, type MessageDescriptor, type TextKey } from '#renderer/i18n/translate.ts';
import { type CallResult, type CapabilityErrorInfo, make_capability_error } from '../errors/capability-error.ts';
import { capability_error_from_invoke, read_invoke_error_body } from '../errors/invoke-errors.ts';
import { RELATIONS_ERROR_MAP, relation_input_error, strip_code_prefixes } from './relation-errors.ts';

type Result<A extends z.ZodType> = Promise<CallResult<z.output<A>>>;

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
  const body = { nature_source: request.data.nature_source, sens };
  const fallback = describe_message('app.relations.read_applicability_failed');
  return call_relations('applicabilite', body, RelationApplicabilityResponse, fallback, signal);
}

export type TypeTargetsRequest = { type_code: string; terme: string; limite?: number };

/** What a relation of one type can point to. */
export async function relations_cibles(
  targets: TypeTargetsRequest,
  signal?: AbortSignal,
): Result<typeof RelationTargetsResponse> {
  const request = RelationTargetsRequest.safeParse(targets);
  if (!request.success) return refused(relation_input_error('app.relations.invalid_target_search'));
  return call_relations('cibles', request.data, RelationTargetsResponse, SEARCH_FAILED, signal);
}

/** The row is given by its id, or by its nature as long as it doesn't exist. */
export type TableTargetsRequest = {
  ressource: string;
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
  const request = RelationTargetsRequest.safeParse(targets);
  if (!request.success) return refused(relation_input_error('app.relations.invalid_table_target_search'));
  return call_relations('cibles', request.data, RelationTableTargetsResponse, SEARCH_FAILED, signal);
}

/** The relations of up to 100 rows. */
export async function relations_lire(
  read: RelationsReadRequest,
  signal?: AbortSignal,
): Result<typeof RelationsReadResponse> {
  const request = RelationsReadRequest.safeParse(read);
  if (!request.success) return refused(relation_input_error(read_fault(request.error.issues)));
  const fallback = describe_message('app.relations.read_failed');
  return call_relations('lire', request.data, RelationsReadResponse, fallback, signal);
}

/** Sorts or filters a whole table by one of its relation columns, or searches the values of that column. */
export async function relations_colonne(
  criterion: RelationColumnRequest,
  signal?: AbortSignal,
): Result<typeof RelationColumnResponse> {
  const request = RelationColumnRequest.safeParse(criterion);
  if (!request.success) return refused(relation_input_error('app.relations.invalid_column_criterion'));
  const fallback = describe_message('app.relations.read_column_failed');
  return call_relations('colonne', request.data, RelationColumnResponse, fallback, signal);
}

export const relations_poser = (relation: RelationPoseRequest): Result<typeof RelationPoseResponse> =>
  write('poser', RelationPoseRequest, relation, RelationPoseResponse);

export const approuver_relations = (decision: RelationApproveRequest): Result<typeof RelationApproveResponse> =>
  write('approuver', RelationApproveRequest, decision, RelationApproveResponse);

/** The answer holds a receipt, with which the refusal can be undone for some seconds. */
export const refuser_relations = (decision: RelationRefuseRequest): Result<typeof RelationRefuseResponse> =>
  write('refuser', RelationRefuseRequest, decision, RelationRefuseResponse);

/** Undoes a refusal of relations, or of classification values. */
export const annuler_refus = (receipt: UndoReceiptRequest): Result<typeof UndoReceiptResponse> =>
  write('annuler', UndoReceiptRequest, receipt, UndoReceiptResponse);

async function write<Q extends z.ZodType<object>, A extends z.ZodType>(
  operation: string,
  contract: Q,
  value: z.input<Q>,
  answer: A,
): Result<A> {
  const request = contract.safeParse(value);
  if (!request.success) return refused(relation_input_error('app.relations.incomplete'));
  return call_relations(operation, request.data, answer, SAVE_FAILED);
}

const refused = (error: CapabilityErrorInfo): { ok: false; error: CapabilityErrorInfo } => ({ ok: false, error });

/** One call of the family; it never throws. `fallback` is told when the failure says nothing by itself. */
export async function call_relations<A extends z.ZodType>(
  operation: string,
  body: object,
  answer: A,
  fallback: MessageDescriptor,
  signal?: AbortSignal,
): Result<A> {
  const { data, error } = await backend_client.functions.invoke(`relations/${operation}`, { body, signal });
  if (error) return refused(await told_error(error, fallback));
  if (data === null || data === undefined || data === '') {
    return refused(make_capability_error('internal_error', fallback));
  }
  const parsed = answer.safeParse(data);
  if (parsed.success) return { ok: true, value: parsed.data };
  console.error(`RELATIONS_${operation.toUpperCase()}_SORTIE_NON_CONFORME`, parsed.error);
  const invalid = describe_message('app.relations.invalid_response', { operation });
  return refused(make_capability_error('internal_error', invalid));
}

async function told_error(error: unknown, fallback: MessageDescriptor): Promise<CapabilityErrorInfo> {
  const { code, message } = (await read_invoke_error_body(error)) ?? {};
  if (code === 'invalid_input' && message === 'Input validation failed') return make_capability_error(code, fallback);
  if (typeof code === 'string' && Object.hasOwn(RELATIONS_ERROR_MAP, code)) {
    const told = RELATIONS_ERROR_MAP[code]?.(typeof message === 'string' ? message : '');
    if (told) return told;
  }
  const info = await capability_error_from_invoke(error, fallback);
  return { ...info, message: strip_code_prefixes(info.message, format_message(fallback, get_locale())) };
}

/** Each message of a refused read, with the finding ("path code") that calls for it; the first one that fits is told. */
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

function read_fault(issues: z.core.$ZodIssue[]): TextKey {
  const findings = issues.map(({ path, code }) => `${path.join('.')} ${code}`);
  const fault = READ_FAULTS.find(([pattern]) => findings.some((finding) => pattern.test(finding)));
  return fault?.[1] ?? 'app.relations.unknown_fields';
}
