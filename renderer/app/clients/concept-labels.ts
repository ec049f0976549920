/*
 * Reads the display labels of concepts in batches, and reads and edits the variants of a label.
 * `concept_labels_read` sends each concept once, matches the answers to the requests by index and
 * checks that they belong together. The variant functions share `call_variants`, which validates
 * both directions and turns a failed call into a `ConceptLabelCapabilityError`.
 */
import type { z } from 'zod';
import {
  CONCEPT_LABEL_APPROVE_CALL,
  CONCEPT_LABEL_REJECT_CALL,
  CONCEPT_LABEL_SET_CALL,
  CONCEPT_LABEL_VARIANTS_CALL,
  CONCEPT_LABELS_CALL,
  type ConceptLabelDecisionRequest,
  type ConceptLabelSetRequest,
  type ConceptLabelsRequest,
  type ConceptLabelsResponse,
  type ConceptLabelVariantsRequest,
} from '#contract/directory/natures-and-labels.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { RefusedCall, refused_call } from '../errors/refused-call.ts';
import { invoke_function, post_function } from './function-calls.ts';

export type ConceptLabelRequest = ConceptLabelsRequest['requests'][number];

/** The map key of a concept's label. */
export const concept_label_request_key = ({ kind, source_id, system }: ConceptLabelRequest) =>
  `${kind}:${source_id}:${system ?? ''}`;

export type ConceptLabels = {
  /** Only of the concepts that have a label. */
  labels: Map<string, string>;
  /** Changes with any label; include it in the key of anything cached with them. */
  revision_fingerprint: string;
};

export const invoke_concept_labels = (
  request: ConceptLabelsRequest,
  signal?: AbortSignal,
): Promise<ConceptLabelsResponse> => invoke_function(CONCEPT_LABELS_CALL, request, signal);

/** Reads the labels of concepts in a language. Fails if a label is returned for the wrong concept. */
export async function concept_labels_read(
  requests: readonly ConceptLabelRequest[],
  language: string,
  signal?: AbortSignal,
): Promise<ConceptLabels> {
  // Requests with the same key collapse into one. A map keeps the order of first insertion, so
  // `distinct` has a fixed order that the indexes in the answer can refer to.
  const by_key = new Map(requests.map((request) => [concept_label_request_key(request), request]));
  const distinct = [...by_key.values()];
  // With nothing to ask, no call is made and the fingerprint is empty.
  if (distinct.length === 0) return { labels: new Map(), revision_fingerprint: '' };

  const answer = await invoke_concept_labels({ requests: distinct, language }, signal);
  const labels = new Map<string, string>();
  const fingerprints = answer.labels.map((label) => {
    // The index counts in `distinct`, not in `requests`: if A, A, B were asked for, B has index 1.
    const request = distinct[label.request_index];
    if (!request) throw new Error('CONCEPT_LABELS_RESPONSE: index inattendu');
    // The index alone could attach a label to the wrong concept unnoticed, so kind, source and
    // system must agree as well.
    const is_same =
      label.concept_kind === request.kind &&
      label.source_id === request.source_id &&
      label.requested_system === request.system;
    if (!is_same) throw new Error('CONCEPT_LABELS_RESPONSE: identité inattendue');
    const key = concept_label_request_key(request);
    // A concept without a label is left out of the map, but its fingerprint still counts below.
    if (label.display_label !== null) labels.set(key, label.display_label);
    return `${key}:${label.revision_fingerprint}`;
  });
  // Sorted, so that the same labels give the same fingerprint whatever order they were asked for
  // or returned in.
  return { labels, revision_fingerprint: fingerprints.sort().join('|') };
}

/** `code` is the one that the back end gave: the editor has a text for each. */
export class ConceptLabelCapabilityError extends RefusedCall {}

async function call_variants<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  input: z.input<Q>,
  signal?: AbortSignal,
): Promise<z.output<A>> {
  // Parsing sits outside the error conversion: an invalid input or answer surfaces as a
  // `ZodError`, not as a `ConceptLabelCapabilityError`.
  const { data, error } = await post_function(call, call.request.parse(input), { signal });
  if (!error) return call.response.parse(data);
  throw await refused_call(error, 'Lecture ou écriture des variantes indisponible.', ConceptLabelCapabilityError);
}

export const concept_labels_variants_read = (request: ConceptLabelVariantsRequest, signal?: AbortSignal) =>
  call_variants(CONCEPT_LABEL_VARIANTS_CALL, request, signal);

export const concept_labels_set_firm_label = (request: ConceptLabelSetRequest) =>
  call_variants(CONCEPT_LABEL_SET_CALL, request);

export const concept_labels_approve = (request: ConceptLabelDecisionRequest) =>
  call_variants(CONCEPT_LABEL_APPROVE_CALL, request);
export const concept_labels_reject = (request: ConceptLabelDecisionRequest) =>
  call_variants(CONCEPT_LABEL_REJECT_CALL, request);
