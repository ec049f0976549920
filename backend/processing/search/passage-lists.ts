import { sentence_finder } from '#contract/documents/answering-sentence.ts';
import { group_by } from '#contract/kit/lists.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { PASSAGES_PER_DOCUMENT, type ScoredPassage, within_share, wording_of } from './ranking.ts';

/** The columns returned for a passage, from a row of `documents_chunks` named `passage` and its document. */
export const PASSAGE_COLUMNS = `passage.id as chunk_id, passage.document_id, passage.heading_path, passage.index_chunk,
  passage.page, passage.validity_date, document_date_precision as validity_precision, passage.content`;

/** Above this many passages, comparing the question with every vector would hold the database for too long. */
const VECTOR_SCAN_MAX = 50_000;
/**
 * As long as more passages than this have no vector of the present model, the words decide alone: the meaning of a few
 * new documents says nothing about the others. A few may always lack theirs, such as those whose provider failed.
 */
const WITHOUT_VECTOR_SHARE_MAX = 0.1;
const WITHOUT_VECTOR_MAX = 2000;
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

/**
 * A list is longer than the page, since duplicates are folded and lists are fused afterwards. It has room for as many
 * documents, however many passages each may give.
 */
const list_length = ({ limit, per_document }: ListScope) =>
  Math.ceil(((2 * limit + 40) * Math.max(per_document, PASSAGES_PER_DOCUMENT)) / PASSAGES_PER_DOCUMENT);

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

/** What is left of the score of a document's further passages that hold none of the words themselves. */
const TITLE_ONLY_WEIGHT = 0.1;

/**
 * A document keeps its place, but its passages take turns: the one with the sentence that answers best comes first. By
 * their words alone, an opening that names the parties would come before what is asked about them. The title counts for
 * every passage, but brings only one along.
 */
function with_answers_first(question: string, found: ScoredPassage[]): ScoredPassage[] {
  const find_sentence = sentence_finder(question);
  const copies = new Set([...group_by(found, wording_of)].flatMap(([text, { length }]) => (length > 1 ? text : [])));
  return [...group_by(found, ({ document_id }) => document_id).values()].flatMap((passages) => {
    if (passages.length === 1) return passages;
    const scores = passages.map(({ score }) => score).sort((one, other) => other - one);
    const ranked = passages
      .map((passage) => ({ passage, sentence: find_sentence(passage) }))
      .sort((one, other) => (other.sentence?.score ?? 0) - (one.sentence?.score ?? 0));
    // A copy may be folded into another document's: the next passage then stands for this one.
    const first = ranked.findIndex(({ passage }) => !copies.has(wording_of(passage)));
    return ranked.map(({ passage, sentence }, rank) => {
      const is_further = first !== -1 && rank > first;
      const weight = is_further && !sentence?.is_in_text ? TITLE_ONLY_WEIGHT : 1;
      return { ...passage, score: weight * (scores[rank] ?? 0) };
    });
  });
}

const count_passages = async (tx: FirmTransaction) =>
  (await tx.row<{ passages: number }>(`select passages from frequences where terme = ''`))?.passages ?? 0;

/** Whether the library, but for a small rest, can be searched by the vectors of this space. */
export async function has_vectors(tx: FirmTransaction, space: string): Promise<boolean> {
  const passages = await count_passages(tx);
  const max = Math.min(Math.floor(WITHOUT_VECTOR_SHARE_MAX * passages), WITHOUT_VECTOR_MAX);
  const sql = 'select passages_sans_vecteur($1, $2) as missing';
  return passages > 0 && (await tx.one<{ missing: number }>(sql, [space, max + 1])).missing <= max;
}

/**
 * The passages of one vector space that lie nearest to a vector. In a large library, the nearest of `by_words`. Those of
 * `by_words` that have no such vector keep their rank: they would lose against every passage that is in both lists.
 */
export async function passages_by_vector(
  tx: FirmTransaction,
  { vector, space }: { vector: number[]; space: string },
  scope: ListScope,
  by_words: ScoredPassage[],
): Promise<ScoredPassage[]> {
  const [among, ids] =
    (await count_passages(tx)) > VECTOR_SCAN_MAX
      ? ['id = any ($3)', by_words.map(({ chunk_id }) => chunk_id)]
      : ['($3::uuid[] is null or document_id in (select unnest($3)))', scope.documents];
  const nearest = await read_list(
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
  const missing = await tx.rows<{ id: string }>(
    'select id from documents_chunks where id = any ($1) and embedding_version is distinct from $2',
    [by_words.map(({ chunk_id }) => chunk_id), space],
  );
  const without_vector = new Set(missing.map(({ id }) => id));
  for (const [rank, passage] of by_words.entries()) {
    if (without_vector.delete(passage.chunk_id)) nearest.splice(rank, 0, passage);
  }
  return nearest;
}

/**
 * Reads the passages that a query of `id` and `score` names. "offset 0" has each row fetched by its key, whatever the
 * planner believes about the size of the tables.
 */
function read_list(tx: FirmTransaction, scored: string, values: unknown[]) {
  return tx.rows<ScoredPassage>(
    `select ${PASSAGE_COLUMNS}, document.title, scored.score
     from (${scored}) as scored,
       lateral (select * from documents_chunks where id = scored.id offset 0) as passage,
       lateral (select title, deleted_at, document_date_precision from documents where id = passage.document_id offset 0) as document
     where document.deleted_at is null
     order by scored.score desc, document.title, passage.document_id, passage.index_chunk`,
    values,
  );
}
