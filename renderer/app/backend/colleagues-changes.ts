import { parse_revisions, REVISIONS_HEADER, type Revisions } from '#contract/kit/list-revisions.ts';
import { MARKS_HEADER } from '#contract/kit/request-marks.ts';

type Listener = (revisions: Revisions) => void;

const listeners = new Set<Listener>();
let window_key = crypto.randomUUID();

/** Calls back with each answer that names the firm's revisions. Returns the function that stops it. */
export function on_revisions(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/**
 * Tells the back end which window a call comes from, so that it isn't told of its own changes, and passes on what an
 * answer says about those of others.
 */
export function exchange_revisions(send: typeof fetch): typeof fetch {
  return async (input, init) => {
    if (!/\/(rest|functions)\/v1\//.test(String(input))) return send(input, init);
    const headers = new Headers(init?.headers);
    headers.set(MARKS_HEADER, `${headers.get(MARKS_HEADER) ?? 'zelu'}; page=${window_key}`);
    const answer = await send(input, { ...init, headers }).catch((failure: unknown) => {
      if (!init?.signal?.aborted) forget_own_changes();
      throw failure;
    });
    if (answer.status >= 500) forget_own_changes();
    const revisions = parse_revisions(answer.headers.get(REVISIONS_HEADER));
    if (revisions) for (const listener of listeners) listener(revisions);
    return answer;
  };
}

/** The answer was lost, but the change may have been made: as another window's, it will be read like a colleague's. */
function forget_own_changes(): void {
  window_key = crypto.randomUUID();
}
