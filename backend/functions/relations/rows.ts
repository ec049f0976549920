/*
 * Reads the relations of the requested rows and groups them into cells, a cell being one row and
 * one table at the other end. One query applies two limits, per cell and for the whole response,
 * and marks what they cut off. The code after it separates the relations to return from the
 * markers of omitted rows, and reports both kinds of gap.
 */
import {
  RELATIONS_PER_CELL_MAX,
  RELATIONS_READ_CALL,
  RELATIONS_READ_MAX,
  type RelationRow,
} from '#contract/directory/relation-reads.ts';
import { define_operation } from '../../http/operation.ts';
import { find_resource, natures_of_table, TABLE_OF_NATURE } from './entity-tables.ts';

type ReadRow = RelationRow & { is_cut: boolean; is_left_out: boolean };

/**
 * The relations of some rows, cell by cell. A row that doesn't fit in the response is omitted and listed, so that the
 * caller can request it again; the first row always fits.
 */
export const read_rows = define_operation({
  ...RELATIONS_READ_CALL,
  rights: 'member',
  action: 'relations.lire',
}).run(async ({ request: { ressource, ligne_ids, tables, sens = 'les_deux' }, tx }) => {
  const { warnings } = find_resource(ressource);
  // Called only for its refusal of an unknown table.
  for (const table of tables ?? []) natures_of_table(table);
  // `so_far` has no tie-breaker within a row, so it counts whole rows. With a limit of 100 and
  // rows of 60, 50 and 10 relations it is 60, 110 and 120: the first row is returned, the others
  // leave one marker each through `is_first`. `in_cell` is counted before the cell limit applies,
  // so with 7 relations and a limit of 5, the 5 that remain still carry `is_cut`. A relation
  // between two requested rows appears under both.
  const read = await tx.rows<ReadRow>(
    `with link as materialized (
       select id, type_id, status, created_at, source_id as ligne_id, target_id as cible_id, 'sortant' as sens
       from relations where source_id = any ($1) and $2 <> 'entrant' and date_fin is null and recu_id is null
       union all
       select id, type_id, status, created_at, target_id, source_id, 'entrant'
       from relations where target_id = any ($1) and $2 <> 'sortant' and date_fin is null and recu_id is null
     ),
     placed as (
       select link.*, cible.label as cible_libelle, nature.code as cible_nature, shown.table_id,
         row_number() over cell as place, count(*) over (partition by ligne_id, shown.table_id) as in_cell
       from link
       join noeuds as cible on cible.id = cible_id and cible.deleted_at is null
       join types_entites as nature on nature.id = cible.type_id
       left join jsonb_to_recordset($3) as shown (code text, table_id text) on shown.code = nature.code
       where $4::text[] is null or shown.table_id = any ($4)
       window cell as (partition by ligne_id, shown.table_id order by link.status desc, link.created_at, link.id)
     ),
     counted as (
       select placed.*, count(*) over (order by array_position($1, ligne_id)) as so_far,
         row_number() over (partition by ligne_id order by place) = 1 as is_first
       from placed where place <= $5
     )
     select counted.id as relation_id, status, ligne_id, table_id, sens, type.code as type_code,
       case sens when 'sortant' then label_forward else label_reverse end as type_libelle,
       cible_id, cible_libelle, cible_nature, in_cell > $5 as is_cut, so_far > $6 as is_left_out
     from counted join types_relations as type on type.id = type_id
     where so_far <= $6 or is_first
     order by array_position($1, ligne_id), table_id, place`,
    [ligne_ids, sens, TABLE_OF_NATURE, tables, RELATIONS_PER_CELL_MAX, RELATIONS_READ_MAX],
  );
  const relations = read.filter(({ is_left_out }) => !is_left_out);
  // The query keeps a single relation of an omitted row, so no id is repeated here.
  const lignes_non_lues = read.filter(({ is_left_out }) => is_left_out).map(({ ligne_id }) => ligne_id);
  const cut = relations.filter(({ is_cut }) => is_cut);
  // `is_cut` is on every relation of a cut cell; the key reduces them to one entry.
  const cells = new Map(cut.map(({ ligne_id, table_id }) => [`${ligne_id} ${table_id}`, { ligne_id, table_id }]));
  // Relations to natures without a table share a null `table_id`. Such a cell can't be named in
  // the list, but still sets `tronque`.
  return {
    warnings,
    relations,
    cellules_incompletes: [...cells.values()].flatMap(({ ligne_id, table_id }) =>
      table_id === null ? [] : { ligne_id, table_id },
    ),
    lignes_non_lues,
    tronque: lignes_non_lues.length > 0 || cut.length > 0,
  };
});
