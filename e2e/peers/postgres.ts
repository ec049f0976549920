import { type ChildProcess, execFile, execFileSync, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';
import postgres from 'postgres';
import { free_port, type Peer, until_ready } from './peer.ts';

const OLDEST_VERSION = 15;
const DEBIAN_VERSIONS = '/usr/lib/postgresql';

/** The folder of the server's programs. The oldest supported version is preferred, since it refuses newer SQL. */
function programs_folder(): string | undefined {
  const versions = existsSync(DEBIAN_VERSIONS) ? readdirSync(DEBIAN_VERSIONS).sort() : [];
  const folders = [
    ...versions.map((version) => join(DEBIAN_VERSIONS, version, 'bin')),
    ...(process.env['PATH'] ?? '').split(delimiter),
  ];
  return folders.find((folder) => {
    if (!existsSync(join(folder, 'initdb'))) return false;
    const version = execFileSync(join(folder, 'initdb'), ['--version'], { encoding: 'utf8' });
    return Number(/\d+/.exec(version)?.[0]) >= OLDEST_VERSION;
  });
}

export const POSTGRES: Peer = {
  name: `PostgreSQL ${OLDEST_VERSION} ou plus récent`,
  packages: ['postgresql'],
  is_installed: () => programs_folder() !== undefined,
};

/** The path of one of the server's programs, such as "pg_dump". */
export const postgres_program = (name: string) => join(programs_folder() ?? '', name);

export type Cluster = {
  /** Signs in as "zelu", which may create databases and roles but is no superuser. */
  url: string;
  superuser_url: string;
  /** Stops as in a crash, without ending its connections in good order. */
  crash(): Promise<void>;
  /** Starts again, on the same port. */
  start(): Promise<void>;
  /** Stops and deletes it. */
  close(): Promise<void>;
};

/** A PostgreSQL server in a temporary folder. Its defaults differ from ours on purpose: time zone and date style. */
export async function open_cluster({ durable = false } = {}): Promise<Cluster> {
  const folder = mkdtempSync(join(tmpdir(), 'zelu-postgres-'));
  const password = randomBytes(12).toString('hex');
  const password_file = join(folder, 'password');
  writeFileSync(password_file, password);
  const account = { ...unprivileged_account(), cwd: folder };
  if (account.uid !== undefined) for (const path of [folder, password_file]) chownSync(path, account.uid, -1);

  const data = join(folder, 'data');
  const init = ['-U', 'postgres', '--pwfile', password_file, '-A', 'scram-sha-256', '-E', 'UTF8', '--no-locale', '-N'];
  await promisify(execFile)(postgres_program('initdb'), [...init, data], account);

  const port = await free_port();
  const settings = Object.entries({
    port,
    listen_addresses: '127.0.0.1',
    unix_socket_directories: '',
    max_connections: 300,
    fsync: durable ? 'on' : 'off',
    timezone: 'Europe/Paris',
    datestyle: 'sql,dmy',
  }).flatMap(([name, value]) => ['-c', `${name}=${value}`]);
  const url_of = (role: string) => `postgres://${role}:${password}@127.0.0.1:${port}/postgres`;

  let server: ChildProcess | undefined;
  const kill = () => server?.kill('SIGQUIT');
  process.once('exit', kill);
  async function start() {
    server = spawn(postgres_program('postgres'), ['-D', data, ...settings], { ...account, stdio: 'ignore' });
    await until_ready(() => run_sql(url_of('postgres'), 'select'));
  }
  async function crash() {
    if (server?.exitCode === null && server.signalCode === null && kill()) await once(server, 'exit');
  }

  await start();
  await run_sql(
    url_of('postgres'),
    `create role zelu login createdb createrole password '${password}';
     grant set on parameter session_replication_role to zelu`,
  );
  return {
    url: url_of('zelu'),
    superuser_url: url_of('postgres'),
    crash,
    start,
    async close() {
      process.off('exit', kill);
      await crash();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** PostgreSQL refuses to run as root. */
function unprivileged_account(): { uid?: number; gid?: number } {
  if (process.getuid?.() !== 0) return {};
  const id = (option: string) => Number(execFileSync('id', [option, 'nobody'], { encoding: 'utf8' }));
  return { uid: id('-u'), gid: id('-g') };
}

/** Runs a script on a connection of its own. */
export async function run_sql(url: string, script: string): Promise<Record<string, unknown>[]> {
  const sql = postgres(url, { max: 1, onnotice: () => {} });
  try {
    return [...(await sql.unsafe(script))];
  } finally {
    await sql.end();
  }
}

export const database_name = (url: string) => new URL(url).pathname.slice(1);

/** Creates a database on the server of `url`, empty or as a copy of the database `template`. Returns its URL. */
export async function create_database(url: string, template = 'template0'): Promise<string> {
  const name = `zelu_test_${randomBytes(6).toString('hex')}`;
  await run_sql(url, `create database ${name} template ${template} encoding 'UTF8' lc_collate 'C' lc_ctype 'C.UTF-8'`);
  return Object.assign(new URL(url), { pathname: name }).href;
}

export async function drop_database(url: string, database_url: string): Promise<void> {
  await run_sql(url, `drop database ${database_name(database_url)}`);
}
