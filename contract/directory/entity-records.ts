/*
 * Declares the schemas and call descriptors around one entity's record: attribute history, opening
 * the record, life state, sensitive values, courtesy titles, salutation, identifiers and legal
 * system. `define_call` binds each request and response pair to a path, and only the change of
 * legal system is marked `replaces`. The life state and the salutation carry a `precision` code
 * that explains the result, so a caller can tell a firm answer from a fallback. Revealing a
 * sensitive value accepts two exclusive request shapes, which `reveal_fault` tells apart.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, type Fault, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { listed_name, text, trimmed_text } from '#contract/kit/text-limits.ts';
import { RESOURCE_CODE, UUID } from '#contract/kit/text-patterns.ts';

/**
 * Bounds the `limite` that a caller may ask for. The response schema puts no maximum on `lignes`.
 */
export const ATTRIBUTE_HISTORY_LIMIT_MAX = 200;
/** Maximum length of the value as JSON. */
export const REVEALED_VALUE_MAX = 4000;
/**
 * A hard cap on the response: 201 titles would fail to parse. The list must therefore be cut
 * before it is sent, and the cut reported in `tronque`.
 */
export const CIVILITIES_MAX = 200;
/** Maximum number of identifiers shown. One more is read, so that the caller can detect truncation. */
export const IDENTIFIERS_MAX = 200;

/** Alive or in business, out of business, deceased, unknown, or a nature that has no such state. */
export const LIFE_STATES = ['actif', 'cesse', 'decede', 'inconnu', 'sans_objet'] as const;
/**
 * Derived from the array, which `z.enum` also uses, so a state added there reaches both the type
 * and the validation.
 */
export type LifeState = (typeof LIFE_STATES)[number];

/** The evidence for the life state, or what is missing. */
export const LIFE_STATE_PRECISIONS = [
  'complet',
  'sans_date_deces',
  'sans_date_cessation',
  'date_deces_protegee',
  'date_deces_illisible',
  'etat_administratif_absent',
  'nature_sans_cycle_de_vie',
  'noeud_introuvable',
  'aucun_noeud',
] as const;
/**
 * `complet`, `noeud_introuvable` and `aucun_noeud` also occur in `SALUTATION_PRECISIONS`, but the
 * two lists are independent: a code added to one is not accepted by the other.
 */
export type LifeStatePrecision = (typeof LIFE_STATE_PRECISIONS)[number];

/** Why this salutation was chosen. */
export const SALUTATION_PRECISIONS = [
  'complet',
  'profil_emetteur_absent',
  'profil_destinataire_absent',
  'couple_non_declare',
  'sans_civilite',
  'civilite_hors_referentiel',
  'civilite_sans_element_appel',
  'personne_morale_derivee',
  'nature_sans_formule',
  'noeud_introuvable',
  'aucun_noeud',
] as const;

/**
 * Nullable but not optional: the key must be present, and null stands for no value.
 */
const CODE_OR_NULL = text({ max: 64 }).nullable();
/**
 * Has no length limit, unlike `CODE_OR_NULL`. A missing key fails here too.
 */
const TEXT_OR_NULL = z.string().nullable();
/** Defined by the platform or by the firm. */
const ORIGIN = z.enum(['systeme', 'cabinet']);

/**
 * A null value alone does not tell a hidden value from one that did not exist; `masque` does. As
 * that flag is optional, a missing one must be read like `false`.
 */
export const AttributeHistoryLine = stripping(() => ({
  id: UUID,
  noeud_id: UUID,
  attribut_code: text({ max: 128 }),
  valeur_avant: TEXT_OR_NULL,
  valeur_apres: TEXT_OR_NULL,
  /** The values are sensitive, and not shown. */
  masque: z.boolean().optional(),
  actor: UUID.nullable(),
  origin: z.enum(['app', 'mcp', 'pipeline']),
  created_at: z.string(),
}));
export type AttributeHistoryLine = z.infer<typeof AttributeHistoryLine>;

/** The longest text for which the history is searched. */
export const HISTORY_TERM_MAX = 256;

/** The history of one record, or a search through all of them. */
export const AttributeHistoryRequest = closed(() => ({
  noeud_id: UUID.optional(),
  recherche: trimmed_text(0, HISTORY_TERM_MAX).optional(),
  limite: z.int().min(1).max(ATTRIBUTE_HISTORY_LIMIT_MAX).optional(),
}));
export type AttributeHistoryRequest = z.infer<typeof AttributeHistoryRequest>;

/**
 * A request may carry a record, a search text, both or neither, so `mode` tells the caller which
 * reading was applied. `limite` is returned because the request can leave it out.
 */
export const AttributeHistoryResponse = stripping(() => ({
  mode: z.enum(['consultation', 'recherche', 'aucun_critere']),
  lignes: z.array(AttributeHistoryLine),
  nb: z.int(),
  tronque: z.boolean(),
  limite: z.int(),
  seuil: z.number().nullable(),
}));
export type AttributeHistoryResponse = z.infer<typeof AttributeHistoryResponse>;

export const ATTRIBUTE_HISTORY_CALL = define_call({
  path: 'entites/historique',
  request: AttributeHistoryRequest,
  response: AttributeHistoryResponse,
});

export const EntityOpenRecordRequest = closed(() => ({
  noeud_id: UUID,
  /** The module table where the record opens. */
  table_id: RESOURCE_CODE,
}));
export type EntityOpenRecordRequest = z.infer<typeof EntityOpenRecordRequest>;

/**
 * There is no negative answer: `opened: false` does not parse, so a failure has to reach the
 * caller by another way than this response.
 */
export const EntityOpenRecordResponse = stripping(() => ({ opened: z.literal(true) }));
export type EntityOpenRecordResponse = z.infer<typeof EntityOpenRecordResponse>;

export const ENTITY_OPEN_RECORD_CALL = define_call({
  path: 'entites/open-record',
  request: EntityOpenRecordRequest,
  response: EntityOpenRecordResponse,
});

export const LifeStateRequest = closed(() => ({ noeud_id: UUID }));
export type LifeStateRequest = z.infer<typeof LifeStateRequest>;

/**
 * `noeud_id` can be null although the request demands one, which leaves room for answers such as
 * `noeud_introuvable`. State and evidence are separate: `etat` may be `decede` with `precision` at
 * `sans_date_deces` and a null `date`.
 */
export const LifeStateResponse = stripping(() => ({
  noeud_id: UUID.nullable(),
  nature: CODE_OR_NULL,
  etat: z.enum(LIFE_STATES),
  certain: z.boolean(),
  date: TEXT_OR_NULL,
  acquittement_requis: z.boolean(),
  precision: z.enum(LIFE_STATE_PRECISIONS),
}));
export type LifeStateResponse = z.infer<typeof LifeStateResponse>;

export const LIFE_STATE_CALL = define_call({
  path: 'entites/cycle-de-vie',
  request: LifeStateRequest,
  response: LifeStateResponse,
});

/** Asks for a sensitive value: an attribute of a record, or one occurrence. */
export const RevealSensitiveRequest = with_rules(
  closed(() => ({
    noeud_id: UUID.optional(),
    attribut_code: text({ pattern: /^[a-z0-9][a-z0-9_.-]{0,127}$/ }).optional(),
    ligne_id: UUID.optional(),
  })),
  [{ fault_of: reveal_fault }],
);
/**
 * All fields are optional in this type, so the compiler accepts `{}` or a mixture of both shapes.
 * Only parsing applies the rule of `reveal_fault`.
 */
export type RevealSensitiveRequest = z.infer<typeof RevealSensitiveRequest>;

/**
 * Written out by hand because the request schema uses `reveal_fault` as a rule: inferring the
 * parameter from that schema would make the types refer to themselves. A field added to the schema
 * must be added here as well.
 */
type RevealTarget = { noeud_id?: string; attribut_code?: string; ligne_id?: string };

/**
 * Accepts exactly one of two shapes and returns a fault for the rest. It must stay a function
 * declaration, which is hoisted: the schema above uses it while the module loads, and a `const`
 * would not be initialised yet.
 */
function reveal_fault({ noeud_id, attribut_code, ligne_id }: RevealTarget): Fault | undefined {
  // One half of the pair is enough to count as the attribute shape. A stray `noeud_id` next to
  // `ligne_id` is therefore refused as a mixture instead of being ignored.
  const names_attribute = noeud_id !== undefined || attribut_code !== undefined;
  // Equal means both shapes or neither. `{}` compares false with false, and `{ noeud_id, ligne_id
  // }` compares true with true; both are faults. After this check, exactly one shape is in use.
  if (names_attribute === (ligne_id !== undefined)) {
    return { message: 'Exactement une forme : { noeud_id, attribut_code } ou { ligne_id }.' };
  }
  // Catches half a pair: `{ noeud_id }` alone passes the check above, then fails here for want of
  // `attribut_code`. Without the test of `names_attribute`, a valid `{ ligne_id }` would be
  // refused too.
  if (names_attribute && (noeud_id === undefined || attribut_code === undefined)) {
    return { message: 'La forme attribut exige noeud_id ET attribut_code.' };
  }
  return undefined;
}

/**
 * The value can be any JSON, null and nested arrays included, so its size is measured on the
 * serialised text. The quotes count: a plain string of 3998 characters makes 4000 and passes, one
 * of 3999 makes 4001 and fails.
 */
export const RevealSensitiveResponse = closed(() => ({
  forme: z.enum(['attribut', 'occurrence']),
  valeur: with_rules(z.json(), [
    { holds: (value) => JSON.stringify(value).length <= REVEALED_VALUE_MAX, message: 'Valeur révélée hors borne.' },
  ]),
}));
export type RevealSensitiveResponse = z.infer<typeof RevealSensitiveResponse>;

export const REVEAL_SENSITIVE_CALL = define_call({
  path: 'entites/reveler-sensible',
  request: RevealSensitiveRequest,
  response: RevealSensitiveResponse,
});

/** A courtesy title. */
export const Civility = stripping(() => ({
  code: text({ max: 64, pattern: /^[a-z0-9_]+$/ }),
  label: listed_name(200),
  description: text({ max: 4000 }).nullable(),
  pack: text({ max: 40 }),
  ordre: z.int(),
  titre_court: text({ max: 32 }).nullable(),
  /** How the person is named in a sentence, and how a letter addresses them. */
  forme_citation: CODE_OR_NULL,
  element_appel: CODE_OR_NULL,
  origine: ORIGIN,
}));
export type Civility = z.infer<typeof Civility>;

/**
 * Takes no parameters, but is still an object, since `define_call` is given a request schema for
 * each call.
 */
export const CivilitiesRequest = closed(() => ({}));
export type CivilitiesRequest = z.infer<typeof CivilitiesRequest>;

/**
 * The schema does not compare `nb` with the length of `valeurs`, so the sender must keep them
 * consistent.
 */
export const CivilitiesResponse = stripping(() => ({
  valeurs: z.array(Civility).max(CIVILITIES_MAX),
  nb: z.int(),
  tronque: z.boolean(),
  rejetees: z.int(),
}));
export type CivilitiesResponse = z.infer<typeof CivilitiesResponse>;

export const CIVILITIES_CALL = define_call({
  path: 'entites/civilites',
  request: CivilitiesRequest,
  response: CivilitiesResponse,
});

export const SalutationRequest = closed(() => ({ noeud_id: UUID }));
export type SalutationRequest = z.infer<typeof SalutationRequest>;

/** How a letter to this entity begins. */
export const SalutationResponse = stripping(() => ({
  noeud_id: UUID.nullable(),
  nature: CODE_OR_NULL,
  formule: text({ max: 200 }),
  profil_emetteur: CODE_OR_NULL,
  profil_destinataire: CODE_OR_NULL,
  civilite: CODE_OR_NULL,
  precision: z.enum(SALUTATION_PRECISIONS),
  origine: ORIGIN.nullable(),
}));
export type SalutationResponse = z.infer<typeof SalutationResponse>;

/**
 * `formule` and `precision` are the only response fields that cannot be null. The caller thus gets
 * a text and the reason for it even when no profile or title was found.
 */
export const SALUTATION_CALL = define_call({
  path: 'entites/formule-appel',
  request: SalutationRequest,
  response: SalutationResponse,
});

export const EntityIdentifiersRequest = closed(() => ({ noeud_id: UUID }));
export type EntityIdentifiersRequest = z.infer<typeof EntityIdentifiersRequest>;

/**
 * There is no truncation flag, so the length tells: up to 200 rows are the full list, and 201 mean
 * that more exist and the last is not to be shown. Without the `+ 1`, a truncated reply would fail
 * to parse instead of being recognised.
 */
export const EntityIdentifiersResponse = z
  .array(
    stripping(() => ({
      id: UUID,
      noeud_id: UUID,
      type_code: z.string(),
      valeur: TEXT_OR_NULL,
      pays: TEXT_OR_NULL,
      date_debut: TEXT_OR_NULL,
      /** Null while the identifier is in use. */
      date_fin: TEXT_OR_NULL,
    })),
  )
  .max(IDENTIFIERS_MAX + 1);
export type EntityIdentifiersResponse = z.infer<typeof EntityIdentifiersResponse>;

export const ENTITY_IDENTIFIERS_CALL = define_call({
  path: 'entites/identifiers',
  request: EntityIdentifiersRequest,
  response: EntityIdentifiersResponse,
});

/**
 * Long enough for each code that a change request accepts: `universal` has 9 characters, and a
 * country with a subdivision at most 6.
 */
const LEGAL_SYSTEM = text({ max: 12 });

export const LegalSystemProposalRequest = closed(() => ({ noeud_id: UUID }));
export type LegalSystemProposalRequest = z.infer<typeof LegalSystemProposalRequest>;

/** The legal system that the country or an identifier of the entity suggests. */
export const LegalSystemProposalResponse = closed(() => ({
  proposal: closed({
    system_code: LEGAL_SYSTEM,
    source_kind: z.enum(['payload_country', 'identifier_type']),
    source_code: text({ max: 64 }),
    created_at: z.string(),
  }).nullable(),
}));
export type LegalSystemProposalResponse = z.infer<typeof LegalSystemProposalResponse>;

/**
 * The suggested `system_code` is only limited in length. To be applied, it must also satisfy the
 * stricter pattern of `LegalSystemChangeRequest`.
 */
export const LEGAL_SYSTEM_PROPOSAL_CALL = define_call({
  path: 'entites/legal-system-proposal',
  request: LegalSystemProposalRequest,
  response: LegalSystemProposalResponse,
});

/**
 * `universal`, `fr` and `us-ca` pass; `FR`, `fr-` and `fr-abcd` fail. The outer group matters:
 * without it, each anchor would hold for one alternative only.
 */
export const LegalSystemChangeRequest = closed(() => ({
  noeud_id: UUID,
  /** "universal", a country, or one of its subdivisions. */
  system_code: text({ pattern: /^(?:universal|[a-z]{2}(?:-[a-z0-9]{1,3})?)$/ }),
}));
export type LegalSystemChangeRequest = z.infer<typeof LegalSystemChangeRequest>;

/**
 * Returns the new system together with the one it replaced. Warnings come inside a normal reply,
 * so a caller that only looks for errors would miss them.
 */
export const LegalSystemChangeResponse = closed(() => ({
  noeud_id: UUID,
  system_code: LEGAL_SYSTEM,
  system_precedent: LEGAL_SYSTEM,
  format_warnings: z.array(text({ max: 64 })),
}));
export type LegalSystemChangeResponse = z.infer<typeof LegalSystemChangeResponse>;

export const LEGAL_SYSTEM_CHANGE_CALL = define_call({
  path: 'entites/legal-system-change',
  request: LegalSystemChangeRequest,
  response: LegalSystemChangeResponse,
  replaces: true,
});

/** The records affected by an action, and its reason. */
export const ConcernedRecordsRequest = closed(() => ({
  noeuds_concernes: z.array(UUID).min(1).max(200),
  motif: trimmed_text(3, 500),
}));
export type ConcernedRecordsRequest = z.infer<typeof ConcernedRecordsRequest>;
