import { sentence_finder } from '#contract/documents/answering-sentence.ts';
import { group_by } from '#contract/kit/lists.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { type ScoredPassage, within_share, wording_of } from './ranking.ts';

/** The columns returned for a passage, from a row of `documents_chunks` named `passage`. */
export const PASSAGE_COLUMNS = `passage.id as chunk_id, passage.document_id, passage.heading_path, passage.index_chunk,
  passage.page, passage.validity_date, passage.content`;

/** Above this many passages, comparing the question with every vector would hold the database for too long. */
const VECTOR_SCAN_MAX = 50_000;
const WORD_ROUNDS_MAX = 3;

export type ListScope = {
  /** Null: every document. */
  documents: string[] | null;
  /** Documents that are not searched. */
  left_out?: string[];
  /** How many different passages are wanted. */
  limit: number;
  per_document: number;
};

/** A list is longer than the page, since duplicates are folded and lists are fused afterwards. */
const list_length = ({ limit }: ListScope) => 2 * limit + 40;

/**
 * The passages that contain the question's words, best first. One very long document, or a clause repeated in hundreds,
 * can fill all the candidates: the search is then repeated without the documents already found.
 */
export async function passages_by_words(
  tx: FirmTransaction,
  question: string,
  scope: ListScope,
  { needs_all_words = false } = {},
): Promise<ScoredPassage[]> {
  const { documents, left_out = [], limit, per_document } = scope;
  const found: ScoredPassage[] = [];
  for (let round = 0; round < WORD_ROUNDS_MAX; round += 1) {
    const seen = [...left_out, ...new Set(found.map(({ document_id }) => document_id))];
    const values = [question, documents, seen, per_document, list_length(scope), needs_all_words];
    const list = await read_list(tx, 'select id, score from passages_par_mots($1, $2, $3, $4, $5, $6)', values);
    found.push(...list);
    const different = new Set(within_share(found, per_document).map(wording_of));
    if (list.length < list_length(scope) || different.size >= limit) break;
  }
  return with_answers_first(question, found).sort((one, other) => other.score - one.score);
}

/**
 * A document keeps its place, but its passages take turns: the one with the sentence that answers best comes first. By
 * their words alone, an opening that names the parties would come before what is asked about them.
 */
function with_answers_first(question: string, found: ScoredPassage[]): ScoredPassage[] {
  const find_sentence = sentence_finder(question);
  return [...group_by(found, ({ document_id }) => document_id).values()].flatMap((passages) => {
    if (passages.length === 1) return passages;
    const scores = passages.map(({ score }) => score).sort((one, other) => other - one);
    return passages
      .map((passage) => ({ passage, answers: find_sentence(passage)?.score ?? 0 }))
      .sort((one, other) => other.answers - one.answers)
      .map(({ passage }, rank) => ({ ...passage, score: scores[rank] ?? 0 }));
  });
}

/** The passages of one vector space that lie nearest to a vector. In a large library, the nearest of `by_words`. */
export async function passages_by_vector(
  tx: FirmTransaction,
  { vector, space }: { vector: number[]; space: string },
  scope: ListScope,
  by_words: ScoredPassage[],
): Promise<ScoredPassage[]> {
  const library = await tx.row<{ passages: number }>(`select passages from frequences where terme = ''`);
  const [among, ids] =
    (library?.passages ?? 0) > VECTOR_SCAN_MAX
      ? ['id = any ($3)', by_words.map(({ chunk_id }) => chunk_id)]
      : ['($3::uuid[] is null or document_id in (select unnest($3)))', scope.documents];
  return read_list(
    tx,
    `with compared as materialized (
       select id, document_id, least(1, proximite(embedding, $1)) as score from documents_chunks
       where embedding_version = $2 and embedding is not null and ${among}
         and document_id not in (select unnest($6::uuid[]))
     )
     select id, score from compared where score > 0
     order by row_number() over (partition by document_id order by score desc) > $4, score desc limit $5`,
    [vector, space, ids, scope.per_document, list_length(scope), scope.left_out ?? []],
  );
}

/**
 * Reads the passages that a query of `id` and `score` names. "offset 0" has each row fetched by its key, whatever the
 * planner believes about the size of the tables.
 */
function read_list(tx: FirmTransaction, scored: string, values: unknown[]) {
  return tx.rows<ScoredPassage>(
    `select ${PASSAGE_COLUMNS}, document.document_date_precision as validity_precision, document.title, scored.score
     from (${scored}) as scored,
       lateral (select * from documents_chunks where id = scored.id offset 0) as passage,
       lateral (select title, deleted_at, document_date_precision from documents where id = passage.document_id offset 0) as document
     where document.deleted_at is null
     order by scored.score desc, document.title, passage.document_id, passage.index_chunk`,
    values,
  );
}
