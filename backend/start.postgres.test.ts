import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, describe, expect, test } from 'vitest';
import { at_the_end } from '#e2e/at-the-end.ts';
import { run_backend_command, start_backend_command } from '#e2e/backend-command.ts';
import { free_port, obtain_peer } from '#e2e/peers/peer.ts';
import {
  type Cluster,
  create_database,
  open_cluster,
  POSTGRES,
  postgres_program,
  run_sql,
} from '#e2e/peers/postgres.ts';
import { add_document, identity_of } from '#e2e/sample-library.ts';
import { open_firm } from '#e2e/test-backend.ts';
import { is_server_missing } from '#e2e/test-data.ts';
import { open_data_folder } from './database/data-folder.ts';
import { StartError } from './database/start-error.ts';

let cluster: Cluster;
let database_url: string;
let data_folder: string;

function new_folder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'zelu-serveur-'));
  at_the_end(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

const open = (folder: string, database_url: string) =>
  open_data_folder(folder, { database_url, declarations: { cells: new Map(), reads: new Map() } });
const url_with = (change: Partial<URL>) => Object.assign(new URL(database_url), change).href;

// These tests stop the server and change its roles, so they have a cluster of their own.
describe.skipIf(is_server_missing || !obtain_peer(POSTGRES))('on a PostgreSQL server', () => {
  beforeAll(async () => {
    cluster = await open_cluster();
    at_the_end(() => cluster.close());
    database_url = await create_database(cluster.url);
    data_folder = new_folder();
  });

  test('without its roles the owner creates nothing; once given them, three processes start together', async () => {
    await run_sql(cluster.superuser_url, 'alter role zelu nocreaterole');
    await expect(open(new_folder(), database_url)).rejects.toThrow(/Il manque un droit/);
    expect(await run_sql(database_url, `select from pg_tables where schemaname = 'public'`)).toEqual([]);

    const roles = ['authenticated', 'zelu_writer', 'zelu_looker'];
    await run_sql(cluster.superuser_url, roles.map((role) => `create role ${role} role zelu`).join(';'));
    const opened = await Promise.all([1, 2, 3].map(() => open(data_folder, database_url)));
    for (const data of opened) await data.close();
    expect(new Set(opened.map(({ secrets }) => secrets.sign('test', ''))).size).toBe(1);
  });

  test('a start that can’t succeed says why, without the password, and changes nothing', async () => {
    await run_sql(cluster.url, `create database ascii template template0 lc_ctype 'C'`);
    const empty_url = await create_database(cluster.url);
    const [other_key, no_key, with_files, embedded] = [new_folder(), new_folder(), new_folder(), new_folder()];
    writeFileSync(join(other_key, 'cle-maitresse'), randomBytes(32));
    mkdirSync(join(with_files, 'fichiers'));
    mkdirSync(join(embedded, 'base'));
    const marks = () => run_sql(database_url, 'select * from schema_files order by name');
    const marks_before = await marks();
    const { password } = new URL(database_url);

    for (const [folder, url, sentence] of [
      [data_folder, url_with({ password: `${password}x` }), /refuse le rôle ou le mot de passe/],
      [data_folder, url_with({ pathname: 'absente' }), /n’existe pas/],
      [data_folder, url_with({ search: 'sslmode=verify-full' }), /n’offre pas de connexion chiffrée/],
      [data_folder, url_with({ pathname: 'ascii' }), /lc_ctype « C.UTF-8 »/],
      [data_folder, url_with({ pathname: 'postgres' }), /Il manque un droit/],
      [data_folder, `postgres://zelu:12/${password}@127.0.0.1/zelu`, /doit avoir la forme/],
      [data_folder, '', /indiquez ZELU_DATABASE_URL/],
      [other_key, database_url, /n’est pas celle de cette base/],
      [no_key, database_url, /cle-maitresse manque/],
      [with_files, empty_url, /contient des fichiers, mais la base .* est vide/],
      [embedded, empty_url, /base de données embarquée/],
    ] as const) {
      const error = await open(folder, url).catch((error: unknown) => error);
      expect(error).toBeInstanceOf(StartError);
      expect(String(error)).toMatch(sentence);
      expect(String(error)).not.toContain(password);
    }
    expect(await marks()).toEqual(marks_before);
    expect(readdirSync(no_key)).toEqual([]);

    const away_url = url_with({ port: String(await free_port()) });
    const away = run_backend_command({ ZELU_DATA: data_folder, ZELU_DATABASE_URL: away_url });
    expect(await away.ended).toEqual([1, null]);
    expect(away.errors).toMatch(/^Le serveur PostgreSQL de 127.0.0.1:\d+\/\w+ est injoignable .*\n$/);
  });

  test('when the server crashes, calls fail cleanly; when it is back, everything goes on', async () => {
    const backend = await start_backend_command({ ZELU_DATA: data_folder, ZELU_DATABASE_URL: database_url });
    const client = await open_firm({ origin: backend.origin, data_folder }, 'Cabinet', 'anne@cabinet.fr');
    const status_of = async (path: string, body: object) =>
      (await client.functions.invoke(path, { body })).response?.status;
    const write = (label: string) => status_of('classement/create-category', { label, description: '' });
    const read = () => status_of('settings-read/team', {});
    const health = async () => (await fetch(`${backend.origin}/auth/v1/health`)).status;
    expect([await write('Avant'), await read(), await health()]).toEqual([200, 200, 200]);

    // A second process holds the firm's lock, so that this write is in its transaction when the server goes.
    const data = await open(data_folder, database_url);
    at_the_end(() => data.close());
    const firm = await identity_of(client);
    let cut_short: Promise<number | undefined> | undefined;
    const holding = data.database.as_system(firm, async (tx) => {
      cut_short = write('Pendant');
      await expect.poll(() => tx.rows('select from pg_locks where not granted')).toHaveLength(1);
      await cluster.crash();
    });
    await expect(holding).rejects.toThrow('unavailable');
    expect([await cut_short, await write('Pendant'), await read(), await health()]).toEqual([503, 503, 503, 503]);

    await cluster.crash(); // Waits until it has stopped.
    await cluster.start();
    await expect.poll(health).toBe(200);
    await expect.poll(read).toBe(200);
    await expect.poll(() => write('Après')).toBe(200);
    const labels = await run_sql(
      database_url,
      `select label from taxonomie_categories where source = 'custom' order by 1`,
    );
    expect(labels).toEqual([{ label: 'Après' }, { label: 'Avant' }]);
    expect(backend.output + backend.errors).not.toContain(new URL(database_url).password);
  });

  test('a dump is restored by the owner alone, passages included, and opens with the same key', async () => {
    const data = await open(data_folder, database_url);
    const firm = await data.database.as_owner((tx) =>
      tx.one<{ company_id: string }>('select id as company_id from companies'),
    );
    await data.database.as_system(firm, (tx) => add_document(tx, { passages: ['Les loyers impayés'] }));
    await data.close();

    const [dump, restored_url] = [join(new_folder(), 'base.dump'), await create_database(cluster.url)];
    execFileSync(postgres_program('pg_dump'), ['--format=custom', '--file', dump, database_url]);
    execFileSync(postgres_program('pg_restore'), ['--single-transaction', '--dbname', restored_url, dump]);

    const restored = await open(data_folder, restored_url);
    const search = `select from passages_par_mots('loyer')`;
    const found = await restored.database.as_system(firm, (tx) => tx.rows(search)).finally(restored.close);
    expect(found).toHaveLength(1);
  });
});
