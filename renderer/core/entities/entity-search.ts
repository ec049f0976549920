import { useEffect, useEffectEvent, useState } from 'react';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { DeclaredNature } from '#renderer/manifest/types/module-entry.ts';

export const ENTITY_SEARCH_DEBOUNCE_MS = 200;
/** Entries shown in each section of the picker. */
export const ENTITY_SEARCH_LIMIT = 12;
export const ENTITY_SEARCH_MIN_CHARS = 2;

export function nature_allows_open_data(
  nature: string | null,
  modules: readonly { declared_natures: readonly DeclaredNature[] }[] = MODULE_MANIFEST,
): boolean {
  return !modules.some((module) =>
    module.declared_natures.some(({ code, open_data_allowed }) => code === nature && !open_data_allowed),
  );
}

export type Outcome<T> = { ok: true; value: T } | { ok: false; error: unknown };

/** Turns a rejection, or an exception thrown before the first await, into a value. */
export async function outcome_of<T>(run: () => Promise<T>): Promise<Outcome<T>> {
  try {
    return { ok: true, value: await run() };
  } catch (error) {
    return { ok: false, error };
  }
}

/**
 * Searches `source` once the term has stopped changing, and again with each new `round`. Returns the outcome for this very
 * term and source, and undefined until it has arrived or while the term is too short.
 */
export function useDebouncedSearch<Source, Result>(
  source: Source | undefined,
  term: string,
  search: (source: Source, term: string, signal: AbortSignal) => Promise<Result>,
  round = 0,
): Outcome<Result> | undefined {
  const [last, set_last] = useState<{ source: Source; term: string; outcome: Outcome<Result> }>();
  const run = useEffectEvent(search);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round searches again.
  useEffect(() => {
    if (source === undefined || term.length < ENTITY_SEARCH_MIN_CHARS) return;
    const controller = new AbortController();
    const timer = setTimeout(async () => {
      set_last((previous) => (previous?.outcome.ok ? previous : undefined));
      const outcome = await outcome_of(() => run(source, term, controller.signal));
      if (!controller.signal.aborted) set_last({ source, term, outcome });
    }, ENTITY_SEARCH_DEBOUNCE_MS);
    return () => {
      clearTimeout(timer);
      controller.abort();
    };
  }, [source, term, round]);

  return last && last.source === source && last.term === term ? last.outcome : undefined;
}
