import { is_finite_number, is_record } from '#renderer/core/views/model/unknown-values.ts';
import type { SendResult } from './batch-sending.ts';

export const EXTRACTION_RETRY_BUDGET_MS = 600_000;
/** The last wait repeats. */
export const EXTRACTION_BACKOFF_MS = [2000, 5000, 10_000, 20_000, 30_000];
const RETRY_HINT_MAX_MS = 60_000;
const SLEEP_SLICE_MS = 1000;
/** A busy service is not held to this count: it is retried for as long as the time budget lasts. */
const RETRIES_MAX = 2;
const TRANSIENT_CODES = ['extraction_busy', 'extraction_transient', 'network_error', 'service_busy'];

const is_transient_extraction_error = (result: SendResult) => !result.ok && TRANSIENT_CODES.includes(result.error.code);

function retry_after_ms(details: unknown): number {
  const hint = is_record(details) ? details.retry_after_ms : undefined;
  return is_finite_number(hint) && hint >= 0 ? Math.min(hint, RETRY_HINT_MAX_MS) : 0;
}

/**
 * Sends a file or a text again while its failure is transient, such as a short restart. Its reservation keeps it from
 * becoming two documents. Undefined when cancelled.
 */
export async function send_with_extraction_retry(
  attempt: () => Promise<SendResult | undefined>,
  on_wait: () => void,
  is_cancelled: () => boolean,
): Promise<SendResult | undefined> {
  const deadline = performance.now() + EXTRACTION_RETRY_BUDGET_MS;
  for (let retries = 0; !is_cancelled(); retries++) {
    const result = await attempt();
    if (!result || result.ok || !is_transient_extraction_error(result)) return result;
    const time_left = deadline - performance.now();
    const may_retry = result.error.code === 'extraction_busy' || retries < RETRIES_MAX;
    if (!may_retry || time_left <= 0) return result;

    const backoff = EXTRACTION_BACKOFF_MS[retries] ?? Math.max(...EXTRACTION_BACKOFF_MS);
    const wake_at = performance.now() + Math.min(time_left, Math.max(backoff, retry_after_ms(result.error.details)));
    on_wait();
    while (performance.now() < wake_at && !is_cancelled()) {
      await new Promise((wake) => setTimeout(wake, Math.min(SLEEP_SLICE_MS, wake_at - performance.now())));
    }
  }
  return undefined;
}
