import type { Database } from '../database/open.ts';
import type { FirmTransaction, Identity } from '../database/transaction.ts';
import { journaliser } from '../database/write.ts';

const SAME_READ_MS = 10 * 60_000;
const WRITE_COUNTS_EVERY_MS = 60_000;

/**
 * The journal of what people looked at. Screens ask the same thing again and again: reads of named records are written
 * once in ten minutes, others are counted here and written each minute.
 */
export type ReadJournal = {
  /** False when the manifest declares the action as no read. */
  note(tx: FirmTransaction, action: string, request: unknown, answer: unknown): Promise<boolean>;
  /** Writes which records an answer told about, where its declaration doesn't say how to find them. */
  note_records(tx: FirmTransaction, action: string, ids: unknown[]): Promise<void>;
  /** Writes the last counts. */
  close(): Promise<void>;
};

type Count = { identity: Identity; action: string; nombre: number };

export function open_read_journal(database: Database): ReadJournal {
  const seen = new Map<string, number>();
  const counts = new Map<string, Count>();

  async function write_counts() {
    const due = [...counts.values()];
    counts.clear();
    for (const [key, time] of seen) if (time < Date.now() - SAME_READ_MS) seen.delete(key);
    for (const { identity, action, nombre } of due) {
      await database.as_system({ company_id: identity.company_id }, (tx) =>
        journaliser({ ...tx, identity }, action, {}, { lecture: true, nombre }),
      );
    }
  }
  const timer = setInterval(() => {
    write_counts().catch((error: unknown) => console.error('journal of reads', error));
  }, WRITE_COUNTS_EVERY_MS);
  timer.unref();

  const reader_of = ({ identity: { user_id, credential, channel } }: FirmTransaction, action: string) =>
    [user_id, credential, channel, action].join(' ');

  async function note_records(tx: FirmTransaction, action: string, ids: unknown[]) {
    const key = `${reader_of(tx, action)} ${ids.join(' ')}`;
    if (ids.length === 0 || (seen.get(key) ?? 0) > Date.now() - SAME_READ_MS) return;
    tx.after_commit(() => seen.set(key, Date.now()));
    await journaliser(tx, action, { ids }, { id: tx.audit_id, lecture: true, nombre: ids.length });
  }

  return {
    async note(tx, action, request, answer) {
      const audit = tx.declarations.reads.get(action);
      if (!audit) return false;

      if (audit.mode === 'request_only') {
        const reader = reader_of(tx, action);
        const count = counts.get(reader) ?? { identity: tx.identity, action, nombre: 0 };
        counts.set(reader, { ...count, nombre: count.nombre + 1 });
        return true;
      }
      const was_served =
        audit.mode === 'ids' || !audit.served_path || values_at(answer, audit.served_path).some(Boolean);
      if (was_served) await note_records(tx, action, values_at(audit.mode === 'ids' ? answer : request, audit.path));
      return true;
    },
    note_records,
    async close() {
      clearInterval(timer);
      await write_counts();
    },
  };
}

/** "records[].record_id" → that key of each record. */
export function values_at(value: unknown, path: string): unknown[] {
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
