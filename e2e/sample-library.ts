/*
 * Fills a test database with a firm's documents, their files and their processing runs. The
 * helpers that take a transaction add to the one their caller has opened, whereas storing a file
 * opens its own after writing the bytes to storage. Documents and passages go in through
 * `inserer`; the fingerprint, file and run rows go through the plain `insert` below, so they name
 * their `company_id` themselves. Ids link the steps: a document must be added first, as its file
 * and its runs refer to it.
 */
import { createHash } from 'node:crypto';
import type { SupabaseClient } from '@supabase/supabase-js';
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { inserer } from '#backend/database/write.ts';
import { text_fingerprint } from '#backend/processing/near-text.ts';
import { object_key, store_object } from '#backend/storage/buckets.ts';
import { DOCUMENTATION_CELL_PROVENANCE } from '#renderer/manifest/modules/documentation/provenance.ts';
import type { TestBackend } from './test-backend.ts';

/** The provenance registry's id of the documents table. */
export const DOCUMENTS_TABLE = DOCUMENTATION_CELL_PROVENANCE.find(({ table }) => table === 'documents')?.id ?? '';

export const sha256 = (content: string) => createHash('sha256').update(content).digest('hex');

/** The signed-in person and their firm. */
export async function identity_of(client: SupabaseClient): Promise<{ company_id: string; user_id: string }> {
  // Throwing on an error also narrows the type, so that `data.user` can be read below without a
  // check.
  const { data, error } = await client.auth.getUser();
  if (error) throw error;
  return { company_id: data.user.app_metadata['company_id'], user_id: data.user.id };
}

type Values = Record<string, unknown>;
export type SampleDocument = Values & { title?: string; text?: string; passages?: string[] };

/** A document as an import leaves it. Columns that aren't given fit a text that was processed. */
export async function add_document(tx: FirmTransaction, given: SampleDocument = {}): Promise<string> {
  // `passages` is taken out here because it isn't a column: what remains in `values` is written to
  // the row as it stands. The default text follows the title, so "Acte" gives "# Acte", a blank
  // line and "Fait à Lyon."
  const { title = 'Bail commercial', text = `# ${title}\n\nFait à Lyon.`, passages = [], ...values } = given;
  // The given values come last and win over the defaults. The hashes and the length are computed
  // from `text`, so a test that passes `content_markdown` instead must pass those too if they have
  // to agree.
  const id = await inserer(tx, 'documents', {
    title,
    status: 'processed',
    content_markdown: text,
    content_hash: sha256(text),
    text_hash: sha256(text),
    characters: text.length,
    ingestion_origin: 'app',
    ...values,
  });
  // Some texts yield no fingerprint, and such a document gets no row in this table.
  const fingerprint = text_fingerprint(text);
  const { company_id } = tx.identity;
  if (fingerprint) {
    const { prefixe, bandes } = fingerprint;
    await insert(tx, 'documents_empreintes', { company_id, document_id: id, prefixe, bandes });
  }
  // Passages are numbered from 0 in the order given. Their length in characters serves as the
  // token count: "Acte" counts 4.
  for (const [index_chunk, content] of passages.entries()) {
    await inserer(tx, 'documents_chunks', { document_id: id, index_chunk, content, tokens: content.length });
  }
  return id;
}

/** Stores the document's original file. Returns the file's id. */
export async function add_file(
  backend: TestBackend,
  company_id: string,
  document_id: string,
  content: string,
  values: Values = {},
): Promise<string> {
  // The key and the default type say PDF whatever the content is, as the bytes are stored
  // unparsed.
  const key = object_key(company_id, document_id, 'pdf');
  await store_object({ path: backend.data_folder }, key, Buffer.from(content));
  // The size is counted in UTF-8 bytes, like the buffer stored above: "é" counts 2, where `length`
  // would say 1.
  return backend.database.as_system({ company_id }, (tx) =>
    insert(tx, 'fichiers', {
      company_id,
      document_id,
      object_key: key,
      mime_type: 'application/pdf',
      size_bytes: Buffer.byteLength(content),
      sha256: sha256(content),
      ...values,
    }),
  );
}

/** Adds a run on a document; by default a successful full processing. */
export function add_run(tx: FirmTransaction, document_id: string, values: Values = {}): Promise<string> {
  // The default times make a run of 2.5 seconds.
  return insert(tx, 'process_runs', {
    company_id: tx.identity.company_id,
    process_code: 'process_knowledge',
    status: 'success',
    record_table: DOCUMENTS_TABLE,
    row_id: document_id,
    canal: 'app',
    started_at: '2026-03-01T10:00:00Z',
    finished_at: '2026-03-01T10:00:02.5Z',
    ...values,
  });
}

/** Inserts a row into a table without provenance. Returns its id, if it has one. */
export async function insert(tx: FirmTransaction, table: string, values: Values): Promise<string> {
  // Keys and values come out of the object in the same order, which pairs each column with its
  // place: `{ a: 1, b: 2 }` becomes `(a,b) values ($1,$2)`.
  const names = Object.keys(values);
  const places = names.map((_, index) => `$${index + 1}`);
  // The id is read through `to_jsonb`, so the statement also works on a table that has no `id`
  // column, where naming the column would fail.
  const row = await tx.row(
    `insert into ${table} (${names}) values (${places}) returning to_jsonb(${table}) ->> 'id' as id`,
    Object.values(values),
  );
  return String(row?.['id']);
}
