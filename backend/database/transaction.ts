import type { Declarations } from './declarations.ts';
import type { Connection } from './engine.ts';

export type Channel = 'app' | 'api' | 'mcp' | 'system';
export type Role = 'admin' | 'membre';

/** The caller of a request, from its access token or credential. */
export type Member = {
  user_id: string;
  channel: Exclude<Channel, 'system'>;
  /** Null for an API credential. Otherwise access ends when this session does. */
  session_id: string | null;
  credential: string | null;
  /** The open window that sends the request, if it says so: it needn't be told of its own changes. */
  page?: string;
  /** For what the back end itself does as a member, such as filling the demonstration. No request sets it. */
  is_recent_sign_in?: true;
};

/** The user and firm of a transaction. Read from the database when it begins, never from the request. */
export type Identity = {
  company_id: string;
  user_id: string | null;
  role: Role | null;
  channel: Channel;
  credential: string | null;
  run_id: string | null;
  /** The person came by the link of an invitation and has not chosen a password yet. */
  is_invited?: boolean;
  /** The person signed in during the last half hour. Never true of an assistant, which has no session. */
  is_recent_sign_in?: boolean;
};

/**
 * One short transaction. The firm's other writers wait for it (on the embedded engine, everybody does), so never wait
 * for a model, a file or the network inside. A failed statement aborts it: use `on conflict` rather than catching
 * errors.
 */
export type Transaction = {
  rows<T = Record<string, unknown>>(sql: string, values?: unknown[]): Promise<T[]>;
  row<T = Record<string, unknown>>(sql: string, values?: unknown[]): Promise<T | undefined>;
  /** The first row of a statement that always returns one. No row is a bug, and throws. */
  one<T = Record<string, unknown>>(sql: string, values?: unknown[]): Promise<T>;
  /**
   * Inserts one row and returns it. Undefined values take the column's default. A firm's transaction adds `company_id`.
   */
  insert<T = { id: string }>(table: string, values: Record<string, unknown>, options?: InsertOptions): Promise<T>;
  /** Returns the number of rows changed. */
  run(sql: string, values?: unknown[]): Promise<number>;
  /** Runs `work` only if the transaction commits, for instance to wake the worker. */
  after_commit(work: () => void): void;
};

type InsertOptions = {
  /** The columns to return; all by default. */
  returning?: string;
  /** What follows `on conflict`. It must be a `do update`, so that there is a row to return. */
  on_conflict?: string;
};

/** Sees and changes the rows of one firm only. */
export type FirmTransaction = Transaction & {
  identity: Identity;
  /** The id of this transaction's audit log line; cell events refer to it. */
  audit_id: string;
  declarations: Declarations;
};

/** Guards a name that is written into SQL. */
export function identifier(name: string): string {
  if (!/^[a-z_][a-z0-9_]*$/.test(name)) throw new Error(`${name} is not a valid SQL name`);
  return name;
}

/** The methods of a transaction over a connection. Work given to `after_commit` is collected in `afterwards`. */
export function make_transaction(connection: Connection, afterwards: (() => void)[]): Transaction {
  const rows = async <T>(sql: string, values?: unknown[]) => (await connection.query<T>(sql, values)).rows;

  async function one<T>(sql: string, values?: unknown[]): Promise<T> {
    const [row] = await rows<T>(sql, values);
    if (row === undefined) throw new Error(`no row came from: ${sql}`);
    return row;
  }

  return {
    rows,
    row: async <T>(sql: string, values?: unknown[]) => (await rows<T>(sql, values))[0],
    one,
    insert(table, values, { returning = '*', on_conflict } = {}) {
      const given = Object.entries(values).filter(([, value]) => value !== undefined);
      const columns = given.map(([name]) => identifier(name));
      const places = given.map((_, index) => `$${index + 1}`);
      const conflict = on_conflict === undefined ? '' : `on conflict ${on_conflict}`;
      return one(
        `insert into ${table} (${columns.join(', ')}) values (${places.join(', ')}) ${conflict} returning ${returning}`,
        given.map(([, value]) => value),
      );
    },
    run: async (sql, values) => (await connection.query(sql, values)).count,
    after_commit: (step) => afterwards.push(step),
  };
}
