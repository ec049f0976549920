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

const last_writes = new Map<string, Promise<unknown>>();

/**
 * Writes an edit of a list whose whole value has to be sent: the list is read at that moment, never taken from the screen.
 * The edits of one list, named by `key`, run one after the other.
 */
export function write_list_edit<Item, Result>(
  key: string,
  edit: ValueEdit<readonly Item[]>,
  read: () => Promise<readonly Item[]>,
  write: (items: Item[], now: readonly Item[]) => Promise<Result>,
): Promise<Result> {
  const written = (last_writes.get(key) ?? Promise.resolve()).then(async () => {
    const now = await read();
    return write(apply_list_edit(now, edit), now);
  });
  const ended = written.then(
    () => undefined,
    () => undefined,
  );
  last_writes.set(key, ended);
  void ended.then(() => last_writes.get(key) === ended && last_writes.delete(key));
  return written;
}
