/*
 * Runs the maps screen and the cluster card in a real browser page against a test firm, going
 * through the same labels and roles a user would. Helpers prepare a firm with one site, write
 * nodes directly through the ontology call, pick options and complete dialogs. The tests cover
 * building a map from nothing, the rules for relations, the difference between failed reads and
 * empty ones, and the labels of positionings. Steps within a test depend on the earlier ones,
 * because each builds on the data already created.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { SeoOntologyNode } from '#contract/seo/ontology.ts';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { add_test_site } from '#e2e/component/test-site.ts';
import { ClusterCard } from './cluster-card.tsx';
import { CartesSpace } from './maps-space.tsx';
import { positioning_label } from './positioning-labels.ts';

const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * Takes the first match because the same words can appear in several places, such as a table cell
 * and a selector, where a locator with several matches would fail.
 */
const text = (wanted: string | RegExp) => page.getByText(wanted).first();
/**
 * A locator is resolved again at each use, so this one constant serves every dialog opened in the
 * tests.
 */
const dialog = page.getByRole('dialog');

async function firm_with_site() {
  const firm = await open_firm();
  const site_id = await add_test_site(firm);
  // Adds the site id to every action and returns the id of the node, which later writes use as a
  // parent or member.
  const write = async (action: string, fields: object) =>
    (await firm.call<SeoOntologyNode>('seo-ontology', { action, site_id, ...fields })).noeud_id;
  return { firm, site_id, write };
}

async function choose(field: string, option: string | RegExp) {
  await page.getByRole('combobox', { name: field }).click();
  await page.getByRole('option', { name: option }).click();
}

/**
 * The button that opens the dialog and the one that confirms it bear the same name, so the second
 * is searched inside the dialog. Waiting for the dialog to go away proves that the save succeeded,
 * since a failed write keeps it open.
 */
async function through_dialog(name: string, fill: () => Promise<unknown>) {
  await button(name).click();
  await fill();
  await dialog.getByRole('button', { name }).click();
  await expect.element(dialog).not.toBeInTheDocument();
}

test('a map is built from nothing, and its primary subject becomes an idea', async () => {
  const { firm } = await firm_with_site();
  await render_screen(<CartesSpace />, { firm, as: 'membre' });
  const type = (label: string) => dialog.getByRole('textbox').fill(label);
  // With no domain yet, the hint is visible and a cluster cannot be added, as it needs a parent.
  await expect.element(text("Créez un domaine avant d'ajouter un cluster.")).toBeVisible();
  await expect.element(button('Ajouter un cluster')).toBeDisabled();

  await through_dialog('Ajouter un domaine', () => type('Famille'));
  await expect.element(text('Domaines encore sans cluster : Famille')).toBeVisible();
  await through_dialog('Ajouter un cluster', async () => {
    await choose('Domaine parent', 'Famille');
    await type('Divorce amiable');
  });
  // The row is found by its cluster and domain together, then selected by a click on the domain
  // cell, which opens the card of the cluster.
  await page
    .getByRole('row', { name: /Divorce amiable.*Famille/ })
    .getByText('Famille')
    .click();
  await expect.element(text('Carte vide')).toBeVisible();
  await expect.element(button('Affecter au cluster')).toBeDisabled();

  // This query looks at the page at once, without retrying. It comes after the awaited checks on
  // the card, when the new cluster has already given the domain a place.
  expect(text(/Domaines encore sans cluster/).query()).toBeNull();
  await through_dialog('Ajouter un sujet', () => type('Convention'));
  await expect.element(text('Sujets encore sans cluster : Convention')).toBeVisible();
  await through_dialog('Affecter au cluster', async () => {
    await choose('Sujet à affecter', 'Convention');
    await choose('Rôle', 'Primaire');
  });
  await expect.element(text(/^Primaire\s: Convention/)).toBeVisible();

  // The count is 1 because the map holds a single primary subject without an idea. After the
  // generation the same subject is covered, so its row can still be selected but its own button is
  // disabled.
  await button('Générer les idées manquantes (1)').click();
  await expect.element(text('1 créée')).toBeVisible();
  await expect.element(text(/Aucune idée à générer/)).toBeVisible();
  await text('Déjà couverte').click();
  await expect.element(button(/Générer l'idée de/)).toBeDisabled();
});

test('a relation needs two subjects and a sentence; one that leaves the cluster is listed but not drawn', async () => {
  const { firm, site_id, write } = await firm_with_site();
  const domaine_noeud_id = await write('domaine_upsert', { label: 'Famille' });
  const cluster_noeud_id = await write('cluster_upsert', { label: 'Divorce', domaine_noeud_id });
  // This subject gets no membership, so it stays outside the cluster and can later serve as the
  // far end of a relation.
  await write('entite_upsert', { label: 'Succession' });
  for (const label of ['Prestation', 'Disparité']) {
    const entite_noeud_id = await write('entite_upsert', { label });
    await write('membership_set', { cluster_noeud_id, entite_noeud_id, role: 'secondary' });
  }
  await render_screen(<ClusterCard siteId={site_id} clusterId={cluster_noeud_id} />, { firm });
  await expect.element(text(/Aucun sujet primaire/)).toBeVisible();

  const sentence = page.getByRole('textbox', { name: 'Phrase à verbaliser' });
  await choose('Type de fait entre sujets', /découle/i);
  await choose('Sujet source', 'Prestation');
  // The two labels follow the order of the form's fields, not the order in which they were filled.
  await expect.element(text(/il reste à remplir : Sujet cible, Phrase à verbaliser/)).toBeVisible();
  await choose('Sujet cible', 'Prestation');
  await sentence.fill('elle en découle');
  // All fields are filled here, so only the identical source and target can be blocking the
  // button.
  await expect.element(text('Une relation unit deux sujets différents.')).toBeVisible();
  await expect.element(button('Ajouter la relation')).toBeDisabled();
  await choose('Sujet cible', 'Disparité');
  await sentence.click();
  // Sends the form from the keyboard, to check that Enter in the sentence works as the button
  // does.
  await userEvent.keyboard('{Enter}');
  await expect.element(text(/Prestation → Disparité : découle de — elle en découle/i)).toBeVisible();
  // A success empties the sentence but keeps the type and the source, which is why the next
  // relation only needs a new target and sentence.
  await expect.element(sentence).toHaveValue('');

  await choose('Sujet cible', 'Succession');
  // Spaces alone count as an empty sentence, since the form trims before checking.
  await sentence.fill('  ');
  await expect.element(button('Ajouter la relation')).toBeDisabled();
  // The form has no length check of its own, so this text is sent and the refusal comes back as an
  // alert. The sentence must then still be there, unchanged.
  await sentence.fill('é'.repeat(1001));
  await button('Ajouter la relation').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  await expect.element(sentence).toHaveValue('é'.repeat(1001));
  await sentence.fill('elle survit au décès');
  await button('Ajouter la relation').click();
  await expect.element(text(/Prestation → Succession/)).toBeVisible();
  // Both relations are listed above, yet the graph counts only one: the one to 'Succession' leaves
  // the two members of the cluster.
  await expect.element(page.getByRole('img', { name: 'Carte du cluster : 2 nœuds, 1 relations.' })).toBeVisible();
});

test('failed reads are errors, not an absence of sites, domains or ideas; a failed write keeps its dialog', async () => {
  const { firm } = await firm_with_site();
  // First only the read of the sites fails. The screen must show an error and not claim that no
  // site is connected.
  const network = fail_requests(/seo-read/);
  await render_screen(<CartesSpace />, { firm });
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(text('Aucun site connecté').query()).toBeNull();

  network.mockRestore();
  // The sites can be read again, but the ontology and the ideas now fail. Two retry buttons are
  // expected, as these two reads feed two separate tables.
  fail_requests(/seo-ontology|seo-ideas/);
  await button('Réessayer').click();
  await expect.element(button('Réessayer')).toHaveLength(2);
  // The dash stands for a count that is not known, where a zero would claim that nothing is
  // missing.
  await expect.element(button('Générer les idées manquantes (—)')).toBeDisabled();
  expect(text(/Créez un domaine avant/).query()).toBeNull();

  // Finds the save error by its slot in the whole document, because a search by the alert role
  // would also match the failed reads.
  const page_alert = () => document.querySelector('[data-slot="seo-ontology-save-error"]');
  await button('Ajouter un sujet').click();
  await dialog.getByRole('textbox').fill('Bail');
  await dialog.getByRole('button', { name: 'Ajouter un sujet' }).click();
  await expect.element(dialog.getByRole('alert')).toBeVisible();
  // The failure is reported under its slot while the dialog stays open, and cancelling must remove
  // it. That last check polls, as the removal may take a moment.
  expect(page_alert()).not.toBeNull();
  await dialog.getByRole('button', { name: 'Annuler' }).click();
  await expect.poll(page_alert).toBeNull();
});

test('a positioning is shown by its label, else as it was written', () => {
  // Covers the three outcomes: no code gives a dash, a known code its translated label, and an
  // unknown one its own text with a capital.
  expect(['', 'ocean_bleu', 'niche'].map(positioning_label)).toEqual(['—', 'Océan bleu', 'Niche']);
});
