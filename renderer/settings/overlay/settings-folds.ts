/*
 * Remembers in localStorage which groups of the settings navigation each user has folded. The hook
 * loads the stored set into React state at the start and when the user changes, adjusts it when
 * another section is selected, and writes it back from an effect. Without a signed-in user, folds
 * live in the state alone.
 */
import { useEffect, useState } from 'react';
import { read_cache_identity } from '#renderer/app/backend/cache-identity.ts';
import { is_one_of, is_text_list } from '#renderer/core/views/model/unknown-values.ts';
import { SETTINGS_TIERS, type SettingsTier } from '#renderer/manifest/types/module-constants.ts';

type Folds = ReadonlySet<SettingsTier>;

/** Group ids that earlier versions stored, and the groups that they mean now. */
const LEGACY_SETTINGS_GROUPS = new Map<string, SettingsTier[]>([
  ['general', ['application', 'firm']],
  ['documents', ['modules']],
  ['rag', ['services']],
  ['processus', ['services']],
  ['ia', ['services']],
  ['stockage', ['services']],
]);
/**
 * Seven tiers and six old ids make 13, so a list of 14 counts as damaged.
 */
const MAX_STORED_FOLDS = SETTINGS_TIERS.length + LEGACY_SETTINGS_GROUPS.size;
const SETTINGS_NAV_KEY_PREFIX = 'zelu.settings.nav:';
const SETTINGS_NAV_KEY_MAX = 200;

export function settings_folds_key(user_id: string): string {
  return (SETTINGS_NAV_KEY_PREFIX + user_id).slice(0, SETTINGS_NAV_KEY_MAX);
}

/** The groups that the user has folded; none when the storage is unavailable or damaged. */
export function read_settings_folds(user_id: string | null): Folds {
  if (user_id === null) return new Set();
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(settings_folds_key(user_id)) ?? '[]');
    if (!is_text_list(stored) || stored.length > MAX_STORED_FOLDS) return new Set();
    // The set merges repeats: 'rag' and 'ia' together give one 'services'. Unknown ids give
    // nothing.
    return new Set(
      stored.flatMap((id) => (is_one_of(SETTINGS_TIERS, id) ? id : (LEGACY_SETTINGS_GROUPS.get(id) ?? []))),
    );
  } catch {
    return new Set();
  }
}

export function write_settings_folds(user_id: string | null, folds: Folds): void {
  if (user_id === null) return;
  try {
    localStorage.setItem(settings_folds_key(user_id), JSON.stringify(SETTINGS_TIERS.filter((id) => folds.has(id))));
  } catch {
    // Storage is full or blocked: the folds are not remembered.
  }
}

/** The folded groups of the signed-in user. Selecting a section unfolds its group, which may then be folded again. */
export function useSettingsFolds(section_id: string | undefined, group_id: SettingsTier | undefined) {
  const user_id = signed_in_user();
  const [state, set_state] = useState(() => ({
    user_id,
    section_id,
    folds: with_fold(read_settings_folds(user_id), group_id, false),
  }));
  // For the user held in the state, the state is preferred to the storage, which is written only
  // after rendering and may have refused the write.
  const folds_of = (user: string | null) => (user === state.user_id ? state.folds : read_settings_folds(user));

  // Setting state while rendering makes React start again with the new values. Both compared
  // values are stored, so the condition is false the second time; without that the hook would
  // loop.
  if (state.user_id !== user_id || state.section_id !== section_id) {
    set_state({ user_id, section_id, folds: with_fold(folds_of(user_id), group_id, false) });
  }
  useEffect(() => write_settings_folds(state.user_id, state.folds), [state.user_id, state.folds]);

  function set_folded(group: SettingsTier, folded: boolean): void {
    // Read again at the time of the click, since the user may have changed since the last render.
    const user = signed_in_user();
    set_state({ user_id: user, section_id, folds: with_fold(folds_of(user), group, folded) });
  }
  return { folds: state.folds, set_folded };
}

function signed_in_user(): string | null {
  return read_cache_identity()?.user_id ?? null;
}

function with_fold(folds: Folds, group: SettingsTier | undefined, folded: boolean): Folds {
  return new Set(SETTINGS_TIERS.filter((id) => (id === group ? folded : folds.has(id))));
}
