import { watch_running_work } from '#renderer/ui/unsaved-input.ts';
import { report_failed_uploads } from '../data/ingest-client.ts';
import { UploadReports } from './batch-reports.ts';
import type { LotImportStore } from './batch-store.ts';

const ABANDONED_UPLOADS_KEY = 'import-abandoned-uploads';

/**
 * A reload loses the files that were not sent yet, and the likely duplicates about which the user has still to decide. The
 * window asks before it happens; afterwards their reserved rows are reported, so that the library shows them as failed
 * instead of pending. Returns a function that stops watching.
 */
export function watch_page_exit(store: LotImportStore): () => void {
  const reports = new UploadReports(() => report_failed_uploads);
  reports.fail(sessionStorage.getItem(ABANDONED_UPLOADS_KEY)?.split(',') ?? [], 'ENVOI_NON_ABOUTI');
  sessionStorage.removeItem(ABANDONED_UPLOADS_KEY);

  function remember_abandoned(): void {
    const ids = [...store.envois_attendus(), ...reports.awaited];
    if (ids.length > 0) sessionStorage.setItem(ABANDONED_UPLOADS_KEY, ids.join(','));
  }

  const watching = new AbortController();
  window.addEventListener('pagehide', remember_abandoned, { signal: watching.signal });
  const stop_asking = watch_running_work(() => store.est_active() || store.attend_reponse());
  return () => {
    stop_asking();
    watching.abort();
    reports.give_up();
  };
}
