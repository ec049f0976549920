import type { AuthChangeEvent, Session } from '@supabase/supabase-js';
import { useEffect, useRef, useState } from 'react';
import { read_cache_identity } from '#renderer/app/backend/cache-identity.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { unsaved_input } from '#renderer/ui/unsaved-input.ts';
import { adopt_identity, change_identity } from './identity-change.ts';
import { start_installation_declaration } from './installation.ts';
import { end_waiting, keep_screens_waiting } from './waiting-screens.tsx';

export type SessionState = { session: Session | null; ready: boolean };

/** Follows who is signed in, for the life of the page. `on_signed_out` is called when a session ends. */
export function useSession(on_signed_out: () => void): SessionState {
  const [state, set_state] = useState<SessionState>({ session: null, ready: false });
  const signed_out = useRef(on_signed_out);
  signed_out.current = on_signed_out;

  useEffect(() => {
    // The cache found at start belongs to the last user of this machine, who may not be the one signing in.
    let last_user_id = read_cache_identity()?.user_id ?? null;
    let had_session = false;
    let last_email = '';

    function follow(event: AuthChangeEvent, session: Session | null) {
      // Signed out in another window, or by the back end: whoever signs out here has been asked.
      if (event === 'SIGNED_OUT' && had_session && unsaved_input()) return keep_screens_waiting(last_email);
      const user_id = session?.user.id ?? null;
      // Starting without a session doesn't clear the cache; the next sign-in does.
      const is_change = user_id !== last_user_id && (session !== null || event === 'SIGNED_OUT');
      end_waiting(user_id === last_user_id);
      last_user_id = user_id;
      last_email = session?.user.email ?? '';
      if (is_change) change_identity(session);
      else if (session) adopt_identity(session);

      set_state({ session, ready: true });
      if (!session && had_session) signed_out.current();
      had_session = session !== null;
    }

    const stop_declaration = start_installation_declaration(backend_client);
    const { data } = backend_client.auth.onAuthStateChange(follow);
    return () => {
      data.subscription.unsubscribe();
      stop_declaration();
    };
  }, []);

  return state;
}
