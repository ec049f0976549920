/*
 * Lists pairs of similar articles of a site that share no query in the observed window. A first
 * SQL read picks the pairs by similarity and leaves out those set aside; a second fetches the
 * queries of just the addresses involved. The comparison of the query sets is then made in memory
 * and keeps the SQL order.
 */
import type { GscPhantomPair } from '#contract/seo/h1-proof-and-returns.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { page_address, read_window, SITE_ARTICLES } from '../../processing/seo/search-data.ts';
import { PROOF } from '../../processing/seo/thresholds.ts';
import { LEXICAL_SPACE } from '../../providers/vector-space.ts';
import { dismissed_keys } from './reviews.ts';

/**
 * A threshold given here replaces both defaults, whichever embedding the pair was computed with.
 */
type PhantomQuestion = { site_id: string; threshold?: number; window_days?: number };

/** Articles that are very alike although the search engine shows them for no common query yet, the most alike first. */
export async function read_phantom_pairs(tx: FirmTransaction, question: PhantomQuestion): Promise<GscPhantomPair[]> {
  const { site_id, threshold, window_days = PROOF.window_days } = question;
  const { lexical, model } = PROOF.phantom_similarity;
  // Similarities from the lexical space and from a model are on different scales, hence one
  // default for each. The joins drop a pair if either document is no longer among the site's
  // articles. The key joined with a bar has to equal the sorted one that review_pair stores, or a
  // dismissal has no effect.
  const pairs = await tx.rows<GscPhantomPair>(
    `select pair.site_id, document_id_a, document_id_b, similarity, a.page_url as page_a, b.page_url as page_b
     from seo_page_pairs as pair
       join ${SITE_ARTICLES} as a on a.document_id = document_id_a and a.site_id = pair.site_id
       join ${SITE_ARTICLES} as b on b.document_id = document_id_b and b.site_id = pair.site_id
     where pair.site_id = $1 and similarity >= case embedding_version when $2 then $3::numeric else $4::numeric end
       and document_id_a || '|' || document_id_b not in (${dismissed_keys('fantome')})
     order by similarity desc, document_id_a, document_id_b`,
    [site_id, LEXICAL_SPACE, threshold ?? lexical, threshold ?? model],
  );
  // Without pairs there are no addresses to look up, so the window isn't read either.
  if (pairs.length === 0) return pairs;

  const { window_start } = await read_window(tx, site_id, window_days);
  const pages = await tx.rows<{ address: string; queries: string[] }>(
    `select adresse_de_page(page) as address, array_agg(query) as queries
     from (
       select distinct page, query from seo_observations where site_id = $1 and date >= $2 and query is not null
     ) as seen
     where adresse_de_page(page) in (select unnest($3::text[])) group by 1`,
    [site_id, window_start, [...new Set(pairs.flatMap(({ page_a, page_b }) => [page_a, page_b]).map(address_of))]],
  );
  // An address without a query in the window has no entry here.
  const queries = new Map(pages.map((page) => [page.address, new Set(page.queries)]));
  // A missing set counts as no common query, so the pair stays. Queries x and y against y drop the
  // pair; x and y against z keep it.
  return pairs.filter(({ page_a, page_b }) => {
    const of_b = queries.get(address_of(page_b));
    return ![...(queries.get(address_of(page_a)) ?? [])].some((query) => of_b?.has(query));
  });
}

/**
 * Serves both to ask for the addresses and to look them up; the two uses must agree, or shared
 * queries go unnoticed.
 */
const address_of = (page: string | null) => page_address(page ?? '');
