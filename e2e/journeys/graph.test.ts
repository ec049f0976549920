/*
 * Follows links through the graph of a document in the browser. The test builds four documents and
 * a company by direct calls, opens one document's graph, then clicks its way to a second document
 * and on to a third. The nodes are drawn, not elements that a locator can find, so `drawn_graph`
 * waits until the drawing reports its number of nodes, and `click_in_graph` asks the drawing
 * library where to click.
 */
import type { Core } from 'cytoscape';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { library_caller } from '../library-caller.ts';
import { add_document, identity_of } from '../sample-library.ts';
import { library_row, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const USER = { email: 'a.keller@cabinet-keller.fr', password: PASSWORD };

/** Waits for a drawing of so many nodes. */
async function drawn_graph(view: Locator, nodes: number): Promise<Locator> {
  // The exact count tells the graph of one document from that of the next; `ready` alone could
  // still be the earlier drawing.
  const canvas = view.locator(`[data-graph-state="ready"][data-graph-nodes="${nodes}"]`);
  await canvas.waitFor();
  return canvas;
}

/** Clicks the node or the link that a selector of the drawing library finds. */
async function click_in_graph(canvas: Locator, selector: string): Promise<void> {
  const position = await canvas.evaluate((container, wanted) => {
    // The library keeps its instance on the container element. `Object` drops the element's type,
    // which does not declare that property.
    const drawing: Core = Object(container)._cyreg.cy;
    const [link] = drawing.edges(wanted);
    // A link wins over a node when the selector fits both. Either position is in pixels from the
    // container's corner, which is what the click takes.
    return link ? link.renderedMidpoint() : drawing.nodes(wanted).first().renderedPosition();
  }, selector);
  await canvas.click({ position });
}

test('from a document, the graph leads to a company that it mentions and on to a document that it cites', async () => {
  const backend = await open_test_backend();
  const client = await open_firm(backend, 'Cabinet Keller', USER.email);
  const { call } = await library_caller(backend, client);
  const [summons, lease, deed, inventory] = await backend.database.as_system(await identity_of(client), async (tx) => [
    await add_document(tx, { title: 'Assignation' }),
    await add_document(tx, { title: 'Bail Dupont' }),
    await add_document(tx, { title: 'Acte de vente' }),
    await add_document(tx, { title: 'État des lieux' }),
  ]);
  const { data: company } = await client.functions.invoke('entites/creer', {
    body: { nature: 'personne_morale', chemin: 'creation', payload: { denomination: 'Transports Galvarin' } },
  });
  // `Assignation` touches the company and the lease, so its graph has 3 nodes with itself. `Bail
  // Dupont` touches `Assignation` and the two documents that it cites, so its graph has 4.
  for (const [source_noeud_id, type_code, target_noeud_id] of [
    [summons, 'mentions', company.noeud_id],
    [summons, 'cite', lease],
    [lease, 'cite', deed],
    [lease, 'cite', inventory],
  ]) {
    await call('relations/poser', { source_noeud_id, type_code, target_noeud_id });
  }

  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, USER);
  await open_library(page);
  await library_row(page, 'Assignation').getByRole('button', { name: 'Aperçu de Assignation' }).press('Enter');
  await page.getByRole('tab', { name: 'Graphe' }).click();

  // `:visible` picks the view of the tab on show, so the same locator serves again after the
  // second document opens.
  const view = page.locator('[data-slot="local-graph-view"]:visible');
  const canvas = await drawn_graph(view, 3);
  await click_in_graph(canvas, '[label = "Transports Galvarin"]');
  await see(view.locator('[data-slot="graph-node-selection"]')).toHaveText(/Transports Galvarin\s*Entité/);
  await click_in_graph(canvas, '[kind = "mentions"]');
  await see(view.locator('[data-slot="path-explainer"]')).toHaveText(/Assignation.+Transports Galvarin/);
  expect(await accessibility_faults(page)).toEqual([]);

  await click_in_graph(canvas, '[label = "Bail Dupont"]');
  await see(page.getByRole('tab', { name: /Bail Dupont/, selected: true })).toBeVisible();
  await page.getByRole('tab', { name: 'Graphe' }).click();
  await click_in_graph(await drawn_graph(view, 4), '[label = "Acte de vente"]');
  await see(page.getByRole('tab', { name: /Acte de vente/, selected: true })).toBeVisible();
});
