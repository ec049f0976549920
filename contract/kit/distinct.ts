export function all_different(values: readonly string[]): boolean {
  return new Set(values).size === values.length;
}

/** Ids are compared case-insensitively. */
export function all_different_ids(ids: readonly string[]): boolean {
  return all_different(ids.map((id) => id.toLowerCase()));
}
