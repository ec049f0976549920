import { useEffect, useState } from 'react';
import { is_backend_reachable } from '#renderer/app/backend/client.ts';
import type { SessionState } from './use-session.ts';

const GRACE_PERIOD_MS = 3000;
const ASK_AGAIN_MS = 2000;

/**
 * With an expired session and an unreachable back end, the client stays silent for half a minute, then reports a
 * sign-out. So the page checks the connection itself, shows the failure, and restarts as soon as the back end responds.
 */
export function useAbsentBackEnd({ session, ready }: SessionState): boolean {
  const [is_absent, set_absent] = useState(false);
  const is_watching = session === null && (!ready || is_absent);

  useEffect(() => {
    if (!is_watching) return;
    let is_over = false;
    let was_absent = false;
    let timer = setTimeout(look, GRACE_PERIOD_MS);

    async function look() {
      const is_reachable = await is_backend_reachable();
      if (is_over) return;
      if (is_reachable && was_absent) return window.location.reload();
      if (!is_reachable) {
        was_absent = true;
        set_absent(true);
      }
      timer = setTimeout(look, ASK_AGAIN_MS);
    }
    return () => {
      is_over = true;
      clearTimeout(timer);
    };
  }, [is_watching]);

  return is_watching && is_absent;
}
