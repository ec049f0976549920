// What a user does in one round of the endurance bench. Whatever a round opens or adds, it closes or removes.
import type { Locator, Page } from 'playwright-core';
import { DASHBOARD_BLOCK, open_documentation_dashboard } from '../screens/dashboard.ts';
import { open_directory_table, open_record } from '../screens/directory.ts';
import { choose_in_row_menu, LIBRARY_ROW, library_row, open_library } from '../screens/library.ts';
import { search_for } from '../screens/search.ts';
import { see } from '../screens/see.ts';
import { open_settings_menu } from '../screens/tags.ts';

const SETTINGS_SECTIONS = ['journal', 'equipe', 'tags', 'modules'];
/**
 * Covers both roles, so a step need not know whether a confirmation is a plain dialog or an alert.
 */
const DIALOG = '[role="dialog"], [role="alertdialog"]';

/** `note` is the title of the document that the round adds. */
export const ROUND_OF_USE: ((page: Page, note: string) => Promise<void>)[] = [
  import_note,
  edit_note,
  remove_note,
  search_and_read,
  ask,
  browse_directory,
  browse_modules,
  browse_settings,
  close_tabs,
];

/**
 * The exact match matters: `Supprimer` would otherwise also find `Supprimer définitivement`. It
 * has no effect on a regular expression, which `close_tabs` passes.
 */
const button = (place: Page | Locator, name: string | RegExp) => place.getByRole('button', { name, exact: true });
/**
 * Passes over hidden elements that have the same slot, then takes the first that is left.
 */
const shown = (page: Page, slot: string) => page.locator(`[data-slot="${slot}"]:visible`).first();

async function import_note(page: Page, note: string): Promise<void> {
  await open_library(page);
  await button(page, 'Ajouter des documents').first().click();
  // Not `setInputFiles`: Playwright would hold on to the input, and through it to the whole closed dialog.
  await page.locator('#ingest-dialog-file').evaluate((input: HTMLInputElement, title) => {
    // A script can't construct a `FileList` directly, so the files come from a `DataTransfer`.
    // Assigning them raises no event, hence the `change` event sent by hand, which bubbles to
    // reach handlers set higher up.
    const choice = new DataTransfer();
    choice.items.add(new File([`# ${title}\n\nLe loyer est payable`], `${title}.md`));
    input.files = choice.files;
    input.dispatchEvent(new Event('change', { bubbles: true }));
  }, note);
  await button(page, 'Ajouter (1)').click();
  // Waits for the end of the import, because `edit_note` looks for the new row next.
  await see(shown(page, 'lot-fin-de-file')).toContainText('1 document ajouté');
  await button(page, 'Retirer toutes les conditions').click();
}

async function edit_note(page: Page, note: string): Promise<void> {
  await choose_in_row_menu(page, note, 'Ouvrir');
  await button(page, 'Éditer le corps du document').click();
  // The click only puts the caret somewhere in the sentence, and End takes it to the end of the
  // line. The sentence was imported without a full stop, so it becomes `Le loyer est payable par
  // trimestre.`
  await page.locator('[contenteditable="true"]').getByText('Le loyer est payable').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' par trimestre.');
  await button(page, 'Enregistrer').click();
  // The save must have finished before `remove_note` deletes the document.
  await see(shown(page, 'save-notice')).toContainText('Modifications enregistrées');
}

/**
 * Deletes in two stages: first to the trash, then for good from the trash, where the dialog wants
 * the title typed in. The trash view is a toggle, so it is pressed a second time to give the
 * library back to the next steps.
 */
async function remove_note(page: Page, note: string): Promise<void> {
  await open_library(page);
  await choose_in_row_menu(page, note, 'Supprimer');
  await button(page.locator(DIALOG), 'Supprimer').click();
  // The row must have left the library before the trash is shown. Otherwise the next menu could
  // open on the old row.
  await see(library_row(page, note)).toHaveCount(0);
  await shown(page, 'trash-toggle').click();
  await choose_in_row_menu(page, note, 'Supprimer définitivement');
  await page.locator(DIALOG).getByRole('textbox').fill(note);
  await button(page.locator(DIALOG), 'Supprimer définitivement').click();
  await see(library_row(page, note)).toHaveCount(0);
  await shown(page, 'trash-toggle').click();
  // Proves that the list is back, which takes at least one other document in the library.
  await see(page.locator(LIBRARY_ROW).first()).toBeVisible();
}

/**
 * Leaves the document open with its side tabs, which `ask` uses next. The order of these two steps
 * in the round therefore matters.
 */
async function search_and_read(page: Page): Promise<void> {
  await search_for(page, 'bail commercial');
  await shown(page, 'search-result').getByRole('button').first().click();
  await see(shown(page, 'markdown-view')).toBeVisible();
  await page.getByRole('tab', { name: 'Métadonnées' }).click();
  await see(shown(page, 'meta-section-relations')).toBeVisible();
  await page.getByRole('tab', { name: 'Graphe' }).click();
  await see(page.locator('[data-graph-state="ready"]:visible')).toBeVisible();
}

async function ask(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'IA', exact: true }).click();
  await shown(page, 'conversation-new').click();
  await page.getByLabel('Votre question').fill('Quel est le préavis du bail ?');
  await page.keyboard.press('Enter');
  // A visible source is the sign that the question got through, so the question must be one that
  // the library's documents can answer.
  await see(shown(page, 'conversation-source')).toBeVisible();
  await page.getByRole('tab', { name: 'Métadonnées' }).click();
}

async function browse_directory(page: Page): Promise<void> {
  const table = await open_directory_table(page, 'Personnes physiques');
  await open_record(page, table.locator('[data-row-id]').first());
}

async function browse_modules(page: Page): Promise<void> {
  await open_documentation_dashboard(page);
  await see(page.locator(DASHBOARD_BLOCK).locator('svg text').first()).toBeVisible();
  await shown(page, 'new-tab').click();
  // Goes to the approvals page by the command palette, so that the round also opens and closes
  // that dialog.
  await page.keyboard.press('Control+Shift+P');
  await page.getByRole('dialog').getByRole('combobox').fill('Aller à Approbations');
  await page.keyboard.press('Enter');
  await see(shown(page, 'approvals-page')).toBeVisible();
  await shown(page, 'split-vertical').click();
  await see(page.getByRole('region', { name: 'Volet secondaire' })).toBeVisible();
}

async function browse_settings(page: Page): Promise<void> {
  await open_settings_menu(page);
  for (const section of SETTINGS_SECTIONS) {
    await page.locator(`[data-section="${section}"]`).click();
    // A section may show rows or switches, so either one counts as loaded. Waiting here keeps the
    // loop from leaving a section before its content has appeared.
    await see(page.getByRole('dialog').locator('[data-row-id], [role="switch"]').first()).toBeVisible();
  }
  await button(page, 'Fermer les paramètres').click();
}

async function close_tabs(page: Page): Promise<void> {
  const tabs = page.locator('[data-slot="workspace-tab"]');
  // The count is read once, but `tabs.last()` is looked up again at each turn. With three tabs, it
  // closes the third, the second, then the first. The label is matched by its beginning only,
  // since more text may follow.
  for (let open = await tabs.count(); open > 0; open -= 1) await button(tabs.last(), /^Fermer/).press('Enter');
}
