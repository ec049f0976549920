import { expect, test, vi } from 'vitest';
import { open_empty_engine } from '#e2e/test-data.ts';
import { FOREIGN_ID, fill_tables } from '../isolation/fill-firm.ts';
import type { Connection } from './engine.ts';
import { read_definitions, read_migrations, run_file } from './migrate.ts';
import { open_database } from './open.ts';
import { create_marks_table, write_mark } from './schema-marks.ts';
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
  const said = vi.spyOn(console, 'log').mockImplementation(() => {});
  const database = await open_database(engine, { cells: new Map(), reads: new Map() }, async () => {});
  expect(said.mock.calls).toEqual([[expect.stringContaining('met les données à jour')]]);
  said.mockRestore();
  expect(await database.as_owner((tx) => tx.row('select count(*) from documents'))).toEqual({ count: 1 });
  await database.close();
});

test('a first start doesn’t speak of an upgrade', async () => {
  const said = vi.spyOn(console, 'log');
  const check = (connection: Connection) => write_mark(connection, 'key', 'x');
  const database = await open_database(await open_empty_engine(), { cells: new Map(), reads: new Map() }, check);
  expect(said).not.toHaveBeenCalled();
  said.mockRestore();
  await database.close();
});

test('labels that hold marks of direction lose them, in views too, unless they would have a namesake', async () => {
  const engine = await open_empty_engine();
  await engine.transaction('change', create_marks_table);
  const before = read_migrations().filter(({ name }) => name < 'migrations/32');
  for (const file of before) await engine.transaction('change', (connection) => run_file(connection, file));
  await engine.transaction('change', async (connection) => {
    const tx = make_transaction(connection, []);
    await fill_tables(tx, FOREIGN_ID, `having attrelid::regclass::text in ('companies', 'auth.users', 'ui_views')`);
    await tx.run(`update ui_views set config = $1`, [{ value: ['Baux\u200e', 'Zoé & fils'] }]);
    for (const label of ['Baux\u200e', '\u202aActes\u202c', 'actes', 'عقد إيجار', '\u200e', '👩‍⚖️']) {
      await tx.run('insert into taxonomie_categories (company_id, label) values ($1, $2)', [FOREIGN_ID, label]);
      await tx.run(
        'insert into etiquettes (company_id, label, label_norm, forme) values ($1, $2, lower($2), lower($2))',
        [FOREIGN_ID, label],
      );
    }
  });
  const database = await open_database(engine, { cells: new Map(), reads: new Map() }, async () => {});
  const labels = ['Baux', '\u202aActes\u202c', 'actes', 'عقد إيجار', '\u200e', '👩‍⚖️'];
  await database.as_owner(async (tx) => {
    for (const table of ['taxonomie_categories', 'etiquettes']) {
      const rows = await tx.rows<{ label: string }>(`select label from ${table} where company_id = $1`, [FOREIGN_ID]);
      expect(rows.map(({ label }) => label).sort()).toEqual(labels.toSorted());
    }
    expect(await tx.row('select config from ui_views')).toEqual({ config: { value: ['Baux', 'Zoé & fils'] } });
  });
  await database.close();
});

test('passages, titles and tags that hold "travaux" are searched by their new terms', async () => {
  const engine = await open_empty_engine();
  await engine.transaction('change', create_marks_table);
  const files = [...read_migrations().filter(({ name }) => name < 'migrations/33'), ...read_definitions()];
  for (const file of files) await engine.transaction('change', (connection) => run_file(connection, file));
  await engine.transaction('change', async (connection) => {
    const tx = make_transaction(connection, []);
    await fill_tables(tx, FOREIGN_ID, `having attrelid::regclass::text = 'companies'`);
    await tx.run(`insert into documents (company_id, id, title) values ($1, $1, 'Travaux')`, [FOREIGN_ID]);
    await tx.run(
      `insert into documents_chunks (company_id, document_id, index_chunk, content, tokens)
       values ($1, $1, 0, 'Les travaux du toit', 4), ($1, $1, 1, 'Le travail de nuit', 4)`,
      [FOREIGN_ID],
    );
    await tx.run(
      `insert into etiquettes (company_id, label, label_norm, forme) values ($1, 'Travaux', 'travaux', 'travail')`,
      [FOREIGN_ID],
    );
    await tx.run('select compter_termes($1, array_agg(recherche), 1) from documents_chunks', [FOREIGN_ID]);
  });
  const database = await open_database(engine, { cells: new Map(), reads: new Map() }, async () => {});
  await database.as_owner(async (tx) => {
    expect(
      await tx.row(
        `select termes_du_titre = termes(title) as title, forme = forme_etiquette(label) as tag,
           (select bool_and(recherche = termes(entete || ' ' || content)) from documents_chunks) as passages
         from documents, etiquettes`,
      ),
    ).toEqual({ title: true, tag: true, passages: true });
    const counts = await tx.rows('select terme, passages from frequences order by 1');
    expect(counts).toEqual(
      await tx.rows(
        `select terme, count(*)::integer as passages
         from documents_chunks, unnest(tsvector_to_array(recherche) || ''::text) as terme group by 1 order by 1`,
      ),
    );
    expect(counts).toContainEqual({ terme: 'travail', passages: 1 });
  });
  await database.close();
});
