import { report_failed_uploads } from '../data/ingest-client.ts';
import { UploadReports } from './batch-reports.ts';
import type { LotImportStore } from './batch-store.ts';

const ABANDONED_UPLOADS_KEY = 'import-abandoned-uploads';

/**
 * A reload loses the files that were not sent yet. The window asks before it happens; afterwards their reserved rows
 * are reported, so that the library shows them as failed instead of pending. Returns a function that stops watching.
 */
export function watch_page_exit(store: LotImportStore): () => void {
  const reports = new UploadReports(() => report_failed_uploads);
  reports.fail(sessionStorage.getItem(ABANDONED_UPLOADS_KEY)?.split(',') ?? [], 'ENVOI_NON_ABOUTI');
  sessionStorage.removeItem(ABANDONED_UPLOADS_KEY);

  function ask_before_leaving(event: BeforeUnloadEvent): void {
    if (store.est_active()) event.preventDefault();
  }
  function remember_abandoned(): void {
    const ids = [...store.envois_attendus(), ...reports.awaited];
    if (ids.length > 0) sessionStorage.setItem(ABANDONED_UPLOADS_KEY, ids.join(','));
  }

  const watching = new AbortController();
  window.addEventListener('beforeunload', ask_before_leaving, { signal: watching.signal });
  window.addEventListener('pagehide', remember_abandoned, { signal: watching.signal });
  return () => {
    watching.abort();
    reports.give_up();
  };
}
