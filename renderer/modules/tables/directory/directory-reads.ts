import {
  type AttributeHistoryResponse,
  ENTITY_IDENTIFIERS_CALL,
  type EntityIdentifiersResponse,
  IDENTIFIERS_MAX,
} from '#contract/directory/entity-records.ts';
import { PUBLIC_NOTICES_CALL, type PublicNoticesResponse } from '#contract/directory/open-data.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { concept_label_request_key, concept_labels_read } from '#renderer/app/clients/concept-labels.ts';
import {
  call_entites,
  entites_evaluer_cycle_de_vie,
  entites_historique_attributs,
} from '#renderer/app/clients/directory.ts';
import { invoke_function } from '#renderer/app/clients/function-calls.ts';
import { is_missing_setting_error, NO_RIGHT_CODE } from '#renderer/app/clients/setting-errors.ts';
import { type CallResult, capability_failure } from '#renderer/app/errors/capability-error.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import { read_attribute_profile } from '../fields/attribute-profiles.ts';

export type EntityHistory = AttributeHistoryResponse & {
  /** By attribute code. */
  label_map: ReadonlyMap<string, string>;
  revision_fingerprint: string;
};
export type EntityIdentifier = EntityIdentifiersResponse[number];

export const SIREN_TYPE_CODE = 'siren';

/** The changes of an entity's attributes, with the attributes' labels in the current language. */
export async function read_entity_history(noeud_id: string, signal?: AbortSignal): Promise<EntityHistory> {
  const history = await entites_historique_attributs({ noeud_id }, signal);
  const codes = [...new Set(history.lignes.map(({ attribut_code }) => attribut_code))];
  if (codes.length === 0) return { ...history, label_map: new Map(), revision_fingerprint: '' };

  const profile = await read_attribute_profile({ mode: 'attribute_ids', codes }, signal);
  if (profile.mode !== 'attribute_ids') throw new Error('CAPABILITY_INVALID_OUTPUT');
  const requests = new Map<string, { kind: 'attribute'; source_id: string; system: null }>();
  for (const { id, code, company_id } of profile.lignes) {
    // The firm's own attribute wins over the platform's of the same code.
    if (company_id !== null || !requests.has(code))
      requests.set(code, { kind: 'attribute', source_id: id, system: null });
  }
  const { labels, revision_fingerprint } = await concept_labels_read([...requests.values()], get_locale(), signal);
  const label_of = (code: string) => {
    const request = requests.get(code);
    return (request && labels.get(concept_label_request_key(request))) ?? code;
  };
  return { ...history, label_map: new Map(codes.map((code) => [code, label_of(code)])), revision_fingerprint };
}

export function evaluate_entity_lifecycle(noeud_id: string) {
  return entites_evaluer_cycle_de_vie({ noeud_id });
}

/** Fails rather than return an incomplete list. */
export async function read_entity_identifiers(noeud_id: string, signal?: AbortSignal): Promise<EntityIdentifier[]> {
  signal?.throwIfAborted();
  const identifiers = await invoke_function(ENTITY_IDENTIFIERS_CALL, { noeud_id }, signal);
  signal?.throwIfAborted();
  if (identifiers.length > IDENTIFIERS_MAX) {
    throw new Error(
      `Plus de ${IDENTIFIERS_MAX} identifiants sur une même entité : la fiche ne peut pas être affichée sans mentir sur son exhaustivité.`,
    );
  }
  return identifiers.map((identifier) => ({
    ...identifier,
    valeur: normalize_identifier_text(identifier.valeur),
    pays: normalize_identifier_text(identifier.pays),
  }));
}

function normalize_identifier_text(text: string | null): string | null {
  return text?.trim() || null;
}

/** The SIREN that is still in use. */
export function current_siren(identifiers: readonly EntityIdentifier[]): string | null {
  return (
    identifiers.find(({ type_code, date_fin }) => type_code === SIREN_TYPE_CODE && date_fin === null)?.valeur ?? null
  );
}

/** Whether the firm lets the public registers be asked. It does unless it has said otherwise. */
export async function read_opendata_enrichment_flag(): Promise<CallResult<boolean>> {
  const { data, error } = await backend_client
    .from('company_settings')
    .select('opendata_enrichissement_actif')
    .maybeSingle();
  if (!error) return { ok: true, value: data?.opendata_enrichissement_actif !== false };
  if (is_missing_setting_error(error.code)) return { ok: true, value: true };
  console.error('GET_OPENDATA_ENRICHISSEMENT_ERROR', error);
  const code = error.code === NO_RIGHT_CODE ? 'no_tenant' : 'internal_error';
  return capability_failure(code, 'app.open_data.read_failed');
}

export const read_public_notices = (request: { siren: string }): Promise<PublicNoticesResponse> =>
  call_entites(PUBLIC_NOTICES_CALL, request, { name: 'entites.annonces_publiques' });
