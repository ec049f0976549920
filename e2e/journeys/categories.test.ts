/*
 * Checks the category settings for an administrator, who may change them, and for a member, who
 * may just read them. Both tests share one backend, prepared with three categories and two
 * classified documents, and their order matters: the first deletes Avaries, so the second opens
 * Assistance, which is still there. The browser does what a user would do, while direct calls as
 * the administrator make changes that the open page doesn't know of and read the final result.
 */
import type { SupabaseClient } from '@supabase/supabase-js';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { prepare } from '../prepare.ts';
import { add_document, identity_of } from '../sample-library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { join_firm, open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const ADMIN = 'a.keller@cabinet-keller.fr';
const MEMBER = 'm.petit@cabinet-keller.fr';

let backend: TestBackend;
let admin: SupabaseClient;
const category_ids = new Map<string, string>();

async function call(path: string, body: object) {
  const { data, error } = await admin.functions.invoke(`classement/${path}`, { body });
  // The client returns a failure instead of throwing it; without this line a failed setup would go
  // unnoticed until some later step.
  if (error) throw error;
  return data;
}

prepare(async () => {
  backend = await open_test_backend();
  admin = await open_firm(backend, 'Cabinet Keller', ADMIN);
  await join_firm(backend, admin, MEMBER);
  for (const label of ['Affaires maritimes', 'Avaries', 'Assistance']) {
    // Ids are kept by label because the link made behind the page's back names its two ends by id.
    category_ids.set(label, (await call('create-category', { label, description: '' })).id);
  }
  const firm = await identity_of(admin);
  // The second document has both labels, so that deleting Avaries into Assistance meets a document
  // that already carries the target.
  for (const categories of [['Avaries'], ['Avaries', 'Assistance']]) {
    const document_id = await backend.database.as_system(firm, (tx) => add_document(tx, { title: categories.join() }));
    await call('remplacer', { document_id, categories });
  }
});

async function open_categories(email: string): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email, password: PASSWORD });
  await page.locator('[data-slot="user-button"]').click();
  await page.getByRole('menuitem', { name: 'Paramètres' }).click();
  await page.locator('[data-section="categories"]').click();
  return page;
}

const toast = (page: Page, text: string) => page.locator('[data-slot="viewport"] > li').filter({ hasText: text });
/**
 * The label goes into the pattern unescaped, so it must hold no characters that are special in a
 * regular expression.
 */
const preview = (page: Page, label: string) => page.getByRole('button', { name: new RegExp(`^Aperçu.*${label}`) });

async function open_hierarchy(page: Page, label: string): Promise<Locator> {
  await preview(page, label).press('Enter');
  await page.getByRole('tab', { name: 'Hiérarchie' }).click();
  return page.getByRole('region', { name: `Hiérarchie de ${label}` });
}

/** Chooses an option in the open picker, and leaves it, which commits. */
async function pick(hierarchy: Locator, label: string): Promise<void> {
  await hierarchy.page().getByRole('option', { name: label }).click();
  // The click lands in a corner of the note, outside the picker. It is forced because Playwright
  // would otherwise wait for the note to be free of whatever the open picker lays over it.
  await hierarchy.getByRole('note').click({ position: { x: 2, y: 2 }, force: true });
}

test('an administrator builds a hierarchy, cannot close a cycle, and deletes a used category into another', async () => {
  const page = await open_categories(ADMIN);
  await page.getByRole('button', { name: 'Nouvelle Catégorie' }).click();
  await page.getByRole('textbox', { name: /Libellé/ }).fill('Abordage');
  await page.getByRole('combobox', { name: /Catégorie parente/ }).click();
  await page.getByRole('option', { name: 'Affaires maritimes' }).click();
  await page.getByRole('button', { name: 'Créer la Catégorie' }).click();
  await see(toast(page, 'est disponible pour la classification')).toBeVisible();

  const collision = await open_hierarchy(page, 'Abordage');
  await see(collision).toContainText('Affaires maritimes');
  await collision.getByRole('button', { name: /Catégories enfants/ }).press('Enter');
  await see(page.getByRole('option', { name: 'Avaries' })).toBeVisible();
  // The category itself and its parent would each close a cycle as a child, so neither is offered.
  // Avaries is awaited first, since a count of zero also holds before the list is drawn.
  await see(page.getByRole('option', { name: /Affaires maritimes|Abordage/ })).toHaveCount(0);
  await pick(collision, 'Avaries');
  await see(toast(page, '1 lien ajouté, 0 lien retiré')).toBeVisible();
  await see(collision.locator('[data-slot="category-links-children"]')).toContainText('Avaries');
  expect(await accessibility_faults(page)).toEqual([]);

  // A link made elsewhere, of which this page knows nothing, turns an offered option into a cycle.
  await call('attach-category-relation', {
    parent_id: category_ids.get('Avaries'),
    child_id: category_ids.get('Assistance'),
  });
  await collision.getByRole('button', { name: /Catégories parentes/ }).press('Enter');
  // Abordage leads to Avaries, and Avaries now leads to Assistance. Assistance as a parent of
  // Abordage would close the loop, so the change must fail and the parents shown must stay as they
  // were.
  await pick(collision, 'Assistance');
  await see(toast(page, 'Échec de la mise à jour de la hiérarchie')).toContainText('cycle');
  await see(collision.locator('[data-slot="category-links-parents"]')).not.toContainText('Assistance');

  await page.getByRole('button', { name: /^Supprimer la catégorie.*Avaries/ }).press('Enter');
  const dialog = page.locator('[data-slot="category-delete"]');
  await see(dialog).toContainText('classe actuellement 2 documents');
  // The parent is Abordage, linked in the page, and the child is Assistance, linked by the direct
  // call.
  await see(dialog).toContainText('1 catégorie parente et 1 sous-catégorie');
  await dialog.getByRole('combobox').click();
  await page.getByRole('option', { name: 'Assistance' }).click();
  expect(await accessibility_faults(page)).toEqual([]);
  await dialog.getByRole('button', { name: 'Supprimer' }).click();
  await see(toast(page, 'ses documents ont été re-rattachés à')).toContainText('Assistance');
  await see(preview(page, 'Avaries')).toHaveCount(0);
  const usage = await call('classification-data', { projection: 'usage', dimension: 'category', offset: 0 });
  // Avaries had two documents and Assistance one, but the sum is 2 and not 3: the document that
  // had both counts once. The array must match in length too, so no other category may still be in
  // use.
  expect(usage).toMatchObject([{ value: 'Assistance', doc_count: 2 }]);
});

test('a member reads the categories, a value list and the graph, and can change none of them', async () => {
  const page = await open_categories(MEMBER);
  const content = page.locator('[data-slot="settings-content"]');
  // Names of buttons that change something. Their absence is checked after some content of the
  // section has been seen, because an empty section has none either.
  const controls = content.getByRole('button', { name: /^(Nouvelle|Supprimer|Modifier|Ajouter)/ });
  await see(content).toContainText('Consultation seule — Réservé à un administrateur du cabinet.');
  await see(await open_hierarchy(page, 'Assistance')).toContainText('Catégories parentes');
  await see(controls).toHaveCount(0);
  expect(await accessibility_faults(page)).toEqual([]);

  await page.locator('[data-section*="professions"]').click();
  await see(content.getByRole('row').filter({ hasText: 'Avocat' }).first()).toBeVisible();
  await see(controls).toHaveCount(0);
  expect(await accessibility_faults(page)).toEqual([]);

  await page.locator('[data-section="graph_value_lists"]').click();
  await preview(page, 'Professions').press('Enter');
  await see(page.locator('[data-slot="concept-label-variants"]')).toBeVisible();
  expect(await accessibility_faults(page)).toEqual([]);
});
