/*
 * Browser tests for the graph canvas, the global and local graph views, and the hook that loads a
 * module on demand. The helpers read the canvas's data attributes and, through its container, the
 * live Cytoscape instance, so tests can check layout, zoom and line styles that never appear in
 * the DOM. Drawing is asynchronous: a test waits for the ready state before it reads the instance.
 * The two view tests run against a firm filled by `linked_firm`.
 */
import type { Core } from 'cytoscape';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { slot } from '#e2e/component/find-elements.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import type { GraphData } from '#renderer/app/clients/graph.ts';
import { FrameBandTargetContext } from '#renderer/shell/state/frame-band-target.tsx';
import { GlobalGraphView } from './global-graph-view.tsx';
import { GraphCanvas } from './graph-canvas.tsx';
import { GRAPH_SIZE_WATCHDOG_MS } from './graph-drawing.ts';
import { LocalGraphView } from './local-graph-view.tsx';
import { useLazyModule } from './use-lazy-module.ts';

/**
 * Looks the element up on each call, since a rerender may replace it; undefined when no canvas is
 * mounted.
 */
const state = () => slot('graph-canvas')?.dataset.graphState;
/** The library keeps its instance on the container. */
const drawing = (): Core => Object(slot('graph-canvas'))._cyreg.cy;
/**
 * Polls state and node count together, so a ready state left by an earlier drawing with another
 * count does not pass.
 */
const until_drawn = (count: number) =>
  expect.poll(() => [state(), slot('graph-canvas')?.dataset.graphNodes]).toEqual(['ready', String(count)]);

const node = (id: string) => ({ id, type: 'entite', label: id });
/**
 * Joins a to b; tests spread it to change the target or the approval.
 */
const LINK = { source: 'a', target: 'b', type: 'cite', label: '' };
const canvas = (data: GraphData, width = 800) => (
  <div style={{ width, height: 600 }}>
    <GraphCanvas data={data} ariaLabel="Graphe" />
  </div>
);

test('the canvas lays out again only for new content, and never zooms in past its cap', async () => {
  const screen = await render(canvas({ nodes: [node('a'), node('b')], edges: [LINK, LINK] }));
  await until_drawn(2);
  // Two identical links stay two edges; they are not merged.
  expect(drawing().edges()).toHaveLength(2);
  // Copies the coordinates, so a later move of the node cannot change the expected value too.
  const position = { ...drawing().$id('a').position() };
  // Same content in another order and 100 px narrower: the state must still be ready at once,
  // without polling, and node a must not have moved.
  await screen.rerender(canvas({ nodes: [node('b'), node('a')], edges: [LINK, LINK] }, 700));
  expect([state(), drawing().$id('a').position()]).toEqual(['ready', position]);

  await screen.rerender(canvas({ nodes: [node('a')], edges: [] }, 700));
  await until_drawn(1);
  // A single node would fit at a far larger zoom, so the exact value shows that the cap applied.
  expect(drawing().zoom()).toBe(1.2);
  // The middle of a 700 px canvas is 350; a precision of -1 accepts a difference below 5 px.
  expect(drawing().$id('a').renderedPosition().x).toBeCloseTo(350, -1);
});

test('in a narrow panel, a small graph uses the height', async () => {
  const ids = ['a', 'b', 'c', 'd', 'e'];
  // Leaves out a as a target, which gives a star of four links from a to b, c, d and e.
  const edges = ids.slice(1).map((target) => ({ ...LINK, target }));
  await render(canvas({ nodes: ids.map(node), edges }, 250));
  await until_drawn(5);
  const heights = ids.map((id) => drawing().$id(id).renderedPosition().y);
  // More than 300 px of spread exceeds the 250 px width, so the layout must have run along the
  // height.
  expect(Math.max(...heights) - Math.min(...heights)).toBeGreaterThan(300);
});

test('a hidden canvas gives up after a while but draws when it opens; a failed drawing can be tried again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Restores real timers even if an assertion fails before the explicit call below.
  onTestFinished(() => void vi.useRealTimers());
  const data = { nodes: [node('a')], edges: [] };
  const screen = await render(canvas(data, 0));
  expect([state(), slot('error-state')]).toEqual(['waiting-size', null]);
  vi.advanceTimersByTime(GRAPH_SIZE_WATCHDOG_MS);
  vi.useRealTimers();
  await expect.poll(() => slot('error-state')).not.toBeNull();
  // Back to the default 800 px: gaining a size is enough to draw, without pressing retry.
  await screen.rerender(canvas(data));
  await until_drawn(1);
  await expect.poll(() => slot('error-state')).toBeNull();

  // The link targets b, which is not among the nodes, so Cytoscape refuses the edge and the
  // drawing fails.
  await screen.rerender(canvas({ ...data, edges: [LINK] }));
  const failed = drawing();
  await page.getByRole('button', { name: 'Réessayer' }).click();
  // Retry must destroy the failed instance and put a new one in its place, not reuse it.
  expect([failed.destroyed(), drawing().destroyed()]).toEqual([true, false]);
});

test('a link that nobody has approved is dashed, and drawn again once it is approved', async () => {
  const nodes = [node('a'), node('b')];
  const screen = await render(canvas({ nodes, edges: [{ ...LINK, is_proposed: true }] }));
  await until_drawn(2);
  const line = () =>
    drawing()
      .edges()
      .map((edge) => edge.style('line-style'));
  expect(line()).toEqual(['dashed']);
  // Only the approval flag differs, so it has to count as new content for the line to change.
  await screen.rerender(canvas({ nodes, edges: [{ ...LINK, is_proposed: false }] }));
  await expect.poll(line).toEqual(['solid']);
});

async function linked_firm() {
  const firm = await open_firm();
  const lease = await firm.add_document({ title: 'Bail' });
  const alone = await firm.add_document({ title: 'Note' });
  await firm.call('entites/creer', {
    nature: 'personne_morale',
    chemin: 'creation',
    payload: { denomination: 'Acme' },
  });
  // Linking needs the entity's node id, which this search for link targets supplies.
  const { cibles } = await firm.call<{ cibles: { noeud_id: string }[] }>('relations/cibles', {
    type_code: 'mentions',
    terme: 'acme',
  });
  // The lease also needs its node id, looked up from its document id first. The note gets no link,
  // so it stays without neighbours.
  await firm.call('relations/poser', {
    source_noeud_id: await firm.call('entites/graph', { projection: 'document_node', document_id: lease }),
    target_noeud_id: cibles[0]?.noeud_id,
    type_code: 'mentions',
  });
  return { firm, lease, alone };
}

test("the firm's graph explains a link, drops it while a filter hides it, and brings it back", async () => {
  const { firm } = await linked_firm();
  await render_screen(
    <div style={{ height: 600 }}>
      <GlobalGraphView />
    </div>,
    { firm },
  );
  await expect.poll(state).toBe('ready');
  // Fires the tap handlers directly, so no pointer has to hit a thin line on the canvas.
  drawing().edges().emit('tap');
  // Source first, the relation in between, target last.
  await expect.poll(() => slot('path-explainer')?.textContent).toMatch(/^Bail.+Acme$/);
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: 'Entités' }).click();
  await until_drawn(1);
  expect(slot('path-explainer')).toBeNull();
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: 'Tous les types' }).click();
  // The selection outlives the filter: the path returns without a second tap.
  await expect.poll(() => slot('path-explainer')).not.toBeNull();
  await page.getByRole('searchbox').fill('zzz');
  await expect.element(page.getByText('Aucun nœud ne correspond au filtre.')).toBeVisible();
});

test("a document's graph keeps the document under any filter; in a band, Escape closes only the search field", async () => {
  const { firm, lease, alone } = await linked_firm();
  // The band sits outside the rendered tree, so the test has to remove it itself.
  const band = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => band.remove());
  const view = (id: string) => (
    <FrameBandTargetContext value={band}>
      <div style={{ height: 400 }}>
        <LocalGraphView documentId={id} />
      </div>
    </FrameBandTargetContext>
  );
  const screen = await render_screen(view(lease), { firm });
  await until_drawn(2);
  const toggle = page.elementLocator(band).getByRole('button', { name: 'Filtrer les nœuds par texte' });
  await toggle.click();
  await userEvent.keyboard('zzz{Escape}');
  await expect.element(toggle).toHaveFocus();
  // Escape closed the field but kept its text: the filter still applies, and the button's
  // description reports it.
  await expect.element(toggle).toHaveAccessibleDescription(/zzz/);
  await expect.element(page.getByText('Aucun voisin ne correspond au filtre.')).toBeVisible();

  await screen.rerender(view(alone));
  await expect.element(page.getByRole('heading', { name: 'Aucun voisin', exact: true })).toBeVisible();
});

/**
 * Both components must pass this same function, because the hook keys its shared entry by the
 * loader itself.
 */
const flaky_loader = vi.fn(async () => 'chargé');
function Loaded() {
  const { value, error, retry } = useLazyModule(flaky_loader);
  return (
    <button type="button" onClick={retry}>
      {value ?? error?.message}
    </button>
  );
}

test('views share one load of a module, and a failed load starts again on request', async () => {
  flaky_loader.mockRejectedValueOnce(new Error('coupure'));
  await render(
    <>
      <Loaded />
      <Loaded />
    </>,
  );
  await expect.element(page.getByText('coupure')).toHaveLength(2);
  await page.getByText('coupure').first().click();
  await expect.element(page.getByText('chargé')).toBeVisible();
  // Two views made one failed load together, and the click made the second: two calls, not three
  // or four.
  expect(flaky_loader).toHaveBeenCalledTimes(2);
});
