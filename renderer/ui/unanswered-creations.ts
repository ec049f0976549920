/** The keys of creations that got no answer, by request: asked again, they find what they have made. */
const KEYS = new Map<string | undefined, string>();
const WATCHERS = new Set<() => void>();
let last_unanswered = Number.NEGATIVE_INFINITY;

/** For a creation whose screen draws no key of its own. `request` is undefined where the platform can't tell it from others. */
export const key_of_request = (request: string | undefined): string =>
  (request && KEYS.get(request)) || crypto.randomUUID();

export function note_creation(request: string | undefined, key: string, is_answered: boolean): void {
  if (is_answered) return void KEYS.delete(request);
  KEYS.set(request, key);
  last_unanswered = performance.now();
  read_lists_again();
}

/** Whether a creation has got no answer since then: what it asked for may exist all the same. */
export const is_creation_unanswered_since = (time: number): boolean => last_unanswered >= time;

/** For what may exist while the lists on screen lack it. */
export function read_lists_again(): void {
  for (const watcher of WATCHERS) watcher();
}

export const watch_unanswered_creations = (watcher: () => void) => void WATCHERS.add(watcher);
