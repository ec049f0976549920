/*
 * Lets two people change the same value and checks that neither text is lost without a decision.
 * Hugo writes through direct calls and the other person types in a browser page; both use the same
 * account. The setup creates a document, a person and a category, whose ids Hugo's calls need
 * later. The table PLACES describes where a value can be edited, and one test body runs through
 * it. The last test covers the case in which the conflict is discovered after the sheet has been
 * left.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { type LibraryCaller, library_caller } from '../library-caller.ts';
import { prepare } from '../prepare.ts';
import { library_row, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const CAMILLE = 'camille@cabinet.fr';
const [THEIRS, MINE] = ['Ne jamais appeler avant 10 h.', 'A réglé la provision.'];

let backend: TestBackend;
/** Hugo works with the same records, from somewhere else. */
let hugo: LibraryCaller;
/**
 * Filled by the setup, and therefore empty while the table of places is built. The places read it
 * inside functions for that reason.
 */
const ids: Record<string, string> = {};

prepare(async () => {
  backend = await open_test_backend();
  hugo = await library_caller(backend, await open_firm(backend, 'Cabinet', CAMILLE));
  ids.document = await hugo.add_text({ title: 'Bail' });
  const person = { nature: 'personne_physique', chemin: 'creation', payload: { nom: 'Castelin' } };
  ids.person = (await hugo.call('entites/creer', person)).noeud_id;
  ids.category = (await hugo.call('classement/create-category', { label: 'Colombages', description: '' })).id;
});

type Place = {
  /** Opens the screen, and returns what holds the field. */
  open: (page: Page) => Promise<Locator>;
  /**
   * The field's visible name. The test also builds the name of its edit button from it, as in
   * 'Modifier Titre'.
   */
  field: string;
  hugo_writes: () => Promise<unknown>;
  /**
   * A query that returns the saved value in a column named text. The test reads its first row.
   */
  stored: string;
};

async function open_settings(page: Page, section: string): Promise<Locator> {
  await page.locator('[data-slot="user-button"]').click();
  await page.getByRole('menuitem', { name: 'Paramètres' }).click();
  await page.locator(`[data-section="${section}"]`).click();
  return page.getByRole('dialog');
}

/**
 * The sheet is looked up in the page, because it does not lie inside the row. The returned locator
 * is evaluated anew at each use, so it follows the sheet when another row is previewed.
 */
async function open_sheet(row: Locator): Promise<Locator> {
  await row.getByRole('button', { name: /^Aperçu/ }).press('Enter');
  await row.page().getByRole('tab', { name: 'Métadonnées' }).click();
  return row.page().getByRole('tabpanel', { name: 'Métadonnées' });
}

const PLACES: Record<string, Place> = {
  'a title in the table of documents': {
    open: async (page) => {
      await open_library(page);
      return library_row(page, 'Bail');
    },
    field: 'Titre',
    hugo_writes: () => hugo.call('documentation/modifier-metadata', { document_id: ids.document, title: THEIRS }),
    stored: 'select title as text from documents',
  },
  'the description in a document’s sheet': {
    open: async (page) => {
      await open_library(page);
      // The row is taken by its position and not by its title, since the test before this one has
      // replaced 'Bail' with another text. It is the sole document until the last test adds its
      // own.
      return open_sheet(page.locator('[data-slot="documents-table"] [data-slot="data-row"]').first());
    },
    field: 'Description',
    hugo_writes: () =>
      hugo.procedure('update_document_taxonomy', {
        ...{ p_document_id: ids.document, p_categories_primary: null, p_tags: null },
        p_description: THEIRS,
      }),
    stored: 'select description as text from documents',
  },
  'the remarks in a person’s sheet': {
    open: async (page) => {
      await page.getByRole('link', { name: 'Annuaire' }).click();
      await page.getByRole('treeitem', { name: 'Personnes physiques' }).click();
      // The case is ignored, so the row is found however the table writes the name that was stored
      // as 'Castelin'.
      return open_sheet(page.locator('[data-slot="data-row"]').filter({ hasText: /castelin/i }));
    },
    field: 'Observations',
    hugo_writes: () =>
      hugo.call('entites/modifier-attribut', {
        ...{ noeud_id: ids.person, attribut_code: 'observations' },
        valeur: THEIRS,
      }),
    stored: `select payload ->> 'observations' as text from noeuds where payload ? 'observations'`,
  },
  'the description of a category': {
    open: async (page) =>
      (await open_settings(page, 'categories')).locator('[data-slot="data-row"]').filter({ hasText: 'Colombages' }),
    field: 'Description',
    hugo_writes: () => hugo.call('classement/update-category', { category_id: ids.category, description: THEIRS }),
    stored: `select description as text from taxonomie_categories where label = 'Colombages'`,
  },
  'a text of the firm’s profile': {
    open: (page) => open_settings(page, 'profil-cabinet'),
    field: 'Signature de courrier',
    hugo_writes: () => hugo.procedure('set_profil_cabinet', { p_champs: { signature_courrier: THEIRS } }),
    stored: 'select signature_courrier as text from company_settings',
  },
};

// The order is what makes the conflict: the editor is opened on the old value, Hugo saves his
// text, and then the person's own text is submitted.
test.each(Object.entries(PLACES))(
  '%s: what a colleague has written stays until the person decides',
  async (_name, place) => {
    const page = await (await open_browser()).newPage();
    await page.goto(`${backend.origin}/app/`);
    await sign_in(page, { email: CAMILLE, password: PASSWORD });
    const holder = await place.open(page);
    const stored = async () => (await hugo.sql(place.stored))[0]?.['text'];

    const input = holder.getByRole('textbox', { name: place.field, exact: true });
    const pencil = holder.getByRole('button', { name: `Modifier ${place.field}`, exact: true });
    // The count on the next line does not wait, so one of the two controls has to be there first.
    // Otherwise a slow form would be taken for a field with a pencil.
    await see(input.or(pencil).first()).toBeAttached();
    const is_form = (await input.count()) > 0;
    if (!is_form) await pencil.press('Enter');
    // A form has its field open from the start. Behind a pencil the editor has a name of its own
    // and is looked up in the whole page, not in the holder.
    const editor = is_form ? input : page.getByRole('textbox', { name: `Modifier ${place.field}` });
    await editor.fill(MINE);
    await place.hugo_writes();
    // A form field submits when it loses the focus, an editor behind a pencil when Enter is
    // pressed.
    await (is_form ? editor.blur() : editor.press('Enter'));

    const choice = page.getByRole('region', { name: 'Cette valeur a changé' });
    await see(choice).toContainText(THEIRS);
    await see(choice).toContainText(MINE);
    // While both texts are offered, the database must still hold Hugo's. The person's own is
    // written after the button below.
    expect(await stored()).toBe(THEIRS);
    expect(await accessibility_faults(page)).toEqual([]);
    await choice.getByRole('button', { name: 'Garder ma saisie' }).click();
    await see(choice).toHaveCount(0);
    // The choice may close before the new value has been saved, so the database is asked
    // repeatedly.
    await see.poll(stored).toBe(MINE);
  },
);

test('a description that Hugo has changed isn’t lost with the sheet that one has left', async () => {
  const other = await hugo.add_text({ title: 'Avenant' });
  // Exists so that there is another row to go to while the first document's save is under way.
  await hugo.add_text({ title: 'Quittance' });
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email: CAMILLE, password: PASSWORD });
  await open_library(page);
  const sheet = await open_sheet(library_row(page, 'Avenant'));
  await sheet.getByRole('button', { name: 'Modifier Description' }).press('Enter');
  await page.getByRole('textbox', { name: 'Modifier Description' }).fill(MINE);
  const taxonomy = { p_document_id: other, p_categories_primary: null, p_tags: null };
  await hugo.procedure('update_document_taxonomy', { ...taxonomy, p_description: THEIRS });
  // The promise runs its function at once, so deliver is already the real one when the route is
  // set. The empty function is there for the type alone.
  let deliver = () => {};
  const has_left = new Promise<void>((resolve) => {
    deliver = resolve;
  });
  // Holds back the page's save until deliver is called. Hugo's own call was made before and does
  // not pass through the page.
  await page.route('**/update_document_taxonomy', async (route) => {
    await has_left;
    await route.continue();
  });
  // The save is now on its way but held, and the person moves on to the next document before it
  // can be answered.
  await page.keyboard.press('Enter');
  await library_row(page, 'Quittance')
    .getByRole('button', { name: /^Aperçu/ })
    .press('Enter');
  // The sheet has to have changed before the save is let go. Released earlier, the conflict could
  // still appear in the old sheet, which the other test covers.
  await see(sheet.getByText('Avenant')).toHaveCount(0);
  deliver();

  await page.getByRole('button', { name: 'Décider' }).click();
  // Away from its sheet the question has to name the document as well as the field, or the person
  // could not tell what is being decided.
  const kept = page.getByRole('region', { name: 'Description — Avenant' });
  await see(kept).toContainText(THEIRS);
  await see(kept).toContainText(MINE);
  expect(await accessibility_faults(page)).toEqual([]);
  await kept.getByRole('button', { name: 'Garder ma saisie' }).click();
  await see(kept).toHaveCount(0);
  // The decision has to reach the document that was left, not the one whose sheet is now open.
  expect(await hugo.document(other)).toMatchObject({ description: MINE });
});
