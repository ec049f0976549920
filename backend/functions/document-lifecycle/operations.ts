import type { Operation } from '../../http/operation.ts';
import { cancel_batch, restore_batch } from './batches.ts';
import { purge_document, restore_document, trash_document } from './documents.ts';

export const DOCUMENT_LIFECYCLE: Operation[] = [
  trash_document,
  restore_document,
  purge_document,
  cancel_batch,
  restore_batch,
];
