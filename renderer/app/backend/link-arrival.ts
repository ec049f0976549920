import { createClient } from '@supabase/supabase-js';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { AddressArrival } from './address-arrival.ts';
import { PUBLIC_KEY } from './build-settings.ts';
import { backend_client, base_url } from './client.ts';

export type PendingLink = Exclude<AddressArrival, { kind: 'refused_link' }>;

/** Whom a link signs in. */
export type LinkOwner = { email: string; firm: string | null };

/** The link can't be followed, now or later. */
export class LinkRefusal extends Error {
  readonly reason: TextKey;
  constructor(reason: TextKey) {
    super(reason);
    this.reason = reason;
  }
}

const REASONS: Readonly<Record<string, TextKey>> = {
  user_already_exists: 'app.session.link_other_firm',
  user_not_found: 'app.session.link_unknown_address',
};

/** A refusal, or for a back end that can't answer now an ordinary error. */
function link_error({ code = '', status = 0 }: { code?: string; status?: number }): Error {
  if (status < 400 || status === 429 || status >= 500) return new Error('network failure');
  return new LinkRefusal(REASONS[code] ?? 'app.session.link_expired');
}

/** Holds the session of a link in memory, apart from the page's own. */
const onlooker = createClient(base_url, PUBLIC_KEY, {
  auth: { storageKey: 'zelu-link', persistSession: false, autoRefreshToken: false, detectSessionInUrl: false },
});

/** Stores nothing, and doesn't use the link up. */
export async function read_link_owner(link: PendingLink): Promise<LinkOwner> {
  if (link.kind === 'session') {
    const { data, error } = await onlooker.auth.setSession(link);
    if (error) throw link_error(error);
    const firms = await onlooker.from('companies').select('name').limit(1).retry(false);
    return { email: data.user?.email ?? '', firm: firms.data?.[0]?.name ?? null };
  }
  const body = JSON.stringify({ token_hash: link.token_hash });
  const response = await fetch(`${base_url}/auth/v1/link`, { method: 'POST', body });
  const answer = await response.json().catch(() => ({}));
  if (!response.ok) throw link_error({ code: answer.error_code, status: response.status });
  return answer;
}

/** Signs in whom `read_link_owner` has named, in all windows. */
export async function follow_link(link: PendingLink, owner: LinkOwner): Promise<void> {
  if (link.kind === 'code') {
    const { error } = await backend_client.auth.verifyOtp({ type: 'invite', token_hash: link.token_hash });
    if (error) throw link_error(error);
    return;
  }
  // The two tokens of a forged link may belong to different accounts, and the second is the one that lasts.
  const { data, error } = await onlooker.auth.refreshSession();
  if (error) throw link_error(error);
  if (!data.session || data.user?.email !== owner.email) throw new LinkRefusal('app.session.link_expired');
  const taken = await backend_client.auth.setSession(data.session);
  if (taken.error) throw link_error(taken.error);
}
