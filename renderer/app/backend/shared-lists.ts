import type { QueryClient } from '@tanstack/react-query';
import { CapabilityError, is_retryable } from '#renderer/app/errors/capability-error.ts';

/** The lists that the members of a firm edit and choose from, by the family of their query keys. */
const SHARED_LIST_FAMILIES: readonly unknown[] = [
  'taxonomie',
  'taxonomie-relations',
  'dossiers',
  'annuaire-cabinet',
  'firm-classification-declarations',
  'referentiels-valeurs',
  'vocabulaires-table-generee',
  'vocabulaire-genere',
];

/** What the back end refuses may have been chosen from a list that a colleague has changed since. */
export function refresh_lists_after_refusal(client: QueryClient, error: unknown): void {
  if (error instanceof CapabilityError && is_retryable(error.capability_error)) return;
  void client.invalidateQueries({ predicate: ({ queryKey }) => SHARED_LIST_FAMILIES.includes(queryKey[1]) });
}
