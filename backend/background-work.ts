import { reservation_sweep } from './functions/ingest-document/reservation-sweep.ts';
import { SITE_REFRESH, site_refresh } from './functions/seo-site-refresh/read-articles.ts';
import { FILE_REMOVAL, file_removal } from './processing/file-removal.ts';
import type { TaskHandler } from './processing/queue.ts';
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

/** What the worker does for each `genre` of task. A task of another genre stays in the queue. */
export const TASK_HANDLERS: Record<string, TaskHandler> = {
  [DOCUMENT_RUN]: document_run,
  [REVECTORISATION]: revectorisation,
  [RIN_AUDIT]: rin_audit,
  [FILE_REMOVAL]: file_removal,
  [SITE_REFRESH]: site_refresh,
  [SEARCH_CONSOLE_FETCH]: search_console_fetch,
};

/** The periodic jobs of the worker. */
export const CHORES: Chore[] = [reservation_sweep, daily_search_console_fetch];
