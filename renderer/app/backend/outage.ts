import { is_backend_reachable } from './client.ts';

const ASK_AGAIN_MS = 2000;

/**
 * Waits while the back end is away: stopped, restarting, or without its database. Returns whether it was away at all.
 * `on_away` is called once, when there is something to wait for.
 */
export async function wait_out_outage(is_over: () => boolean, on_away?: () => void): Promise<boolean> {
  let was_away = false;
  while (!is_over() && !(await is_backend_reachable())) {
    if (!was_away) on_away?.();
    was_away = true;
    await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
  }
  return was_away;
}
