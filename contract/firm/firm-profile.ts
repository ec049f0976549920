/*
 * Describes the firm's profile three times over: the patch that is written, the profile that is
 * read back, and the fields that its page shows. A save wraps a patch in `p_champs` for the
 * procedure, whose answer is parsed as a whole `FirmProfile`. Writing is strict, with limits and
 * patterns, while reading mostly accepts plain strings. The keys of the three must stay in step,
 * so a new field belongs in the patch, the profile and the page's list.
 */
import { z } from 'zod';
import { define_procedure } from '#contract/kit/call.ts';
import { closed, stripping } from '#contract/kit/object-modes.ts';
import { listed_name, text, without_direction_marks } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/**
 * For texts the number is a maximum length; for `langues`, `domaines` and `identifiants` it is how
 * many entries the list may hold. `adresse_valeur` applies to each value of the address, not to
 * their sum.
 */
export const FIRM_PROFILE_LIMITS = {
  denomination: 200,
  ordre_rattachement: 160,
  numero_inscription: 64,
  telephone: 40,
  courriel: 254,
  site_web: 2000,
  signature_courrier: 2000,
  langues: 12,
  domaines: 40,
  identifiants: 20,
  identifiant_valeur: 120,
  adresse_valeur: 500,
} as const;

const LIMITS = FIRM_PROFILE_LIMITS;
/**
 * Anchored at both ends, so the whole value must be 1 to 64 lower-case letters, digits or
 * underscores: `siren` passes, `SIREN` doesn't.
 */
const CODE_PATTERN = /^[a-z0-9_]{1,64}$/;
/**
 * Two letters, then optionally a hyphen with 1 to 3 signs. `fr` and `ca-qc` pass; `FR` fails for
 * its capitals and `ca-` because nothing follows the hyphen.
 */
const LEGAL_SYSTEM_PATTERN = /^[a-z]{2}(?:-[a-z0-9]{1,3})?$/;
/**
 * A message key, unlike the identifiers' messages below, which are French texts. Code that shows
 * an issue can meet both.
 */
const INVALID_COUNTRY = 'settings.firm_profile_settings.invalid_country';

/**
 * Lets each field refuse with its own message. The pattern must not have the `g` or `y` flag:
 * `test` would then remember its position between calls and could refuse a valid value every other
 * time.
 */
const matching = (pattern: RegExp, message: string) =>
  text({ rules: [{ holds: (value) => pattern.test(value), message }] });

/**
 * Used for reading as well as writing. A stricter rule here would also apply to identifiers
 * already stored, and one that breaks it makes the whole profile fail to parse.
 */
export const FirmIdentifier = closed(() => ({
  type: matching(CODE_PATTERN, "type d'identifiant invalide"),
  valeur: listed_name(LIMITS.identifiant_valeur),
  pays: matching(/^[a-z]{2}$/, 'code pays invalide').nullish(),
}));
export type FirmIdentifier = z.infer<typeof FirmIdentifier>;

/**
 * Null is the way to clear such a code; the pattern needs at least one character, so an empty
 * string doesn't match it.
 */
const code_or_null = text({ pattern: CODE_PATTERN }).nullable();

/** Only the keys present are written; null clears a field. */
export const FirmProfilePatch = closed(() => ({
  denomination: text({ max: LIMITS.denomination, normalise: without_direction_marks }).nullable(),
  country: matching(LEGAL_SYSTEM_PATTERN, INVALID_COUNTRY),
  forme_exercice: code_or_null,
  ordre_rattachement: text({ max: LIMITS.ordre_rattachement }).nullable(),
  numero_inscription: text({ max: LIMITS.numero_inscription }).nullable(),
  profil_emetteur: code_or_null,
  adresse_siege: z.record(z.string(), text({ max: LIMITS.adresse_valeur })).nullable(),
  telephone: text({ max: LIMITS.telephone }).nullable(),
  courriel: text({ max: LIMITS.courriel }).nullable(),
  site_web: text({ max: LIMITS.site_web }).nullable(),
  langues_travail: z
    .array(text({ pattern: /^[a-z]{2,3}$/ }))
    .max(LIMITS.langues)
    .nullable(),
  domaines_specialite: z.array(UUID).max(LIMITS.domaines).nullable(),
  ton_redactionnel: code_or_null,
  signature_courrier: text({ max: LIMITS.signature_courrier }).nullable(),
  identifiants: z.array(FirmIdentifier).max(LIMITS.identifiants).nullable(),
})).partial();
/**
 * Every key is optional, and a missing key differs from null: `{}` changes nothing, `{ telephone:
 * null }` clears the number. `country` has no null, so it can be replaced but not cleared.
 */
export type FirmProfilePatch = z.infer<typeof FirmProfilePatch>;

/**
 * Every key is required here. Most texts have no limit, so a stored value that is longer than the
 * patch allows can still be read. The lists can't be null, though the patch accepts null for them:
 * a cleared list must come back as an array.
 */
export const FirmProfile = stripping(() => ({
  denomination: z.string().nullable(),
  country: text({ pattern: LEGAL_SYSTEM_PATTERN }),
  forme_exercice: z.string().nullable(),
  ordre_rattachement: z.string().nullable(),
  numero_inscription: z.string().nullable(),
  profil_emetteur: z.string().nullable(),
  adresse_siege: z.record(z.string(), z.string()).nullable(),
  telephone: z.string().nullable(),
  courriel: z.string().nullable(),
  site_web: z.string().nullable(),
  langues_travail: z.array(z.string()),
  domaines_specialite: z.array(z.string()),
  ton_redactionnel: z.string().nullable(),
  signature_courrier: z.string().nullable(),
  identifiants: z.array(FirmIdentifier),
}));
export type FirmProfile = z.infer<typeof FirmProfile>;

/** Each is written as a whole, so a save must build on what is stored by then. */
export const WHOLE_PROFILE_FIELDS = [
  'adresse_siege',
  'langues_travail',
  'domaines_specialite',
  'identifiants',
] as const;

/** The argument of the procedure `set_profil_cabinet`, which returns the whole profile. */
export const SetFirmProfileRequest = closed(() => ({ p_champs: FirmProfilePatch }));
/**
 * The patch sits under `p_champs`, not at the top level. `{ p_champs: {} }` is valid, as no field
 * of the patch is required.
 */
export type SetFirmProfileRequest = z.infer<typeof SetFirmProfileRequest>;

export const SET_FIRM_PROFILE_PROCEDURE = define_procedure({
  path: 'set_profil_cabinet',
  request: SetFirmProfileRequest,
  response: FirmProfile,
  replaces: true,
});

/** The sections of the profile page, in display order. */
export const FIRM_PROFILE_SECTIONS = ['identite', 'coordonnees', 'pratique', 'redaction', 'identifiants'] as const;
export type FirmProfileSection = (typeof FIRM_PROFILE_SECTIONS)[number];

/**
 * In the list below, the kinds that begin with `referentiel` each come with a named value list.
 * `classification_hierarchique` doesn't, although it offers choices too.
 */
export type FirmProfileFieldKind =
  | 'texte'
  | 'texte_long'
  | 'telephone'
  | 'courriel'
  | 'url'
  | 'referentiel'
  | 'referentiel_obligatoire'
  | 'referentiel_multi'
  | 'classification_hierarchique'
  | 'adresse'
  | 'identifiants';

/**
 * The type doesn't tie `kind` to `referentiel`, so an entry that needs a value list but names none
 * still compiles.
 */
export type FirmProfileField = {
  /**
   * A key that the profile lacks is a compile error. A profile field without an entry is not; the
   * test that compares the two lists finds it.
   */
  key: keyof FirmProfile;
  section: FirmProfileSection;
  /** A French text, or a message key. */
  label: string;
  /**
   * `referentiel_obligatoire` is used for `country` alone, the one field that the patch can't set
   * to null.
   */
  kind: FirmProfileFieldKind;
  /** The value list whose values the control offers. */
  referentiel?: string;
  placeholder?: string;
  /** A message key. */
  help: string;
  /** Spans both columns of the form. */
  large?: true;
};

/**
 * Entries follow the order of `FIRM_PROFILE_SECTIONS`, and those of one section stand together.
 * Some labels are message keys and others French texts, so a label can't be shown without telling
 * which it is.
 */
export const FIRM_PROFILE_FIELDS: readonly FirmProfileField[] = [
  {
    key: 'denomination',
    section: 'identite',
    label: 'Dénomination',
    kind: 'texte',
    placeholder: 'Cabinet Lenoir & Associés',
    help: 'settings.firm_profile_help.firm_name',
    large: true,
  },
  {
    key: 'country',
    section: 'identite',
    label: 'settings.firm_profile_settings.firm_country',
    kind: 'referentiel_obligatoire',
    referentiel: 'pays',
    help: 'settings.firm_profile_settings.firm_country_help',
  },
  {
    key: 'forme_exercice',
    section: 'identite',
    label: "Forme d'exercice",
    kind: 'referentiel',
    referentiel: 'formes_exercice',
    help: 'settings.firm_profile_help.legal_form',
  },
  {
    key: 'ordre_rattachement',
    section: 'identite',
    label: 'Barreau ou ordre',
    kind: 'texte',
    placeholder: 'Barreau de Paris',
    help: 'settings.firm_profile_help.bar_body',
  },
  {
    key: 'numero_inscription',
    section: 'identite',
    label: "Numéro d'inscription",
    kind: 'texte',
    placeholder: 'T-0042',
    help: 'settings.firm_profile_help.registration_number',
  },
  {
    key: 'profil_emetteur',
    section: 'identite',
    label: 'Profil émetteur',
    kind: 'referentiel',
    referentiel: 'profils_relationnels',
    help: 'settings.firm_profile_help.firm_role',
  },
  {
    key: 'adresse_siege',
    section: 'coordonnees',
    label: 'Adresse du siège',
    kind: 'adresse',
    help: 'settings.firm_profile_help.registered_address',
    large: true,
  },
  {
    key: 'telephone',
    section: 'coordonnees',
    label: 'Téléphone',
    kind: 'telephone',
    placeholder: '+33 1 23 45 67 89',
    help: 'settings.firm_profile_help.firm_number',
  },
  {
    key: 'courriel',
    section: 'coordonnees',
    label: 'Courriel de contact',
    kind: 'courriel',
    placeholder: 'contact@cabinet-exemple.fr',
    help: 'settings.firm_profile_help.firm_email',
  },
  {
    key: 'site_web',
    section: 'coordonnees',
    label: 'Site web',
    kind: 'url',
    placeholder: 'https://www.cabinet-exemple.fr',
    help: 'settings.firm_profile_help.firm_site',
  },
  {
    key: 'langues_travail',
    section: 'pratique',
    label: 'Langues de travail',
    kind: 'referentiel_multi',
    referentiel: 'langues',
    help: 'settings.firm_profile_help.firm_language',
    large: true,
  },
  {
    key: 'domaines_specialite',
    section: 'pratique',
    label: 'Domaines de spécialité',
    kind: 'classification_hierarchique',
    help: 'settings.firm_profile_help.firm_categories',
    large: true,
  },
  {
    key: 'ton_redactionnel',
    section: 'redaction',
    label: 'Ton rédactionnel',
    kind: 'referentiel',
    referentiel: 'tons_redactionnels',
    help: 'settings.firm_profile_help.writing_tone',
  },
  {
    key: 'signature_courrier',
    section: 'redaction',
    label: 'Signature de courrier',
    kind: 'texte_long',
    placeholder: 'Votre bien dévoué,\nJeanne Lenoir\nAvocate au Barreau de Paris',
    help: 'settings.firm_profile_help.letter_footer',
    large: true,
  },
  {
    key: 'identifiants',
    section: 'identifiants',
    label: "Identifiants d'entreprise",
    kind: 'identifiants',
    help: 'settings.firm_profile_help.firm_identifiers',
    large: true,
  },
];
