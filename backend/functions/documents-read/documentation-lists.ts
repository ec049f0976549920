import { DOCUMENTATION_LISTS_CALL } from '#contract/documents/document-reads.ts';
import type { SearchFacets } from '#contract/documents/search.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { PROCESS_ORDER } from '../../processing/run/document-run.ts';

export const documentation_lists = define_operation({
  ...DOCUMENTATION_LISTS_CALL,
  rights: 'member',
  action: 'documentation_lists_read',
}).run(({ request, identity, tx }) => {
  switch (request.projection) {
    case 'dossiers':
      return read_matters(tx, request);
    case 'facets':
      return read_facets(tx);
    case 'journal':
      return read_journal(tx, request.limit, identity.role === 'admin');
  }
});

/** Always in the same order, so that no matter falls between two pages. */
function read_matters(tx: FirmTransaction, { limit, offset }: { limit: number; offset: number }) {
  return tx.rows('select id, label, created_at, updated_at from dossiers order by created_at, id limit $1 offset $2', [
    limit,
    offset,
  ]);
}

const FACETS_MAX = 1000;

/**
 * The most used values; each dimension gets its share of the list. A category that only has documents through its
 * sub-categories is there with a count of 0: it can narrow a search too.
 */
export function read_facets(tx: FirmTransaction) {
  return tx.rows<SearchFacets[number]>(
    `with recursive broader (id) as (
       select parent_id from taxonomie_categories_relations
       where exists (
         select from classement_categories join documents on documents.id = noeud_id
         where categorie_id = child_id and recu_id is null and deleted_at is null
       )
       union
       select parent_id from taxonomie_categories_relations join broader on child_id = broader.id
     ), counted as (
       select dimension, valeur, documents from facettes
       union all
       select 'category', label, 0 from taxonomie_categories
       where id in (select id from broader)
         and label not in (select valeur from facettes where dimension = 'category')
     ), ranked as (
       select dimension, valeur as value, documents as doc_count,
         row_number() over (partition by dimension order by documents desc, valeur) as place
       from counted
       order by place, dimension limit $1
     )
     select dimension, value, doc_count from ranked order by dimension, place`,
    [FACETS_MAX],
  );
}

/** What each run of a document did. Model usage is only returned to administrators. */
function read_journal(tx: FirmTransaction, limit: number, shows_usage: boolean) {
  return tx.rows(
    `with run as materialized (
       select * from process_runs where parent_run_id is null and process_code = 'process_knowledge'
       order by created_at desc limit $1
     )
     select run.id as run_id, documents.id as document_id, documents.title as document_titre,
       coalesce(run.started_at, run.created_at) as demarre_le, run.finished_at as termine_le,
       (extract(epoch from run.finished_at - run.started_at) * 1000)::float as duree_ms,
       case run.status
         when 'success' then 'succes' when 'degraded' then 'degrade'
         when 'failed' then 'echec' when 'interrupted' then 'echec'
         else 'en_cours'
       end as statut,
       array(
         select process_code from process_runs as step where step.parent_run_id = run.id
         -- Steps that are saved together can have the same time.
         order by array_position($3::text[], process_code), created_at, id
       ) as processus,
       coalesce(
         (select jsonb_agg(usage) from (
            select provider, model, sum(prompt_tokens) as prompt_tokens, sum(completion_tokens) as completion_tokens
            from ai_usage_ledger
            where $2 and run_id in (select run.id union all select id from process_runs where parent_run_id = run.id)
            group by provider, model order by min(created_at)
          ) as usage),
         '[]'
       ) as consommation,
       0 as appels_non_rattaches
     from run left join documents on documents.id = run.row_id
     order by run.created_at desc`,
    [limit, shows_usage, PROCESS_ORDER],
  );
}
