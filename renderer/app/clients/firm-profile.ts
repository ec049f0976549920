/*
 * Reads, saves and edits the profile of the firm, and turns whatever the settings row holds into a
 * complete `FirmProfile`. Reading and saving both end in `normalize_firm_profile`, so callers see
 * one shape, and both return refusals as values. An edit goes through `replace_values`, which is
 * given `save_firm_profile` as its writer and, for fields stored whole, a function that merges the
 * edit into the stored row. Only the query turns a failed result back into an exception.
 */
import {
  FIRM_PROFILE_FIELDS,
  type FirmIdentifier,
  type FirmProfile,
  FirmProfilePatch,
  SET_FIRM_PROFILE_PROCEDURE,
  WHOLE_PROFILE_FIELDS,
} from '#contract/firm/firm-profile.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { is_record } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { ValueConflict, type Values } from '../errors/value-conflict.ts';
import { post_procedure } from './function-calls.ts';
import { apply_list_edit, apply_record_edit } from './list-edits.ts';
import { edit_of, replace_values } from './value-edits.ts';

export const FIRM_PROFILE_COLUMNS = FIRM_PROFILE_FIELDS.map(({ key }) => key).join();

/** A table or column that the database doesn't have yet. */
const MISSING_RELATION_CODES = ['42P01', 'PGRST205', '42703'];

type Failure = { code: string; message: string };
export type FirmProfileResult = { ok: true; value: FirmProfile } | { ok: false; error: Failure };

/**
 * An error without a code becomes '', which is not in the list, so it still counts as a real
 * failure.
 */
export const is_missing_relation_error = ({ code }: { code?: string }) => MISSING_RELATION_CODES.includes(code ?? '');

/** A firm that has entered nothing yet has an empty profile. */
export async function read_firm_profile(): Promise<FirmProfileResult> {
  const { data, error } = await backend_client.from('company_settings').select(FIRM_PROFILE_COLUMNS).limit(1);
  // With a missing table or column, `data` holds no row, and the firm gets the empty profile, as
  // it does when the table is empty.
  if (error && !is_missing_relation_error(error)) return failed(error);
  return { ok: true, value: normalize_firm_profile(data?.[0]) };
}

/** Writes the given fields and returns the whole profile as it was saved. */
export async function save_firm_profile(patch: Values, marks: RequestMarks = {}): Promise<FirmProfileResult> {
  const checked = FirmProfilePatch.safeParse(patch);
  if (!checked.success) {
    // Only the first issue picks the message, even if several fields are wrong.
    const is_about_country = checked.error.issues[0]?.path[0] === 'country';
    const text = is_about_country ? 'settings.firm_profile_settings.invalid_country' : 'app.profile.invalid_value';
    // PostgreSQL's code for an invalid parameter value, so this refusal looks like one from the
    // database.
    return failed({ code: '22023', message: translate(text) });
  }
  const fields = { p_champs: checked.data };
  const { data, error } = await post_procedure(SET_FIRM_PROFILE_PROCEDURE, fields, undefined, mark_headers(marks));
  if (error) return failed(error);
  if (is_record(data)) return { ok: true, value: normalize_firm_profile(data) };
  // No error, but no record either: the write may have happened, yet there is no saved profile to
  // return.
  return failed({ code: 'P0002', message: translate('app.profile.unreadable_after_save') });
}

/**
 * Writes a patch that a person made on the profile `seen`, and throws a `ValueConflict` if it would replace another value.
 * The address and the lists are stored whole, and keep what others have changed in them meanwhile.
 */
export function edit_firm_profile(patch: FirmProfilePatch, seen: FirmProfile): Promise<FirmProfileResult> {
  // Compared with `undefined`, since `null` is a change too: it clears the field.
  const is_whole = WHOLE_PROFILE_FIELDS.some((name) => patch[name] !== undefined);
  const merged = is_whole
    ? (stored: Values, is_known: boolean) => merged_patch(patch, seen, normalize_firm_profile(stored), is_known)
    : undefined;
  return replace_values(
    `firm profile ${Object.keys(patch).join(' ')}`,
    { ...edit_of(seen, patch), merged },
    save_firm_profile,
  );
}

/**
 * Replays on `now` the difference between `seen` and the patch. Languages seen as fr, de and
 * edited to fr, while fr, de, en are stored, give fr, en.
 */
function merged_patch(
  patch: FirmProfilePatch,
  seen: FirmProfile,
  now: FirmProfile,
  is_known: boolean,
): FirmProfilePatch {
  const { adresse_siege, langues_travail, domaines_specialite, identifiants } = patch;
  // An untouched list stays `undefined`. `null` counts as an empty list: it removes the items that
  // were seen, and those added since remain.
  const list = <Item>(stored: readonly Item[], before: readonly Item[], after: readonly Item[] | null | undefined) =>
    after === undefined ? undefined : apply_list_edit(stored, { before, after: after ?? [] });
  const address = adresse_siege === undefined ? undefined : merged_address(now, seen, adresse_siege ?? {}, is_known);
  // An address left without lines is sent as `null`, not as an empty object.
  return {
    ...patch,
    adresse_siege: address && Object.keys(address).length === 0 ? null : address,
    langues_travail: list(now.langues_travail, seen.langues_travail, langues_travail),
    domaines_specialite: list(now.domaines_specialite, seen.domaines_specialite, domaines_specialite),
    identifiants: list(now.identifiants, seen.identifiants, identifiants),
  };
}

/** Colleagues keep what they have written into other lines of the address; into the same line, the person is asked. */
function merged_address(now: FirmProfile, seen: FirmProfile, after: Record<string, string>, is_known: boolean) {
  const [stored, before] = [now.adresse_siege ?? {}, seen.adresse_siege ?? {}];
  // Contested means changed by the person, changed in the store, and not to the same value. From
  // Lyon, an edit to Paris conflicts with a stored Brest, but not with a stored Paris. The keys of
  // `before` are included to catch removed lines.
  const contested = Object.keys({ ...before, ...after }).find(
    (code) => after[code] !== before[code] && stored[code] !== before[code] && stored[code] !== after[code],
  );
  // When `is_known` is true, the edit goes through without a question. A line that is no longer
  // stored is reported as `null`.
  if (contested && !is_known) throw new ValueConflict(stored, stored[contested] ?? null);
  return apply_record_edit(stored, { before, after });
}

const failed = ({ code, message }: Failure) => ({ ok: false, error: { code, message } }) as const;

export const firm_profile_query = (keys: QueryKeys) => ({
  queryKey: keys.profilCabinet,
  queryFn: async () => {
    const profile = await read_firm_profile();
    if (profile.ok) return profile.value;
    // Only the message survives here; the code is lost to whoever handles the query's error.
    throw new Error(profile.error.message);
  },
});

export const empty_firm_profile = () => normalize_firm_profile({});

/** Extracts the profile from a row of the settings table, ignoring its other columns. */
export function normalize_firm_profile(stored: unknown): FirmProfile {
  // Each field is read on its own, so a malformed column doesn't spoil the others. Empty text
  // counts as not entered, and a missing country reads as 'fr'.
  const row = is_record(stored) ? stored : {};
  return {
    denomination: filled_text(row['denomination']),
    country: filled_text(row['country']) ?? 'fr',
    forme_exercice: filled_text(row['forme_exercice']),
    ordre_rattachement: filled_text(row['ordre_rattachement']),
    numero_inscription: filled_text(row['numero_inscription']),
    profil_emetteur: filled_text(row['profil_emetteur']),
    adresse_siege: address_or_null(row['adresse_siege']),
    telephone: filled_text(row['telephone']),
    courriel: filled_text(row['courriel']),
    site_web: filled_text(row['site_web']),
    langues_travail: list_of(row['langues_travail']).filter(is_text),
    domaines_specialite: list_of(row['domaines_specialite']).filter(is_text),
    ton_redactionnel: filled_text(row['ton_redactionnel']),
    signature_courrier: filled_text(row['signature_courrier']),
    identifiants: list_of(row['identifiants']).flatMap(identifier_of),
  };
}

/** Changing the country also changes how every entity table is read. */
export const is_country_field = ({ key }: { key: string }) => key === 'country';

/**
 * Lines that aren't text are dropped one by one, so the result can be an empty object rather than
 * `null`.
 */
function address_or_null(value: unknown): Record<string, string> | null {
  if (!is_record(value)) return null;
  return Object.fromEntries(Object.entries(value).filter((entry): entry is [string, string] => is_text(entry[1])));
}

/**
 * Returns a list of none or one, so that `flatMap` drops entries without a type or a value. A
 * country that isn't text becomes `null` and the entry is kept.
 */
function identifier_of(value: unknown): FirmIdentifier[] {
  if (!is_record(value)) return [];
  const { type, valeur, pays } = value;
  return is_text(type) && is_text(valeur) ? [{ type, valeur, pays: is_text(pays) ? pays : null }] : [];
}

/**
 * These constants stand below the functions that use them, so nothing may call
 * `normalize_firm_profile` while the module is still loading.
 */
const is_text = (value: unknown): value is string => typeof value === 'string';
const filled_text = (value: unknown) => (is_text(value) && value !== '' ? value : null);
const list_of = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
