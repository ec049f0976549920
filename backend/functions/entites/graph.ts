/*
 * Serves three reads of the firm's graph through one operation. A document projection answers with
 * a bare node id and leaves early. Otherwise the node ids are chosen first, either outwards from a
 * root or by latest activity, and that one list then drives the reads of nodes, tags and edges.
 * Tags take only the room that the records leave under the node limit. Two SQL fragments decide
 * which nodes are shown and which relations count.
 */
import { GRAPH_CALL, GRAPH_EDGES_MAX } from '#contract/directory/entity-graph.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';

/** Returns the neighbourhood of a node, the firm's whole graph, or the node of a record. */
export const graph = define_operation({
  ...GRAPH_CALL,
  rights: 'member',
  action: 'directory_graph_read',
}).run(async ({ request, tx }) => {
  // This branch must return before the destructuring below, which belongs to the graph projection.
  if (request.projection === 'document_node') {
    const node = await tx.row<{ id: string }>('select id from noeuds where id = $1 and deleted_at is null', [
      request.document_id,
    ]);
    return node?.id ?? null;
  }
  // Without a root, depth plays no part and the whole-graph choice is made.
  const { root_noeud_id, depth, max_nodes } = request;
  const ids = root_noeud_id
    ? await nodes_around(tx, root_noeud_id, depth, max_nodes)
    : await latest_nodes(tx, max_nodes);
  // Null covers both a root that is absent or not shown and a firm with no shown node.
  if (ids.length === 0) return null;
  // With max_nodes at 50 and 46 records found, at most 4 tags are added; a full graph gets none.
  const tags = await read_tags(tx, ids, max_nodes - ids.length);
  const edges = await read_edges(tx, ids);
  // Relations come before tag links, so the cut at the edge limit drops tag links first.
  return {
    nodes: [...(await read_nodes(tx, ids)), ...tags.nodes],
    edges: [...edges, ...tags.edges].slice(0, GRAPH_EDGES_MAX),
  };
});

type Id = { id: string };

/** Editorial maps have a graph of their own. */
const IS_SHOWN = `deleted_at is null and type_id not in (select id from types_entites where module_id = 'seo')`;
/**
 * Both fragments use bare column names, so a query that takes one must not join a second table
 * with the same columns.
 */
const IS_CURRENT = 'date_fin is null and recu_id is null';

/** Expands from the root one level at a time, the newest links first, up to the node limit. */
async function nodes_around(tx: FirmTransaction, root: string, depth: number, max: number): Promise<string[]> {
  // Checking the root here matters because the loop filters only the neighbours.
  const start = await tx.row<Id>(`select id from noeuds where id = $1 and ${IS_SHOWN}`, [root]);
  if (!start) return [];
  const found = [start.id];
  let border = found;
  // Stops at the asked depth, when a level brings nothing new, or when the limit is reached. With
  // max 5, a root and 3 neighbours leave a limit of 1 for the next level.
  for (let step = 0; step < depth && border.length > 0 && found.length < max; step += 1) {
    // Links are followed in both directions. A neighbour reached by several links is grouped into
    // one row ranked by its newest link, and excluding the ids already found keeps cycles from
    // returning.
    const next = await tx.rows<Id>(
      `select id from (
         select target_id as id, created_at as linked_at from relations where source_id = any ($1) and ${IS_CURRENT}
         union all
         select source_id, created_at from relations where target_id = any ($1) and ${IS_CURRENT}
       ) as neighbour join noeuds using (id)
       where ${IS_SHOWN} and id <> all ($2)
       group by id order by max(linked_at) desc, id limit $3`,
      [border, found, max - found.length],
    );
    border = next.map(({ id }) => id);
    found.push(...border);
  }
  return found;
}

/** The most recently linked nodes, then the most recently changed. */
async function latest_nodes(tx: FirmTransaction, max: number): Promise<string[]> {
  // One relation yields two ids, so $1 relations can give more than $1 nodes, hence the limits
  // further on. The second part leaves out the linked ids so that no node comes twice.
  const nodes = await tx.rows<Id>(
    `with latest as (
       select source_id, target_id, created_at from relations where ${IS_CURRENT} order by created_at desc limit $1
     ),
     linked as (
       select id, max(latest.created_at) as linked_at
       from latest, unnest(array[source_id, target_id]) as id group by id
     )
     (select id from linked join noeuds using (id) where ${IS_SHOWN} order by linked_at desc, id limit $1)
     union all
     (select id from noeuds where ${IS_SHOWN} and id not in (select id from linked)
      order by updated_at desc, id limit $1)
     limit $1`,
    [max],
  );
  return nodes.map(({ id }) => id);
}

/**
 * Trusts the ids to be filtered already and returns the rows in their order.
 */
const read_nodes = (tx: FirmTransaction, ids: readonly string[]) =>
  tx.rows(
    `select noeuds.id, case code when 'document' then 'document' else 'entite' end as type, label,
       case code when 'document' then noeuds.id end as document_id
     from noeuds join types_entites on types_entites.id = type_id
     where noeuds.id = any ($1) order by array_position($1, noeuds.id)`,
    [ids],
  );

/**
 * Both ends must be among the ids, so no edge points to a node left out of the answer.
 */
const read_edges = (tx: FirmTransaction, ids: readonly string[]) =>
  tx.rows(
    `select source_id as source, target_id as target, code as type, label_forward as label,
       status = 'proposed' as is_proposed
     from relations join types_relations on types_relations.id = type_id
     where source_id = any ($1) and target_id = any ($1) and ${IS_CURRENT}
     order by relations.created_at desc, relations.id limit $2`,
    [ids, GRAPH_EDGES_MAX],
  );

/** The tags of these nodes, within the node limit. */
async function read_tags(tx: FirmTransaction, ids: readonly string[], limit: number) {
  // The tags used most among these nodes win the places, with the label settling ties.
  const nodes = await tx.rows<Id>(
    `select etiquettes.id, 'tag' as type, label, null as document_id
     from classement_etiquettes join etiquettes on etiquettes.id = etiquette_id
     where noeud_id = any ($1) and recu_id is null
     group by etiquettes.id order by count(*) desc, label limit $2`,
    [ids, limit],
  );
  // Limited to the tags kept above. A tag set by hand is not shown as proposed, even without
  // approval.
  const edges = await tx.rows(
    `select noeud_id as source, etiquette_id as target, 'etiquette' as type, 'Étiquette' as label,
       approbation is null and provenance <> 'manuelle' as is_proposed
     from classement_etiquettes where noeud_id = any ($1) and etiquette_id = any ($2) and recu_id is null`,
    [ids, nodes.map(({ id }) => id)],
  );
  return { nodes, edges };
}
