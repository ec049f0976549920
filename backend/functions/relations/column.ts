import {
  RELATIONS_COLUMN_ROWS_MAX,
  RELATIONS_COLUMN_VALUES_MAX,
  RelationColumnRequest,
  RelationColumnResponse,
} from '#contract/directory/relation-reads.ts';
import { define_operation } from '../../http/operation.ts';
import { find_resource, natures_of_table } from './entity-tables.ts';

type Target = { libelle: string; nature: string };

/** Every pair of a row and what it is related to in the table, in whatever direction. */
const LINKS = `
  pair as (
    select source_id as ligne_id, target_id as cible_id from relations where date_fin is null and recu_id is null
    union all
    select target_id, source_id from relations where date_fin is null and recu_id is null
  ),
  link as (
    select ligne_id, cible_id, cible.label, cible.type_id,
      regexp_replace(unaccent(lower(cible.label)), '\\s+', ' ', 'g') as name
    from pair join noeuds as ligne on ligne.id = ligne_id and ligne.deleted_at is null
    join noeuds as cible on cible.id = cible_id and cible.deleted_at is null
    where ligne.type_id in (select id from types_entites where code = any ($1))
      and cible.type_id in (select id from types_entites where code = any ($2))
  )`;

/** The term stands in a query of its own, which runs once and not for each row. */
const HOLDS_TERM = 'name like (select unaccent(lower($3)))';

/** Sorts or filters a whole table by what its rows are related to in another one, or searches these values. */
export const read_column = define_operation({
  path: 'relations/colonne',
  request: RelationColumnRequest,
  response: RelationColumnResponse,
  rights: 'member',
  action: 'relations.colonne',
}).run(async ({ request: { ressource, table, operation, terme = '', cible_id, limite }, tx }) => {
  const { natures, warnings } = find_resource(ressource);
  const scope = [natures, natures_of_table(table)];
  const term = `%${terme.replace(/\s+/g, ' ').replace(/[%_\\]/g, '\\$&')}%`;

  if (operation === 'valeurs') {
    const max = limite ?? RELATIONS_COLUMN_VALUES_MAX;
    const cibles = await tx.rows<Target & { cible_id: string }>(
      `with ${LINKS}
       select distinct cible_id, label as libelle, code as nature, name
       from link join types_entites as type on type.id = type_id
       where ${HOLDS_TERM} order by name, cible_id limit $4`,
      [...scope, term, max + 1],
    );
    return { operation, warnings, cibles: cibles.slice(0, max), tronque: cibles.length > max };
  }

  const max = limite ?? RELATIONS_COLUMN_ROWS_MAX;
  const rows = await tx.rows<{ ligne_id: string; rang: number; total: number }>(
    `with ${LINKS}
     select ligne_id, (dense_rank() over (order by min(name)))::integer as rang, (count(*) over ())::integer as total
     from link where ${HOLDS_TERM} and ($4::uuid is null or cible_id = $4)
     group by ligne_id order by 2, ligne_id limit $5`,
    [...scope, term, cible_id, max],
  );
  const total = rows[0]?.total ?? 0;
  const filtered = { warnings, lignes: rows.map(({ ligne_id }) => ligne_id), total, tronque: total > rows.length };
  switch (operation) {
    case 'tri':
      return { operation, ...filtered, rangs: rows.map(({ rang }) => rang) };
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
