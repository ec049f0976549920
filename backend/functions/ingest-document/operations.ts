import type { Operation } from '../../http/operation.ts';
import { deposit_many, deposit_one } from './deposit.ts';
import { estimate_selection } from './estimate.ts';
import { new_version } from './new-version.ts';
import { redetect_date } from './redetect-date.ts';
import { interrupt_selection, relaunch_from, relaunch_selection, relaunch_whole } from './relaunch.ts';
import { report_uploads, reserve_uploads } from './uploads.ts';

/** The shape of the body chooses the operation: the first that accepts it. Any other body is a single deposit. */
export const INGEST_DOCUMENT: Operation[] = [
  reserve_uploads,
  report_uploads,
  estimate_selection,
  relaunch_selection,
  interrupt_selection,
  redetect_date,
  relaunch_from,
  relaunch_whole,
  new_version,
  deposit_many,
  deposit_one,
];
