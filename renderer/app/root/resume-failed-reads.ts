import type { Query, QueryClient } from '@tanstack/react-query';
import { wait_out_outage } from '#renderer/app/backend/outage.ts';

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
    const was_away = await wait_out_outage(() => is_stopped);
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
