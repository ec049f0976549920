import type { z } from 'zod';
import {
  EntityAttributeUpdateRequest,
  EntityAttributeUpdateResponse,
  EntityCreateRequest,
  EntityCreateResponse,
  EntitySearchRequest,
  EntitySearchResponse,
} from '#contract/directory/entity-creation.ts';
import {
  AttributeHistoryRequest,
  AttributeHistoryResponse,
  EntityOpenRecordRequest,
  EntityOpenRecordResponse,
  LifeStateRequest,
  LifeStateResponse,
  RevealSensitiveRequest,
  RevealSensitiveResponse,
} from '#contract/directory/entity-records.ts';
import { NaturesRequest, NaturesResponse, type VocabularyLanguage } from '#contract/directory/natures-and-labels.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import { capability_error_from_invoke, read_invoke_error_body } from '../errors/invoke-errors.ts';

/** A refused call of the directory. `code` is the back end's own where it gave one: forms tell refusals apart by it. */
export class EntitesCapabilityError extends Error {
  readonly code: string;
  constructor(code: string, message: string) {
    super(message);
    this.name = 'EntitesCapabilityError';
    this.code = code;
  }
}

export async function entites_error_from_invoke(
  error: unknown,
  fallback: string | MessageDescriptor,
): Promise<EntitesCapabilityError> {
  const { code, message } = await capability_error_from_invoke(error, fallback);
  const own_code = (await read_invoke_error_body(error))?.code;
  return new EntitesCapabilityError(typeof own_code === 'string' ? own_code : code, message);
}

type Contracts<Q extends z.ZodType, A extends z.ZodType> = { request: Q; response: A };

/** A request that its contract refuses isn't sent: the contract's own error is thrown. */
async function call<Q extends z.ZodType<object>, A extends z.ZodType>(
  path: string,
  { request, response }: Contracts<Q, A>,
  input: z.input<Q>,
  signal?: AbortSignal,
): Promise<z.output<A>> {
  const body = request.parse(input);
  const { data, error } = await backend_client.functions.invoke(path, { body, signal });
  if (error) throw await entites_error_from_invoke(error, `Erreur réseau lors de l'appel ${path}`);
  if (data === null || data === undefined) {
    throw new EntitesCapabilityError('internal_error', `Réponse vide de la capacité ${path}.`);
  }
  const answer = response.safeParse(data);
  if (answer.success) return answer.data;
  throw new EntitesCapabilityError('internal_error', `Réponse inattendue de la capacité ${path}.`);
}

const SEARCH = { request: EntitySearchRequest, response: EntitySearchResponse };
export const entites_rechercher = (request: z.input<typeof EntitySearchRequest>, signal?: AbortSignal) =>
  call('entites/rechercher', SEARCH, request, signal);

const NATURES = { request: NaturesRequest, response: NaturesResponse };
export const entites_natures = (language: VocabularyLanguage, signal?: AbortSignal) =>
  call('entites/natures', NATURES, { language }, signal);

const CREATION = { request: EntityCreateRequest, response: EntityCreateResponse };
export const entites_creer = (request: z.input<typeof EntityCreateRequest>) => call('entites/creer', CREATION, request);

const ATTRIBUTE = { request: EntityAttributeUpdateRequest, response: EntityAttributeUpdateResponse };
export const entites_modifier_attribut = ({ noeud_id, attribut_code, valeur }: EntityAttributeUpdateRequest) =>
  call('entites/modifier-attribut', ATTRIBUTE, { noeud_id, attribut_code, valeur });

const HISTORY = { request: AttributeHistoryRequest, response: AttributeHistoryResponse };
export const entites_historique_attributs = (request: AttributeHistoryRequest, signal?: AbortSignal) =>
  call('entites/historique', HISTORY, request, signal);

const OPENING = { request: EntityOpenRecordRequest, response: EntityOpenRecordResponse };
export const annuaire_open_record = (request: EntityOpenRecordRequest) => call('entites/open-record', OPENING, request);

const LIFE_STATE = { request: LifeStateRequest, response: LifeStateResponse };
export const entites_evaluer_cycle_de_vie = (request: LifeStateRequest) =>
  call('entites/cycle-de-vie', LIFE_STATE, request);

const REVEAL = { request: RevealSensitiveRequest, response: RevealSensitiveResponse };
export const entites_reveler_sensible = (request: RevealSensitiveRequest, signal?: AbortSignal) =>
  call('entites/reveler-sensible', REVEAL, request, signal);
