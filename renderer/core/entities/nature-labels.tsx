/*
 * Shares the firm's labels of entity natures with the components below the provider through a
 * React context. The labels are read by language and revision, and the resulting dictionary is
 * turned into two maps keyed by nature code. Until there is data both maps are empty, and the
 * loading and error flags tell why.
 */
import { createContext, type ReactNode, useContext, useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { entites_natures } from '#renderer/app/clients/directory.ts';
import { DEFAULT_LOCALE, normalise_locale } from '#renderer/i18n/locale.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { revision_fingerprint, useRevisionedRead } from './use-revisioned-read.ts';

export type EntityNatureLabels = {
  /** By nature code, like `source_ids`. */
  labels: ReadonlyMap<string, string>;
  source_ids: ReadonlyMap<string, string>;
  /**
   * Empty until the revision check has returned data.
   */
  revision_fingerprint: string;
  loading: boolean;
  error: boolean;
  retry: () => void;
};

export const EntityNatureLabelsContext = createContext<EntityNatureLabels | null>(null);

/** Null outside the provider, where chips show raw nature codes. */
export function useEntityNatureLabels(): EntityNatureLabels | null {
  return useContext(EntityNatureLabelsContext);
}

/** Reads the firm's labels of the entity natures in the current language, once for all chips. */
export function EntityNatureLabelsProvider({ children }: { children: ReactNode }) {
  const language = normalise_locale(useLocale()) ?? DEFAULT_LOCALE;
  const keys = useQueryKeys();
  const { data, fingerprint, loading, error, retry } = useRevisionedRead({
    // Also called without a revision, for the read that checks it. The language is part of both
    // keys, so labels of two languages never share a cache entry.
    key: (revision) => keys.entites.natures(language, revision),
    read: (signal) => entites_natures(language, signal),
    fingerprint: (natures) => revision_fingerprint(natures.dictionary),
  });

  // Memoised so that the context value keeps its identity, and consumers don't render again, until
  // one of the listed inputs changes.
  const value = useMemo<EntityNatureLabels>(() => {
    const dictionary = data?.dictionary ?? [];
    return {
      labels: new Map(dictionary.map(({ code, label }) => [code, label])),
      source_ids: new Map(dictionary.map(({ code, source_id }) => [code, source_id])),
      revision_fingerprint: fingerprint,
      loading,
      error,
      retry: () => void retry(),
    };
  }, [data, fingerprint, loading, error, retry]);

  return <EntityNatureLabelsContext value={value}>{children}</EntityNatureLabelsContext>;
}
