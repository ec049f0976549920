import { type QueryKey, useQuery } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { unsaved_input } from '#renderer/ui/unsaved-input.ts';

export type RevisionedRead<T> = {
  /** The query key for a fingerprint; called without one for the read that checks the revision. */
  key: (fingerprint?: string) => QueryKey;
  read: (signal: AbortSignal) => Promise<T>;
  fingerprint: (data: T) => string;
  enabled?: boolean;
  /** What is shown stays until the check has ended, as where colleagues' changes are followed. */
  keeps_shown?: boolean;
};

/** Identifies the state of a set of labels, whatever their order. */
export function revision_fingerprint(entries: readonly { source_id: string; revision_fingerprint: string }[]): string {
  return entries
    .map((entry) => `${entry.source_id}:${entry.revision_fingerprint}`)
    .sort()
    .join('|');
}

/**
 * Reads labels in two stages: a short-lived read checks their revision, and a long-lived copy is kept under the
 * fingerprint of that revision. There is no data while the check runs or after it failed, so stale labels never show. The
 * former ones stay with `keeps_shown`, and while somebody is typing: their fields would go, and the typed text with them.
 */
export function useRevisionedRead<T extends object>(props: RevisionedRead<T>) {
  const { key, read, fingerprint, enabled = true, keeps_shown = false } = props;
  const check = useQuery({
    queryKey: [...key(), 'revision'],
    queryFn: ({ signal }) => read(signal),
    staleTime: QUERY_FRESHNESS.libelles,
    enabled,
  });
  const checked = check.isSuccess && !check.isFetching ? check.data : undefined;
  const current_fingerprint = check.data ? fingerprint(check.data) : '';
  const copy = useQuery({
    queryKey: key(current_fingerprint),
    queryFn: ({ signal }) => checked ?? read(signal),
    staleTime: QUERY_FRESHNESS.referentiel,
    enabled: checked !== undefined,
  });
  const id = JSON.stringify(key());
  const shown = useRef<{ id: string; data: T }>(null);
  const current = checked && copy.data;
  const stays = shown.current?.id === id && (keeps_shown || unsaved_input() !== null);
  const data = current ?? (stays ? shown.current?.data : undefined);
  useEffect(() => {
    shown.current = data ? { id, data } : null;
  }, [id, data]);
  return {
    data,
    fingerprint: current_fingerprint,
    loading: !data && !check.isError && (check.isPending || check.isFetching || copy.isPending),
    error: check.isError || copy.isError,
    failure: check.error ?? copy.error,
    retry: check.refetch,
  };
}
