import { find_field } from '#renderer/core/views/model/field-descriptor.ts';
import { collect_conditions } from '#renderer/core/views/model/filter-apply.ts';
import type { FieldDescriptor, FilterTree } from '#renderer/core/views/model/types.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { relation_column_criterion } from '../columns/relation-criteria.ts';
import { failure_text } from './failure-text.ts';

type Read = { error: Error | null; refetch: () => unknown };

/**
 * What a block says while its rows are not all that its view asks for. A condition on a column that is not read yet hides
 * no row, and nobody would see in a block that there are too many. `is_reading`: something else is still awaited.
 */
export function block_state(
  filter: FilterTree,
  fields: readonly FieldDescriptor[],
  reads: readonly Read[],
  is_reading: boolean,
  t: Translate,
) {
  const answers = collect_conditions([], filter, false).flatMap((condition) => {
    const reader = find_field(fields, condition.field)?.lectureGlobale;
    // The back end isn't asked about a condition without a value.
    const is_asked = reader && relation_column_criterion(condition.field, condition);
    return is_asked ? reader.etat({ type: 'filtre', condition }) : [];
  });
  const unanswered = answers.filter(({ statut }) => statut === 'echec' || statut === 'partiel');
  const failed = reads.filter(({ error }) => error);
  const isError = failed.length + unanswered.length > 0;
  const [first] = failed;
  // A limit that was reached is still there at the next attempt.
  const retries = [...failed.map(({ refetch }) => refetch), ...unanswered.flatMap(({ reessayer }) => reessayer ?? [])];
  return {
    isLoading: !isError && (is_reading || answers.some(({ statut }) => statut === 'calcul')),
    isError,
    errorMessage: first?.error ? failure_text(first.error, t) : unanswered[0]?.message,
    onRetry: retries.length > 0 ? () => retries.forEach((retry) => void retry()) : undefined,
  };
}
