/** Items keep their order within each bucket. */
export function bucket_by<Item, Key>(items: readonly Item[], key_of: (item: Item) => Key): Map<Key, Item[]> {
  const buckets = new Map<Key, Item[]>();
  for (const item of items) {
    const key = key_of(item);
    const bucket = buckets.get(key);
    if (bucket) bucket.push(item);
    else buckets.set(key, [item]);
  }
  return buckets;
}

/** Consecutive runs of `size` items; the last may be shorter. */
export function runs_of<Item>(items: readonly Item[], size: number): Item[][] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, run) => items.slice(run * size, (run + 1) * size));
}
