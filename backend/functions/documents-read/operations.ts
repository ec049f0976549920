import type { Operation } from '../../http/operation.ts';
import { activity } from './activity.ts';
import { comparison } from './comparison.ts';
import { document_chunks } from './document-chunks.ts';
import { document_metadata } from './document-metadata.ts';
import { document_record } from './document-record.ts';
import { date_search, full_text_search } from './document-search.ts';
import { document_view } from './document-view.ts';
import { documentation_lists } from './documentation-lists.ts';
import { documents_changes, documents_page } from './documents-page.ts';
import { duplicates_precheck } from './duplicates-precheck.ts';
import { lots } from './lots.ts';
import { menu_action } from './menu-action.ts';
import { native_file, native_file_url } from './native-file.ts';
import { passage_assembly } from './passage-assembly.ts';
import { document_with_passages, passages_by_id } from './passages.ts';
import { pipeline_logs } from './pipeline-logs.ts';
import { document_passages, passages_page, vectorised_library } from './vectorised-library.ts';

export const DOCUMENTS_READ: Operation[] = [
  documents_page,
  documents_changes,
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
  comparison,
  full_text_search,
  date_search,
  passages_by_id,
  document_with_passages,
  passage_assembly,
  passages_page,
  vectorised_library,
  document_passages,
];
