import {
  RELATION_COLUMN_CALL,
  RELATIONS_COLUMN_ROWS_MAX,
  RELATIONS_COLUMN_VALUES_MAX,
} from '#contract/directory/relation-reads.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { find_resource, natures_of_table } from './entity-tables.ts';

type Target = { libelle: string; nature: string };

/** Which rows to list: those of `natures` that are related to a matching entity of `target_natures`. */
export type ColumnScope = {
  natures: readonly string[];
  target_natures: readonly string[];
  /** A pattern for `like`. */
  pattern?: string;
  cible_id?: string;
};

/**
 * The targets are filtered and ranked first, once each, so that the relations only carry a number. `link` then holds
 * every pair of a node and a target, in whatever direction. `cible` must be named only once: were it materialized, the
 * planner would hash all the relations instead of the targets, which takes twice as long.
 */
const LINKS = `
  cible as (
    select id, dense_rank() over (order by unaccent(lower(label))) as place from noeuds
    where deleted_at is null and type_id = any ($2::uuid[])
      and ($3::text is null or regexp_replace(unaccent(lower(label)), '\\s+', ' ', 'g') like (select unaccent(lower($3))))
      and ($4::uuid is null or id = $4)
  ),
  link as (
    select ligne_id, cible_id, place from (
      select source_id as ligne_id, target_id as cible_id from relations where date_fin is null and recu_id is null
      union all
      select target_id, source_id from relations where date_fin is null and recu_id is null
    ) as pair join cible on cible.id = cible_id
  )`;

const IS_ROW = 'ligne_id in (select id from noeuds where deleted_at is null and type_id = any ($1::uuid[]))';

/** Prepares the transaction for a query on `LINKS`, and returns the query's parameters. */
async function prepare_links(tx: FirmTransaction, { natures, target_natures, pattern, cible_id }: ColumnScope) {
  // After a large import the planner still takes the tables for small, and would compare every node with every link.
  await tx.run('set local enable_nestloop = off');
  const types = await tx.rows<{ id: string; code: string }>('select id, code from types_entites');
  const ids = (codes: readonly string[]) => types.filter(({ code }) => codes.includes(code)).map(({ id }) => id);
  return [ids(natures), ids(target_natures), pattern, cible_id];
}

/** The rows in the order of their first related name. Rows with the same first name share a rank. */
export async function rank_related_rows(tx: FirmTransaction, scope: ColumnScope) {
  // Two lists in one row reach this process several times faster than thousands of rows.
  const { lignes, places } = await tx.one<{ lignes: string[]; places: number[] }>(
    `with ${LINKS}, nearest as (
       select ligne_id, min(place) as place from link where ${IS_ROW} group by ligne_id order by 2, 1
     )
     select coalesce(json_agg(ligne_id), '[]') as lignes, coalesce(json_agg(place), '[]') as places from nearest`,
    await prepare_links(tx, scope),
  );
  let rank = 0;
  return { lignes, rangs: places.map((place, index) => (place === places[index - 1] ? rank : ++rank)) };
}

/** Sorts or filters a whole table by what its rows are related to in another one, or searches these values. */
export const read_column = define_operation({
  ...RELATION_COLUMN_CALL,
  rights: 'member',
  action: 'relations.colonne',
}).run(async ({ request: { ressource, table, operation, terme, cible_id, limite }, tx }) => {
  const { natures, warnings } = find_resource(ressource);
  const pattern = terme === undefined ? undefined : `%${terme.replace(/\s+/g, ' ').replace(/[%_\\]/g, '\\$&')}%`;
  const scope = { natures, target_natures: natures_of_table(table), pattern, cible_id };

  if (operation === 'valeurs') {
    const max = limite ?? RELATIONS_COLUMN_VALUES_MAX;
    const cibles = await tx.rows<Target & { cible_id: string }>(
      `with ${LINKS}, found as (select distinct place, cible_id from link where ${IS_ROW} order by 1, 2 limit $5)
       select cible_id, label as libelle, code as nature
       from found join noeuds on noeuds.id = cible_id join types_entites as type on type.id = type_id
       order by place, cible_id`,
      [...(await prepare_links(tx, scope)), max + 1],
    );
    return { operation, warnings, cibles: cibles.slice(0, max), tronque: cibles.length > max };
  }

  const max = limite ?? RELATIONS_COLUMN_ROWS_MAX;
  const { lignes, rangs } = await rank_related_rows(tx, scope);
  const filtered = { warnings, lignes: lignes.slice(0, max), total: lignes.length, tronque: lignes.length > max };
  switch (operation) {
    case 'tri':
      return { operation, ...filtered, rangs: rangs.slice(0, max) };
    case 'contient':
      return { operation, ...filtered };
    case 'lie_a': {
      const cible = await tx.row<Target>(
        `select label as libelle, code as nature from noeuds join types_entites as type on type.id = type_id
         where noeuds.id = $1 and deleted_at is null`,
        [cible_id],
      );
      return { operation, ...filtered, cible: cible ?? null };
    }
  }
});
