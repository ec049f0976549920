import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { open_data_folder } from '#backend/database/data-folder.ts';
import { obtain_peer } from './peers/peer.ts';
import { create_database, database_name, drop_database, open_cluster, POSTGRES } from './peers/postgres.ts';

/** A server, the name of a migrated database to copy, and the data folder that holds that database's key. */
export type TestServer = { url: string; template: string; data_folder: string };

declare module 'vitest' {
  interface ProvidedContext {
    /** Undefined outside the "postgres" project. */
    postgres: TestServer | 'missing' | undefined;
  }
}

/** Runs once before the tests of the "postgres" project: starts a cluster, unless `ZELU_TEST_DATABASE_URL` names one. */
export default async function setup(project: TestProject): Promise<(() => Promise<void>) | undefined> {
  const given_url = process.env['ZELU_TEST_DATABASE_URL'];
  if (!given_url && !obtain_peer(POSTGRES)) {
    project.provide('postgres', 'missing');
    return undefined;
  }
  const server = given_url
    ? { url: given_url, close: () => drop_database(given_url, database_url) }
    : await open_cluster();
  const database_url: string = await create_database(server.url);
  const data_folder = mkdtempSync(join(tmpdir(), 'zelu-cle-'));
  async function teardown() {
    await server.close();
    rmSync(data_folder, { recursive: true, force: true });
  }

  try {
    const declarations = { cells: new Map(), reads: new Map() };
    await (await open_data_folder(data_folder, { database_url, declarations })).close();
  } catch (error) {
    await teardown();
    throw error;
  }
  project.provide('postgres', { url: server.url, template: database_name(database_url), data_folder });
  return teardown;
}
