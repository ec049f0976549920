import type { Session } from '@supabase/supabase-js';
import { INVITATION_ADDRESS } from '#renderer/app/backend/address-arrival.ts';
import { session_company_id } from '#renderer/app/backend/auth.ts';
import { forget_user, write_cache_identity } from '#renderer/app/backend/cache-identity.ts';
import {
  apply_persisted_gc_time,
  block_cache_writes,
  purge_persisted_cache,
} from '#renderer/app/backend/cache-persister.ts';
import { clear_fullscreen_handoff } from '#renderer/core/views/host/fullscreen-handoff.ts';
import { QUERY_CLIENT, QUERY_PERSISTER } from './query-client.ts';

/** Records whose data the cache holds from now on. */
export function adopt_identity(session: Session | null): void {
  const company_id = session_company_id(session);
  write_cache_identity({ user_id: session?.user.id ?? null, company_id });
  if (session) void apply_persisted_gc_time(QUERY_CLIENT, company_id);
}

/**
 * Clears everything kept for the previous user. Completes inside one authentication event, before the next user's
 * screens render; only the removal from disk continues afterwards.
 */
export function change_identity(session: Session | null): void {
  block_cache_writes();
  QUERY_CLIENT.clear();
  forget_user();
  clear_fullscreen_handoff();
  if (window.location.hash === INVITATION_ADDRESS) window.location.replace('#/');
  adopt_identity(session);
  purge_persisted_cache(QUERY_PERSISTER).catch((error: unknown) => {
    console.warn(
      "query-persist: purge disque au changement d'identité échouée (le buster invalide le blob résiduel au prochain démarrage).",
      error,
    );
  });
}
