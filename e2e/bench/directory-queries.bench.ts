// The two reads that cover a whole firm, against the plain query that gives the same answer.
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { read_facets } from '#backend/functions/documents-read/documentation-lists.ts';
import { rank_related_rows } from '#backend/functions/relations/column.ts';
import { open_backend } from '#backend/open-backend.ts';
import { open_firm } from '../firms.ts';
import { identity_of } from '../sample-library.ts';
import type { Bench } from './bench.ts';
import { ENTITIES, RELATIONS, write_classified_documents, write_large_directory } from './large-firm.ts';
import { median_time, type Side, type Subject, time_of } from './measure.ts';
import { type Engine, open_engines } from './search-set.ts';

const DOCUMENTS = 20_000;
const SCOPE = { natures: ['personne_physique'], target_natures: ['personne_morale'] };

/**
 * Takes each relation without a `date_fin` or `recu_id` in both directions, so a row finds its
 * partners whichever end it was written on. A row ranks by the smallest of its partners' labels,
 * compared without accents, case or runs of spaces: one related to Zénith and Alpha ranks under
 * alpha. Equal labels share a rank and fall back on the id. The windows run after the grouping, so
 * `total` counts rows, not relations.
 */
const PLAIN_SORT = `
  with pair as (
    select source_id as ligne_id, target_id as cible_id from relations where date_fin is null and recu_id is null
    union all
    select target_id, source_id from relations where date_fin is null and recu_id is null
  )
  select ligne_id, count(*) over () as total,
    dense_rank() over (order by min(regexp_replace(unaccent(lower(cible.label)), '\\s+', ' ', 'g'))) as rang
  from pair join noeuds as ligne on ligne.id = ligne_id and ligne.deleted_at is null
  join noeuds as cible on cible.id = cible_id and cible.deleted_at is null
  where ligne.type_id in (select id from types_entites where code = any ($1))
    and cible.type_id in (select id from types_entites where code = any ($2))
  group by ligne_id order by rang, ligne_id`;

/**
 * Joining with `active` drops the classifications of deleted documents and of anything that isn't
 * a document. A document with three distinct themes adds one to each of them, and the limit holds
 * for the three dimensions together.
 */
const PLAIN_FACETS = `
  with active as materialized (select id, themes from documents where deleted_at is null), classified as (
    select 'category' as dimension, libelle, noeud_id as id from classement_categories where recu_id is null
    union all
    select 'tag', libelle, noeud_id from classement_etiquettes where recu_id is null
  )
  select dimension, libelle, count(*) from classified join active using (id) group by 1, 2
  union all
  select 'theme', theme, count(*) from active, unnest(themes) as theme group by theme
  order by 3 desc limit 1000`;

export async function subjects(bench: Bench): Promise<Subject[]> {
  const measured: Subject[] = [];
  // One engine after the other, so the filling of one does not run beside the filling of the next.
  for (const engine of await open_engines(bench)) measured.push(...(await engine_subjects(bench, engine)));
  return measured;
}

async function engine_subjects(bench: Bench, engine: Engine): Promise<Subject[]> {
  const data_folder = bench.new_folder();
  const database_url = await engine.new_database();
  const { database, origin, close } = await open_backend({ data_folder, database_url, port: 0, durable: false });
  // Closed at the end of the bench, as the subjects returned below still read from this back end
  // when they are measured.
  bench.at_the_end(close);
  const client = await open_firm({ origin, data_folder }, 'Cabinet de mesure', 'mesure@cabinet.fr');
  const firm = await identity_of(client);
  await database.as_system(firm, write_large_directory);
  await database.as_system(firm, (tx) => write_classified_documents(tx, DOCUMENTS));
  // Both queries are planned on statistics of the rows just written, without which the comparison
  // could hang on a poor plan.
  await database.as_owner((tx) => tx.run('analyze'));

  const side = (name: string, read: (tx: FirmTransaction) => Promise<unknown>): Side => ({
    name,
    // The transaction opens and ends within the time, equally for both sides.
    measure: () => time_of(() => database.as_system(firm, read)),
  });
  async function request_sort(): Promise<void> {
    const body = { ressource: 'natural_persons', table: 'legal_persons', operation: 'tri' };
    const { error } = await client.functions.invoke('relations/colonne', { body });
    // A refused request would otherwise count as a fast one.
    if (error) throw error;
  }
  return [
    {
      name: `${engine.name}: sorting by a relation column, ${ENTITIES} entities and ${RELATIONS} relations`,
      unit: 'ms',
      runs: 9,
      sides: [
        side('ours', (tx) => rank_related_rows(tx, SCOPE)),
        side('plain query', (tx) => tx.rows(PLAIN_SORT, [SCOPE.natures, SCOPE.target_natures])),
      ],
    },
    { name: `${engine.name}: the same as a whole request`, unit: 'ms', measure: () => median_time(5, request_sort) },
    {
      name: `${engine.name}: the facets of ${DOCUMENTS} classified documents`,
      unit: 'ms',
      sides: [side('ours', read_facets), side('plain query', (tx) => tx.rows(PLAIN_FACETS))],
    },
  ];
}
