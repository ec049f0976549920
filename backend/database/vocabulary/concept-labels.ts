import type { FirmTransaction } from '../transaction.ts';

export type ConceptQuery = { kind: string; source_id: string; system: string | null };
export type ConceptLabel = {
  /** The position in the request's list. */
  request_index: number;
  /** Null when there is no such concept. */
  label: string | null;
  /** Changes with the label. */
  fingerprint: string;
};

/**
 * Returns the labels of concepts, in the order asked: the firm's approved variant (for the legal system, or for all),
 * else the platform's label in the given language, else the label given at creation.
 */
export function read_concept_labels(
  tx: FirmTransaction,
  queries: readonly ConceptQuery[],
  language: string,
): Promise<ConceptLabel[]> {
  return tx.rows<ConceptLabel>(
    `with asked as (
       select (ordinality - 1)::integer as request_index, query ->> 'kind' as kind, query ->> 'source_id' as source_id,
         nullif(query ->> 'system', 'universal') as system
       from jsonb_array_elements($1) with ordinality as list (query, ordinality)
     ), known as materialized (
       select * from concepts where kind = any ($3) and source_id = any ($4)
     ), named as (
       select request_index, asked.kind, asked.source_id, asked.system, coalesce(
         (select variant.label from concept_labels as variant
          where variant.source_id in (asked.source_id, known.general_id) and variant.review_status = 'approved'
            and variant.language in ($2, split_part($2, '-', 1))
            and (variant.legal_system is null or variant.legal_system = asked.system)
          order by variant.source_id <> asked.source_id, variant.company_id is null, variant.legal_system is null,
            variant.language <> $2
          limit 1),
         known.labels ->> $2, known.labels ->> split_part($2, '-', 1), known.label) as label
       from asked left join known on known.kind = asked.kind and known.source_id = asked.source_id
     )
     select request_index, label, md5(concat_ws(':', kind, source_id, system, label)) as fingerprint
     from named order by request_index`,
    [queries, language, distinct(queries, 'kind'), distinct(queries, 'source_id')],
  );
}

const distinct = (queries: readonly ConceptQuery[], key: 'kind' | 'source_id') => [
  ...new Set(queries.map((query) => query[key])),
];
