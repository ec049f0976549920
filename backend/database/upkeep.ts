import type { PGlite } from '@electric-sql/pglite';

const LOOK_EVERY_MS = 60_000;
/** After this much writing the tables are vacuumed and analysed. */
const DUE_AFTER_BYTES = 32_000_000;

/**
 * Does the maintenance that a database server does in the background and PGlite does not. Without it the write-ahead
 * log grows without limit, and so does the recovery time after a crash. Works one table at a time, to let requests
 * through.
 */
export function start_maintenance(postgres: PGlite): () => Promise<void> {
  let is_stopped = false;
  let round: Promise<void> = Promise.resolve();

  async function look() {
    const { rows } = await postgres.query<{ written: number; names: string[] }>(
      `select (pg_current_wal_lsn() - redo_lsn)::float as written,
         array(select relid::regclass::text from pg_statio_user_tables) as names
       from pg_control_checkpoint()`,
    );
    const [state] = rows;
    if (!state || state.written < DUE_AFTER_BYTES) return;
    for (const name of state.names) {
      if (is_stopped) return;
      await postgres.exec(`vacuum (analyze) ${name}`);
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
    await postgres.exec('checkpoint');
  }

  const timer = setInterval(() => {
    round = round.then(look).catch((error: unknown) => console.error('upkeep of the database', error));
  }, LOOK_EVERY_MS);
  timer.unref();

  return () => {
    is_stopped = true;
    clearInterval(timer);
    return round;
  };
}
