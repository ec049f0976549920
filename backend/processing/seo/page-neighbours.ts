/*
 * Condenses one article's chunk embeddings into a single unit vector, then ranks the site's other
 * stored vectors against it. Each call replaces both results inside the caller's transaction. The
 * vector must be written first, because the pair query reads it back.
 */
import type { FirmTransaction } from '../../database/transaction.ts';
import { PROOF } from './thresholds.ts';

/**
 * Compares an article with the other articles of its site, and keeps the nearest. Done once, when it is processed: a
 * thousand articles make half a million pairs, too many to compare at each reading.
 */
export async function find_neighbours(tx: FirmTransaction, site_id: string, document_id: string): Promise<void> {
  const ids = [site_id, document_id];
  // The article can stand on either side of a pair, so both are matched; otherwise similarities of
  // its former text would remain.
  await tx.run('delete from seo_page_pairs where site_id = $1 and (document_id_a = $2 or document_id_b = $2)', ids);
  await tx.run('delete from seo_page_vectors where site_id = $1 and document_id = $2', ids);
  // Chunks (1, 0) and (2, 4) add up to (3, 4), of length 5, stored as (0.6, 0.8). Of several
  // embedding versions, the one with the longest sum is kept. No chunks or a zero sum: no row.
  await tx.run(
    `with total as materialized (
       select embedding_version, place, sum(value::float8) as value
       from documents_chunks, unnest(embedding) with ordinality as part (value, place)
       where document_id = $2 group by embedding_version, place
     ),
     space as (
       select embedding_version, sqrt(sum(value * value)) as norm from total
       group by embedding_version order by norm desc limit 1
     )
     insert into seo_page_vectors (company_id, site_id, document_id, embedding, embedding_version)
     select auth.company(), $1::uuid, $2, array_agg((round(value / norm * 1e7) / 1e7)::real order by place), embedding_version
     from total join space using (embedding_version) where norm > 0 group by embedding_version`,
    ids,
  );
  // Without an own vector this inserts nothing. The smaller id goes first, whichever article is
  // processed. A similarity of -0.02 is stored as 0.
  await tx.run(
    `with own as materialized (
       select embedding || '{}'::real[] as embedding, embedding_version from seo_page_vectors
       where site_id = $1 and document_id = $2
     )
     insert into seo_page_pairs (company_id, site_id, document_id_a, document_id_b, similarity, embedding_version)
     select company_id, site_id, least(document_id, $2), greatest(document_id, $2),
       round(greatest(0, least(1, similarity))::numeric, 4), embedding_version
     from (
       select company_id, site_id, document_id, embedding_version, proximite(other.embedding, own.embedding) as similarity
       from own join seo_page_vectors as other using (embedding_version)
       where site_id = $1 and document_id <> $2 order by similarity desc limit $3
     ) as nearest`,
    [...ids, PROOF.neighbours],
  );
}
