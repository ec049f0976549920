import { ENTITY_SEARCH_MIN_CHARS, useDebouncedSearch } from '#renderer/core/entities/entity-search.ts';
import { translate } from '#renderer/i18n/translate.ts';
import type { OptionSearch, OptionSearchResult } from '../model/types.ts';
import { failure_message } from './block-approval.ts';

export type RemoteSearch =
  | { status: 'none' | 'too_short' | 'searching' }
  | { status: 'ok'; result: OptionSearchResult }
  | { status: 'erreur'; message: string };

/** The state of the remote search for this very term and source: an answer to another one is never shown. */
export function useRemoteOptions(source: OptionSearch | undefined, term: string): RemoteSearch {
  const outcome = useDebouncedSearch(source, term, (from, words, signal) => from.rechercher(words, signal));
  if (!source) return { status: 'none' };
  if (term.length < ENTITY_SEARCH_MIN_CHARS) return { status: 'too_short' };
  if (!outcome) return { status: 'searching' };
  if (outcome.ok) return { status: 'ok', result: outcome.value };
  const message = failure_message(outcome.error, translate('core.chip_picker_editor.source_unresponsive'));
  return { status: 'erreur', message };
}
