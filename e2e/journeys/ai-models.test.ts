/*
 * Takes one firm through the whole life of an AI provider key in a real browser, with a local peer
 * answering as the provider. Documents are ingested and the database prepared first; the settings
 * screens then add the key, choose models and start the vectorising. The steps depend on each
 * other: the chosen models decide what the peer receives, its answers produce the costs, and those
 * choices are listed when the key is deleted. Waiting for the worker to be idle separates each
 * round of background work from the checks on it.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { at_the_end } from '../at-the-end.ts';
import { open_browser, stored_in_page } from '../browser.ts';
import { open_ai_provider } from '../peers/ai-provider.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const EMAIL = 'a.keller@cabinet-keller.fr';
/**
 * Typed into the form, then expected in the provider's request header and nowhere in the page's
 * storage.
 */
const KEY = 'cle-tres-secrete-du-cabinet';
/**
 * Titles and contents of the ingested documents. "Bail" holds the answer to the question asked
 * later, and "Brouillon" is deleted before any vectorising.
 */
const TEXTS = {
  Bail: 'La résiliation exige un préavis de six mois.',
  Statuts: 'Le capital est divisé en cent parts.',
  Brouillon: 'Un texte à jeter.',
};

const slot = (page: Page, name: string) => page.locator(`[data-slot="${name}"]`);
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

/**
 * `press` focuses the button and sends the key, so this also shows that the editor opens from the
 * keyboard.
 */
const edit_model = (place: Locator) => place.getByRole('button', { name: /^Modifier.*Modèle/ }).press('Enter');

async function open_section(page: Page, section: string): Promise<void> {
  await slot(page, 'user-button').click();
  await page.getByRole('menuitem', { name: 'Paramètres' }).click();
  await page.locator(`[data-section="${section}"]`).click();
}

test('a firm adds its key, chooses models, re-vectorises, asks a question, sees the cost and deletes the key', async () => {
  const backend = await open_test_backend();
  const admin = await open_firm(backend, 'Cabinet Keller', EMAIL);
  // A refused operation fails the test at once, rather than at a later step that lacks its data.
  const call = async (path: string, body: object) => {
    const { data, error } = await admin.functions.invoke(path, { body });
    expect(error).toBeNull();
    return data;
  };
  for (const [title, content_markdown] of Object.entries(TEXTS)) {
    await call('ingest-document', { title, content_markdown });
  }
  // Ingestion has to finish before one document is marked as deleted and before the peer starts
  // recording requests.
  await backend.worker.until_idle();
  // Three texts minus this one leaves the "2 document(s)" that the re-vectorising dialog must
  // announce.
  await backend.database.as_owner((tx) => tx.run(`update documents set deleted_at = now() where title = 'Brouillon'`));
  // The firm once chose another provider for its vectors, and has no key for it any more.
  await backend.database.as_owner((tx) =>
    tx.run(`insert into company_process_models (company_id, process_id, usage, provider, model, choisi_par)
      select distinct company_id, 'embeddings', 'embeddings', 'openai', 'ancien', company_id from documents`),
  );
  const peer = await open_ai_provider();
  at_the_end(peer.close);
  // The peer gives this reply to the prompt that contains the question asked further down.
  peer.mock.onMessage('Question : Quel préavis', { content: 'Six mois [1]' });

  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email: EMAIL, password: PASSWORD });
  await open_section(page, 'providers');
  await button(page, 'Ajouter une clé').click();
  await page.locator('#cle-api-key').fill(KEY);
  // Checked while the form is open, because adding the key hides it.
  expect(await accessibility_faults(page)).toEqual([]);
  await button(page, 'Ajouter').click();
  await see(slot(page, 'cle-propre-d-office')).toBeVisible();
  await see(slot(page, 'provider-key-panel')).toBeHidden();
  expect(await accessibility_faults(page)).toEqual([]);

  await button(page, 'Ouvrir Modèles').click();
  await see(page.getByText('Aucun run publié à ce jour.')).toBeVisible();
  const structure = page.getByRole('row', { name: /Extraction du plan/ }).first();
  await edit_model(structure);
  await see(page.getByRole('option', { name: /mistral-medium/ })).toContainText('1,25');
  await page.getByRole('option', { name: /mistral-medium/ }).click();
  // Waits until the first choice is shown before editing the next model.
  await see(structure).toContainText('Choix du cabinet');
  await edit_model(slot(page, 'chat-modele-bloc'));
  await page.getByRole('option', { name: /mistral-medium/ }).click();
  await see(slot(page, 'chat-modele-reset')).toBeVisible();
  expect(await accessibility_faults(page)).toEqual([]);

  // The account runs out of credit at the first document; the other one gets through.
  peer.answer_next((_, response) => response.writeHead(402).end('{}'));
  const vectors = page.getByRole('row', { name: /Vectorisation/ }).first();
  await vectors.getByRole('button', { name: /^Modifier.*Fournisseur/ }).press('Enter');
  await page.getByRole('option', { name: /Mistral/ }).click();
  await see(slot(page, 'revectorisation-quoi')).toContainText('vos 2 document(s)');
  // `\s` also matches the non-breaking spaces that French number formatting puts before the euro
  // sign.
  await see(slot(page, 'revectorisation-cout')).toContainText(/Soit environ < 0,01\s€\.$/);
  await page.getByLabel(/RE-VECTORISER/).fill('RE-VECTORISER');
  expect(await accessibility_faults(page)).toEqual([]);
  await button(page, 'Re-vectoriser').click();
  await see(vectors).toContainText('Choix du cabinet');
  await backend.worker.until_idle();
  const remaining = async () => (await call('pipeline-plan', {})).fonds.documents_restants;
  // Of the two documents, the one answered with 402 is still without vectors, and the other is
  // done.
  expect(await remaining()).toBe(1);

  // Empties the peer's own list in place, so that the count below covers the second round only.
  peer.sent.length = 0;
  await vectors.hover();
  await slot(page, 'modele-utilise-revectoriser').click();
  await see(page.getByText(/^1 document\(s\) remis en file/).first()).toBeVisible();
  await backend.worker.until_idle();
  // One request and nothing remaining: only the failed document was sent again, not the one that
  // had succeeded.
  expect([peer.sent.length, await remaining()]).toEqual([1, 0]);

  await button(page, 'Fermer les paramètres').click();
  await page.getByLabel('Votre question').fill('Quel préavis ?');
  await page.keyboard.press('Enter');
  await see(slot(page, 'conversation-usage')).toBeVisible();
  // The last request is the question's. It must carry the firm's own key and the model chosen for
  // the chat, not a default; `toMatchObject` ignores the other fields.
  expect(peer.sent.at(-1)).toMatchObject({
    headers: { authorization: `Bearer ${KEY}` },
    body: { model: 'mistral-medium-latest' },
  });
  // The back end uses the key on the firm's behalf, so the browser has no need to keep it.
  expect(await stored_in_page(page)).not.toContain(KEY);

  // Reloading drops what the page held in memory, so the costs below have to come from the back
  // end.
  await page.reload();
  await open_section(page, 'benchmarks');
  // The same small cost must appear in three places: this tile, the usage view opened from it, and
  // the consumption section.
  await see(slot(page, 'stat-tile').filter({ hasText: 'Toutes sources' })).toContainText('< 0,01');
  await slot(page, 'benchmarks-settings').getByRole('button', { name: 'Consommation' }).click();
  await see(slot(page, 'ai-usage-settings').locator('[data-slot="stat-value"]').last()).toContainText('< 0,01');
  await page.locator('[data-section="consommation"]').click();
  await see(slot(page, 'stat-tile').filter({ hasText: 'Estimation indicative' })).toContainText('< 0,01');
  await page.getByRole('heading', { name: 'Par usage' }).scrollIntoViewIfNeeded();
  // The usage is attributed to the person who asked, by e-mail address.
  await see(page.getByRole('row', { name: EMAIL })).toContainText(/Application.*€/);
  expect(await accessibility_faults(page)).toEqual([]);
  await page.locator('[data-section="providers"]').click();
  await page.getByRole('row', { name: /Clé propre/ }).hover();
  await slot(page, 'provider-key-delete').click();
  // Both processes were given this provider's models earlier in the test, so the dialog must name
  // them as depending on the key.
  await see(slot(page, 'provider-key-processus-dependants')).toContainText(/Extraction du plan.*Vectorisation/);
  expect(await accessibility_faults(page)).toEqual([]);
  await button(page, 'Supprimer').click();
  // Waits for the list to be redrawn, so the test does not end while the deletion is still under
  // way.
  await see(page.getByRole('heading', { name: 'Clés (4)' })).toBeVisible();
});
