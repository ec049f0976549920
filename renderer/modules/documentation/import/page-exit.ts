import { UPLOAD_REPORT_CALL } from '#contract/documents/uploads.ts';
import { send_last_call } from '#renderer/app/backend/last-call.ts';
import { hold_input } from '#renderer/ui/unsaved-input.ts';
import { report_slices } from './batch-reports.ts';
import type { LotImportStore } from './batch-store.ts';

/**
 * Closing or reloading the page loses the files that were not sent yet, and the likely duplicates about which the user has
 * still to decide. The window asks before it happens; then their reserved rows are reported, so that the library shows them
 * as failed instead of pending. Returns a function that stops watching.
 */
export function watch_page_exit(store: LotImportStore): () => void {
  const watching = new AbortController();
  const { signal } = watching;
  function report_abandoned(): void {
    for (const request of report_slices(store.derniers_rapports())) send_last_call(UPLOAD_REPORT_CALL.path, request);
  }
  window.addEventListener('pagehide', report_abandoned, { signal });
  // "Back" can bring the page back as it was, and it goes on sending.
  window.addEventListener('pageshow', ({ persisted }) => persisted && void store.signaler_vivants(), { signal });
  // Held like typed text: if the session ends, the import waits for the next one.
  const read = () => (store.est_active() || store.attend_reponse() ? 'saving' : null);
  const stop_asking = hold_input({ place: null, read });
  return () => {
    stop_asking();
    watching.abort();
  };
}
