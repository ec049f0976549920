import type { z } from 'zod';
import {
  ENTITY_ATTRIBUTE_UPDATE_CALL,
  ENTITY_CREATE_CALL,
  ENTITY_SEARCH_CALL,
  type EntityAttributeUpdateRequest,
  type EntityCreateRequest,
  type EntitySearchRequest,
} from '#contract/directory/entity-creation.ts';
import {
  ATTRIBUTE_HISTORY_CALL,
  type AttributeHistoryRequest,
  ENTITY_OPEN_RECORD_CALL,
  type EntityOpenRecordRequest,
  LIFE_STATE_CALL,
  type LifeStateRequest,
  REVEAL_SENSITIVE_CALL,
  type RevealSensitiveRequest,
} from '#contract/directory/entity-records.ts';
import { NATURES_CALL, type VocabularyLanguage } from '#contract/directory/natures-and-labels.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { describe_message, type TextKey, translate } from '#renderer/i18n/translate.ts';
import { capability_error_from_invoke } from '../errors/invoke-errors.ts';
import { RefusedCall, refused_call } from '../errors/refused-call.ts';
import { type CallBody, post_function } from './function-calls.ts';

/** A refused call of the directory. Forms tell refusals apart by its code. */
export class EntitesCapabilityError extends RefusedCall {}

/** For calls that have their own sentences for a missing answer, and for one that breaks its contract. */
export async function call_with_sentences<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  body: CallBody<Q>,
  sentences: { unreachable: TextKey; invalid_answer: TextKey },
  headers?: Record<string, string>,
): Promise<z.output<A>> {
  const { data, error } = await post_function(call, body, { headers });
  if (error) {
    const { code, message } = await capability_error_from_invoke(error, translate(sentences.unreachable));
    throw new EntitesCapabilityError(code, message);
  }
  const answer = call.response.safeParse(data);
  if (answer.success) return answer.data;
  throw new EntitesCapabilityError('internal_error', translate(sentences.invalid_answer));
}

type EntitesCallOptions = {
  signal?: AbortSignal;
  headers?: Record<string, string>;
  /** What an error calls the capacity; its path if not given. */
  name?: string;
};

/** Throws the validation error, without sending, if the request is invalid. */
export async function call_entites<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  input: z.input<Q>,
  { signal, headers, name = call.path }: EntitesCallOptions = {},
): Promise<z.output<A>> {
  const { request, response } = call;
  const { data, error } = await post_function(call, request.parse(input), { signal, headers });
  if (error) {
    throw await refused_call(error, describe_message('app.invoke_errors.unreachable'), EntitesCapabilityError);
  }
  if (data === null || data === undefined) {
    throw new EntitesCapabilityError('internal_error', `Réponse vide de la capacité ${name}.`);
  }
  const answer = response.safeParse(data);
  if (answer.success) return answer.data;
  throw new EntitesCapabilityError('internal_error', `Réponse inattendue de la capacité ${name}.`);
}

export const entites_rechercher = (request: z.input<typeof EntitySearchRequest>, signal?: AbortSignal) =>
  call_entites(ENTITY_SEARCH_CALL, request, { signal });

export const entites_natures = (language: VocabularyLanguage, signal?: AbortSignal) =>
  call_entites(NATURES_CALL, { language }, { signal });

/** Sent again with the same key, it creates nothing more: what was made then takes the values that are sent now. */
export const entites_creer = (request: z.input<typeof EntityCreateRequest>, creation_key?: string) =>
  call_entites(ENTITY_CREATE_CALL, request, { headers: mark_headers({ creation_key }) });

export const entites_modifier_attribut = (
  { noeud_id, attribut_code, valeur }: EntityAttributeUpdateRequest,
  marks: RequestMarks = {},
) => call_entites(ENTITY_ATTRIBUTE_UPDATE_CALL, { noeud_id, attribut_code, valeur }, { headers: mark_headers(marks) });

export const entites_historique_attributs = (request: AttributeHistoryRequest, signal?: AbortSignal) =>
  call_entites(ATTRIBUTE_HISTORY_CALL, request, { signal });

export const annuaire_open_record = (request: EntityOpenRecordRequest) =>
  call_entites(ENTITY_OPEN_RECORD_CALL, request);

export const entites_evaluer_cycle_de_vie = (request: LifeStateRequest) => call_entites(LIFE_STATE_CALL, request);

export const entites_reveler_sensible = (request: RevealSensitiveRequest, signal?: AbortSignal) =>
  call_entites(REVEAL_SENSITIVE_CALL, request, { signal });
