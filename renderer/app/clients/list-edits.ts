import { limit_each } from '#contract/kit/in-turn.ts';
import { type RequestMarks, value_mark } from '#contract/kit/request-marks.ts';
import { is_record } from '#renderer/core/views/model/unknown-values.ts';

/** A value as a person saw it, and as they left it. */
export type ValueEdit<Value> = { before: Value; after: Value };

/**
 * Applies an edit to the list as it is now: what the person added is added, what they removed is removed, and what others
 * have changed meanwhile stays changed.
 */
export function apply_list_edit<Item>(now: readonly Item[], { before, after }: ValueEdit<readonly Item[]>): Item[] {
  const removed_by_others = without(before, now);
  const added_by_others = without(now, before);
  return [...without(after, removed_by_others), ...without(added_by_others, after)];
}

/** Items are compared by their content. */
function without<Item>(items: readonly Item[], others: readonly Item[]): Item[] {
  const known = new Set(others.map((item) => JSON.stringify(item)));
  return items.filter((item) => !known.has(JSON.stringify(item)));
}

/** Applies an edit to a record of texts, member by member. */
export function apply_record_edit<Value>(
  now: Readonly<Record<string, Value>>,
  { before, after }: ValueEdit<Readonly<Record<string, Value>>>,
): Record<string, Value> {
  const is_untouched = ([key]: [string, Value]) => before[key] === after[key];
  const is_set = ([key, value]: [string, Value]) => before[key] !== value;
  return Object.fromEntries([...Object.entries(now).filter(is_untouched), ...Object.entries(after).filter(is_set)]);
}

/** Colleagues would have to change the same list or record within each attempt. */
export const ATTEMPTS_MAX = 5;

/** Runs the writes of one value or list, named by a key, one after the other: a correction never arrives first. */
export const write_in_turn = limit_each(1);

/** Some clients throw a failure, others return it. */
export const has_failed = (written: Promise<unknown>): Promise<boolean> =>
  written.then(
    (result) => is_record(result) && result.ok === false,
    () => true,
  );

/** Sends the list that `now` has become. The back end refuses it by the marks if the list is another one by then. */
type WriteList<Item, Result> = (items: Item[], now: readonly Item[], marks: RequestMarks) => Promise<Result>;

/**
 * Writes an edit of a list whose whole value has to be sent: the list is read at that moment, never taken from the screen.
 * The edits of one list, named by `key`, run one after the other.
 */
export function write_list_edit<Item, Result>(
  key: string,
  edit: ValueEdit<readonly Item[]>,
  read: () => Promise<readonly Item[]>,
  write: WriteList<Item, Result>,
): Promise<Result> {
  return write_in_turn(key, () => write_over_latest(edit, read, write));
}

/** Does it again if somebody has changed the list between its reading and a write that failed. */
async function write_over_latest<Item, Result>(
  edit: ValueEdit<readonly Item[]>,
  read: () => Promise<readonly Item[]>,
  write: WriteList<Item, Result>,
): Promise<Result> {
  let now = await read();
  for (let attempt = 1; ; attempt += 1) {
    const written = write(apply_list_edit(now, edit), now, { replaced_value: await value_mark(now.toSorted()) });
    if (!(await has_failed(written)) || attempt === ATTEMPTS_MAX) return written;
    const latest = await read().catch(() => now);
    if (without(latest, now).length + without(now, latest).length === 0) return written;
    now = latest;
  }
}
