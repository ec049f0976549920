import { useQuery } from '@tanstack/react-query';
import { current_user_id, type FirmRole, get_role } from '#renderer/app/backend/auth.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';

export type AuthIdentity = { userId: string | null; role: FirmRole | null };

async function read_auth_identity(): Promise<AuthIdentity> {
  const userId = await current_user_id();
  return { userId, role: userId === null ? null : await get_role() };
}

/** Who is signed in. It only decides what the screens offer: the back end checks the rights again. */
export const auth_identity_query = (keys: QueryKeys) => ({
  queryKey: keys.authIdentity,
  staleTime: QUERY_FRESHNESS.referentiel,
  queryFn: read_auth_identity,
});

/** The member's role alone. Until it is known, screens treat the user as a plain member. */
export const role_query = (keys: QueryKeys) => ({
  queryKey: keys.role,
  staleTime: QUERY_FRESHNESS.referentiel,
  queryFn: get_role,
});

export type RoleRead = { isPending: boolean; isError: boolean; data?: FirmRole | null };

/** Why the user may not do what is for administrators; null for one of them. */
export function role_lock({ isPending, isError, data }: RoleRead): TextKey | null {
  if (isPending) return 'settings.permissions.role_checking';
  if (isError) return 'settings.permissions.role_unavailable';
  return data === 'admin' ? null : 'settings.permissions.admin_locked';
}

export function useCurrentUserId(enabled = true) {
  return useQuery({
    queryKey: useQueryKeys().utilisateurCourantId,
    queryFn: () => current_user_id(),
    staleTime: QUERY_FRESHNESS.referentiel,
    enabled,
  });
}
