/*
 * Gathers the reads behind the firm's profile form and queues its saves. The reads form a chain:
 * the stored profile gives the country and subdivision, these give a legal system, and the system
 * gives the address fields and the value lists they need. Pending patches are laid over the stored
 * profile, so the form and the next save see them before the server has answered. A save does
 * nothing and gives false while the role lock is set.
 */
import { keepPreviousData, useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { FIRM_PROFILE_FIELDS, type FirmProfile, type FirmProfilePatch } from '#contract/firm/firm-profile.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_lock, role_query } from '#renderer/app/clients/auth-identity.ts';
import {
  edit_firm_profile,
  empty_firm_profile,
  firm_profile_query,
  normalize_firm_profile,
} from '#renderer/app/clients/firm-profile.ts';
import { read_active_value_lists } from '#renderer/app/clients/value-lists.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { categories_query } from '#renderer/modules/classification/assignments/category-queries.ts';
import {
  attribute_fields_for_system,
  fetch_attributs_adresse,
} from '#renderer/modules/tables/fields/attribute-profiles.ts';
import {
  read_known_firm_legal_systems,
  resolve_legal_system_for_payload,
} from '#renderer/modules/tables/fields/legal-systems.ts';

/**
 * The value lists named by the fixed fields, each once, plus one that is always needed. Fields
 * without a `referentiel` add nothing, because `flatMap` drops the empty array.
 */
const FIRM_PROFILE_LIST_CODES = [
  ...new Set(FIRM_PROFILE_FIELDS.flatMap(({ referentiel }) => referentiel ?? [])),
  'types_identifiants',
];

/**
 * Follows the hook's return value, so components that take the form as a prop need no type of
 * their own.
 */
export type FirmProfileForm = ReturnType<typeof useFirmProfile>;

/** Everything that the profile form reads, and its saves. */
export function useFirmProfile() {
  const keys = useQueryKeys();
  const locale = useLocale();
  const role = useQuery(role_query(keys));
  const profile = useQuery({ ...firm_profile_query(keys), staleTime: QUERY_FRESHNESS.liste });
  const stored = profile.data ?? empty_firm_profile();
  const categories = useQuery(categories_query(keys));
  const lists = useValueLists(FIRM_PROFILE_LIST_CODES);
  const systems = useQuery({
    queryKey: keys.firmLegalSystems(locale, 'revision'),
    staleTime: QUERY_FRESHNESS.libelles,
    queryFn: ({ signal }) => read_known_firm_legal_systems(locale, signal),
  });

  // Taken from the stored profile, not from `latest`: the address format changes only after a new
  // country has been saved.
  const pays = stored.adresse_siege?.['pays'] ?? null;
  const subdivision = stored.adresse_siege?.['subdivision'] ?? null;
  const address_system = useQuery({
    queryKey: keys.firmAddressSystem(pays, subdivision),
    staleTime: QUERY_FRESHNESS.referentiel,
    enabled: profile.data !== undefined,
    queryFn: ({ signal }) => resolve_legal_system_for_payload({ pays, subdivision }, signal),
  });
  // Null keeps the attributes query below from running.
  const system = address_system.data ?? null;
  const attributes = useQuery({
    queryKey: keys.attributsAdresse(system, locale, 'revision'),
    staleTime: QUERY_FRESHNESS.libelles,
    enabled: system !== null,
    // The fields being filled in stay while the format of another country is read.
    placeholderData: keepPreviousData,
    queryFn: ({ signal }) => fetch_attributs_adresse(system, locale, signal),
  });
  // The address fields decide which further lists are read. Codes that the first query covers are
  // left out, and sorting gives the same set the same query key whatever the order of the fields.
  const address_fields = attribute_fields_for_system(attributes.data ?? [], pays ?? system);
  const address_codes = new Set(address_fields.flatMap(({ referentiel }) => referentiel ?? []));
  const address_lists = useValueLists(
    [...address_codes].filter((code) => !FIRM_PROFILE_LIST_CODES.includes(code)).sort(),
  );

  // Once shown, the form stays: a later read must not discard what is being typed.
  const [shown, set_shown] = useState(false);
  // A query that isn't enabled yet also counts as pending, so this covers the wait for the legal
  // system too. If that read fails, the attributes would never start, and the form is shown
  // without waiting for them.
  const awaits_address = attributes.isPending && !address_system.isError;
  const reading = awaits_address || [profile, role, lists, categories].some(({ isPending }) => isPending);
  // Setting state during render makes React render again at once; the `!shown` test keeps that
  // from looping.
  if (!shown && !reading) set_shown(true);

  const lock = role_lock(role);
  const { unsaved, save, save_error } = useProfileSaves();
  /** The profile with the changes that are still being saved: the next change builds on it. */
  const latest = normalize_firm_profile(Object.assign({}, stored, ...unsaved));
  return {
    reads: { role, profile, categories, lists, systems, address: address_system.isError ? address_system : attributes },
    loading: !shown && !profile.isError,
    stored,
    latest,
    address_fields,
    choices: (code?: string | null) => (code && (lists.data?.valeurs[code] ?? address_lists.data?.valeurs[code])) || [],
    reads_choices: lists.isLoading || address_lists.isLoading,
    lock,
    /** Rejects if it would replace a value that isn't the one `seen`. */
    save: async (patch: FirmProfilePatch, seen?: Partial<FirmProfile>) =>
      lock === null && save(patch, { ...latest, ...seen }),
    saving: unsaved.length > 0,
    save_error,
  };
}

/**
 * `seen` is the profile the user was looking at when making the change, sent along with the patch.
 */
type ProfileEdit = { patch: FirmProfilePatch; seen: FirmProfile };

/**
 * The codes are part of the key, so each set of lists is cached by itself. With no codes the query
 * stays disabled, and `isLoading` is then false, so `reads_choices` doesn't wait for it.
 */
function useValueLists(codes: readonly string[]) {
  const locale = useLocale();
  return useQuery({
    queryKey: [...useQueryKeys().referentielsValeurs(codes.join(',')), locale, 'revision'],
    staleTime: QUERY_FRESHNESS.libelles,
    enabled: codes.length > 0,
    queryFn: ({ signal }) => read_active_value_lists(codes, signal),
  });
}

/** Saves run in order, because each builds on what the one before it left. */
function useProfileSaves() {
  const { profilCabinet } = useQueryKeys();
  const client = useQueryClient();
  const [unsaved, set_unsaved] = useState<readonly FirmProfilePatch[]>([]);
  const [save_error, set_save_error] = useState<string | null>(null);
  // Mutations that share a scope id run one after the other; a later one waits until the earlier
  // has settled.
  const { mutateAsync } = useMutation({
    scope: { id: 'firm-profile' },
    mutationFn: (edit: ProfileEdit) => edit_firm_profile(edit.patch, edit.seen),
  });

  async function save(patch: FirmProfilePatch, seen: FirmProfile): Promise<boolean> {
    set_save_error(null);
    // Added before the request starts, so `latest` contains the change while it waits in the
    // queue.
    set_unsaved((patches) => [...patches, patch]);
    try {
      const result = await mutateAsync({ patch, seen });
      if (!result.ok) set_save_error(result.error.message);
      else client.setQueryData(profilCabinet, result.value);
      return result.ok;
    } finally {
      // A colleague may have changed it, and what failed without an answer may have been stored.
      void client.invalidateQueries({ queryKey: profilCabinet });
      // Compares by identity, so an equal patch from another save stays. After a failure this
      // takes the change out of `latest`.
      set_unsaved((patches) => patches.filter((other) => other !== patch));
    }
  }
  return { unsaved, save, save_error };
}
