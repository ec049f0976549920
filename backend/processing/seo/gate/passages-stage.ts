import { type GateEvidence, type GatePage, NEAREST_PAGE } from '#contract/seo/gate-and-intentions.ts';
import type { FirmTransaction } from '../../../database/transaction.ts';
import { lexical_vector } from '../../run/lexical-vector.ts';
import { PASSAGES } from '../thresholds.ts';
import { type GateQuestion, rounded, type StageResult } from './judgement.ts';

export type TargetVector = { vector: number[]; space: string };

/** An article of one of the firm's sites, with its passages that come near the target, the best first. */
type Candidate = {
  site_id: string;
  document_id: string;
  page_url: string | null;
  page_title: string;
  chunk_ids: string[];
  score: number;
  /** The share of the target's words that its best passage holds. */
  found: number;
};
type Measure = { candidates: Candidate[]; covers: number; rival_margin: number };

/**
 * Compares the target with the passages of the sites' articles: always by words, and by a provider's vectors where
 * there are any. Client files are never looked at, and the firm's other sites never change the verdict.
 */
export async function passages_stage(
  tx: FirmTransaction,
  question: GateQuestion,
  target?: TargetVector,
): Promise<StageResult> {
  const { site_id, options: { top_k = PASSAGES.top_k, threshold } = {} } = question;
  const { words, vectors } = PASSAGES;
  const worded = await by_words(tx, question.cible, top_k);
  const measures: Measure[] = [{ ...words, covers: threshold ?? words.covers, candidates: worded }];
  if (target) {
    measures.push({ ...vectors, covers: threshold ?? vectors.covers, candidates: await by_vector(tx, target, top_k) });
  }
  const is_here = (candidate: Candidate) => candidate.site_id === site_id;
  const covering = ({ candidates, covers }: Measure) => candidates.filter(({ score }) => score >= covers);
  const rivals = best_first(
    measures.flatMap((measure) => {
      const pages = best_first(covering(measure).filter(is_here));
      return pages.filter(({ score }) => score >= (pages[0]?.score ?? 0) - measure.rival_margin);
    }),
  );
  const elsewhere = best_first(measures.flatMap(covering).filter((candidate) => !is_here(candidate)));
  const [nearest] = best_first(measures.flatMap(({ candidates }) => candidates.filter(is_here)));
  const [likely] = worded.filter(is_here).sort((one, other) => other.found - one.found);
  const is_named = rivals.length === 0 && likely !== undefined && likely.found >= words.names;
  // Zero tells the reader that the site has nothing to compare with, not that nothing was near.
  const { candidates_count } = await tx.one<{ candidates_count: number }>(
    `select count(*)::integer as candidates_count from seo_site_articles as article
     where site_id = $1 and exists (
       select from documents where id = article.document_id and deleted_at is null and processed_at is not null
     )`,
    [site_id],
  );
  return {
    pages: rivals.map(page_of),
    preuves: rivals.map(evidence_of),
    cross_site: elsewhere.map(({ site_id, document_id, page_url, score }) => ({
      site_id,
      document_id,
      page_url,
      score,
    })),
    signaux: {
      ...{ candidates_count, score_max: nearest?.score ?? null, espace: target?.space ?? 'mots' },
      ...(is_named && { [NEAREST_PAGE]: page_of({ ...likely, score: likely.found }) }),
    },
  };
}

const page_of = ({ document_id, page_url, page_title, score }: Candidate): GatePage => ({
  ...{ document_id, page_url, page_title, score },
});

/** Each article once, with its best score. */
function best_first(candidates: Candidate[]): Candidate[] {
  const sorted = candidates.toSorted((one, other) => other.score - one.score);
  const is_same = (one: Candidate, other: Candidate) =>
    one.document_id === other.document_id && one.site_id === other.site_id;
  return sorted.filter((candidate, index) => sorted.findIndex((other) => is_same(candidate, other)) === index);
}

function evidence_of({ document_id, chunk_ids, score }: Candidate): GateEvidence {
  const shown = chunk_ids.slice(0, PASSAGES.chunks_shown);
  const cut = shown.length < chunk_ids.length && { chunks_truncated: true, chunks_original: chunk_ids.length };
  return { document_id, chunk_ids: shown, score_max: score, density: chunk_ids.length, ...cut };
}

/**
 * A page covers a target when it is about it, which a mere mention doesn't show: so the title counts too. The word
 * search ignores words that no passage holds; here they lower every score, since they are what is new in the target.
 */
async function by_words(tx: FirmTransaction, cible: string, top_k: number): Promise<Candidate[]> {
  const candidates = await read_candidates(
    tx,
    `select * from passages_par_mots($1, array(select document_id from seo_site_articles), '{}', $2, $3)`,
    [cible, PASSAGES.chunks_shown, 2 * top_k],
  );
  const { known_share } = await tx.one<{ known_share: number }>(
    `select count(terme)::float8 / greatest(count(*), 1) as known_share from unnest(termes_demandes($1)) as asked
     left join lateral (select terme from frequences where terme = asked offset 0) as known on true`,
    [cible],
  );
  const target = lexical_vector(cible);
  const { title_weight } = PASSAGES.words;
  return candidates.map((candidate) => {
    const likeness = lexical_vector(candidate.page_title).reduce(
      (sum, value, at) => sum + value * (target[at] ?? 0),
      0,
    );
    return {
      ...candidate,
      score: rounded(known_share * (title_weight * likeness + (1 - title_weight) * candidate.score)),
      found: rounded(known_share * candidate.score),
    };
  });
}

async function by_vector(tx: FirmTransaction, { vector, space }: TargetVector, top_k: number): Promise<Candidate[]> {
  const candidates = await read_candidates(
    tx,
    `select id, document_id, least(1, proximite(embedding, $1)) as score from documents_chunks
     where embedding_version = $2 and embedding is not null
       and document_id in (select document_id from seo_site_articles)
     order by 3 desc limit $3`,
    [vector, space, top_k],
  );
  return candidates.map((candidate) => ({ ...candidate, score: rounded(candidate.score), found: 0 }));
}

/** Groups by article the passages that a query of `id`, `document_id` and `score` names. */
function read_candidates(tx: FirmTransaction, scored: string, values: unknown[]) {
  return tx.rows<Omit<Candidate, 'found'>>(
    `select site_id, found.document_id, page_url, title as page_title, chunk_ids, score
     from (
       select document_id, array_agg(id order by score desc, id) as chunk_ids, max(score) as score
       from (${scored}) as scored group by document_id
     ) as found,
       lateral (select site_id, page_url from seo_site_articles where document_id = found.document_id offset 0) as article,
       lateral (select title, deleted_at from documents where id = found.document_id offset 0) as document
     where deleted_at is null order by title, found.document_id`,
    values,
  );
}
