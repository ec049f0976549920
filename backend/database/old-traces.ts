import type { Engine } from './engine.ts';

const FIRST_ROUND_MS = 60_000;
const ROUND_EVERY_MS = 24 * 60 * 60_000;

/** How long the firm's members are told that their reading is kept, and their writing. */
const KEPT = `case when lecture then interval '12 months' else interval '5 years' end`;

/**
 * A clock that is far ahead makes everything look old. So nothing goes unless the journal has a line of the last months
 * that isn't of today.
 */
const CLOCK_IS_RIGHT = `exists (
  select from action_audit_log where created_at between now() - interval '3 months' and now() - interval '1 day')`;

/** Takes out of the journals what has been kept long enough. */
export const FORGET_OLD_TRACES = [
  `delete from consultations where created_at < now() - interval '12 months' and ${CLOCK_IS_RIGHT}`,
  `delete from action_audit_log where created_at < now() - ${KEPT} and ${CLOCK_IS_RIGHT}`,
];

/** Deletes old journal lines a minute after the start, then every day. Returns the function that stops it. */
export function forget_old_traces_daily(engine: Engine): () => Promise<void> {
  let round = Promise.resolve();
  let timer = setTimeout(forget, FIRST_ROUND_MS).unref();
  function forget() {
    timer = setTimeout(forget, ROUND_EVERY_MS).unref();
    round = engine
      .transaction('change', (connection) => connection.exec(FORGET_OLD_TRACES.join(';')))
      .catch((error: unknown) => console.error('deleting old journal lines', error));
  }
  return () => {
    clearTimeout(timer);
    return round;
  };
}
