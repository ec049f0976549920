import { useEffect, useState } from 'react';
import { is_backend_reachable } from '#renderer/app/backend/client.ts';

const PATIENCE_MS = 3000;
const ASK_AGAIN_MS = 2000;

/**
 * With an expired session and no back end, the client stays silent for half a minute, then gives up for another one.
 * So the page itself looks whether anybody answers, says so, and starts again as soon as somebody does.
 */
export function useAbsentBackEnd(is_waiting: boolean): boolean {
  const [is_absent, set_absent] = useState(false);

  useEffect(() => {
    if (!is_waiting) return;
    let timer = setTimeout(look, PATIENCE_MS);
    let was_absent = false;

    async function look() {
      const is_reachable = await is_backend_reachable();
      if (is_reachable && was_absent) return window.location.reload();
      if (!is_reachable) {
        was_absent = true;
        set_absent(true);
      }
      timer = setTimeout(look, ASK_AGAIN_MS);
    }
    return () => clearTimeout(timer);
  }, [is_waiting]);

  return is_waiting && is_absent;
}
