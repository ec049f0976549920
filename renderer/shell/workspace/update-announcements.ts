import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

export const UPDATE_VERSION_MAX = 64;
export const NO_VERSION_LABEL = '(version inconnue)';
export const UPDATE_ANNOUNCED_KEY = 'zelu.mise-a-jour.annonce-vue';

const INSTALL_FAILURE_KEYS = new Map<string, TextKey>([
  ['annulee', 'core.update_install_failed.cancelled'],
  ['refusee', 'core.update_install_failed.refused'],
  ['occupe', 'core.update_install_failed.busy'],
]);

/** Keeps a version from being announced twice in this page even when the storage fails. */
const announced_labels = new Set<string>();

export function valid_update_version(version: unknown): string | undefined {
  return typeof version === 'string' && version !== '' && version.length <= UPDATE_VERSION_MAX ? version : undefined;
}

export function update_version_label(version: unknown): string {
  return valid_update_version(version) ?? NO_VERSION_LABEL;
}

export function update_already_announced(version: unknown, storage?: Pick<Storage, 'getItem'>): boolean {
  const label = update_version_label(version);
  try {
    return announced_labels.has(label) || (storage ?? localStorage).getItem(UPDATE_ANNOUNCED_KEY) === label;
  } catch {
    return false;
  }
}

export function remember_update_announced(version: unknown, storage?: Pick<Storage, 'setItem'>): void {
  const label = update_version_label(version);
  announced_labels.add(label);
  try {
    (storage ?? localStorage).setItem(UPDATE_ANNOUNCED_KEY, label);
  } catch {
    // Without storage the version is announced again after a restart.
  }
}

export function update_ready_message(version: unknown): string {
  return valid_update_version(version)
    ? translate('core.update_announcement.version_ready', { version })
    : translate('core.update_announcement.update_ready');
}

export function install_failure_message(t: Translate, reason: string): string {
  return t(INSTALL_FAILURE_KEYS.get(reason) ?? 'core.update_install_failed.generic');
}
