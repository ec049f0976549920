import type { Operation } from '../../http/operation.ts';
import { activity } from './activity.ts';
import { document_chunks } from './document-chunks.ts';
import { document_metadata } from './document-metadata.ts';
import { document_record } from './document-record.ts';
import { document_view } from './document-view.ts';
import { documentation_lists } from './documentation-lists.ts';
import { documents_page } from './documents-page.ts';
import { duplicates_precheck } from './duplicates-precheck.ts';
import { lots } from './lots.ts';
import { menu_action } from './menu-action.ts';
import { native_file, native_file_url } from './native-file.ts';
import { pipeline_logs } from './pipeline-logs.ts';

export const DOCUMENTS_READ: Operation[] = [
  documents_page,
  document_view,
  document_metadata,
  document_record,
  document_chunks,
  documentation_lists,
  activity,
  pipeline_logs,
  native_file,
  native_file_url,
  lots,
  duplicates_precheck,
  menu_action,
];
