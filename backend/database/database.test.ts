import { beforeAll, expect, test } from 'vitest';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import type { Declarations } from './declarations.ts';
import { PURGE_OLD_LOGS } from './old-logs.ts';
import type { FirmTransaction } from './transaction.ts';
import { ecrire, inserer, journaliser } from './write.ts';

let backend: TestBackend;
let company_id: string;
let user_id: string;

beforeAll(async () => {
  backend = await open_test_backend();
  const { data } = await (await open_firm(backend, 'Cabinet', 'anne@cabinet.fr')).auth.getUser();
  user_id = data.user?.id ?? '';
  company_id = data.user?.app_metadata['company_id'];
});

test.each([
  ['loyer', 'Les loyers impayés'],
  ['LOYERS IMPAYES', 'Un loyer impayé'],
  ['bail', 'des baux commerciaux'],
  ['travaux', 'les Travaux de toiture'],
  ['bureaux', 'le bureau du greffe'],
  ['tribunal', 'les tribunaux judiciaires'],
  ['mois', 'trois mois'],
  ['L1234-5', 'l’article L. 1234-5'],
  ['r. 1455‑5-1', 'art. R1455-5-1'],
  ['quel est le délai ?', 'un délai'],
  ['été', 'congés d’été'],
  ['époux', 'l’epoux défendeur'],
  ['15/12/2026', 'signé le 15 décembre 2026'],
  ['2026-12-15', 'signé le 15.12.2026'],
  ['15 decembre 2026', 'signé le 2026-12-15'],
  ['1er mars', 'signé le 01/03/2026.'],
  ['01/08/2026', 'à compter du 1er août 2026'],
  ['15 déc. 2026', 'signé le 15/12/2026'],
  ['1er juillet 2024', 'signé le 1 juil. 2024'],
  ['1/3/24', 'signé le 1er mars 2024'],
  ['3 mai 1998', 'né le 03/05/98'],
  ['28931,22', 'la somme de 28 931,22 €'],
  ['28931.22', 'la somme de 28\u202f931,22 €'],
  ['28 931,22', 'la somme de 28.931,22 €'],
  ['1250000 €', 'un prix de 1 250 000 euros'],
  ['1 250 000', 'un prix de 1.250.000 euros'],
  ['250,00', 'Facture 118 250,00 €'],
  ['812445903', 'RCS Rennes 812 445 903'],
  ['28 931,22', 'la somme de -28931.22'],
  ['L. 1221-19', 'article L. 1221.19, 250 000 €'],
  ['2589', 'un solde de 2 589 €'],
  ['« 2589 » ?', 'un solde de 2 589 €'],
  ['2.589', 'un solde de 2 589 €'],
  ['1118,40', 'total EUR 1.118,40'],
  ['88,20', 'total: 88.20 EUR'],
  ['88.20', 'un avoir de 88,20 €'],
])('a search for %j finds %j', async (question, text) => {
  const sql = `select termes($2) @@ tous_les_mots($1) as is_found`;
  expect(await backend.database.as_owner((tx) => tx.row(sql, [question, text]))).toEqual({ is_found: true });
});

test.each([
  ['88,20', 'un avoir de (88,20)', true],
  ['88,20', '88 ramettes à 20 €', false],
  ['le loyer de 12500 €', 'loyer : 12 500,00', true],
  ['le loyer de 12500 €', '12 lots, 500 €', false],
  ['article 1240 du code civil, bail de 2024', 'une faute', null],
])('passages are told apart by the amount in %j: %j', async (question, text, expected) => {
  const sql = 'select termes($2) @@ montants_demandes($1) as is_same';
  expect(await backend.database.as_owner((tx) => tx.row(sql, [question, text]))).toEqual({ is_same: expected });
});

test('a question without words asks for nothing', async () => {
  const sql = `select tous_les_mots('?') as query, (select count(*) from passages_par_mots('?', exige_tous => true)) as hits`;
  expect(await backend.database.as_owner((tx) => tx.row(sql))).toEqual({ query: null, hits: 0 });
});

test('a search for "travaux" leaves work contracts out', async () => {
  const sql = `select termes('un contrat de travail') @@ tous_les_mots('travaux') as is_found`;
  expect(await backend.database.as_owner((tx) => tx.row(sql))).toEqual({ is_found: false });
});

test('values come back as they were given', async () => {
  const sql = `select $1::timestamptz as time, $2::date as day, $3::jsonb as json, $4::text[] as list, $5::numeric as number`;
  const given = ['2026-03-01T10:00:00.123456+00:00', '2026-03-01', '{"a":1}', ['a,"b', 'c d'], 0.1];
  const row = await backend.database.as_owner((tx) => tx.row(sql, given));
  expect(Object.values(row ?? {})).toEqual(given);
});

test('half a character, as cutting a text leaves it, can be kept in every column', async () => {
  const sql = 'select $1::text as text, $2::jsonb as json';
  const row = await backend.database.as_owner((tx) => tx.row(sql, ['a\ud83d', { 'b\\ud83d': '\\\ud83d' }]));
  expect(row).toEqual({ text: 'a\ufffd', json: { 'b\\ud83d': '\\\ufffd' } });
});

test('old log entries are deleted, but not because the clock went wrong', async () => {
  const forget = async () => {
    await backend.database.as_owner(async (tx) => {
      for (const statement of PURGE_OLD_LOGS) await tx.run(statement);
    });
    const lines = await backend.database.as_owner((tx) =>
      tx.rows<{ code: string }>(
        `select action_code as code from action_audit_log where action_code like 'il y a%' order by 1`,
      ),
    );
    return lines.map(({ code }) => code);
  };
  const add = (code: string, age: string, lecture: boolean) =>
    backend.database.as_owner((tx) =>
      tx.run(
        `insert into action_audit_log (company_id, canal, action_code, lecture, created_at)
         values ($1, 'app', $2, $3, now() - $4::interval)`,
        [company_id, code, lecture, age],
      ),
    );
  await add('il y a 13 mois, lu', '13 months', true);
  await add('il y a 13 mois, écrit', '13 months', false);
  await add('il y a 6 ans, écrit', '6 years', false);
  expect(await forget()).toHaveLength(3);
  await add('il y a 2 jours, lu', '2 days', true);
  expect(await forget()).toEqual(['il y a 13 mois, écrit', 'il y a 2 jours, lu']);
});

test('a transaction inside a transaction is an error, not an endless wait', async () => {
  const { database } = backend;
  const nested = database.as_owner(() => database.as_owner(async () => 1));
  await expect(nested).rejects.toThrow('inside another one');
  expect(await database.as_owner(async () => 2)).toBe(2);
});

const declarations: Declarations = {
  reads: new Map(),
  cells: new Map([
    [
      'documents',
      {
        id: '00000000-0000-4000-8000-000000000001',
        fields: [
          { id: '00000000-0000-4000-8000-00000000000a', path: ['title'], keeps_value: true },
          { id: '00000000-0000-4000-8000-00000000000b', path: ['metadata', 'summary'], keeps_value: true },
          { id: '00000000-0000-4000-8000-00000000000c', path: ['content_markdown'], keeps_value: false },
        ],
      },
    ],
  ]),
};

/** Writes as a user of the application, or as an external assistant. */
const write = <T>(channel: 'app' | 'mcp', work: (tx: FirmTransaction) => Promise<T>) =>
  backend.database.as_member({ user_id, channel, session_id: null, credential: null }, (tx) =>
    work({ ...tx, declarations }),
  );

test('each change of a declared field leaves one trace, and only a change does', async () => {
  const id = await write('app', (tx) =>
    inserer(tx, 'documents', { title: 'Bail', content_markdown: 'x'.repeat(9000) }),
  );
  expect(await write('app', (tx) => ecrire(tx, 'documents', id, { title: 'Bail', status: 'processed' }))).toEqual([
    'status',
  ]);
  expect(await write('app', (tx) => ecrire(tx, 'documents', id, { title: 'Bail' }))).toEqual([]);
  expect(await write('app', (tx) => ecrire(tx, 'documents', user_id, { title: 'Bail' }))).toBeUndefined();
  await write('mcp', (tx) =>
    ecrire(tx, 'documents', id, { title: `${'é'.repeat(4095)}😀`, metadata: { model: 'm', summary: 'Un bail.' } }),
  );

  const traces = await write('app', (tx) =>
    tx.rows<{ value: unknown }>(
      `select right(field_id::text, 1) as field, version, value, value_state, canal, human, current
       from cell_value_provenance where row_id = $1 order by field_id, version`,
      [id],
    ),
  );
  expect(traces).toEqual([
    { field: 'a', version: 1, value: 'Bail', value_state: 'included', canal: 'app', human: true, current: false },
    {
      field: 'a',
      version: 2,
      value: 'é'.repeat(4095),
      value_state: 'truncated',
      canal: 'mcp',
      human: false,
      current: true,
    },
    { field: 'b', version: 1, value: 'Un bail.', value_state: 'included', canal: 'mcp', human: false, current: true },
    { field: 'c', version: 1, value: null, value_state: 'not_included', canal: 'app', human: true, current: true },
  ]);
});

test('what an assistant classifies never counts as done by hand', async () => {
  const provenance = await write('mcp', async (tx) => {
    const category = await tx.row<{ id: string }>('select id from taxonomie_categories limit 1');
    const table = await tx.row<{ id: string }>(
      `insert into declared_tables (company_id, code, label, owner_module) values ($1, 't', 'T', 'notebook') returning id`,
      [company_id],
    );
    const line = await tx.row<{ id: string }>(
      'insert into table_rows (company_id, table_id) values ($1, $2) returning id',
      [company_id, table?.id],
    );
    const values = { ligne_id: line?.id, categorie_id: category?.id, libelle: 'Droit pénal', provenance: 'manuelle' };
    const id = await inserer(tx, 'classement_categories', values);
    return tx.row('select provenance from classement_categories where id = $1', [id]);
  });
  expect(provenance).toEqual({ provenance: 'inferee' });
});

test('a declared read sees its firm, and can write nothing but the audit log', async () => {
  const member = { user_id, channel: 'app' as const, session_id: null, credential: null };
  const look = <T>(work: (tx: FirmTransaction) => Promise<T>) => backend.database.as_looker(member, work);
  expect(await look((tx) => tx.rows('select name from companies'))).toEqual([{ name: 'Cabinet' }]);
  await look((tx) => journaliser(tx, 'lu', {}, { lecture: true }));
  for (const sql of [`update companies set name = 'x'`, 'delete from etiquettes', 'delete from action_audit_log']) {
    await expect(look((tx) => tx.run(sql))).rejects.toThrow('permission denied');
  }
});

test('vectors are stored as arrays and compared alike, with or without pgvector', async () => {
  const vector = (first: number, second: number) => [first, second, ...Array.from({ length: 1022 }, () => 0)];
  const found = await write('app', async (tx) => {
    const document_id = await inserer(tx, 'documents', { title: 'Vecteurs' });
    const passage = { document_id, content: 'Loyer', tokens: 1 };
    await inserer(tx, 'documents_chunks', { ...passage, index_chunk: 0, embedding: vector(0.6, 0.8) });
    await inserer(tx, 'documents_chunks', { ...passage, index_chunk: 1 });
    const sql = 'select embedding, proximite(embedding, $1) as cosine from documents_chunks order by index_chunk';
    return tx.rows(sql, [vector(0.8, 0.6)]);
  });
  expect(found).toEqual([
    { embedding: vector(0.6, 0.8), cosine: expect.closeTo(0.96, 5) },
    { embedding: null, cosine: null },
  ]);
});
