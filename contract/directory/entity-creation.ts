/*
 * Declares zod schemas and call descriptors for four exchanges about entities: searching for them,
 * looking for possible duplicates, creating one, and changing one attribute. `define_call` binds
 * each request and response pair to a path. The duplicates response can ask for an acknowledgement
 * through `acquittement_requis`, and the create request has a place for it in `acquittement`. The
 * create response then reports duplicates in condensed form, as counts and node ids.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { json_bounds_violation } from '#contract/kit/json-bounds.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { RELATION_TYPE_CODE, UUID } from '#contract/kit/text-patterns.ts';
import { deduplicatable_nature_codes } from '#renderer/manifest/module-lookups.ts';
import { ENTITY_STATUSES } from '#renderer/manifest/types/entity-statuses.ts';
import { RELATION_PROVENANCES } from './relation-writes.ts';

/** The natures that the search for entities, and for duplicates, covers. */
export const DEDUPLICATABLE_NATURES: readonly string[] = deduplicatable_nature_codes();

/** Typed by hand, prepared from open data, edited, or imported. */
export const ENTITY_CREATION_PATHS = ['creation', 'enrichissement_open_data', 'edition', 'import'] as const;

/** Why a key was not compared, when duplicates were searched. */
export const DUPLICATE_IGNORED_KEY_MOTIVES = [
  'entree_incomplete',
  'valeur_trop_longue',
  'cle_non_declaree_pour_cette_nature',
  'cle_non_dure_pour_cette_nature',
  'granularite_non_identifiante',
  'motif_illisible',
  'normalisation_indisponible',
  'forme_invalide',
  'source_non_supportee',
] as const;

/** Why a criterion was not compared, when entities were searched. */
export const SEARCH_IGNORED_KEY_MOTIVES = [
  'valeur_trop_longue',
  'normalisation_indisponible',
  'forme_invalide',
  'cle_non_applicable_a_cette_nature',
] as const;

/** The longest name, contact or identifier that is compared, and that a search returns. */
export const COMPARED_VALUE_MAX = 256;
/**
 * Much larger than `COMPARED_VALUE_MAX` because the two limits apply to different fields of a
 * result. A name of 300 characters fits `designation` but not `valeur_confrontee`.
 */
export const FOUND_DESIGNATION_MAX = 2000;

/**
 * The list is computed at load time and typed as plain strings, so the inferred type is `string`.
 * Only parsing catches an unknown nature; the compiler does not.
 */
const NATURE = z.enum(DEDUPLICATABLE_NATURES);
const TYPE_CODE = trimmed_text(1, 64);
const VALUE = trimmed_text(1, COMPARED_VALUE_MAX);
/**
 * Unlike `VALUE`, this has a minimum of 0, so a form field left blank parses just like a missing
 * one. Code that reads a criterion meets both an empty string and undefined.
 */
const CRITERION = trimmed_text(0, COMPARED_VALUE_MAX).optional();
/**
 * For responses only. It has no minimum length, whereas `TYPE_CODE`, which checks the keys sent in
 * requests, refuses an empty one.
 */
const KEY = text({ max: 64 });
const COMPARED_VALUE = text({ max: COMPARED_VALUE_MAX });
/**
 * No default is set, so an omitted limit stays undefined and the receiver has to choose one. 0 and
 * 51 are both refused.
 */
const RESULTS_LIMIT = z.int().min(1).max(50).optional();

/**
 * No field is required, so `{}` parses. `identifiant` is all or nothing: a value without its type
 * code fails.
 */
export const EntitySearchRequest = closed(() => ({
  nature: NATURE.optional(),
  courriel: CRITERION,
  telephone: CRITERION,
  identifiant: closed({ type_code: TYPE_CODE, valeur: VALUE }).optional(),
  designation: CRITERION,
  limite: RESULTS_LIMIT,
}));
/**
 * The type is inferred from the schema of the same name, so the two cannot drift apart. TypeScript
 * keeps types and values in separate namespaces, which lets one import bring both.
 */
export type EntitySearchRequest = z.infer<typeof EntitySearchRequest>;

/**
 * `nature` is a plain string here, so a result outside `DEDUPLICATABLE_NATURES` does not make the
 * whole response fail. When `scan_plafonne` is true, a short or empty list is no proof that
 * nothing else matches.
 */
export const EntitySearchResponse = stripping(() => ({
  resultats: z.array(
    stripping({
      noeud_id: UUID,
      nature: z.string(),
      statut: z.enum(ENTITY_STATUSES),
      /** The key that matched, and the stored value that it was compared with. */
      cle: KEY,
      valeur_confrontee: COMPARED_VALUE,
      designation: text({ max: FOUND_DESIGNATION_MAX }).nullable(),
    }),
  ),
  tronque: z.boolean(),
  /** The scan stopped at its limit. */
  scan_plafonne: z.boolean(),
  cles_evaluees: z.array(KEY),
  cles_ignorees: z.array(stripping({ cle: KEY, motif: z.enum(SEARCH_IGNORED_KEY_MOTIVES) })),
  /** Whether each nature can be searched by name. */
  recherche_par_designation: z.array(
    stripping({
      nature: z.string(),
      disponible: z.boolean(),
      motif: z.literal('aucune_designation_normalisee_stockee').nullable(),
    }),
  ),
}));
export type EntitySearchResponse = z.infer<typeof EntitySearchResponse>;

export const ENTITY_SEARCH_CALL = define_call({
  path: 'entites/rechercher',
  request: EntitySearchRequest,
  response: EntitySearchResponse,
});

/**
 * Unlike the search, this needs a `nature`. The date pattern fixes the shape only, four digits,
 * two and two, and says nothing about whether the day exists.
 */
export const EntityDuplicatesRequest = closed(() => ({
  nature: NATURE,
  cles: z
    .array(closed({ cle: TYPE_CODE, valeur: VALUE }))
    .max(20)
    .default([]),
  nom: CRITERION,
  prenoms: CRITERION,
  designation: CRITERION,
  date_naissance: text({ trim: true, pattern: /^[0-9]{4}-[0-9]{2}-[0-9]{2}$/ }).optional(),
  adresse_id: UUID.optional(),
  limite: RESULTS_LIMIT,
}));
/**
 * Inferred from the parsed output, where the default has been applied: `cles` is an array even if
 * the sender left it out, so readers need no check for undefined.
 */
export type EntityDuplicatesRequest = z.infer<typeof EntityDuplicatesRequest>;

/**
 * The schema does not tie `score` to `degre`, nor `score_suggestif.motif` to `disponible`. Readers
 * must handle each null by itself.
 */
export const EntityDuplicatesResponse = stripping(() => ({
  nature: z.string(),
  candidats: z.array(
    stripping({
      noeud_id: UUID,
      cle: KEY,
      /** Matched on a unique key, on a weaker key, or on a similar name. */
      degre: z.enum(['dure', 'secondaire', 'suggestif']),
      valeur_confrontee: COMPARED_VALUE,
      score: z.number().min(0).max(1).nullable(),
      /** The data that was missing when two persons were compared. */
      precision: z.enum(['sans_date_naissance', 'sans_prenoms']).nullable(),
    }),
  ),
  tronque: z.boolean(),
  scan_plafonne: z.boolean(),
  acquittement_requis: z.boolean(),
  cles_evaluees: z.array(KEY),
  cles_ignorees: z.array(stripping({ cle: KEY, motif: z.enum(DUPLICATE_IGNORED_KEY_MOTIVES) })),
  /** Whether names were compared. */
  score_suggestif: stripping({
    disponible: z.boolean(),
    motif: z
      .enum([
        'aucune_designation_fournie',
        'designation_trop_longue',
        'designation_vide_apres_normalisation',
        'aucune_designation_normalisee_stockee',
      ])
      .nullable(),
    seuil: z.number(),
  }),
}));
export type EntityDuplicatesResponse = z.infer<typeof EntityDuplicatesResponse>;

export const ENTITY_DUPLICATES_CALL = define_call({
  path: 'entites/detecter-doublons',
  request: EntityDuplicatesRequest,
  response: EntityDuplicatesResponse,
});

/**
 * `canal` does not influence how `valeur` is checked: the same length limits apply to an email, a
 * telephone number and a web address.
 */
export const EntityContact = closed(() => ({
  canal: z.enum(['email', 'telephone', 'web']),
  valeur: VALUE,
  usage_code: trimmed_text(0, 64).optional(),
  rang: COUNT.max(9999).optional(),
}));
export type EntityContact = z.infer<typeof EntityContact>;

/**
 * `pays` takes two capital letters: `FR` passes, `fr` and `FRA` fail.
 */
export const EntityIdentifier = closed(() => ({
  type_code: TYPE_CODE,
  valeur: VALUE,
  pays: text({ trim: true, pattern: /^[A-Z]{2}$/ }).optional(),
}));
export type EntityIdentifier = z.infer<typeof EntityIdentifier>;

/** Acknowledges that the user has seen and dismissed these possible duplicates. */
export const EntityDuplicateAcknowledgement = closed(() => ({
  noeuds_ecartes: z.array(UUID).min(1).max(50),
  motif: trimmed_text(3, 500),
}));
export type EntityDuplicateAcknowledgement = z.infer<typeof EntityDuplicateAcknowledgement>;

/**
 * `nature` is checked as a code, not against `NATURE`, because entities can also be created in
 * natures for which duplicates are not searched. The summary then says `hors_perimetre`.
 */
export const EntityCreateRequest = closed(() => ({
  nature: RELATION_TYPE_CODE,
  chemin: z.enum(ENTITY_CREATION_PATHS),
  /** Values by attribute code. */
  payload: with_rules(z.record(text({ max: 64 }), z.unknown()), [
    {
      // The record schema limits only the length of the top-level keys, since `z.unknown()`
      // accepts whatever is below them. This rule covers the rest, on the payload as a whole;
      // undefined means that no limit was broken.
      holds: (payload) => json_bounds_violation(payload) === undefined,
      message:
        "payload hors bornes (cardinalité de clés, longueur de valeur, cardinalité de tableau ou profondeur d'imbrication)",
    },
  ]),
  coordonnees: z.array(EntityContact).max(20).optional(),
  identifiants: z.array(EntityIdentifier).max(20).optional(),
  acquittement: EntityDuplicateAcknowledgement.optional(),
}));
export type EntityCreateRequest = z.infer<typeof EntityCreateRequest>;

/** The possible duplicates found during a creation. */
export const EntityDuplicateSummary = closed(() => ({
  /** Duplicates are searched only for some natures. */
  moteur: z.enum(['applique', 'hors_perimetre']),
  acquittement_ignore: z.literal(true).optional(),
  acquittement_requis: z.boolean(),
  tronque: z.boolean(),
  scan_plafonne: z.boolean(),
  nb_durs: COUNT,
  nb_secondaires: COUNT,
  nb_suggestifs: COUNT,
  noeuds_durs: z.array(UUID),
  cles_evaluees: z.array(KEY),
  cles_ignorees: z.array(closed({ cle: KEY, motif: z.enum(DUPLICATE_IGNORED_KEY_MOTIVES) })),
}));
export type EntityDuplicateSummary = z.infer<typeof EntityDuplicateSummary>;

/**
 * `doublons` is required whatever the nature, so its counts and lists must be sent even when no
 * search took place.
 */
export const EntityCreateResponse = closed(() => ({
  noeud_id: UUID,
  nature: z.string(),
  statut: z.enum(ENTITY_STATUSES),
  provenance: z.enum(RELATION_PROVENANCES),
  coordonnees_creees: COUNT,
  identifiants_crees: COUNT,
  doublons: EntityDuplicateSummary,
}));
export type EntityCreateResponse = z.infer<typeof EntityCreateResponse>;

export const ENTITY_CREATE_CALL = define_call({
  path: 'entites/creer',
  request: EntityCreateRequest,
  response: EntityCreateResponse,
  creates: true,
});

/**
 * The code has 1 to 80 characters and starts with a lower-case letter. `valeur` accepts anything,
 * including null or nothing at all, so its fit with the attribute has to be checked by whoever
 * handles the call.
 */
export const EntityAttributeUpdateRequest = closed(() => ({
  noeud_id: UUID,
  attribut_code: text({ pattern: /^[a-z][a-z0-9_]{0,79}$/ }),
  valeur: z.unknown().optional(),
}));
export type EntityAttributeUpdateRequest = z.infer<typeof EntityAttributeUpdateRequest>;

/**
 * `false` parses as well as `true`, so callers must read the flag rather than take a reply as
 * proof of a change.
 */
export const EntityAttributeUpdateResponse = closed(() => ({ modifie: z.boolean() }));
export type EntityAttributeUpdateResponse = z.infer<typeof EntityAttributeUpdateResponse>;

export const ENTITY_ATTRIBUTE_UPDATE_CALL = define_call({
  path: 'entites/modifier-attribut',
  request: EntityAttributeUpdateRequest,
  response: EntityAttributeUpdateResponse,
  replaces: true,
});
