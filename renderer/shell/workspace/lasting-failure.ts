import { useEffect, useRef, useState } from 'react';

const RETRY_EVERY_MS = 5000;

type Read = { error: string | null; isLoading: boolean; retry: () => void };

/**
 * Retries a failed read in the background until it succeeds. Returns the failure to show, which stays during those
 * attempts instead of alternating with the loading state.
 */
export function useLastingFailure(read: Read, is_watching = true): string | null {
  const [last_error, set_last_error] = useState(read.error);
  const error = read.error ?? (read.isLoading ? last_error : null);
  if (error !== last_error) set_last_error(error);

  const latest = useRef(read);
  useEffect(() => {
    latest.current = read;
  });

  const should_retry = error !== null && is_watching;
  useEffect(() => {
    if (!should_retry) return;
    const timer = setInterval(() => latest.current.retry(), RETRY_EVERY_MS);
    return () => clearInterval(timer);
  }, [should_retry]);

  return error;
}
