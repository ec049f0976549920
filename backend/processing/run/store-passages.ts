import { CHARS_PER_TOKEN } from '#contract/ai/benchmarks-and-costs.ts';
import { runs_of } from '#contract/kit/lists.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { LEXICAL_SPACE } from '../../providers/vector-space.ts';
import type { Passage } from './passages.ts';
import type { Run, Vectors } from './process.ts';
import type { Survey } from './survey.ts';
import { vector_literal } from './vectors.ts';

/** Passages per transaction, so that other writers don't wait long. */
const PASSAGES_A_WRITE = 16;
/** Replacing more than this in one transaction would hold everybody up for seconds. */
const REPLACED_AT_ONCE = 400;

type Write = (tx: FirmTransaction) => Promise<unknown>;

/**
 * Stores a document's passages, and returns the write that completes them, for the transaction that ends the run.
 * - Passages that are stored already keep their ids, which citations refer to, and their vectors unless new ones came.
 * - Other former passages are replaced in that one transaction, so that a search never meets a mixture.
 * - First passages, and those of a very long text, are written in slices, from the last to the first: passage 0 marks a
 *   document's passages as whole.
 */
export async function store_passages(run: Run, { passages, vectors: lexical }: Survey): Promise<Write> {
  const { id } = run.document;
  const former = run.document.has_passages ? await run.transact((tx) => read_passages(tx, id)) : [];
  const is_same = former.length === passages.length && passages.every((passage, at) => same(passage, former[at]));
  if (is_same && !run.memory.vectors) return async () => {};

  // Without the provider's vectors, a new text must still be found by its words.
  run.memory.vectors ??= { space: LEXICAL_SPACE, values: lexical };
  const { vectors } = run.memory;
  const writes = runs_of(passages, PASSAGES_A_WRITE).map((slice): Write => {
    return (tx) => (is_same ? update_vectors : insert_passages)(tx, id, slice, vectors);
  });
  const remove_former: Write = (tx) => tx.run('delete from documents_chunks where document_id = $1', [id]);
  if (!is_same && former[0]?.index_chunk === 0 && passages.length <= REPLACED_AT_ONCE) {
    return async (tx) => {
      for (const write of [remove_former, ...writes]) await write(tx);
    };
  }
  if (!is_same && former.length > 0) await run.transact(remove_former);
  const [first = async () => {}, ...others] = writes;
  for (const write of others.reverse()) await run.transact(write);
  return first;
}

const read_passages = (tx: FirmTransaction, document_id: string) =>
  tx.rows<Passage>(
    'select index_chunk, content, heading_path, page from documents_chunks where document_id = $1 order by index_chunk',
    [document_id],
  );

const same = (one: Passage, other: Passage | undefined) =>
  one.content === other?.content &&
  one.page === other.page &&
  one.heading_path.join('\n') === other.heading_path.join('\n');

function vector_of({ values }: Vectors, { index_chunk }: Passage): string {
  const vector = values[index_chunk] ?? [];
  return typeof vector === 'string' ? vector : vector_literal(vector);
}

async function insert_passages(tx: FirmTransaction, document_id: string, slice: Passage[], vectors: Vectors) {
  const rows = slice.map((passage) => ({
    ...passage,
    tokens: Math.ceil(passage.content.length / CHARS_PER_TOKEN),
    embedding: vector_of(vectors, passage),
  }));
  await tx.run(
    `insert into documents_chunks (company_id, document_id, index_chunk, content, heading_path, page, tokens,
       embedding, embedding_version, themes, validity_date, run_id)
     select company_id, id, index_chunk, content, heading_path, page, tokens,
       embedding::real[], $3, themes, document_date, $4
     from documents, jsonb_to_recordset($2) as passage (
       index_chunk integer, content text, heading_path text[], page integer, tokens integer, embedding text
     )
     where id = $1`,
    [document_id, rows, vectors.space, tx.identity.run_id],
  );
}

async function update_vectors(tx: FirmTransaction, document_id: string, slice: Passage[], vectors: Vectors) {
  const rows = slice.map((passage) => ({ rank: passage.index_chunk, vector: vector_of(vectors, passage) }));
  await tx.run(
    `update documents_chunks set embedding = vector::real[], embedding_version = $3, run_id = $4
     from jsonb_to_recordset($2) as passage (rank integer, vector text) where document_id = $1 and index_chunk = rank`,
    [document_id, rows, vectors.space, tx.identity.run_id],
  );
}
