import { useMemo } from 'react';

/** JSON that also tells functions, symbols and non-finite numbers apart. Null for a value that cannot be written. */
export function stable_json(value: unknown): string | null {
  try {
    return JSON.stringify(value, mark_non_json) ?? null;
  } catch {
    return null;
  }
}

function mark_non_json(_key: string, value: unknown): unknown {
  if (typeof value === 'function' || typeof value === 'symbol') return `<${typeof value}>`;
  return typeof value === 'number' && !Number.isFinite(value) ? `<${value}>` : value;
}

/** Returns the same object for as long as its JSON form stays the same. */
export function useStableByJson<Value>(value: Value): Value {
  const json = stable_json(value);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the JSON text stands for the value
  const kept = useMemo(() => value, [json]);
  return json === null ? value : kept;
}
