import type { Session } from '@supabase/supabase-js';
import { useEffect, useRef, useState } from 'react';
import { backend_client } from '#renderer/app/backend/client.ts';
import { adopt_identity, change_identity } from './identity-change.ts';
import { start_installation_declaration } from './installation.ts';

export type SessionState = { session: Session | null; ready: boolean };

/** Follows who is signed in, for the life of the page. `on_signed_out` is called when a session ends. */
export function useSession(on_signed_out: () => void): SessionState {
  const [state, set_state] = useState<SessionState>({ session: null, ready: false });
  const signed_out = useRef(on_signed_out);
  signed_out.current = on_signed_out;

  useEffect(() => {
    let is_mounted = true;
    let last_user_id: string | undefined;
    let had_session = false;

    // The client answers this read before its first event, so that a start with a stored session changes nobody.
    backend_client.auth.getSession().then(
      ({ data: { session } }) => {
        if (!is_mounted) return;
        last_user_id = session?.user.id;
        had_session = session !== null;
        if (session) adopt_identity(session);
        set_state({ session, ready: true });
      },
      () => is_mounted && set_state((known) => ({ ...known, ready: true })),
    );
    const stop_declaration = start_installation_declaration(backend_client);

    const { data } = backend_client.auth.onAuthStateChange((_event, session) => {
      if (session?.user.id !== last_user_id) {
        last_user_id = session?.user.id;
        change_identity(session);
      }
      set_state({ session, ready: true });
      if (!session && had_session) signed_out.current();
      had_session = session !== null;
    });

    return () => {
      is_mounted = false;
      data.subscription.unsubscribe();
      stop_declaration();
    };
  }, []);

  return state;
}
