import type { z } from 'zod';
import {
  APPLICABLE_LEGAL_SYSTEMS_PROCEDURE,
  ApplicableLegalSystemsResponse,
  KNOWN_LEGAL_SYSTEMS_PROCEDURE,
  KnownLegalSystemsResponse,
  LEGAL_SYSTEM_FOR_PAYLOAD_PROCEDURE,
  LegalSystemForPayloadResponse,
} from '#contract/directory/legal-systems.ts';
import type { ProcedureCall } from '#contract/kit/call.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { type CallBody, post_procedure } from '#renderer/app/clients/function-calls.ts';
import { translate } from '#renderer/i18n/translate.ts';

/** The pack of the attributes that apply in every legal system. */
export const UNIVERSAL_PACK = 'universel';
/** The server's name for that pack in a chain. */
const UNIVERSAL_SYSTEM = 'universal';

/** The packs that apply to a legal system, in order of precedence. */
export async function read_applicable_legal_systems(system: string | null, signal?: AbortSignal): Promise<string[]> {
  const answer = await call_procedure(APPLICABLE_LEGAL_SYSTEMS_PROCEDURE, { p_code: system ?? '' }, signal);
  const chain = ApplicableLegalSystemsResponse.safeParse(answer).data;
  if (!chain?.includes(UNIVERSAL_SYSTEM)) throw unreadable_systems();
  return chain.map((code) => (code === UNIVERSAL_SYSTEM ? UNIVERSAL_PACK : code));
}

export const legal_system_chain_query = (keys: QueryKeys, system: string | null) => ({
  queryKey: keys.legalSystemChain(system),
  staleTime: QUERY_FRESHNESS.referentiel,
  queryFn: ({ signal }: { signal: AbortSignal }) => read_applicable_legal_systems(system, signal),
});

/** The legal system that applies to a record, decided by its country and subdivision. */
export async function resolve_legal_system_for_payload(payload: object, signal?: AbortSignal): Promise<string> {
  const answer = await call_procedure(LEGAL_SYSTEM_FOR_PAYLOAD_PROCEDURE, { p_payload: { ...payload } }, signal);
  const system = LegalSystemForPayloadResponse.safeParse(answer);
  if (!system.success) throw new Error('legal_system_for_payload');
  return system.data;
}

/** The systems that a firm can choose as its own. */
export async function read_known_firm_legal_systems(
  language: string,
  signal?: AbortSignal,
): Promise<KnownLegalSystemsResponse> {
  const answer = await call_procedure(KNOWN_LEGAL_SYSTEMS_PROCEDURE, { p_language: language }, signal);
  const systems = KnownLegalSystemsResponse.safeParse(answer);
  if (!systems.success) throw unreadable_systems();
  return systems.data;
}

/** Calls a database procedure and throws its message on failure. The answer is not checked. */
export async function call_procedure<Q extends z.ZodType<object, object>>(
  procedure: ProcedureCall<Q>,
  parameters: CallBody<Q>,
  signal?: AbortSignal,
): Promise<unknown> {
  const { data, error } = await post_procedure(procedure, parameters, signal);
  if (error) throw new Error(error.message);
  return data;
}

function unreadable_systems(): Error {
  return new Error(translate('settings.firm_profile_settings.available_countries_error'));
}
