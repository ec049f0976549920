import type { Query, QueryClient } from '@tanstack/react-query';
import { FOLLOWED_PARTS, type FollowedPart, type Revisions } from '#contract/kit/list-revisions.ts';
import { on_revisions } from './colleagues-changes.ts';
import { FOLLOWED_LISTS, family_of } from './followed-lists.ts';

/** The time between two reads of a list: during an import something changes all the time. */
const REST_MS = { least: 12_000, most: 60_000 };
/** A list that takes long to read rests longer, so that reading it never keeps page and back end busy. */
const REST_PER_READ = 5;
const LOOK_AGAIN_MS = 1000;
/** A revision dates from the first change of a transaction, which others see only when it ends. */
const TRANSACTION_MS = 10_000;

/** Of these only the read that checks the labels' revision is made again; the copies follow it. */
const CHECKED_READS: readonly unknown[] = ['firm-tables', 'firm-table-columns'];

/**
 * Reads the lists again in which a colleague has changed something: those on screen at once, the others when they are
 * shown. Returns the function that stops it.
 */
export function follow_colleagues(client: QueryClient): () => void {
  const started_at = performance.now();
  let known: Revisions['changed'] | undefined;
  const begun = new WeakMap<Query, number>();
  /** The last read that ended, well or badly. One that was cancelled doesn't count. */
  const reads = new WeakMap<Query, { asked: number; ended: number }>();
  /** What has to be read again, with the time since when. */
  const outdated = new Map<Query, number>();
  /**
   * A renamed or merged label changes views and records at once. Whichever is read much later than the other would leave
   * a filtered list empty, so that nothing rests then.
   */
  let views_changed_at = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function note({ now, changed }: Revisions): void {
    const received_at = performance.now();
    const before = known;
    known = changed;
    for (const part of FOLLOWED_PARTS) {
      const revision = changed[part] ?? 0;
      if (revision === (before?.[part] ?? 0)) continue;
      const age = (now - revision) / 1000 - TRANSACTION_MS;
      if (part === 'vues' && (before || received_at - started_at > age)) views_changed_at = received_at;
      for (const query of queries_of(client, part)) {
        // The first answer tells only whether something has changed since a list was read.
        const read_at = begun.get(query) ?? copied_at(query) ?? started_at;
        if (before || received_at - read_at > age) outdated.set(query, received_at);
      }
    }
    read_again();
  }

  function read_again(): void {
    clearTimeout(timer);
    if (document.hidden || outdated.size === 0) return;
    // An edit that is being sent already shows, and an earlier state would take it back.
    if (client.isMutating() === 0 && !is_choosing()) for (const [query, since] of outdated) refresh(query, since);
    if (outdated.size > 0) timer = setTimeout(read_again, LOOK_AGAIN_MS);
  }

  function refresh(query: Query, since: number): void {
    const { asked = 0, ended = 0 } = reads.get(query) ?? {};
    if (asked >= since) outdated.delete(query);
    else if (!query.isActive() || is_copy(query)) {
      query.invalidate();
      outdated.delete(query);
    } else if (query.state.fetchStatus === 'idle') {
      const rest = Math.min(REST_MS.most, Math.max(REST_MS.least, REST_PER_READ * (ended - asked)));
      if (asked >= views_changed_at && performance.now() < ended + rest) return;
      void client.refetchQueries({ predicate: (other) => other === query }, { cancelRefetch: false });
    }
  }

  const stops = [
    on_revisions(note),
    client.getQueryCache().subscribe((event) => {
      if (event.type === 'removed') outdated.delete(event.query);
      if (event.type !== 'updated') return;
      const { query, action } = event;
      if (action.type === 'fetch') begun.set(query, performance.now());
      const has_ended = action.type === 'error' || (action.type === 'success' && !action.manual);
      if (has_ended) reads.set(query, { asked: begun.get(query) ?? started_at, ended: performance.now() });
    }),
    () => clearTimeout(timer),
    () => document.removeEventListener('visibilitychange', read_again),
  ];
  document.addEventListener('visibilitychange', read_again);
  return () => {
    for (const stop of stops) stop();
  };
}

const queries_of = (client: QueryClient, part: FollowedPart) =>
  client.getQueryCache().findAll({ predicate: (query) => FOLLOWED_LISTS[part].includes(String(family_of(query))) });

/** A menu or a list of choices is open: what it offers must not move under the pointer. */
const is_choosing = () =>
  [...document.querySelectorAll('[role="menu"], [role="listbox"]')].some((element) => element.checkVisibility());

/** When an earlier page has read what this one began with. The computer's clock may have been set back since. */
function copied_at({ state: { dataUpdatedAt } }: Query): number | undefined {
  if (!dataUpdatedAt) return undefined;
  const age = Date.now() - dataUpdatedAt;
  return age < 0 ? Number.NEGATIVE_INFINITY : performance.now() - age;
}

const is_copy = (query: Query) => CHECKED_READS.includes(family_of(query)) && query.queryKey.at(-1) !== 'revision';
