import type { Engine } from './engine.ts';

const FIRST_ROUND_MS = 60_000;
const ROUND_EVERY_MS = 24 * 60 * 60_000;

/** The retention periods announced to members: one for reads, one for writes. */
const KEPT = `case when lecture then interval '12 months' else interval '5 years' end`;

/**
 * Guards against a clock set far ahead, which makes everything look old: nothing is deleted unless the audit log has a
 * line from the last months that is not from today.
 */
const CLOCK_IS_RIGHT = `exists (
  select from action_audit_log where created_at between now() - interval '3 months' and now() - interval '1 day')`;

/** Deletes the log entries that are past their retention period. */
export const PURGE_OLD_LOGS = [
  `delete from consultations where created_at < now() - interval '12 months' and ${CLOCK_IS_RIGHT}`,
  `delete from action_audit_log where created_at < now() - ${KEPT} and ${CLOCK_IS_RIGHT}`,
];

/** Deletes old log entries a minute after the start, then every day. Returns the function that stops it. */
export function purge_old_logs_daily(engine: Engine): () => Promise<void> {
  let round = Promise.resolve();
  let timer = setTimeout(forget, FIRST_ROUND_MS).unref();
  function forget() {
    timer = setTimeout(forget, ROUND_EVERY_MS).unref();
    round = engine
      .transaction('change', (connection) => connection.exec(PURGE_OLD_LOGS.join(';')))
      .catch((error: unknown) => console.error('deleting old journal lines', error));
  }
  return () => {
    clearTimeout(timer);
    return round;
  };
}
