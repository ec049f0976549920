import { AsyncLocalStorage } from 'node:async_hooks';
import { randomUUID } from 'node:crypto';
import { writeSync } from 'node:fs';
import { PGlite, type Results } from '@electric-sql/pglite';
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm';
import { unaccent } from '@electric-sql/pglite/contrib/unaccent';
import { vector } from '@electric-sql/pglite-pgvector';
import type { Declarations } from './declarations.ts';
import { is_full_disk, watch_room } from './disk-room.ts';
import { DURABLE_START, DurableFolder, FAST_START } from './durable-folder.ts';
import { migrate } from './migrate.ts';
import { write_vocabulary } from './seed/write-vocabulary.ts';
import type { FirmTransaction, Identity, Member, Role, Transaction } from './transaction.ts';
import { keep_in_shape } from './upkeep.ts';

const DATE = 1082;
const TIMESTAMP_WITH_ZONE = 1184;
const NUMERIC = 1700;
const JSON_TYPES = [114, 3802];

/** Times and dates stay texts: JavaScript's own dates lose microseconds and shift days. */
const PARSERS = {
  [DATE]: (text: string) => text,
  [TIMESTAMP_WITH_ZONE]: (text: string) => `${text.replace(' ', 'T')}:00`,
  [NUMERIC]: Number,
};
/** A text given for a JSON column is a JSON text, not JSON written by hand. */
const SERIALIZERS = Object.fromEntries(JSON_TYPES.map((type) => [type, json_text]));

/** Half a character, left by cutting a text, becomes a replacement sign as in any other column; JSON columns refuse it. */
function json_text(value: unknown): string {
  const text = JSON.stringify(value);
  if (!text.includes('\\ud')) return text;
  return text.replace(/\\(?:ud[89a-f][0-9a-f]{2}|.)/g, (sign) => (sign.startsWith('\\ud') ? '\ufffd' : sign));
}

/** The database doesn't open; the message is the reason it gave. */
export class UnopenedDatabase extends Error {}

/** Why a person with a valid token may do nothing. */
export class AccessError extends Error {
  readonly reason: 'session_ended' | 'no_firm';
  constructor(reason: AccessError['reason']) {
    super(reason);
    this.reason = reason;
  }
}

export type Work<Tx, T> = (tx: Tx) => Promise<T>;

export type Database = {
  /** Sees everything: for sign-in, the start, and the choice of the next task. */
  as_owner<T>(work: Work<Transaction, T>): Promise<T>;
  /** Reads and writes the rows of the person's firm. */
  as_member<T>(member: Member, work: Work<FirmTransaction, T>): Promise<T>;
  /** Reads what may be read over REST. */
  as_reader<T>(member: Member, work: Work<FirmTransaction, T>): Promise<T>;
  /** What the application does by itself for a firm, perhaps on behalf of a person. */
  as_system<T>(task: SystemTask, work: Work<FirmTransaction, T>): Promise<T>;
  close(): Promise<void>;
};

export type SystemTask = { company_id: string; user_id?: string; run_id?: string };

export type DatabaseOptions = {
  declarations: Declarations;
  /** False leaves the writing to the system: faster, for databases that no one will miss. */
  durable?: boolean;
};

export async function open_database(folder: string, options: DatabaseOptions): Promise<Database> {
  const { declarations, durable = true } = options;
  const postgres = await create_postgres(folder, durable);
  try {
    await migrate(postgres);
    await write_vocabulary(postgres);
  } catch (error) {
    await postgres.close();
    throw error;
  }
  const stop_upkeep = keep_in_shape(postgres);
  const lacks_room = watch_room(folder);

  const running = new AsyncLocalStorage<{ is_open: boolean }>();

  async function transact<T>(work: Work<Transaction, T>): Promise<T> {
    if (running.getStore()?.is_open) throw new Error('a transaction inside another one would wait for ever');
    const scope = { is_open: true };
    const afterwards: (() => void)[] = [];
    const result = await postgres
      .transaction(async (raw) => {
        if (lacks_room()) await raw.exec('set transaction read only');
        const ask = <T>(sql: string, values?: unknown[]): Promise<Results<T>> => raw.query<T>(sql, values);
        return running.run(scope, () =>
          work({
            rows: async <T>(sql: string, values?: unknown[]) => (await ask<T>(sql, values)).rows,
            row: async <T>(sql: string, values?: unknown[]) => (await ask<T>(sql, values)).rows[0],
            run: async (sql, values) => (await ask(sql, values)).affectedRows ?? 0,
            after_commit: (step) => afterwards.push(step),
          }),
        );
      })
      .finally(() => {
        scope.is_open = false;
      });
    for (const step of afterwards) step();
    return result;
  }

  const for_firm = <T>(enter: Work<Transaction, Identity>, work: Work<FirmTransaction, T>) =>
    transact(async (tx) => work({ ...tx, identity: await enter(tx), audit_id: randomUUID(), declarations }));

  return {
    as_owner: transact,
    as_member: (member, work) => for_firm((tx) => enter_as_member(tx, member, 'zelu_writer'), work),
    as_reader: (member, work) => for_firm((tx) => enter_as_member(tx, member, 'authenticated'), work),
    as_system: (task, work) => for_firm((tx) => enter_as_system(tx, task), work),
    async close() {
      await stop_upkeep();
      await postgres.close();
    },
  };
}

async function create_postgres(folder: string, durable: boolean): Promise<PGlite> {
  const place = durable
    ? { fs: new DurableFolder(folder), startParams: DURABLE_START }
    : { dataDir: folder, startParams: FAST_START };
  const extensions = { vector, pg_trgm, unaccent };
  let is_open = false;
  let last_words = '';
  const onStderr = (line: string) => {
    const [, words] = /(?:^postgres:| (?:FATAL|PANIC):) +(.*)/.exec(line) ?? [];
    if (words !== undefined && is_open) end_process(words);
    last_words = words ?? last_words;
    return false;
  };
  try {
    const postgres = await PGlite.create({
      ...place,
      ...{ extensions, parsers: PARSERS, serializers: SERIALIZERS, onStderr },
    });
    is_open = true;
    return postgres;
  } catch (error) {
    throw last_words === '' ? error : new UnopenedDatabase(last_words);
  }
}

/** A database that has given up never answers again, and its next statement would keep this process busy for ever. */
function end_process(last_words: string): never {
  const reason = is_full_disk(last_words)
    ? 'le disque est plein : libérez de la place, puis relancez-le'
    : `sa base de données s’est interrompue (${last_words}) : relancez-le`;
  writeSync(2, `zelu s’arrête, car ${reason}. Ce qui était enregistré est gardé.\n`);
  process.exit(1);
}

async function enter_as_member(tx: Transaction, member: Member, database_role: string): Promise<Identity> {
  const { user_id, session_id, channel, credential } = member;
  const found = await tx.row<{ company_id: string | null; role: Role }>('select * from auth.enter($1, $2, $3, $4)', [
    ...[user_id, session_id],
    ...[channel, database_role],
  ]);
  if (!found) throw new AccessError('session_ended');
  if (!found.company_id) throw new AccessError('no_firm');
  return { company_id: found.company_id, role: found.role, user_id, channel, credential, run_id: null };
}

async function enter_as_system(tx: Transaction, { company_id, user_id, run_id }: SystemTask): Promise<Identity> {
  await tx.row(
    `select set_config('app.company', $1, true), set_config('app.user', $2, true), set_config('app.canal', 'system', true),
       set_config('role', 'zelu_writer', true)`,
    [company_id, user_id ?? ''],
  );
  return {
    company_id,
    user_id: user_id ?? null,
    role: null,
    channel: 'system',
    credential: null,
    run_id: run_id ?? null,
  };
}
