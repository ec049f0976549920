import { AsyncLocalStorage } from 'node:async_hooks';
import { randomUUID } from 'node:crypto';
import { limit_each } from '#contract/kit/in-turn.ts';
import type { Declarations } from './declarations.ts';
import type { Connection, Engine, Purpose, Statement } from './engine.ts';
import { type Json, keep_answers } from './kept-answers.ts';
import { migrate } from './migrate.ts';
import { purge_old_logs_daily } from './old-logs.ts';
import { create_marks_table } from './schema-marks.ts';
import { write_vocabulary } from './seed/write-vocabulary.ts';
import {
  type FirmTransaction,
  type Identity,
  type Member,
  make_transaction,
  type Role,
  type Transaction,
} from './transaction.ts';

/** Advisory locks. These take two integers and the firms' locks one bigint, so they never collide. */
const START_LOCK = 'select pg_advisory_xact_lock(1, 1)';
const OWNER_LOCK = 'select pg_advisory_xact_lock(1, 2)';

/** The data may be an older copy: what a page has read before this start is no basis for reading only the changes since. */
const NEW_HISTORY = `update revisions set depuis = now_or_after(revision) where domaine = 'fonds'`;

/** At once, of one person. Whoever asks for much would otherwise have everybody wait: the connections are few. */
const READS_OF_PERSON = 4;
/** At once, of one firm, on one connection fewer than there are: the other firms' reads are never all behind them. */
const READS_OF_FIRM = 5;

const DATABASE_ROLES = ['authenticated', 'zelu_writer', 'zelu_looker'] as const;
type DatabaseRole = (typeof DATABASE_ROLES)[number];

/** Thrown when a person has a valid token but no access. */
export class AccessError extends Error {
  readonly reason: 'session_ended' | 'no_firm';
  constructor(reason: AccessError['reason']) {
    super(reason);
    this.reason = reason;
  }
}

export type Work<Tx, T> = (tx: Tx) => Promise<T>;

/** A firm's writers take turns, so an operation can check and then write without locks of its own. */
export type Database = {
  /**
   * Sees everything: for sign-in, the start, and the choice of the next task. These transactions take turns with each
   * other but not with a firm's writers: read a firm's row `for update` before changing it.
   */
  as_owner<T>(work: Work<Transaction, T>): Promise<T>;
  /** Sees everything and takes no lock: for finding out whose credential a request carries. Must not write. */
  look_as_owner<T>(work: Work<Transaction, T>): Promise<T>;
  /** Reads and writes the rows of the person's firm, holding the firm's lock. */
  as_member<T>(member: Member, work: Work<FirmTransaction, T>): Promise<T>;
  /** Reads one snapshot of the person's firm without waiting for its writers. Can write the audit log only. */
  as_looker<T>(member: Member, work: Work<FirmTransaction, T>): Promise<T>;
  /**
   * Reads the rows of a statement as JSON, and the revision of the firm's library that they show. On a server, members
   * share an answer until there is another revision: the statement may read only what `list-revisions.sql` watches.
   */
  look_up(member: Member, statement: Statement): Promise<{ identity: Identity; json: Json; revision: string }>;
  /** Reads what may be read over REST, without waiting either. */
  as_reader<T>(member: Member, work: Work<FirmTransaction, T>): Promise<T>;
  /** A transaction for background work in one firm, optionally on behalf of a user. Holds the firm's lock. */
  as_system<T>(task: SystemTask, work: Work<FirmTransaction, T>): Promise<T>;
  /** False while the database server is away. */
  is_reachable(): Promise<boolean>;
  declarations: Declarations;
  close(): Promise<void>;
};

export type SystemTask = { company_id: string; user_id?: string; run_id?: string };

/**
 * Brings the database up to date and takes over the engine, which is closed on failure. `check` may refuse the start.
 * All of it is one transaction: a refused start changes nothing, and processes that start together wait for each other.
 */
export async function open_database(
  engine: Engine,
  declarations: Declarations,
  check: (connection: Connection) => Promise<void>,
): Promise<Database> {
  try {
    await engine.transaction('change', async (connection) => {
      await connection.query(START_LOCK);
      await create_marks_table(connection);
      await check(connection);
      await migrate(connection);
      await write_vocabulary(connection);
      await connection.exec(NEW_HISTORY);
      // Fails now, and not at the first request, if the owner may not take one of the roles.
      for (const role of DATABASE_ROLES) await connection.exec(`set local role ${role}`);
    });
  } catch (error) {
    await engine.close();
    throw error;
  }
  return database_on(engine, declarations);
}

function database_on(engine: Engine, declarations: Declarations): Database {
  const stop_forgetting = purge_old_logs_daily(engine);
  const running = new AsyncLocalStorage<{ is_open: boolean }>();

  /** Each person's firm as last seen. It only chooses the queue: rights and the lock come from the database. */
  const firm_of = new Map<string, string>();

  async function transact<T>(purpose: Purpose, work: Work<Transaction, T>, queue?: string): Promise<T> {
    if (running.getStore()?.is_open) throw new Error('a transaction inside another one would wait for ever');
    const scope = { is_open: true };
    const afterwards: (() => void)[] = [];
    const result = await engine
      .transaction(
        purpose,
        (connection) => running.run(scope, () => work(make_transaction(connection, afterwards))),
        queue,
      )
      .finally(() => {
        scope.is_open = false;
      });
    for (const step of afterwards) step();
    return result;
  }

  /** A writer names its firm's `queue`; a reader has none. */
  function for_firm<T>(enter: Work<Transaction, Identity>, work: Work<FirmTransaction, T>, queue?: string) {
    const in_firm = async (tx: Transaction) => {
      const identity = await enter(tx);
      if (identity.user_id) firm_of.set(identity.user_id, identity.company_id);
      const insert: Transaction['insert'] = (table, values, options) =>
        tx.insert(table, { company_id: identity.company_id, ...values }, options);
      return work({ ...tx, insert, identity, audit_id: randomUUID(), declarations });
    };
    return transact(queue === undefined ? 'look' : 'change', in_firm, queue);
  }
  const queue_of = ({ user_id }: Member) => firm_of.get(user_id) ?? user_id;
  const in_turn = limit_each(READS_OF_PERSON);
  const in_turn_of_firm = limit_each(READS_OF_FIRM);
  const read_as =
    (database_role: DatabaseRole): Database['as_looker'] =>
    (member, work) => {
      const read = () => for_firm((tx) => enter_as_member(tx, member, database_role), work);
      return in_turn(member.user_id, () => in_turn_of_firm(queue_of(member), read));
    };
  const as_looker = read_as('zelu_looker');

  const recall = keep_answers();
  const look_up: Database['look_up'] = async (member, statement) => {
    const { read_at_once } = engine;
    const listing = {
      sql: `select coalesce(json_agg(listed), '[]')::text as json,
              (select revision from revisions where domaine = 'fonds') as revision
            from (${statement.sql}) as listed`,
      values: statement.values,
    };
    if (!read_at_once) {
      return as_looker(member, async ({ identity, one }) => {
        const { json, revision } = await one<{ json: string; revision: unknown }>(listing.sql, listing.values);
        return { identity, json, revision: String(revision) };
      });
    }
    const entry = entry_of(member, 'zelu_looker');
    const [[entered] = []] = await read_at_once([{ ...entry, sql: with_revision(entry.sql) }]);
    const identity = identity_of(member, entered);
    const revision = String(entered?.['revision']);
    const json = await recall(identity.company_id, revision, statement, async () => {
      const read = () => read_at_once([entry, listing]);
      const [[entered_again] = [], [row] = []] = await in_turn(member.user_id, read);
      identity_of(member, entered_again);
      return String(row?.['json']);
    });
    return { identity, json, revision };
  };

  return {
    as_owner: (work) => transact('change', (tx) => tx.run(OWNER_LOCK).then(() => work(tx)), 'owner'),
    look_as_owner: (work) => transact('look', work),
    as_member: (member, work) => for_firm((tx) => enter_as_member(tx, member, 'zelu_writer'), work, queue_of(member)),
    as_looker,
    look_up,
    as_reader: read_as('authenticated'),
    as_system: (task, work) => for_firm((tx) => enter_as_system(tx, task), work, task.company_id),
    is_reachable: async () => (await engine.is_reachable?.()) ?? true,
    declarations,
    async close() {
      await stop_forgetting();
      await engine.close();
    },
  };
}

/** For "zelu_writer", `auth.enter` first waits for the firm's lock. */
async function enter_as_member(tx: Transaction, member: Member, database_role: DatabaseRole): Promise<Identity> {
  const { sql, values } = entry_of(member, database_role);
  return identity_of(member, await tx.row(sql, values));
}

const entry_of = ({ user_id, session_id, channel, page }: Member, database_role: DatabaseRole): Statement => ({
  sql: `select company_id, role, is_invited, is_recent_sign_in,
          set_config('app.page', $5, true) from auth.enter($1, $2, $3, $4)`,
  values: [user_id, session_id, channel, database_role, page ?? ''],
});

const with_revision = (entry: string) =>
  `select entered.*, revision
   from (${entry}) as entered left join revisions on revisions.company_id = entered.company_id and domaine = 'fonds'`;

type Entered = { company_id?: string | null; role?: Role; is_invited?: boolean; is_recent_sign_in?: boolean | null };

function identity_of(member: Member, entered: Entered | undefined): Identity {
  if (!entered) throw new AccessError('session_ended');
  const { user_id, channel, credential } = member;
  const { company_id, role = null, is_invited } = entered;
  if (!company_id) throw new AccessError('no_firm');
  const is_recent_sign_in = entered.is_recent_sign_in || member.is_recent_sign_in;
  return { company_id, role, is_invited, is_recent_sign_in, user_id, channel, credential, run_id: null };
}

async function enter_as_system(tx: Transaction, { company_id, user_id, run_id }: SystemTask): Promise<Identity> {
  await tx.row(
    `select auth.lock_firm($1), set_config('app.company', $1::text, true), set_config('app.user', $2, true),
       set_config('app.canal', 'system', true), set_config('role', 'zelu_writer', true)`,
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
