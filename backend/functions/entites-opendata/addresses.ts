import { ADDRESS_MATCH_CALL, type AddressCandidate } from '#contract/directory/open-data.ts';
import { is_uuid } from '#contract/kit/uuid-form.ts';
import { define_operation } from '../../http/operation.ts';
import {
  is_object,
  type Json,
  number_or_null,
  objects_in,
  read_allowed_source,
  sourced,
  text_or_null,
} from './public-source.ts';

/** The national address base. */
const ADDRESS = 'https://data.geopf.fr/geocodage/search';
const SOURCE = 'Base Adresse Nationale';
const RESULTS_DEFAULT = 5;
/** From this score on, the first candidate is accepted as the address. */
const SCORE_MIN = 0.7;

export const match_address = define_operation({
  ...ADDRESS_MATCH_CALL,
  rights: 'member',
  action: 'entites_opendata.enrichir_adresse',
})
  .prepare(({ request: { voie, code_postal, localite, limite = RESULTS_DEFAULT }, transact }) => {
    const q = [voie, code_postal, localite].filter(Boolean).join(' ');
    return read_allowed_source(transact, ADDRESS, {
      q,
      index: 'address',
      postcode: french_postcode(code_postal),
      limit: limite,
    });
  })
  .run(async ({ request, prepared }) => {
    const none = { brouillon: null, adresse: null, candidates: [], tronque: false };
    if (!prepared.disponible) return { ...none, ...prepared };
    const candidates = objects_in(prepared.data['features']).map(address_candidate);
    const adresse = candidates.find(({ appariee }) => appariee) ?? null;
    return {
      brouillon: adresse && address_draft(adresse),
      adresse,
      candidates,
      tronque: candidates.length >= (request.limite ?? RESULTS_DEFAULT),
      disponible: true,
      motif: null,
    };
  });

const french_postcode = (code: string | undefined) => (/^\d{5}$/.test(code ?? '') ? code : undefined);

export function address_candidate(feature: Json): AddressCandidate {
  const found = is_object(feature['properties']) ? feature['properties'] : {};
  const score = number_or_null(found['score']);
  const precision = text_or_null(found['type']);
  const ban_id = text_or_null(found['banId']);
  const is_close = (score ?? 0) >= SCORE_MIN;
  const is_precise = precision === 'housenumber';
  const has_id = ban_id !== null && is_uuid(ban_id);
  return {
    ban_id: has_id ? ban_id : null,
    ban_id_interop: text_or_null(found['id']),
    label: text_or_null(found['label']),
    numero: text_or_null(found['housenumber']),
    voie: text_or_null(found['street']) ?? text_or_null(found['name']),
    code_postal: text_or_null(found['postcode']),
    localite: text_or_null(found['city']),
    code_insee: text_or_null(found['citycode']),
    geolocalisation: position_of(feature),
    granularite: precision,
    score,
    appariee: is_close && precision !== 'municipality',
    motif_non_appariement: is_close ? null : 'Ressemblance trop faible.',
    identifiant_utilisable: has_id && is_precise,
    motif_identifiant_ecarte: is_precise ? null : 'L’adresse trouvée n’est pas précise au numéro.',
  };
}

/** Latitude first, as people write it; the source gives the longitude first. */
function position_of(feature: Json): string | null {
  const place = is_object(feature['geometry']) ? feature['geometry']['coordinates'] : undefined;
  const [longitude, latitude] = Array.isArray(place) ? place.map(number_or_null) : [];
  return typeof longitude === 'number' && typeof latitude === 'number' ? `${latitude}, ${longitude}` : null;
}

function address_draft({ numero, voie, code_postal, localite, geolocalisation, ...address }: AddressCandidate) {
  const street = text_or_null([numero, voie].filter(Boolean).join(' '));
  const identifiants = address.identifiant_utilisable
    ? [
        {
          type_code: 'identifiant_externe',
          valeur: address.ban_id ?? '',
          provenance: 'enrichie' as const,
          source: SOURCE,
        },
      ]
    : [];
  return {
    ...sourced<string>(SOURCE, { voie: street, code_postal, localite, pays: 'fr', geolocalisation }),
    identifiants,
  };
}
