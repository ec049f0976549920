/*
 * Takes a text document through its life, in a browser and in the application's own window, and
 * checks that typed text is not lost on the way. The first two tests run once per host; the third
 * opens two pages in one browser. All share one backend, so each run opens a firm under an address
 * of its own. The steps alternate between the screen and the backend: the page acts, the worker is
 * left to finish, then the index or the document is read through the library caller.
 */
import { randomUUID } from 'node:crypto';
import type { BrowserContext } from 'playwright-core';
import { expect, test } from 'vitest';
import { make_password_link } from '#backend/auth/password-links.ts';
import { see } from '#e2e/screens/see.ts';
import { open_browser, open_window } from '../browser.ts';
import { library_caller } from '../library-caller.ts';
import { prepare } from '../prepare.ts';
import { choose_in_row_menu, LIBRARY_ROW, library_row, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const TITLE = 'Bail Dupont';
/**
 * Both roles are needed, as a question may be shown as a plain dialog or as an alert.
 */
const DIALOG = '[role="dialog"], [role="alertdialog"]';

let backend: TestBackend;
prepare(async () => {
  backend = await open_test_backend();
});

/**
 * Each entry opens the address and gives back a context, so the tests need not know which host
 * they run in. The key is also used in the test title and the email address.
 */
const HOSTS: Record<string, (address: string) => Promise<BrowserContext>> = {
  async browser(address) {
    const context = await open_browser();
    await (await context.newPage()).goto(address);
    return context;
  },
  // A new folder for each window keeps one run from finding what another has stored.
  window: (address) => open_window(`${backend.data_folder}/${randomUUID()}`, address),
};

test.for(Object.entries(HOSTS))(
  'in a %s, a document is edited, relaunched, interrupted, trashed, restored and purged',
  async ([host, open]) => {
    const email = `${host}@cabinet-keller.fr`;
    const library = await library_caller(backend, await open_firm(backend, 'Cabinet Keller', email));
    const id = await library.add_text({ title: TITLE, content_markdown: '# Bail\n\nLe loyer est payable' });
    await backend.worker.until_idle();
    // Gives the rows as one JSON string: a passage can be searched for in it, and no rows at all
    // read as '[]'.
    const indexed_text = async () => JSON.stringify(await library.sql('select content from documents_chunks'));

    const context = await open(`${backend.origin}/app/`);
    // The page may already be there or still be on its way, depending on the host.
    const page = context.pages()[0] ?? (await context.waitForEvent('page'));
    await page.setViewportSize({ width: 1280, height: 800 });
    // Exact, because « Supprimer » would otherwise match « Supprimer définitivement » as well.
    const button = (name: string) => page.getByRole('button', { name, exact: true });
    // Limited to the dialog, since the page behind it may have a button of the same name.
    const confirm = (name: string) => page.locator(DIALOG).getByRole('button', { name, exact: true });
    await sign_in(page, { email, password: PASSWORD });
    await open_library(page);

    await choose_in_row_menu(page, TITLE, 'Ouvrir');
    await button('Éditer le corps du document').click();
    // The click puts the caret in the paragraph and End moves it behind the last word, so the
    // typed words give « Le loyer est payable par trimestre. »
    await page.locator('[contenteditable="true"]').getByText('Le loyer est payable').click();
    await page.keyboard.press('End');
    await page.keyboard.type(' par trimestre.');
    await button('Enregistrer').click();
    await see(page.locator('[data-slot="save-notice"]')).toContainText('Modifications enregistrées');
    // Saving only queues the indexing; the new words can be looked for once the worker has
    // finished.
    await backend.worker.until_idle();
    expect(await indexed_text()).toContain('payable par trimestre.');

    // With the worker paused, the run waits until it is interrupted.
    const resume = backend.worker.pause();
    await open_library(page);
    await library_row(page, TITLE).getByRole('checkbox').press('Space');
    await page.getByRole('checkbox', { name: 'Tous les processus' }).click();
    await button('Relancer (1)').click();
    await see(button('Interrompre (1)')).toBeVisible();
    await choose_in_row_menu(page, TITLE, /^Interrompre/);
    await confirm('Interrompre').click();
    await see(page.locator('[data-slot="interrupt-notice"]')).toContainText('1 interrompu · 0 refusé');
    // The worker is resumed only after the interruption shows; let go sooner, it could finish the
    // run first.
    await see(button('Interrompre (1)')).toBeHidden();
    resume();

    await choose_in_row_menu(page, TITLE, 'Supprimer');
    await confirm('Supprimer').click();
    await see(page.locator('[data-slot="lifecycle-notice"]')).toContainText('déplacé dans la corbeille');
    await see(page.locator(LIBRARY_ROW)).toHaveCount(0);
    // Read without waiting for the worker: the passages must be gone by the time the notice shows.
    expect(await indexed_text()).toBe('[]');

    const trash_toggle = page.locator('[data-slot="trash-toggle"]:visible');
    await trash_toggle.click();
    await choose_in_row_menu(page, TITLE, 'Restaurer');
    await see(page.getByText('Corbeille vide')).toBeVisible();
    // Restoring brings the document back at once, but its passages return through the worker.
    await backend.worker.until_idle();
    expect(await indexed_text()).toContain('payable par trimestre.');

    // The toggle works both ways: this press goes back to the library, and the one after the
    // deletion opens the trash again.
    await trash_toggle.click();
    await choose_in_row_menu(page, TITLE, 'Supprimer');
    await confirm('Supprimer').click();
    await see(page.locator(LIBRARY_ROW)).toHaveCount(0);
    await trash_toggle.click();
    await choose_in_row_menu(page, TITLE, 'Supprimer définitivement');
    // Purging stays locked until the title has been typed in full.
    await see(confirm('Supprimer définitivement')).toBeDisabled();
    await page.locator(DIALOG).getByRole('textbox').fill(TITLE);
    await confirm('Supprimer définitivement').click();
    await see(page.getByText('Corbeille vide')).toBeVisible();
    expect(await library.document(id)).toBeUndefined();
  },
);

test.for(Object.entries(HOSTS))('in a %s, nothing drops unsaved text without asking', async ([host, open]) => {
  const email = `unsaved-${host}@cabinet-keller.fr`;
  const library = await library_caller(backend, await open_firm(backend, 'Cabinet Keller', email));
  await library.add_text({ title: TITLE, content_markdown: 'Le loyer est payable' });
  const context = await open(`${backend.origin}/app/`);
  const page = context.pages()[0] ?? (await context.waitForEvent('page'));
  await page.setViewportSize({ width: 1280, height: 800 });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const editor = page.locator('[contenteditable="true"]');
  await sign_in(page, { email, password: PASSWORD });
  await open_library(page);
  await choose_in_row_menu(page, TITLE, 'Ouvrir');
  await button('Éditer le corps du document').click();
  await editor.getByText('Le loyer est payable').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' par trimestre.');

  // The name must start with « Fermer » and contain the title, whatever stands between them.
  const close_tab = () => page.getByRole('button', { name: new RegExp(`^Fermer.*${TITLE}`) }).click();
  // Both clicks are chained into one promise, so awaiting the function waits for the menu entry
  // too.
  const sign_out = () =>
    button('Compte')
      .click()
      .then(() => page.getByText('Se déconnecter').click());
  // Three ways of leaving the editor, each answered by staying. The dialog must be gone before the
  // next one is tried, or it would cover the page.
  for (const leave of [close_tab, sign_out, () => page.getByRole('treeitem', { name: /^Documents/ }).click()]) {
    await leave();
    await button('Continuer à modifier').click();
    await see(page.locator(DIALOG)).toHaveCount(0);
  }
  // Listened for before the close is asked, and awaited only afterwards, because the question
  // comes up while the page is closing.
  const question = page.waitForEvent('dialog');
  // The window is asked to close through its message bridge; a browser page has to be told to run
  // its unload handlers, which a plain close skips.
  await (host === 'window'
    ? page.evaluate("window.messageBridge.send('window:close')")
    : page.close({ runBeforeUnload: true }));
  // Dismissing means staying, so the editor must still hold the typed words.
  await (await question).dismiss();
  await see(editor).toHaveText('Le loyer est payable par trimestre.');

  await close_tab();
  await button('Abandonner les modifications').click();
  await see(editor).toHaveCount(0);
});

test('text typed before a sign-out in another window is there after the next sign-in', async () => {
  const person = { email: 'deux-fenetres@cabinet-keller.fr', password: PASSWORD };
  const library = await library_caller(backend, await open_firm(backend, 'Cabinet Keller', person.email));
  await library.add_text({ title: TITLE, content_markdown: 'Le loyer est payable' });
  // Both pages belong to one context and so share cookies and storage, which is how a sign-out in
  // one reaches the other.
  const context = await open_browser();
  const page = await context.newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, person);
  await open_library(page);
  await choose_in_row_menu(page, TITLE, 'Ouvrir');
  await page.getByRole('button', { name: 'Éditer le corps du document' }).click();
  const editor = page.locator('[contenteditable="true"]');
  // Typing before the editor has focus would lose characters. The caret is at the start, so the
  // words land in front of the existing text.
  await see(editor).toBeFocused();
  await page.keyboard.type('Avenant. ');

  const other_window = await context.newPage();
  await other_window.goto(`${backend.origin}/app/`);
  await other_window.locator('[data-slot="user-button"]').click();
  await other_window.getByRole('menuitem', { name: 'Se déconnecter' }).click();
  await other_window.getByRole('dialog').getByRole('button', { name: 'Se déconnecter' }).click();
  await see(page.locator('[data-slot="waiting-text"]')).toContainText(person.email);
  // Anybody else would drop it, and is told so before they are signed in.
  await sign_in(other_window, { ...person, email: 'une-autre@cabinet-keller.fr' });
  await see(other_window.locator('[data-slot="sign-in-unsaved"]')).toBeVisible();
  // The warning about unsaved text must come alone, without a sign-in error.
  await see(other_window.locator('[data-slot="login-error"]')).toHaveCount(0);
  // The same person signs in on the page that was left, and the editor comes back with the text.
  await sign_in(page, person);
  await see(editor).toHaveText('Avenant. Le loyer est payable');

  // A new password, chosen in another window, leaves the text too.
  await other_window.goto(make_password_link(backend.secrets, backend.origin, person.email));
  await other_window.getByRole('button', { name: 'Continuer avec cette adresse' }).click();
  // The first page steps back to a password screen while the new one is being chosen in the other
  // window.
  await see(page.locator('[data-slot="password-first"]')).toBeVisible();
  await other_window.locator('#accept-password').fill('Nouveau-mot-2026');
  await other_window.locator('#accept-confirm').fill('Nouveau-mot-2026');
  await other_window.getByRole('button', { name: 'Définir le mot de passe et continuer' }).click();
  // The first page returns to the editor without signing in again; the save that follows shows
  // that it can still write.
  await see(editor).toHaveText('Avenant. Le loyer est payable');
  await page.getByRole('button', { name: 'Enregistrer' }).click();
  await see(page.locator('[data-slot="save-notice"]')).toContainText('Modifications enregistrées');
});
