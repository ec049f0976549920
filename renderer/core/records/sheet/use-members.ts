/*
 * Joins the role, firm directory and current user queries, and derives from them a function that
 * labels a member by id.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query, useCurrentUserId } from '#renderer/app/clients/auth-identity.ts';
import { firm_directory_query, member_label } from '#renderer/app/clients/team.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';

/** Who is signed in, and how to name any member of the firm. */
export function useMembers() {
  const t = useTranslate();
  const keys = useQueryKeys();
  const role = useQuery(role_query(keys));
  const directory = useQuery(firm_directory_query(keys));
  const user = useCurrentUserId();
  const user_id = user.data ?? null;
  const members = directory.data?.members;
  // Until the directory has loaded this is an empty map, so `name_of` can be called from the first
  // render.
  const emails = useMemo(() => new Map(members?.map((member) => [member.user_id, member.email])), [members]);
  const name_of = useCallback((id: string) => member_label(id, id === user_id, emails, t), [user_id, emails, t]);
  // `is_user_unknown` stays false while the user query is pending, so loading is not mistaken for
  // a missing user.
  return { role, directory, user_id, is_user_unknown: !user.isPending && user_id === null, name_of };
}
