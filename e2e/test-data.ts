import { constants, cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, inject } from 'vitest';
import type { Engine } from '#backend/database/engine.ts';
import { open_server_engine } from '#backend/database/server-engine.ts';
import { at_the_end } from './at-the-end.ts';
import { make_data_template } from './database-template.ts';
import { create_database, drop_database } from './peers/postgres.ts';
import type { TestServer } from './postgres-setup.ts';

const server: TestServer | 'missing' | undefined = inject('postgres');

/** True in the "postgres" project on a machine without PostgreSQL. Its tests are skipped. */
export const is_server_missing = server === 'missing';

if (is_server_missing) beforeEach(({ skip }) => skip());

export type TestData = { data_folder: string; database_url?: string };

/**
 * A data folder with an empty, migrated database, deleted when the test file ends. The database is embedded, or on the
 * server in the "postgres" project.
 */
export async function make_test_data(): Promise<TestData> {
  const data_folder = mkdtempSync(join(tmpdir(), 'zelu-test-'));
  at_the_end(() => rmSync(data_folder, { recursive: true, force: true }));
  const is_embedded = server === undefined || server === 'missing';
  const template = is_embedded ? await make_data_template() : server.data_folder;
  cpSync(template, data_folder, { recursive: true, mode: constants.COPYFILE_FICLONE });
  if (is_embedded) return { data_folder };

  const database_url = await create_database(server.url, server.template);
  at_the_end(() => drop_database(server.url, database_url));
  return { data_folder, database_url };
}

/** A database without any table, deleted when the test file ends. */
export async function open_empty_engine(): Promise<Engine> {
  if (server !== undefined && server !== 'missing') {
    const database_url = await create_database(server.url);
    at_the_end(() => drop_database(server.url, database_url));
    return open_server_engine(database_url);
  }
  const folder = mkdtempSync(join(tmpdir(), 'zelu-test-'));
  at_the_end(() => rmSync(folder, { recursive: true, force: true }));
  const { open_embedded_engine } = await import('#backend/database/embedded-engine.ts');
  return open_embedded_engine(join(folder, 'base'), false);
}
