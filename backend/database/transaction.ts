import type { Declarations } from './declarations.ts';

export type Channel = 'app' | 'api' | 'mcp' | 'system';
export type Role = 'admin' | 'membre';

/** The signed-in person of a request, as its access token or its credential names them. */
export type Member = {
  user_id: string;
  channel: Exclude<Channel, 'system'>;
  /** Null for a credential; otherwise the access counts only as long as the session does. */
  session_id: string | null;
  credential: string | null;
};

/** For whom a transaction reads and writes. Read from the database at its beginning, never from a request. */
export type Identity = {
  company_id: string;
  user_id: string | null;
  role: Role | null;
  channel: Channel;
  credential: string | null;
  run_id: string | null;
};

/**
 * One short transaction on the only connection: everybody else waits for it. Never wait for a model, a file or the
 * network inside. A failed statement spoils it: write `on conflict` rather than catching errors.
 */
export type Transaction = {
  rows<T = Record<string, unknown>>(sql: string, values?: unknown[]): Promise<T[]>;
  row<T = Record<string, unknown>>(sql: string, values?: unknown[]): Promise<T | undefined>;
  /** How many rows the statement has changed. */
  run(sql: string, values?: unknown[]): Promise<number>;
  /** Work that must not happen unless the changes stay, such as waking the worker. */
  after_commit(work: () => void): void;
};

/** Sees and changes the rows of one firm only. */
export type FirmTransaction = Transaction & {
  identity: Identity;
  /** The id of the line that the journal gets for this transaction; cell events point to it. */
  audit_id: string;
  declarations: Declarations;
};
