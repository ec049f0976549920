import type { Query, QueryClient } from '@tanstack/react-query';
import { CapabilityError, is_retryable } from '#renderer/app/errors/capability-error.ts';
import { on_revisions } from './colleagues-changes.ts';
import { family_of } from './followed-lists.ts';
import { wait_out_outage } from './outage.ts';

/** The lists that the members of a firm edit and choose from, by the family of their query keys. */
const LISTS_IN_VIEW: readonly unknown[] = [
  'taxonomie',
  'taxonomie-relations',
  'dossiers',
  'annuaire-cabinet',
  'firm-tables',
  'vocabulaires-table-generee',
  'vocabulaire-genere',
];
/** A form hides its fields while these are read. */
const LISTS_OF_FORMS: readonly unknown[] = ['firm-classification-declarations', 'referentiels-valeurs'];
const SHARED_LIST_FAMILIES = [...LISTS_IN_VIEW, ...LISTS_OF_FORMS];

/**
 * A table or an explorer that stays open would keep its lists as they were when it was opened. So a click, which may open
 * a picker, reads those again that are no longer fresh. This ends once the back end tells what colleagues change, since
 * `follow_colleagues` then reads just that. Returns the function that ends it sooner.
 */
export function keep_lists_fresh(client: QueryClient): () => void {
  function refresh() {
    const predicate = ({ queryKey, state }: Query) => LISTS_IN_VIEW.includes(queryKey[1]) && state.status === 'success';
    void client.refetchQueries({ type: 'active', stale: true, predicate }, { cancelRefetch: false });
  }
  function stop() {
    document.removeEventListener('click', refresh, { capture: true });
    stop_listening();
  }
  const stop_listening = on_revisions(stop);
  document.addEventListener('click', refresh, { capture: true });
  return stop;
}

/** What the back end refuses may have been chosen from a list that a colleague has changed since. */
export function refresh_lists_after_refusal(client: QueryClient, error: unknown): void {
  if (error instanceof CapabilityError && is_retryable(error.capability_error)) return;
  void client.invalidateQueries({ predicate: ({ queryKey }) => SHARED_LIST_FAMILIES.includes(queryKey[1]) });
}

/** A form is made from these: it would close, with what was typed, while they are read. */
const is_read_by_forms = ({ queryKey }: Query) =>
  queryKey.at(-1) === 'revision' || LISTS_OF_FORMS.includes(queryKey[1]);

/** It shows what was found when it was asked. Asked again, it may cost a call to a model. */
const is_search = (query: Query) => family_of(query) === 'search-rag';

let is_waiting = false;

/**
 * What was created although no answer came shows in its author's lists as in everybody's, as soon as the back end answers
 * again.
 */
export async function list_unanswered_creations(client: QueryClient): Promise<void> {
  if (is_waiting) return;
  is_waiting = true;
  await wait_out_outage(() => false);
  is_waiting = false;
  // A read made while an edit of the same list is on its way would undo that one on screen.
  const is_edited = ({ queryKey }: Query) => client.isMutating({ mutationKey: queryKey }) > 0;
  await client.invalidateQueries({
    predicate: (query) => !is_read_by_forms(query) && !is_edited(query) && !is_search(query),
  });
}
