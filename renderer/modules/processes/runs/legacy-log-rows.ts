/*
 * Turns loosely typed log rows into the rows of a table. The link flag is checked on the whole
 * list before anything is filtered, then the kept logs are converted and sorted.
 */
import type { Row } from '#renderer/core/views/model/types.ts';
import { text_or_null } from '#renderer/core/views/model/unknown-values.ts';
import {
  AI_TEXT_LIMITS,
  ai_provider_label,
  clean_label_text,
  metadata_value,
} from '#renderer/modules/documentation/data/document-metadata.ts';

export type LegacyLogRow = ReturnType<typeof legacy_log_row>;

/** The logs that no process run accounts for, newest first. Throws if a log does not say whether one does. */
export function legacy_log_rows(logs: readonly Row[]): LegacyLogRow[] {
  // A missing flag is falsy and would otherwise pass the filter below as a log without a run.
  if (logs.some(({ has_process_run }) => typeof has_process_run !== 'boolean')) {
    throw new Error('Liaison historique non attestée.');
  }
  // An undated log counts as time 0, the start of 1970, and so falls after those with a later
  // date.
  const time = ({ created_at }: LegacyLogRow) => (created_at === null ? 0 : Date.parse(created_at));
  return logs
    .filter(({ has_process_run }) => !has_process_run)
    .map(legacy_log_row)
    .sort((a, b) => time(b) - time(a));
}

/**
 * `index` is the position among the kept logs before sorting. It keeps built ids apart when all
 * their other parts are equal.
 */
function legacy_log_row({ id, process_id, stage, started_at, status, run_id, metrics }: Row, index: number) {
  const model = clean_label_text(metadata_value(metrics, 'model'), AI_TEXT_LIMITS.model);
  return {
    id: text_or_null(id) ?? JSON.stringify([process_id ?? stage, started_at, run_id, index]),
    process_code: text_or_null(process_id) ?? text_or_null(stage) ?? '',
    created_at: typeof started_at === 'string' && !Number.isNaN(Date.parse(started_at)) ? started_at : null,
    status: text_or_null(status),
    run_id: text_or_null(run_id),
    models: model ? [{ model, provider: ai_provider_label(metrics) }] : [],
  };
}
