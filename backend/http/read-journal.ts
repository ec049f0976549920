import { randomUUID } from 'node:crypto';
import type { Database } from '../database/open.ts';
import type { FirmTransaction, Identity } from '../database/transaction.ts';
import { journaliser } from '../database/write.ts';

const SAME_READ_MS = 10 * 60_000;
const WRITE_COUNTS_EVERY_MS = 60_000;
const SAME_LINE_MS = 60 * 60_000;

/**
 * The audit log of reads. Screens repeat the same reads, so a read of specific records is logged once in ten minutes;
 * other reads are counted in memory and added each minute to one line per hour.
 */
export type ReadJournal = {
  /** Returns false when the manifest does not declare the action as a read. */
  note(tx: FirmTransaction, action: string, request: unknown, answer: unknown): Promise<boolean>;
  /** Counts a read of which the manifest wants no records logged, outside any transaction. */
  count(identity: Identity, action: string): void;
  /** Logs which records a response returned, for actions whose declaration does not say where to find them. */
  note_records(tx: FirmTransaction, action: string, ids: unknown[]): Promise<void>;
  /** Flushes the pending counts. */
  close(): Promise<void>;
};

/** `nombre` counts the reads that are not written to the line yet. */
type Count = { identity: Identity; action: string; nombre: number; line_id: string; begun_at: number };

export function open_read_journal(database: Database): ReadJournal {
  const seen = new Map<string, number>();
  const counts = new Map<string, Count>();

  async function write_counts() {
    for (const [key, time] of seen) if (is_past(time, SAME_READ_MS)) seen.delete(key);
    for (const [reader, count] of counts) {
      if (count.nombre > 0) await write_count(count);
      if (count.nombre === 0 && is_past(count.begun_at, SAME_LINE_MS)) counts.delete(reader);
    }
  }

  async function write_count(count: Count) {
    const { identity, action, nombre, line_id } = count;
    count.nombre = 0;
    try {
      await database.as_system({ company_id: identity.company_id }, (tx) =>
        journaliser({ ...tx, identity }, action, {}, { id: line_id, lecture: true, nombre }),
      );
    } catch (error) {
      count.nombre += nombre;
      throw error;
    }
  }

  const timer = setInterval(() => {
    write_counts().catch((error: unknown) => console.error('journal of reads', error));
  }, WRITE_COUNTS_EVERY_MS);
  timer.unref();

  const reader_of = ({ user_id, credential, channel }: Identity, action: string) =>
    [user_id, credential, channel, action].join(' ');

  function count_read(identity: Identity, action: string) {
    const reader = reader_of(identity, action);
    const count = counts.get(reader) ?? new_count(identity, action);
    count.nombre += 1;
    counts.set(reader, count);
  }

  async function note_records(tx: FirmTransaction, action: string, ids: unknown[]) {
    const key = `${reader_of(tx.identity, action)} ${ids.join(' ')}`;
    const seen_at = seen.get(key);
    if (ids.length === 0 || (seen_at !== undefined && !is_past(seen_at, SAME_READ_MS))) return;
    tx.after_commit(() => seen.set(key, performance.now()));
    await journaliser(tx, action, { ids }, { id: tx.audit_id, lecture: true, nombre: ids.length });
  }

  return {
    async note(tx, action, request, answer) {
      const audit = tx.declarations.reads.get(action);
      if (!audit) return false;

      if (audit.mode === 'request_only') {
        count_read(tx.identity, action);
        return true;
      }
      const was_served =
        audit.mode === 'ids' || !audit.served_path || values_at(answer, audit.served_path).some(Boolean);
      if (was_served) await note_records(tx, action, values_at(audit.mode === 'ids' ? answer : request, audit.path));
      return true;
    },
    count(identity, action) {
      if (database.declarations.reads.get(action)?.mode !== 'request_only') throw new Error(`${action} logs records`);
      count_read(identity, action);
    },
    note_records,
    async close() {
      clearInterval(timer);
      await write_counts();
    },
  };
}

const is_past = (time: number, duration: number) => performance.now() - time > duration;

const new_count = (identity: Identity, action: string): Count => ({
  identity,
  action,
  nombre: 0,
  line_id: randomUUID(),
  begun_at: performance.now(),
});

/** "records[].record_id" → that key of each record. */
function values_at(value: unknown, path: string): unknown[] {
  let found = [value];
  for (const step of path.split('.')) {
    const is_list = step.endsWith('[]');
    const key = is_list ? step.slice(0, -2) : step;
    found = found.map((item) =>
      key === '' ? item : typeof item === 'object' && item ? Reflect.get(item, key) : undefined,
    );
    if (is_list) found = found.flatMap((item) => (Array.isArray(item) ? item : []));
  }
  return found.filter((item) => item !== undefined && item !== null);
}
