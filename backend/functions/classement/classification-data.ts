/*
 * Answers one read call whose `projection` field picks what comes back: assignments on nodes or
 * rows, usage counts, labels, tags or documents. The callback runs no query itself. Each case
 * returns a statement, SQL text with its values, and hands it back through `select`. Names spliced
 * into the SQL come from `VOCABULARIES` or from literals in the code, while what the request holds
 * travels as bound parameters. Queries over assignments skip rows whose `recu_id` is set, and
 * those with an offset end their sort on an id so that pages cut a steady order.
 */
import {
  CLASSIFICATION_DATA_CALL,
  CLASSIFICATIONS_PAGE_SIZE,
  type ClassificationDataRequest,
  TAG_DOCUMENTS_PAGE_SIZE,
} from '#contract/classification/assignments.ts';
import { ClassificationKind } from '#contract/kit/text-patterns.ts';
import type { Statement } from '../../database/engine.ts';
import { define_operation } from '../../http/operation.ts';
import { VOCABULARIES } from '../../processing/classification/vocabularies.ts';

type Request = ClassificationDataRequest;
/**
 * Narrows the request union to one projection, so that a helper can destructure the fields of its
 * own case with their types.
 */
type Projection<P extends Request['projection']> = Extract<Request, { projection: P }>;

export const classification_data = define_operation({
  ...CLASSIFICATION_DATA_CALL,
  rights: 'member',
  action: 'classification_data_read',
}).select((request) => {
  switch (request.projection) {
    case 'classifications':
      return read_assignments('noeud_id', request.node_ids, request.offset);
    case 'row_classifications':
      return read_assignments('ligne_id', request.row_ids, request.offset);
    case 'usage':
      return read_usage(request);
    // `not exists` also holds when `noeud_id` is null, so the count covers assignments without a
    // node as well as those whose node is no live document.
    case 'other_records':
      return rows(
        `select count(*)::integer as record_count from classement_categories
         where categorie_id = $1 and recu_id is null
           and not exists (select from documents where documents.id = noeud_id and deleted_at is null)`,
        [request.category_id],
      );
    // An assignment stores its own copy of the label, which can differ from the category's current
    // one. If a category is now 'B' while three assignments still say 'A', `distinct` gives one
    // line: its id with 'A'.
    case 'former_labels':
      return rows(
        `select distinct category.id, libelle as label
         from classement_categories join taxonomie_categories as category on category.id = categorie_id
         where recu_id is null and libelle <> category.label order by 1, 2 limit $1`,
        [CLASSIFICATIONS_PAGE_SIZE],
      );
    case 'tags':
      return rows(
        `select label from etiquettes
         where exists (select from classement_etiquettes where etiquette_id = etiquettes.id and recu_id is null)
         order by label, id limit $1 offset $2`,
        [CLASSIFICATIONS_PAGE_SIZE, request.offset],
      );
    case 'tag_nodes':
      return read_tag_nodes(request);
    case 'document_page':
      return rows(
        `select id, title, created_at from documents where deleted_at is null
         order by created_at desc, id limit $1 offset $2`,
        [TAG_DOCUMENTS_PAGE_SIZE, request.offset],
      );
    // A document's id is also its node id, hence the same column twice. Ids that match no document
    // are simply absent from the answer.
    case 'resolve_documents':
      return rows('select id as document_id, id as noeud_id from documents where id = any ($1)', [
        request.document_ids,
      ]);
    case 'document_nodes':
      return rows('select id as noeud_id, label_norm from noeuds where id = any ($1) and type_id = $2', [
        request.document_ids,
        request.type_id,
      ]);
  }
});

const rows = (sql: string, values: unknown[]): Statement => ({ sql, values });

function read_assignments(column: 'noeud_id' | 'ligne_id', ids: string[], offset: number) {
  // One select per vocabulary, each tagged with its kind. They can share `$1` because the same ids
  // are sought in every table.
  const values = Object.entries(VOCABULARIES).map(
    ([kind, { assignments }]) =>
      `select id, ${column}, '${kind}' as classement, libelle, provenance, approbation, created_at
       from ${assignments} where recu_id is null and ${column} = any ($1)`,
  );
  // Sorting and paging apply to the whole union, so one page can mix kinds.
  return rows(`${values.join(' union all ')} order by created_at, id limit $2 offset $3`, [
    ids,
    CLASSIFICATIONS_PAGE_SIZE,
    offset,
  ]);
}

/** Counts the documents that have each value in use, under the value's current label. */
function read_usage({ dimension, offset }: Projection<'usage'>) {
  const { assignments, value_id, values } = VOCABULARIES[dimension === 'category' ? 'categories' : 'etiquettes'];
  // Grouping is by value id and not by stored label, so assignments that still carry a former
  // label count towards the same value. The inner joins leave out values that no live document
  // uses.
  return rows(
    `select label as value, doc_count, first_used, last_used
     from (
       select ${value_id} as id, count(*)::integer as doc_count,
         min(${assignments}.created_at) as first_used, max(${assignments}.created_at) as last_used
       from ${assignments} join documents on documents.id = noeud_id and deleted_at is null
       where recu_id is null group by 1
     ) as usage join ${values} using (id)
     order by label, id limit $1 offset $2`,
    [CLASSIFICATIONS_PAGE_SIZE, offset],
  );
}

function read_tag_nodes({ code, label, offset }: Projection<'tag_nodes'>) {
  const kind = ClassificationKind.safeParse(code);
  // An unknown code gives an empty result instead of a refusal; PostgreSQL accepts a select
  // without columns.
  if (!kind.success) return rows('select where false', []);
  const { assignments, value_id, values } = VOCABULARIES[kind.data];
  return rows(
    `select noeud_id from ${assignments} join ${values} on ${values}.id = ${value_id}
     where recu_id is null and noeud_id is not null and lower(label) = lower($1)
     order by noeud_id limit $2 offset $3`,
    [label, CLASSIFICATIONS_PAGE_SIZE, offset],
  );
}
