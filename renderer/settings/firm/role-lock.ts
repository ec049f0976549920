import type { TextKey } from '#renderer/i18n/translate.ts';

/** Why a firm setting cannot be changed, given the read of the role; null for an administrator. */
export function role_lock(role: { isPending: boolean; isError: boolean; data: unknown }): TextKey | null {
  if (role.isPending) return 'settings.duplicates_settings.role_checking';
  if (role.isError) return 'settings.duplicates_settings.role_unavailable';
  return role.data === 'admin' ? null : 'settings.duplicates_settings.admin_locked';
}
