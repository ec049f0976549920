import { useEffect, useState } from 'react';
import { load_again } from '#renderer/ui/load-again.ts';

type Entry = { value?: unknown; promise?: Promise<void> };

const ENTRIES = new WeakMap<() => Promise<unknown>, Entry>();

function lazy_loader_entry(loader: () => Promise<unknown>): Entry {
  const entry = ENTRIES.get(loader) ?? {};
  ENTRIES.set(loader, entry);
  return entry;
}

const keep = (entry: Entry, loading: Promise<unknown>) =>
  loading.then((value) => {
    entry.value = value;
  });

/** Loads a module's export once per page. Unlike a lazy component, it lets the view choose where a failure shows. */
export function useLazyModule<Value>(loader: () => Promise<Value>) {
  const entry = lazy_loader_entry(loader);
  const [outcome, set_outcome] = useState<Error | 'loaded' | null>(null);

  useEffect(() => {
    if (outcome !== null) return;
    let is_mounted = true;
    entry.promise ??= keep(entry, loader());
    entry.promise.then(
      () => is_mounted && set_outcome('loaded'),
      (failure: unknown) => {
        entry.promise = undefined;
        if (is_mounted) set_outcome(failure instanceof Error ? failure : new Error(String(failure)));
      },
    );
    return () => {
      is_mounted = false;
    };
  }, [entry, loader, outcome]);

  return {
    // An entry only ever holds what its own loader returned.
    value: (entry.value ?? null) as Value | null,
    error: outcome instanceof Error ? outcome : null,
    retry: () => {
      entry.promise = keep(entry, load_again(loader));
      set_outcome(null);
    },
  };
}
