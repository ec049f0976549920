import { reservation_sweep } from './functions/ingest-document/reservation-sweep.ts';
import { SITE_REFRESH, site_refresh } from './functions/seo-site-refresh/read-articles.ts';
import { FILE_REMOVAL, file_removal } from './processing/file-removal.ts';
import type { Lane } from './processing/lane.ts';
import { SCAN_READING, scan_reading } from './processing/recognise/read-scan.ts';
import { REVECTORISATION, revectorisation } from './processing/revectorisation.ts';
import { document_run } from './processing/run/document-run.ts';
import { DOCUMENT_RUN } from './processing/runs.ts';
import { RIN_AUDIT, rin_audit } from './processing/seo/rin-audit.ts';
import {
  daily_search_console_fetch,
  SEARCH_CONSOLE_FETCH,
  search_console_fetch,
} from './processing/seo/search-console-fetch.ts';
import type { Chore } from './processing/worker.ts';

/**
 * What the worker does for each `genre` of task. A task of another genre stays in the queue. A firm's documents are
 * processed one after the other, and need not wait for its website, its file store or its scans.
 */
export const LANES: Lane[] = [
  { [DOCUMENT_RUN]: document_run, [REVECTORISATION]: revectorisation },
  { [SITE_REFRESH]: site_refresh, [SEARCH_CONSOLE_FETCH]: search_console_fetch, [RIN_AUDIT]: rin_audit },
  { [FILE_REMOVAL]: file_removal },
  { [SCAN_READING]: scan_reading },
];

/** The periodic jobs of the worker. */
export const CHORES: Chore[] = [reservation_sweep, daily_search_console_fetch];
