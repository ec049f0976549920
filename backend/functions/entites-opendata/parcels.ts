/*
 * Searches the cadastre for parcels by municipality, section and number, and turns a lone hit into
 * a draft record. The prepare step normalises the criteria and queries the register through
 * `read_allowed_source`, which also applies the firm's setting and the cache. The run step works
 * on that answer alone: it maps the features to candidates, and their number decides whether a
 * draft is offered or the user has to choose.
 */
import { PARCEL_MATCH_CALL, type ParcelCandidate } from '#contract/directory/open-data.ts';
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

/** The computerised plan of the French cadastre. */
const ADDRESS = 'https://apicarto.ign.fr/api/cadastre/parcelle';
const SOURCE = 'Cadastre';
const RESULTS_DEFAULT = 10;

export const match_parcel = define_operation({
  ...PARCEL_MATCH_CALL,
  rights: 'member',
  action: 'entites_opendata.rapprocher_parcelle',
})
  .prepare(({ request: { code_insee, section, numero, limite = RESULTS_DEFAULT }, transact }) =>
    read_allowed_source(transact, ADDRESS, {
      code_insee: code_insee.toUpperCase(),
      section: section?.toUpperCase().padStart(2, '0'),
      numero: numero?.padStart(4, '0'),
      _limit: limite,
    }),
  )
  .run(async ({ request: { section, numero, limite = RESULTS_DEFAULT }, prepared }) => {
    // Shared by two outcomes, a register that gave no answer and one that found nothing;
    // `disponible` and `motif` tell them apart.
    const none = { brouillon: null, parcelle: null, candidates: [], rapprochement: 'aucun' as const, tronque: false };
    if (!prepared.disponible) return { ...none, ...prepared };
    const candidates = objects_in(prepared.data['features']).map(parcel_candidate);
    const [parcelle] = candidates;
    if (!parcelle) return { ...none, disponible: true, motif: null };

    // One hit for a section without a number is a coincidence of the search, so it stays
    // 'probable'; only a fully named parcel can be 'exact'.
    const is_named = section !== undefined && numero !== undefined;
    const rapprochement = is_named && candidates.length === 1 ? 'exact' : 'probable';
    const is_only = candidates.length === 1;
    // The answer's total is not read, so a full page counts as cut: with the default limit, 10
    // candidates set `tronque` and 9 do not.
    return {
      brouillon: is_only ? { ...parcel_draft(parcelle), rapprochement } : null,
      parcelle: is_only ? parcelle : null,
      candidates,
      rapprochement,
      tronque: candidates.length >= limite && !is_only,
      disponible: true,
      motif: null,
    };
  });

/**
 * A feature without a `properties` object still gives a candidate, with null in every field, and
 * so still counts as a hit.
 */
export function parcel_candidate(feature: Json): ParcelCandidate {
  const found = is_object(feature['properties']) ? feature['properties'] : {};
  const idu = text_or_null(found['idu']);
  return {
    idu,
    code_insee: text_or_null(found['code_insee']),
    commune_cadastrale: text_or_null(found['nom_com']),
    prefixe_cadastral: text_or_null(found['com_abs']),
    section_cadastrale: text_or_null(found['section']),
    numero_parcelle: text_or_null(found['numero']),
    reference_cadastrale: idu,
    superficie: number_or_null(found['contenance']),
    feuille: number_or_null(found['feuille']),
  };
}

/**
 * `sourced` leaves out null values, so the draft holds just what the register filled in, plus the
 * constant country.
 */
const parcel_draft = (parcel: ParcelCandidate) =>
  sourced<string | number>(SOURCE, {
    cadastral_municipality_code: parcel.code_insee,
    prefixe_cadastral: parcel.prefixe_cadastral,
    section_cadastrale: parcel.section_cadastrale,
    numero_parcelle: parcel.numero_parcelle,
    commune: parcel.commune_cadastrale,
    contenance: parcel.superficie,
    pays: 'fr',
  });
