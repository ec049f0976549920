import { QueryClient } from '@tanstack/react-query';
import { beforeAll, expect, test } from 'vitest';
import { anne, backend, firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { add_document, insert } from '#e2e/sample-library.ts';
import { make_query_keys, type QueryKeys } from '../backend/query-keys.ts';
import * as graph from './graph.ts';
import * as filters from './graph-filters.ts';

let keys: QueryKeys;

/** Two documents of a matter, one of which mentions a company of that matter; the other stands alone with its tag. */
const NODES = { lease: '', letter: '', matter: '', acme: '' };

set_up_page_firm();
beforeAll(async () => {
  keys = make_query_keys(firm.company_id);

  NODES.matter = (await anne.rpc('creer_dossier', { p_label: 'Affaire Acme' })).data[0].dossier_id;
  await backend.database.as_system(firm, async (tx) => {
    const { company_id } = firm;
    NODES.lease = await add_document(tx, { title: 'Bail' });
    NODES.letter = await add_document(tx, { title: 'Lettre' });
    const nature = await tx.row<{ id: string }>(`select id from types_entites where code = 'personne_morale'`);
    NODES.acme = await insert(tx, 'noeuds', { company_id, type_id: nature?.id, label: 'Acme', label_norm: 'acme' });
    const link = async (code: string, source_id: string, target_id: string, status: string) => {
      const type = await tx.row<{ id: string }>('select id from types_relations where code = $1', [code]);
      const relation = { company_id, type_id: type?.id, source_id, target_id };
      await insert(tx, 'relations', { ...relation, status, provenance: 'extraite' });
    };
    await link('piece_du_dossier', NODES.lease, NODES.matter, 'approved');
    await link('client_du_dossier', NODES.acme, NODES.matter, 'proposed');
  });
  await anne.functions.invoke('classement/remplacer', { body: { document_id: NODES.letter, etiquettes: ['Loyer'] } });
});

const read = (params: Parameters<typeof graph.graph_query>[1]) =>
  new QueryClient().fetchQuery(graph.graph_query(keys, params));
const labels = ({ nodes }: { nodes: { label: string }[] }) => nodes.map(({ label }) => label);

test('a graph grows from its root step by step and stops when it is full', async () => {
  const around = (depth: number, maxNodes = 200) => read({ rootNoeudId: NODES.lease, depth, maxNodes });
  expect(labels(await around(1))).toEqual(['Bail', 'Affaire Acme']);
  const whole = await around(3);
  expect(labels(whole)).toEqual(['Bail', 'Affaire Acme', 'Acme']);
  expect(whole.edges.map(({ label, is_proposed }) => [label, is_proposed]).sort()).toEqual([
    ['client dans', true],
    ['pièce du dossier', false],
  ]);
  expect(whole.nodes[0]).toEqual({ id: NODES.lease, type: 'document', label: 'Bail', document_id: NODES.lease });
  expect(labels(await around(3, 2))).toHaveLength(2);
  expect(await read({ rootNoeudId: '11111111-1111-4111-8111-111111111111' })).toEqual(graph.EMPTY_GRAPH);
});

test('without a root the whole firm is shown, what is linked first', async () => {
  const firm = await read({});
  expect(labels(firm).slice(3)).toEqual(['Lettre', 'Loyer']);
  const plain = filters.without_tag_nodes(firm);
  expect([plain.nodes.length, plain.edges.length, firm.edges.length]).toEqual([4, 2, 3]);
  const found = filters.filter_graph(plain, 'entite', ' ACME ', NODES.lease);
  expect(labels(found).sort()).toEqual(['Acme', 'Affaire Acme', 'Bail']);
  expect(filters.filter_graph(plain, 'document', 'acme')).toEqual(graph.EMPTY_GRAPH);
});

test('documents and matters have a node; other ids don’t', async () => {
  const node = (id: string) => new QueryClient().fetchQuery(graph.document_node_query(keys, id));
  expect([await node(NODES.letter), await node(NODES.matter)]).toEqual([NODES.letter, NODES.matter]);
  expect(await node('11111111-1111-4111-8111-111111111111')).toBeNull();
});

test.each([
  [{ depth: 2.9, maxNodes: 5000, rootNoeudId: 'x' }, [2, 1000, null]],
  [{ depth: 0 }, [1, 200, null]],
  [{ depth: 7, maxNodes: 'many' }, [3, 200, null]],
  [{ depth: '2', maxNodes: -1 }, [1, 1, null]],
])('%j is read as %j', (given, expected) => {
  const { depth, maxNodes, rootNoeudId } = graph.GraphQuery.parse(given);
  expect([depth, maxNodes, rootNoeudId]).toEqual(expected);
});

test('a node may lack its label, a link may not', () => {
  const node = { id: 'a', type: 'entite', document_id: 'x' };
  expect(graph.GraphPayload.parse({ nodes: [node], edges: [] }).nodes).toEqual([
    { ...node, label: '', document_id: null },
  ]);
  expect(graph.GraphPayload.safeParse({ nodes: [], edges: [{ source: 'a', target: 'a', type: 'x' }] }).success).toBe(
    false,
  );
});
