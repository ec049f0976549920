/*
 * Runs the trash, purge and batch operations against a test backend, through two members of one
 * firm. The tests share one database and run in order, and some look at whole tables or at the
 * firm's whole file folder, so what one test leaves behind can change the result of another. Where
 * the moment of processing matters, a test waits for the worker to be idle or pauses it.
 */
import { randomUUID } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { ConverseSource } from '#contract/documents/conversation.ts';
import { as_file, type LibraryCaller, library_caller, unique_text } from '#e2e/library-caller.ts';
import { join_firm, open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { ecrire } from '../../database/write.ts';
import { propose_alias, propose_values } from '../../processing/classification/propose-values.ts';
import { BUCKET } from '../../storage/buckets.ts';
import { add_message, add_question } from '../converse/thread.ts';

let backend: TestBackend;
let anne: LibraryCaller;
let paul: LibraryCaller;

// Anne opens the firm and Paul joins it, which gives the tests a second member whose rows and
// actions can be told apart from hers.
beforeAll(async () => {
  backend = await open_test_backend();
  const client = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
  anne = await library_caller(backend, client);
  paul = await library_caller(backend, await join_firm(backend, client, 'paul@cabinet.fr'));
});

/**
 * The select list is empty because only the number of rows counts.
 */
const passages = async (id: string) =>
  (await anne.sql('select from documents_chunks where document_id = $1', id)).length;
/**
 * Deposits the same text again while naming the trashed document as a duplicate the member knows
 * about.
 */
const add_twin = (content_markdown: string, trashed: string) =>
  anne.add_text({ content_markdown, doublon_acquitte: { documents_ecartes: [trashed] } });

/** The tables in which any row holds this text. */
const tables_holding = (text: string) =>
  backend.database.as_owner(async (tx) => {
    // Table names come from the catalogue, so a table added later is searched too.
    const tables = await tx.rows<{ name: string }>(
      `select tablename as name from pg_tables where schemaname = 'public'`,
    );
    // Casting the whole row to text searches all its columns at once, and `ilike` ignores case.
    // The text becomes part of a pattern, so `%` or `_` in it would act as wildcards.
    const searches = tables.map(({ name }) => `select '${name}' as name from ${name} as t where t::text ilike $1`);
    // `union` drops repeated names: a table is listed once however many of its rows match.
    return (await tx.rows(`${searches.join(' union ')} order by 1`, [`%${text}%`])).map((row) => row['name']);
  });

test('trashing removes the passages, and restoring brings them back unless a duplicate was added', async () => {
  const content_markdown = unique_text();
  const document_id = await anne.add_text({ content_markdown });
  await backend.worker.until_idle();
  expect((await anne.lifecycle('purge', { document_id })).error.code).toBe('refus_metier');
  const trashed = await anne.lifecycle('delete', { document_id });
  // The whole result is compared, so the second call must also return the first `deleted_at`.
  expect(await anne.lifecycle('delete', { document_id })).toEqual(trashed);
  expect(await passages(document_id)).toBe(0);

  const twin = await add_twin(content_markdown, document_id);
  // The twin is active here and holds the same content. Once it is trashed in turn, the same
  // restoration succeeds.
  expect((await anne.lifecycle('restore', { document_id })).error.code).toBe('content_conflict');
  await anne.lifecycle('delete', { document_id: twin });
  expect(await anne.lifecycle('restore', { document_id })).toMatchObject({ restored: true, queued: true });
  await backend.worker.until_idle();
  expect([await passages(document_id), await passages(twin)]).toEqual([expect.toSatisfy((count) => count > 0), 0]);
});

test('what is typed for a document that a colleague has trashed is refused, not stored unseen', async () => {
  const document_id = await anne.add_text({ title: 'Bail' });
  await paul.lifecycle('delete', { document_id });
  const edits = [
    anne.call('documentation/modifier-metadata', { document_id, title: 'Bail rural' }),
    anne.call('documentation/modifier-date', { document_id, date: '2026-03-01', precision: 'jour' }),
  ];
  // Both edits are sent before either is awaited, and each must be refused by itself.
  for (const { error } of await Promise.all(edits)) expect(error.code).toBe('RESSOURCE_EN_CORBEILLE');
  expect(await anne.document(document_id)).toMatchObject({ title: 'Bail', document_date: null });
});

test('a purge leaves no word of the document, in any table, for any member, and no file', async () => {
  // A word that no other test uses, so any row holding it comes from this document.
  const word = 'xylophage';
  // A function, because each call must give a different text: the second deposit then adds a
  // version to the document.
  const text = () => `# ${word}\n\n${unique_text()} Fait à Lyon, le 12 mars 2024. Le ${word}.`;
  const { document_id } = await anne.ingest({ title: word, ...as_file(Buffer.from(text()), 'text/markdown') });
  await anne.ingest({ document_id, content_markdown: text() });
  await backend.worker.until_idle();
  const opened = {
    action: 'consultation.ouverture',
    session_id: 'fenêtre',
    module: 'documentation',
    icone: null,
    automatique: false,
  };
  // This puts the title in a row of Paul's, which Anne's purge must reach as well.
  await paul.call('shell-consultation', { ...opened, cible: `document:${document_id}`, titre: word });
  const other_id = await anne.add_text({ content_markdown: 'Le charançon ronge la charpente.', tags: ['charpente'] });
  await backend.worker.until_idle();
  // The first question has a word from each document, the second only one from the document that
  // stays. The purge must therefore change the first answer and spare the second.
  for (const query of ['Lyon charançon', 'charançon']) await paul.converse({ query });
  await backend.database.as_system({ company_id: anne.company_id }, async (tx) => {
    await ecrire(tx, 'documents', document_id, { themes: [word] });
    await propose_values(tx, document_id, 'etiquettes', [word, 'charpente'], 'inferee');
    await propose_alias(tx, { alias: `bois ${word}`, tag: 'charpente', justification: word, document_id });
  });
  // Shows that the word did reach these tables; without this, finding it nowhere after the purge
  // would prove nothing.
  expect(await tables_holding(word)).toEqual(
    expect.arrayContaining([
      'cell_value_provenance',
      'consultations',
      'conversation_messages',
      'documents_chunks',
      'documents_versions',
      'etiquettes',
      'etiquettes_equivalences',
      'process_runs',
    ]),
  );

  await anne.lifecycle('delete', { document_id });
  const reason = { motif: 'Demande du client', confirmation: other_id };
  // The confirmation names the other document, so nothing is erased and the next purge still finds
  // its target.
  expect((await anne.lifecycle('purge', { document_id, ...reason })).error.code).toBe('refus_metier');
  expect(await anne.lifecycle('purge', { document_id })).toEqual({ document_id, purged: true });
  expect(await tables_holding(word)).toEqual([]);
  const answers = await backend.database.as_owner((tx) =>
    tx.rows(`select content, source_chunks from conversation_messages where role = 'assistant' order by created_at`),
  );
  // Only these two answers may exist in the database, so no earlier test can hold a conversation.
  expect(answers).toMatchObject([
    { content: expect.stringContaining('effacée'), source_chunks: [{ document_id: other_id }] },
    { content: expect.stringContaining('ronge la charpente') },
  ]);
  // The other document carries 'charpente', so that label outlives the purge.
  expect(await anne.sql('select label from etiquettes')).toEqual([{ label: 'charpente' }]);
  expect(readdirSync(join(backend.data_folder, BUCKET, anne.company_id))).toEqual([]);
});

test('an answer that ends after the purge of its source is not kept', async () => {
  // Paul is the one who joined, so his is the role 'membre'.
  const user_id = (await anne.sql(`select user_id from companies_roles where role = 'membre'`))[0]?.['user_id'];
  const member = { user_id: String(user_id), channel: 'app' as const, session_id: null, credential: null };
  await backend.database.as_member(member, async (tx) => {
    const { id } = await add_question(tx, null, { id: randomUUID(), content: 'Que dit-il ?' });
    // No document has this random id, which is how a source purged during the answer looks to
    // `add_message`.
    const source = { document_id: randomUUID(), content: 'termite', marker: 1 } as ConverseSource;
    await add_message(tx, id, { role: 'assistant', content: 'Il parle d’un termite [1].' }, [source]);
  });
  expect(await tables_holding('termite')).toEqual([]);
});

test('a cancelled batch takes nothing more, and its restoration brings back what it moved', async () => {
  // With the worker paused, the restored document is still 'pending' when its status is read
  // below.
  backend.worker.pause();
  const lot = { id: randomUUID() };
  const items = Array.from({ length: 30 }, () => ({
    title: 'Pièce',
    size_bytes: 1,
    file_mime: 'text/plain',
    cle: randomUUID(),
  }));
  const [awaited] = (await anne.ingest({ reserve_uploads: true, items, lot })).document_ids;
  const content_markdown = unique_text();
  const [moved, trashed_before] = [await anne.add_text({ lot, content_markdown }), await anne.add_text({ lot })];
  // Trashed by itself before the cancellation, so neither the cancellation nor the restoration may
  // count it.
  await anne.lifecycle('delete', { document_id: trashed_before });

  const cancelled = await anne.lifecycle('annuler-lot', { lot_id: lot.id });
  // The 30 reserved uploads and `moved` make 31, more than the 25 of one transaction: the
  // cancellation takes 25, then 6.
  expect(cancelled.documents).toBe(31);
  expect(await anne.lifecycle('annuler-lot', { lot_id: lot.id })).toEqual({ ...cancelled, documents: 0 });
  expect(await anne.document(awaited)).toMatchObject({
    status: 'failed',
    metadata: { pipeline_interruption_code: 'ENVOI_LOT_ANNULE' },
  });
  expect((await anne.lifecycle('restore', { document_id: awaited })).error.code).toBe('restore_empty');
  // A closed batch refuses a new document and also the content of a place reserved before the
  // cancellation.
  for (const fields of [{ lot }, { reservation: { document_id: awaited } }]) {
    expect((await anne.ingest({ title: 'Tard', content_markdown: unique_text(), ...fields })).error.code).toBe(
      'lot_annule',
    );
  }

  const twin = await add_twin(content_markdown, moved);
  const restore = () => anne.lifecycle('restaurer-lot', { lot_id: lot.id });
  // The twin blocks `moved` alone: 30 of 31 come back, and the one failure keeps the batch
  // cancelled.
  expect(await restore()).toMatchObject({ restaures: 30, echecs: 1, cloture: false });
  await anne.lifecycle('delete', { document_id: twin });
  // The second pass has only `moved` left to bring back. The 31 active documents leave out the one
  // trashed beforehand.
  expect(await restore()).toMatchObject({ restaures: 1, echecs: 0, documents_actifs: 31, cloture: true });
  expect(await anne.document(moved)).toMatchObject({ status: 'pending', deleted_at: null });
  // The batch takes deposits again once its cancellation date is cleared.
  await anne.add_text({ lot });
});

test('a batch whose cancellation was interrupted is not called cancelled, and can be cancelled again', async () => {
  const alter_documents = (change: string) =>
    backend.database.as_owner((tx) => tx.run(`alter table documents ${change}`));
  const lot = { id: randomUUID() };
  const document_id = await anne.add_text({ lot });
  const cancel = () => anne.lifecycle('annuler-lot', { lot_id: lot.id });
  // The constraint makes the database reject the trashing of this one document, which interrupts
  // the cancellation midway.
  await alter_documents(`add constraint interruption check (id <> '${document_id}' or deleted_at is null)`);
  expect((await cancel()).error.code).toBe('internal_error');
  await alter_documents('drop constraint interruption');
  // The date is set in the transaction that moves the last documents, so the failure leaves it
  // null.
  expect(await anne.sql('select annule_le from documents_lots where id = $1', lot.id)).toEqual([{ annule_le: null }]);
  expect(await cancel()).toMatchObject({ documents: 1, annule_le: expect.any(String) });
});
