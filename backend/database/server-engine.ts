import postgres from 'postgres';
import { limit_each } from '#contract/kit/in-turn.ts';
import { JSON_TYPES, json_text, PARSERS } from './column-types.ts';
import {
  type Connection,
  DatabaseUnavailable,
  type Engine,
  error_code,
  type Purpose,
  type Statement,
} from './engine.ts';

/** Each purpose has its own pool, so that writers waiting for their firm's lock can't starve the readers. */
const POOL_SIZE: Record<Purpose, number> = { look: 6, change: 4 };
/** For `read_at_once`: many such reads share a connection, on which a transaction would wait for all of them. */
const SHARED_CONNECTIONS = 2;
const ISOLATION: Record<Purpose, string> = {
  look: 'isolation level repeatable read',
  change: 'isolation level read committed',
};

const CONNECT_TIMEOUT_SECONDS = 10;
/** The driver would otherwise wait up to 20 seconds before noticing that a restarted server is back. */
const RECONNECT_SECONDS = 0.5;
const CLOSE_TIMEOUT_SECONDS = 5;

/**
 * A machine that loses its power leaves its transaction open on the server, whose locks would hold everybody for hours.
 * No transaction waits for anything but the database, so that one which says nothing for a minute is dead.
 */
const LIMITS_OF_A_DEAD_CLIENT = {
  idle_in_transaction_session_timeout: 60_000,
  tcp_keepalives_idle: 30,
  tcp_keepalives_interval: 10,
  tcp_keepalives_count: 3,
};

/** A connection that was lost, or that the server ended: it is shutting down, or heard nothing for too long. */
const BROKEN_CONNECTION = /^(CONNECTION_|ECONNRESET$|EPIPE$|ETIMEDOUT$|08|57P0|25P03$)/;
/** The server opens no connection: a wrong password, no such database, or too many connections. */
const REFUSED_CONNECTION = /^(28|3D|53)/;

const TYPES = Object.fromEntries([
  ...Object.entries(PARSERS).map(([id, parse]) => [
    id,
    { to: Number(id), from: [Number(id)], parse, serialize: scalar_text },
  ]),
  ...JSON_TYPES.map((id) => [id, { to: id, from: [id], parse: JSON.parse, serialize: json_text }]),
]);

function scalar_text(value: unknown): string {
  return value instanceof Date ? value.toISOString() : String(value);
}

/** A PostgreSQL server. Connections are opened when needed, and again after the server has restarted. */
export function open_server_engine(url: string): Engine {
  const pools = { look: open_pool(url, POOL_SIZE.look), change: open_pool(url, POOL_SIZE.change) };
  const shared = open_pool(url, SHARED_CONNECTIONS);
  const in_turn = limit_each(1);

  async function transact<T>(purpose: Purpose, work: (connection: Connection) => Promise<T>): Promise<T> {
    let has_begun = false;
    try {
      // Wrapped, because the driver would await the items of a result that is an array.
      const { result } = await pools[purpose].begin(ISOLATION[purpose], async (sql) => {
        has_begun = true;
        return { result: await work(connection_of(sql)) };
      });
      return result;
    } catch (error) {
      const code = error_code(error);
      throw !has_begun || BROKEN_CONNECTION.test(code) ? new DatabaseUnavailable(code) : error;
    }
  }

  async function read_at_once(statements: Statement[]): Promise<Record<string, unknown>[][]> {
    try {
      return await shared.batch(statements.map(({ sql, values }) => prepared(shared, sql, values)));
    } catch (error) {
      const code = error_code(error);
      const is_answer = error instanceof postgres.PostgresError && !REFUSED_CONNECTION.test(code);
      throw is_answer && !BROKEN_CONNECTION.test(code) ? error : new DatabaseUnavailable(code);
    }
  }

  return {
    read_at_once,
    transaction: (purpose, work, queue) =>
      queue === undefined ? transact(purpose, work) : in_turn(queue, () => transact(purpose, work)),
    is_reachable: () =>
      pools.look`select`.then(
        () => true,
        () => false,
      ),
    async close() {
      await Promise.all([shared, ...Object.values(pools)].map((pool) => pool.end({ timeout: CLOSE_TIMEOUT_SECONDS })));
    },
  };
}

function open_pool(url: string, max: number) {
  return postgres(url, {
    max,
    types: TYPES,
    transform: { undefined: null },
    connect_timeout: CONNECT_TIMEOUT_SECONDS,
    backoff: () => RECONNECT_SECONDS,
    onnotice: () => {},
    // The same settings as the embedded engine, whatever the server's defaults are.
    connection: {
      application_name: 'zelu',
      TimeZone: 'UTC',
      DateStyle: 'ISO',
      search_path: 'public',
      jit: 'off',
      ...LIMITS_OF_A_DEAD_CLIENT,
    },
  });
}

function prepared<T = Record<string, unknown>>(
  sql: postgres.Sql | postgres.TransactionSql,
  text: string,
  values: unknown[],
) {
  // The server tells the type of each parameter, and the driver encodes any value for it.
  const parameters = values as postgres.ParameterOrJSON<never>[];
  return sql.unsafe<(T & object)[]>(text, parameters, { prepare: true, simple: false });
}

function connection_of(sql: postgres.TransactionSql): Connection {
  return {
    async query<T>(text: string, values: unknown[] = []) {
      const result = await prepared<T>(sql, text, values);
      return { rows: [...result], count: result.count ?? 0 };
    },
    async exec(text) {
      await sql.unsafe(text);
    },
  };
}
