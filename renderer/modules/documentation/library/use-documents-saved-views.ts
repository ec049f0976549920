import { useSavedViews } from '#renderer/core/views/saved/use-saved-views.ts';
import { DOCUMENTS_TABLE_ID } from '../data/document-tables.ts';
import { DEFAULT_PINNED_VIEWS } from '../views/system-views.ts';

/** The saved views and pins of the documents table, starting from its default pins. */
export function useDocumentsSavedViews() {
  return useSavedViews(DOCUMENTS_TABLE_ID, DEFAULT_PINNED_VIEWS);
}
