import type { z } from 'zod';
import {
  ConceptLabelDecisionRequest,
  ConceptLabelSetRequest,
  ConceptLabelsRequest,
  ConceptLabelsResponse,
  ConceptLabelVariant,
  ConceptLabelVariantsRequest,
  ConceptLabelVariantsResponse,
} from '#contract/directory/natures-and-labels.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { capability_error_from_invoke, read_invoke_error_body } from '../errors/invoke-errors.ts';
import { invoke_function } from './function-calls.ts';

export type ConceptLabelRequest = ConceptLabelsRequest['requests'][number];

/** Under which key the label of a concept is found. */
export const concept_label_request_key = ({ kind, source_id, system }: ConceptLabelRequest) =>
  `${kind}:${source_id}:${system ?? ''}`;

export type ConceptLabels = {
  /** Only of the concepts that have a label. */
  labels: Map<string, string>;
  /** Changes when any of the labels does: it belongs into the key of what is cached with them. */
  revision_fingerprint: string;
};

const LABELS = { request: ConceptLabelsRequest, response: ConceptLabelsResponse };

export const invoke_concept_labels = (
  request: ConceptLabelsRequest,
  signal?: AbortSignal,
): Promise<ConceptLabelsResponse> => invoke_function('entites/concept-labels', LABELS, request, signal);

/** What concepts are called in a language; a label under the wrong concept fails the whole read. */
export async function concept_labels_read(
  requests: readonly ConceptLabelRequest[],
  language: string,
  signal?: AbortSignal,
): Promise<ConceptLabels> {
  const by_key = new Map(requests.map((request) => [concept_label_request_key(request), request]));
  const distinct = [...by_key.values()];
  if (distinct.length === 0) return { labels: new Map(), revision_fingerprint: '' };

  const answer = await invoke_concept_labels({ requests: distinct, language }, signal);
  const labels = new Map<string, string>();
  const fingerprints = answer.labels.map((label) => {
    const request = distinct[label.request_index];
    if (!request) throw new Error('CONCEPT_LABELS_RESPONSE: index inattendu');
    const is_same =
      label.concept_kind === request.kind &&
      label.source_id === request.source_id &&
      label.requested_system === request.system;
    if (!is_same) throw new Error('CONCEPT_LABELS_RESPONSE: identité inattendue');
    const key = concept_label_request_key(request);
    if (label.display_label !== null) labels.set(key, label.display_label);
    return `${key}:${label.revision_fingerprint}`;
  });
  return { labels, revision_fingerprint: fingerprints.sort().join('|') };
}

/** `code` is the one that the back end gave: the editor has a text for each. */
export class ConceptLabelCapabilityError extends Error {
  readonly code: string;
  constructor(code: string, message: string) {
    super(message);
    this.name = 'ConceptLabelCapabilityError';
    this.code = code;
  }
}

async function call<Q extends z.ZodType<object>, A extends z.ZodType>(
  operation: string,
  { request, response }: { request: Q; response: A },
  input: z.input<Q>,
  signal?: AbortSignal,
): Promise<z.output<A>> {
  const body = request.parse(input);
  const { data, error } = await backend_client.functions.invoke(`entites/${operation}`, { body, signal });
  if (!error) return response.parse(data);
  const told = await capability_error_from_invoke(error, 'Lecture ou écriture des variantes indisponible.');
  const own_code = (await read_invoke_error_body(error))?.code;
  throw new ConceptLabelCapabilityError(typeof own_code === 'string' ? own_code : told.code, told.message);
}

const VARIANTS = { request: ConceptLabelVariantsRequest, response: ConceptLabelVariantsResponse };
export const concept_labels_variants_read = (request: ConceptLabelVariantsRequest, signal?: AbortSignal) =>
  call('concept-label-variants', VARIANTS, request, signal);

const SETTING = { request: ConceptLabelSetRequest, response: ConceptLabelVariant };
export const concept_labels_set_firm_label = (request: ConceptLabelSetRequest) =>
  call('concept-label-set', SETTING, request);

const DECISION = { request: ConceptLabelDecisionRequest, response: ConceptLabelVariant };
export const concept_labels_approve = (request: ConceptLabelDecisionRequest) =>
  call('concept-label-approve', DECISION, request);
export const concept_labels_reject = (request: ConceptLabelDecisionRequest) =>
  call('concept-label-reject', DECISION, request);
