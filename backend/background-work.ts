import { reservation_sweep } from './functions/ingest-document/reservation-sweep.ts';
import { FILE_REMOVAL, file_removal } from './processing/file-removal.ts';
import type { TaskHandler } from './processing/queue.ts';
import { REVECTORISATION, revectorisation } from './processing/revectorisation.ts';
import { document_run } from './processing/run/document-run.ts';
import { DOCUMENT_RUN } from './processing/runs.ts';
import type { Chore } from './processing/worker.ts';

/** What the worker does for each `genre` of task. A task of another genre stays in the queue. */
export const TASK_HANDLERS: Record<string, TaskHandler> = {
  [DOCUMENT_RUN]: document_run,
  [REVECTORISATION]: revectorisation,
  [FILE_REMOVAL]: file_removal,
};

/** The periodic jobs of the worker. */
export const CHORES: Chore[] = [reservation_sweep];
