import { expect, test } from 'vitest';
import { open_empty_engine } from '#e2e/test-data.ts';
import { FOREIGN_ID, fill_tables } from '../isolation/fill-firm.ts';
import { read_definitions, read_migrations, run_file } from './migrate.ts';
import { open_database } from './open.ts';
import { create_marks_table } from './schema-marks.ts';
import { make_transaction } from './transaction.ts';

test('each migration upgrades tables that hold rows, the newest as a start does', async () => {
  const engine = await open_empty_engine();
  await engine.transaction('change', create_marks_table);
  for (const migration of read_migrations().slice(0, -1)) {
    await engine.transaction('change', async (connection) => {
      await run_file(connection, migration);
      await fill_tables(make_transaction(connection, []), FOREIGN_ID);
    });
  }
  // The newest meets the triggers and policies of an installation in use, except those that are made for it.
  for (const definition of read_definitions()) {
    await engine.transaction('change', (connection) => run_file(connection, definition)).catch(() => undefined);
  }
  const database = await open_database(engine, { cells: new Map(), reads: new Map() }, async () => {});
  expect(await database.as_owner((tx) => tx.row('select count(*) from documents'))).toEqual({ count: 1 });
  await database.close();
});
