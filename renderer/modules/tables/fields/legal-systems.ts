import {
  ApplicableLegalSystemsResponse,
  KnownLegalSystemsResponse,
  LegalSystemForPayloadResponse,
} from '#contract/directory/legal-systems.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { translate } from '#renderer/i18n/translate.ts';

/** The pack of the attributes that apply in every legal system. */
export const UNIVERSAL_PACK = 'universel';
/** The server's name for that pack in a chain. */
const UNIVERSAL_SYSTEM = 'universal';

/** The packs that apply to a legal system, in order of precedence. */
export async function read_applicable_legal_systems(system: string | null, signal?: AbortSignal): Promise<string[]> {
  const answer = await call_procedure('applicable_legal_systems', { p_code: system ?? '' }, signal);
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
  const answer = await call_procedure('legal_system_for_payload', { p_payload: payload }, signal);
  const system = LegalSystemForPayloadResponse.safeParse(answer);
  if (!system.success) throw new Error('legal_system_for_payload');
  return system.data;
}

/** The systems that a firm can choose as its own. */
export async function read_known_firm_legal_systems(
  language: string,
  signal?: AbortSignal,
): Promise<KnownLegalSystemsResponse> {
  const answer = await call_procedure('known_firm_legal_systems', { p_language: language }, signal);
  const systems = KnownLegalSystemsResponse.safeParse(answer);
  if (!systems.success) throw unreadable_systems();
  return systems.data;
}

/** Calls a database procedure and throws its message on failure. The answer is not checked. */
export async function call_procedure(name: string, parameters: object, signal?: AbortSignal): Promise<unknown> {
  const call = backend_client.rpc(name, parameters);
  const { data, error } = await (signal ? call.abortSignal(signal) : call);
  if (error) throw new Error(error.message);
  return data;
}

function unreadable_systems(): Error {
  return new Error(translate('settings.firm_profile_settings.available_countries_error'));
}
