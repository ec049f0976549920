/** One database connection, for the length of a transaction. */
export type Connection = {
  /** Runs one statement. `count` is the number of rows that it changed. */
  query<T = Record<string, unknown>>(sql: string, values?: unknown[]): Promise<{ rows: T[]; count: number }>;
  /** Runs a script of several statements, without values. */
  exec(sql: string): Promise<void>;
};

/** "look" reads one snapshot and never waits for a writer. "change" sees each commit as soon as it happens. */
export type Purpose = 'look' | 'change';

export type Statement = { sql: string; values: unknown[] };

/** What the back end needs from a database: the embedded one, or a PostgreSQL server. */
export type Engine = {
  /**
   * Commits when `work` resolves, rolls back when it throws. Transactions that will take the same lock name the same
   * `queue`, so that they don't each hold a connection while they wait for it.
   */
  transaction<T>(purpose: Purpose, work: (connection: Connection) => Promise<T>, queue?: string): Promise<T>;
  /**
   * Runs statements that only read in one transaction and one round trip, and returns the rows of each. Only for a
   * database in another process, where each round trip costs more than a small read.
   */
  read_at_once?(statements: Statement[]): Promise<Record<string, unknown>[][]>;
  /** Only for a database that can be away while this process runs. */
  is_reachable?(): Promise<boolean>;
  close(): Promise<void>;
};

/** The database server can't be reached, or the connection broke. `code` is that of the driver or of the server. */
export class DatabaseUnavailable extends Error {
  readonly code: string;
  constructor(code: string) {
    super(`the database server is unavailable (${code})`);
    this.code = code;
  }
}

/** The code of a database or system error, or an empty string. */
export const error_code = (error: unknown) => (error instanceof Error && 'code' in error ? String(error.code) : '');

/** The embedded database failed to open; the message is its own. */
export class UnopenedDatabase extends Error {}
