import type { Query, QueryClient } from '@tanstack/react-query';
import { is_backend_reachable } from '#renderer/app/backend/client.ts';

const ASK_AGAIN_MS = 2000;

const has_failed = ({ state }: Query) => state.status === 'error';

/**
 * When a read fails because the back end is away, waits for its return and repeats the failed reads that are on screen.
 * A read that the back end itself refused is left alone. Returns the function that stops watching.
 */
export function resume_failed_reads(client: QueryClient): () => void {
  let is_stopped = false;
  let is_waiting = false;

  async function wait_for_back_end() {
    is_waiting = true;
    let was_away = false;
    while (!is_stopped && !(await is_backend_reachable())) {
      was_away = true;
      await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
    }
    is_waiting = false;
    if (was_away && !is_stopped) await client.invalidateQueries({ predicate: has_failed }, { cancelRefetch: false });
  }

  const unsubscribe = client.getQueryCache().subscribe((event) => {
    if (event.type === 'updated' && event.action.type === 'error' && !is_waiting) void wait_for_back_end();
  });
  return () => {
    is_stopped = true;
    unsubscribe();
  };
}
