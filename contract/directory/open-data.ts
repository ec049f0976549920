/*
 * Describes the calls that look up companies, addresses, cadastral parcels and legal notices in
 * open data. Text rules and limits come first, then the shared fragments, then one request and
 * response pair per call, joined to a path by define_call. Every response spreads SOURCE_STATE, so
 * a caller checks disponible before reading an empty result as no match. Three of the calls can
 * return a brouillon, a draft whose payload travels with the source of its fields. Since the
 * fragments are shared, a change to SOURCED or TEXT reaches several calls at once.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { type TextOptions, text, trimmed_text } from '#contract/kit/text-limits.ts';

/**
 * Bounds the free text of a company search only; the address parts of a request use
 * OPENDATA_TEXT_MAX.
 */
export const OPENDATA_QUERY_MAX = 200;
/** Maximum number of companies, addresses or notices per call. */
export const OPENDATA_RESULTS_MAX = 25;
/** Maximum length of a text in a response, except a notice's content. */
export const OPENDATA_TEXT_MAX = 300;
/**
 * Applies to contenu inside a notice's texte; the notice's url keeps the 300 limit.
 */
export const NOTICE_TEXT_MAX = 50_000;
/**
 * Parcel lookups have this lower cap: a limite of 11 passes for addresses but fails for parcels.
 */
const PARCELS_MAX = 10;

/**
 * Builds a text schema with one pattern rule and its own message. The options are spread first, so
 * a caller can set min or max but can't replace trim or rules. Patterns passed here must not have
 * the g or y flag: test would then remember its position between calls, and the same value could
 * pass once and fail the next time.
 */
const matching = (pattern: RegExp, message: string, options: TextOptions = {}) =>
  text({ ...options, trim: true, rules: [{ holds: (value) => pattern.test(value), message }] });

/**
 * The pattern limits the total length, separators included, and doesn't count digits. "123 456
 * 789" is 11 characters long and matches; the pattern doesn't remove its spaces, so code that
 * needs bare digits has to strip them.
 */
const SIREN = matching(
  /^[\d\s.-]{9,20}$/,
  'Un SIREN ne contient que des chiffres (les espaces, points et tirets sont tolérés).',
  { min: 9, max: 20 },
);
/**
 * The first character must be a letter or digit and 1 to 11 more follow, which gives 2 to 12 in
 * total. Letters, spaces and hyphens let foreign codes through: "75001" and "SW1A 1AA" match,
 * "-75001" doesn't.
 */
const POSTAL_CODE = matching(
  /^[0-9A-Za-z][0-9A-Za-z -]{1,11}$/,
  'Un code postal ne contient que des chiffres, des lettres, des espaces et des tirets.',
  { max: 12 },
);
/**
 * Two digits, or 2A or 2B, then three digits: "75056" and "2A004" match, "2C004" doesn't. The i
 * flag also accepts "2a004" and leaves its case as entered, so comparisons must allow for both.
 */
const COMMUNE_CODE = matching(
  /^(?:[0-9]{2}|2[AB])[0-9]{3}$/i,
  'Un code INSEE de commune comporte 5 caractères (2A/2B pour la Corse).',
);
const CADASTRAL_SECTION = matching(
  /^[0-9A-Za-z]{1,3}$/,
  'Une section cadastrale comporte 1 à 3 caractères alphanumériques.',
);
/**
 * Kept as text, so leading zeros survive: "0042" and "42" both match and remain different values.
 */
const PLAN_NUMBER = matching(/^[0-9]{1,4}$/, 'Un numéro de plan comporte 1 à 4 chiffres.');

/**
 * Accepts 1 to 25; 0 and 26 fail. There is no default, so an omitted limit stays undefined and the
 * handler has to choose one.
 */
const RESULTS_LIMIT = z.int().min(1).max(OPENDATA_RESULTS_MAX).optional();
const TEXT = text({ max: OPENDATA_TEXT_MAX });
const TEXT_OR_NULL = TEXT.nullable();
const NUMBER_OR_NULL = z.number().nullable();

/** The state of the source, included in every response. */
const SOURCE_STATE = {
  /** The source's raw response. Never shown. */
  raw: z.unknown().optional(),
  /** The source answered; if not, `motif` says why. */
  disponible: z.boolean(),
  motif: z.string().nullable(),
};

/** Where a value comes from. */
const SOURCED = { provenance: z.literal('enrichie'), source: TEXT };
/** By attribute code. */
const FIELD_SOURCES = z.record(z.string(), stripping(SOURCED));
/**
 * Each identifier carries its own provenance and source, apart from those of the draft that holds
 * it.
 */
const IDENTIFIERS = z.array(stripping(() => ({ type_code: TEXT, valeur: TEXT, ...SOURCED })));
/**
 * Null isn't accepted as a value, so an attribute without a value must be left out of the record.
 * Arrays fail too; only the company draft's payload takes them, with up to 10 texts each.
 */
const PLAIN_PAYLOAD = z.record(z.string(), z.union([TEXT, z.number(), z.boolean()]));

export const CompanySearchRequest = closed(() => ({
  recherche: trimmed_text(1, OPENDATA_QUERY_MAX),
  limite: RESULTS_LIMIT,
}));
export type CompanySearchRequest = z.infer<typeof CompanySearchRequest>;

/**
 * Unknown values are sent as null, except etat_administratif, which must be a text. An omitted
 * trade_names becomes an empty list, while 11 names fail the proposal and with it the whole search
 * response.
 */
export const CompanyProposal = stripping(() => ({
  siren: TEXT_OR_NULL,
  denomination: TEXT_OR_NULL,
  sigle: TEXT_OR_NULL,
  trade_names: z.array(TEXT).max(10).default([]),
  forme_juridique: TEXT_OR_NULL,
  forme_juridique_code_source: TEXT_OR_NULL,
  activite_code: TEXT_OR_NULL,
  activite_libelle: TEXT_OR_NULL,
  date_creation: TEXT_OR_NULL,
  siege_adresse: TEXT_OR_NULL,
  siege_siret: TEXT_OR_NULL,
  tva_intra: TEXT_OR_NULL,
  etat_administratif: TEXT,
}));
export type CompanyProposal = z.infer<typeof CompanyProposal>;

/**
 * propositions has no default: even when disponible is false, the response must hold an array,
 * which may be empty. total_source is null when there is no total to give.
 */
export const CompanySearchResponse = stripping(() => ({
  propositions: z.array(CompanyProposal),
  total_source: NUMBER_OR_NULL,
  tronque: z.boolean(),
  ...SOURCE_STATE,
}));
export type CompanySearchResponse = z.infer<typeof CompanySearchResponse>;

export const COMPANY_SEARCH_CALL = define_call({
  path: 'entites-opendata/rechercher',
  request: CompanySearchRequest,
  response: CompanySearchResponse,
});

export const CompanyDraftRequest = closed(() => ({ siren: SIREN }));
export type CompanyDraftRequest = z.infer<typeof CompanyDraftRequest>;

/** A company as open data describes it, ready to be created. */
export const CompanyDraft = stripping(() => ({
  payload: z.record(z.string(), z.union([TEXT, z.number(), z.boolean(), z.array(TEXT).max(10)])),
  provenance_champs: FIELD_SOURCES,
  identifiants: IDENTIFIERS,
  /** The head office, and the relation that links the company to it. */
  siege: stripping({ label: TEXT_OR_NULL, relation_type_code: TEXT, ...SOURCED }).nullable(),
  ...SOURCED,
}));
export type CompanyDraft = z.infer<typeof CompanyDraft>;

/**
 * A null brouillon still leaves room for disponible and motif, so a caller can tell a source that
 * didn't answer from one that gave no draft.
 */
export const CompanyDraftResponse = stripping(() => ({ brouillon: CompanyDraft.nullable(), ...SOURCE_STATE }));
export type CompanyDraftResponse = z.infer<typeof CompanyDraftResponse>;

export const COMPANY_DRAFT_CALL = define_call({
  path: 'entites-opendata/preparer',
  request: CompanyDraftRequest,
  response: CompanyDraftResponse,
});

export const AddressMatchRequest = with_rules(
  closed(() => ({
    voie: trimmed_text(0, OPENDATA_TEXT_MAX).optional(),
    code_postal: POSTAL_CODE.optional(),
    localite: trimmed_text(0, OPENDATA_TEXT_MAX).optional(),
    limite: RESULTS_LIMIT,
  })),
  [
    {
      // Truthiness makes an empty string count as missing: an empty voie with localite "Lyon"
      // passes, an empty voie alone fails. limite isn't looked at, so a request with nothing else
      // is refused.
      holds: ({ voie, code_postal, localite }) => Boolean(voie || code_postal || localite),
      message: "Au moins une composante d'adresse (voie, code postal ou localité) est nécessaire.",
    },
  ],
);
export type AddressMatchRequest = z.infer<typeof AddressMatchRequest>;

/** An entry of the national address base. */
export const AddressCandidate = stripping(() => ({
  ban_id: z.guid('Un identifiant BAN est un UUID.').nullable(),
  ban_id_interop: TEXT_OR_NULL,
  label: TEXT_OR_NULL,
  numero: TEXT_OR_NULL,
  voie: TEXT_OR_NULL,
  code_postal: TEXT_OR_NULL,
  localite: TEXT_OR_NULL,
  code_insee: TEXT_OR_NULL,
  geolocalisation: TEXT_OR_NULL,
  granularite: TEXT_OR_NULL,
  score: NUMBER_OR_NULL,
  appariee: z.boolean(),
  motif_non_appariement: TEXT_OR_NULL,
  identifiant_utilisable: z.boolean(),
  motif_identifiant_ecarte: TEXT_OR_NULL,
}));
export type AddressCandidate = z.infer<typeof AddressCandidate>;

export const AddressDraft = stripping(() => ({
  payload: PLAIN_PAYLOAD,
  provenance_champs: FIELD_SOURCES,
  identifiants: IDENTIFIERS,
  ...SOURCED,
}));
export type AddressDraft = z.infer<typeof AddressDraft>;

/**
 * adresse and brouillon are nullable separately from candidates, so candidates can be returned
 * without any of them being retained as the match.
 */
export const AddressMatchResponse = stripping(() => ({
  brouillon: AddressDraft.nullable(),
  /** The candidate that matches. */
  adresse: AddressCandidate.nullable(),
  candidates: z.array(AddressCandidate),
  tronque: z.boolean(),
  ...SOURCE_STATE,
}));
export type AddressMatchResponse = z.infer<typeof AddressMatchResponse>;

export const ADDRESS_MATCH_CALL = define_call({
  path: 'entites-opendata/enrichir-adresse',
  request: AddressMatchRequest,
  response: AddressMatchResponse,
});

/**
 * Only the commune code is required. section and numero are independent, so either may be given
 * without the other.
 */
export const ParcelMatchRequest = closed(() => ({
  code_insee: COMMUNE_CODE,
  section: CADASTRAL_SECTION.optional(),
  numero: PLAN_NUMBER.optional(),
  limite: z.int().min(1).max(PARCELS_MAX).optional(),
}));
export type ParcelMatchRequest = z.infer<typeof ParcelMatchRequest>;

/**
 * Shared by the draft and the response, so a new value must be handled in both places.
 */
const PARCEL_MATCH = z.enum(['exact', 'probable', 'aucun']);

export const ParcelCandidate = stripping(() => ({
  idu: TEXT_OR_NULL,
  code_insee: TEXT_OR_NULL,
  commune_cadastrale: TEXT_OR_NULL,
  prefixe_cadastral: TEXT_OR_NULL,
  section_cadastrale: TEXT_OR_NULL,
  numero_parcelle: TEXT_OR_NULL,
  reference_cadastrale: TEXT_OR_NULL,
  superficie: NUMBER_OR_NULL,
  feuille: NUMBER_OR_NULL,
}));
export type ParcelCandidate = z.infer<typeof ParcelCandidate>;

/**
 * Unlike the company and address drafts, this one has no identifiants list.
 */
export const ParcelDraft = stripping(() => ({
  payload: PLAIN_PAYLOAD,
  provenance_champs: FIELD_SOURCES,
  rapprochement: PARCEL_MATCH,
  ...SOURCED,
}));
export type ParcelDraft = z.infer<typeof ParcelDraft>;

/**
 * rapprochement is repeated outside the draft, so the quality of the match, including "aucun", can
 * still be read when brouillon is null.
 */
export const ParcelMatchResponse = stripping(() => ({
  brouillon: ParcelDraft.nullable(),
  /** The candidate that matches. */
  parcelle: ParcelCandidate.nullable(),
  candidates: z.array(ParcelCandidate),
  rapprochement: PARCEL_MATCH,
  tronque: z.boolean(),
  ...SOURCE_STATE,
}));
export type ParcelMatchResponse = z.infer<typeof ParcelMatchResponse>;

export const PARCEL_MATCH_CALL = define_call({
  path: 'entites-opendata/rapprocher-parcelle',
  request: ParcelMatchRequest,
  response: ParcelMatchResponse,
});

export const PublicNoticesRequest = closed(() => ({ siren: SIREN, limite: RESULTS_LIMIT }));
export type PublicNoticesRequest = z.infer<typeof PublicNoticesRequest>;

/** A legal notice about a company. A malformed field doesn't invalidate the whole notice. */
export const PublicNotice = stripping(() => ({
  id: TEXT_OR_NULL,
  date_parution: TEXT_OR_NULL,
  famille: TEXT_OR_NULL,
  famille_code: TEXT_OR_NULL,
  type_avis: TEXT_OR_NULL,
  numero_annonce: NUMBER_OR_NULL,
  tribunal: TEXT_OR_NULL,
  commercant: TEXT_OR_NULL,
  ville: TEXT_OR_NULL,
  code_postal: TEXT_OR_NULL,
  url: text({ max: OPENDATA_TEXT_MAX, pattern: /^https:\/\//i })
    .nullable()
    .catch(null),
  texte: stripping({
    contenu: text({ max: NOTICE_TEXT_MAX }).nullable(),
    source: z.literal('bodacc'),
    fiable: z.literal(false),
    tronque: z.boolean(),
  }).nullable(),
  /** Whether the notice names the SIREN that was asked for. */
  concordance_siren: z.enum(['concordant', 'non_verifiable', 'divergent']).catch('non_verifiable'),
}));
export type PublicNotice = z.infer<typeof PublicNotice>;

export const PublicNoticesResponse = stripping(() => ({
  annonces: z.array(PublicNotice),
  total_source: NUMBER_OR_NULL,
  tronque: z.boolean(),
  ...SOURCE_STATE,
}));
export type PublicNoticesResponse = z.infer<typeof PublicNoticesResponse>;

export const PUBLIC_NOTICES_CALL = define_call({
  path: 'entites-opendata/annonces-publiques',
  request: PublicNoticesRequest,
  response: PublicNoticesResponse,
});
