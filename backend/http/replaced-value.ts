import { read_marks, value_mark } from '#contract/kit/request-marks.ts';
import { refuse } from './refusals.ts';

/**
 * Refuses to replace a stored value that the sender has not seen. Who sends no mark replaces whatever is there. An earlier
 * attempt, whose answer was lost, may already have stored what is `sent`.
 */
export async function check_replaced_value(headers: Headers, stored: unknown, sent?: unknown): Promise<void> {
  const { replaced_value } = read_marks(headers);
  if (!replaced_value) return;
  const stored_mark = await value_mark(stored);
  if (stored_mark === replaced_value || (sent !== undefined && stored_mark === (await value_mark(sent)))) return;
  throw refuse('content_conflict', 'Cette valeur a changé entre-temps. Relisez-la avant de la remplacer.');
}
