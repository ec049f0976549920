/*
 * Drives the views menu in a real browser, mostly through SampleView and a test firm, and checks
 * both what is on screen and what has been stored. Most tests begin with a view that has been
 * applied and then changed, and several write to the store behind the menu's back to play a
 * colleague. Assertions that poll or wait come first where something is asynchronous; the plain
 * ones after them rely on that wait. Buttons are found by their French accessible names, so a
 * changed translation or hidden label breaks these tests.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { button } from '#e2e/component/find-elements.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import {
  create_saved_view,
  delete_saved_view,
  saved_views_read,
  update_saved_view,
} from '../saved/saved-view-calls.ts';
import { saved_view_descriptors } from '../saved/saved-views.ts';
import { read_view_state } from '../saved/view-state.ts';
import { SampleView, shown_titles } from './sample-view.tsx';
import { undone_settings } from './use-display-actions.ts';
import { ViewLibrary } from './view-library.tsx';

/**
 * A locator searches the page each time it is used, so it can be declared before anything is
 * rendered.
 */
const menu = page.getByRole('dialog', { name: 'Vues' });
const stored_views = () => saved_views_read({ projection: 'list', resource_kind: 'pieces' });
/**
 * Gives null when the body has no density attribute, which is how the tests recognise that no
 * density is set.
 */
const body_density = () => document.querySelector('[data-slot="view-widget-body"]')?.getAttribute('data-density');

/**
 * The row is matched by a pattern because its name also contains the current value, as in "Densité
 * … Normal"; the item's name must match exactly.
 */
async function choose(row: RegExp, item: string) {
  await button(row).click();
  await page.getByRole('menuitemradio', { name: item, exact: true }).click();
}

/** A personal view "Baux", applied and then changed by a quick search for "rural". The menu is open. */
async function render_changed_view() {
  // The view is stored before the screen is rendered, so that the first read of the views already
  // finds it.
  const firm = await open_firm();
  await create_saved_view({ scope: 'perso', name: 'Baux', resource_kind: 'pieces', config: { globalFilter: 'bail' } });
  const id = (await stored_views())[0]?.id ?? '';
  const screen = await render_screen(<SampleView />, { firm });
  await button('Vues').click();
  await button(/^Baux/).click();
  await button('Rechercher dans le tableau').click();
  await page.getByRole('textbox').fill('rural');
  await userEvent.keyboard('{Escape}');
  await button('Vues').click();
  const identity = { company_id: firm.company_id, user_id: firm.admin.user_id };
  // Reads the unsaved working copy kept for this user and firm, not the stored view; undefined
  // means that no copy, or no search in it, is left.
  return { id, firm, screen, working_search: () => read_view_state('pieces', id, identity)?.globalFilter };
}

// Covers both roles: an administrator shares a view, then a member applies it and can only make a
// personal copy.
test('a view saved for the firm is applied by a colleague, who cannot change it', async () => {
  // The configuration differs from that of "Toutes", so the view counts as changed from the start.
  // Restoring is offered, but not saving over it, because a system view is active.
  const admin = await render_screen(
    <SampleView config={{ globalFilter: 'bail', sorts: [{ key: 'title', desc: true }] }} />,
  );
  await button('Vues').click();
  await expect.element(button('Rétablir « Toutes »')).toBeVisible();
  expect(button('Enregistrer les modifications').query()).toBeNull();
  await button('Enregistrer la vue actuelle…').click();
  // The two spaces stay in the field in front of "Baux", so the test also covers the trimming: the
  // row found later is plainly "Baux".
  await userEvent.keyboard('  ');
  await expect.element(button('Enregistrer la vue actuelle')).toBeDisabled();
  await userEvent.keyboard('Baux');
  await page.getByRole('radio', { name: 'Cabinet' }).click();
  await button('Enregistrer la vue actuelle').click();
  await expect.element(menu).not.toBeInTheDocument();
  await admin.unmount();

  await render_screen(<SampleView />, { firm: admin.firm, as: 'membre' });
  // All three rows show first, so the two rows seen later must come from applying the view.
  await expect.poll(shown_titles).toHaveLength(3);
  await button('Vues').click();
  await expect.element(button('Baux Vue du cabinet')).toBeVisible();
  // "Baux" sorts before "Toutes", so one Tab reaches it; this also proves that a view can be
  // applied from the keyboard.
  await userEvent.keyboard('{Tab}{Enter}');
  // The search for "bail" leaves rows 1 and 3, and the descending title puts "Bail rural" ahead of
  // "Bail commercial".
  await expect.poll(shown_titles).toEqual(['Bail rural', 'Bail commercial']);

  await button('Vues').click();
  await expect.element(button('Renommer la vue')).toBeDisabled();
  await expect.element(button('Supprimer la vue')).toHaveAttribute('title', 'Cette vue ne peut pas être supprimée');
  expect(button(/^Rétablir/).query()).toBeNull();
  await button('Dupliquer la vue').click();
  // A member may not create views for the firm, so no choice of scope is offered.
  expect(page.getByRole('radio').query()).toBeNull();
  const network = fail_requests(/view-menu-action/, { is_served: true });
  // The field has the focus and a suggested name, so Enter is enough to submit.
  await userEvent.keyboard('{Enter}');
  await expect.element(menu.getByRole('alert')).toBeVisible();
  network.mockRestore();
  await userEvent.keyboard('{Enter}');
  // An array given to toMatchObject must also match in length, so a second copy made by the
  // repeated submit would fail here.
  await expect.poll(stored_views).toMatchObject([{ name: 'Baux' }, { name: 'Copie de Baux', scope: 'perso' }]);
});

test('a changed view is saved over, renamed and deleted', async () => {
  const { working_search } = await render_changed_view();
  await button('Enregistrer les modifications').click();
  await expect.element(button('Enregistrer les modifications')).not.toBeInTheDocument();
  // Nothing was changed while the save was running, so the working copy is dropped once the server
  // has the changes.
  await expect.poll(working_search).toBeUndefined();

  await button('Renommer la vue').click();
  const name = page.getByRole('textbox', { name: 'Nom de la vue' });
  await name.fill(' Baux ruraux ');
  // A typed name isn't thrown away by Escape: the menu asks first, and going on typing puts the
  // focus back in the field.
  await userEvent.keyboard('{Escape}');
  await button('Continuer la saisie').click();
  await expect.element(name).toHaveFocus();
  // While it is being saved the menu stays, or the answer would close what is typed next.
  const send = window.fetch;
  // Holds back the answer to the menu's writes until the test releases it; other requests go
  // through at once. The real fetch was kept beforehand, as the replacement would otherwise call
  // itself.
  const answered = Promise.withResolvers<void>();
  const network = vi.spyOn(window, 'fetch').mockImplementation(async (address, options) => {
    if (String(address).includes('view-menu-action')) await answered.promise;
    return send(address, options);
  });
  onTestFinished(() => network.mockRestore());
  await userEvent.keyboard('{Enter}{Escape}');
  await expect.element(name).toBeVisible();
  answered.resolve();
  await expect.element(menu).not.toBeInTheDocument();
  // The new name arrived trimmed, and renaming left the search saved before it untouched.
  expect(await stored_views()).toMatchObject([{ name: 'Baux ruraux', config: { globalFilter: 'rural' } }]);

  await button('Vues').click();
  await button('Supprimer la vue').click();
  await button('Supprimer').click();
  // Deleting the active view applies the first system view, which can't be deleted, so the row
  // ends up disabled.
  await expect.element(button('Supprimer la vue')).toBeDisabled();
  expect(await stored_views()).toEqual([]);
});

test('what a colleague has saved in a view is replaced only by who knows of it', async () => {
  const { id } = await render_changed_view();
  const save_again = async (stored_search: string) => {
    await button('Enregistrer les modifications').click();
    await expect.poll(stored_views).toMatchObject([{ config: { globalFilter: stored_search } }]);
  };
  // Plays the colleague: the store now says "acte", while the menu still believes the changes
  // began from "bail".
  await update_saved_view(id, { globalFilter: 'acte' });
  await button('Enregistrer les modifications').click();
  await expect.element(menu.getByRole('alert')).toHaveTextContent('Cette vue a été modifiée');
  // The refusal made the menu forget its old starting point, so the same click now succeeds and
  // knowingly replaces "acte".
  await save_again('rural');
  await expect.element(menu.getByRole('alert')).not.toBeInTheDocument();

  await button('Rechercher dans le tableau').click();
  await page.getByRole('textbox').fill('cession');
  await userEvent.keyboard('{Escape}');
  await button('Vues').click();
  // A later change saves at the first try, which shows that the starting point moved along with
  // the last save.
  await save_again('cession');
});

test('changes kept from an earlier visit don’t replace unseen what a colleague has saved since', async () => {
  const { id, firm, screen } = await render_changed_view();
  await expect.element(button('Enregistrer les modifications')).toBeVisible();
  await screen.unmount();
  await update_saved_view(id, { globalFilter: 'acte' });
  // Empties the query cache as a new visit would, so the next screen reads "acte". The starting
  // point kept with the working copy still says "bail", and that mismatch is what gets the save
  // refused.
  await QUERY_CLIENT.resetQueries();
  await render_screen(<SampleView viewId={id} />, { firm });
  await button('Vues').click();
  await button('Enregistrer les modifications').click();
  await expect.element(menu.getByRole('alert')).toHaveTextContent('Cette vue a été modifiée');
  expect(await stored_views()).toMatchObject([{ config: { globalFilter: 'acte' } }]);
});

// Only the value of a criterion is followed. With "contains", going from "bail" to "cession"
// changes the rows on screen; a new operator leaves them alone.
test('a view on screen follows a value that has another name by now, but not a colleague’s other changes', async () => {
  const view = (operator: string, value: string) => ({
    filterTree: { id: 'root', conjunction: 'and', children: [{ id: 'title', field: 'title', operator, value }] },
  });
  const firm = await open_firm();
  await create_saved_view({ scope: 'perso', name: 'Baux', resource_kind: 'pieces', config: view('contains', 'bail') });
  const id = (await stored_views())[0]?.id ?? '';
  await render_screen(<SampleView />, { firm });
  await button('Vues').click();
  await button(/^Baux/).click();
  await expect.poll(shown_titles).toEqual(['Bail commercial', 'Bail rural']);

  async function store(config: ReturnType<typeof view>) {
    await update_saved_view(id, config);
    // Makes the mounted screen read the views again, as the update above was made outside it.
    await QUERY_CLIENT.invalidateQueries();
  }
  await store(view('contains', 'cession'));
  await expect.poll(shown_titles).toEqual(['Acte de cession']);
  await button('Vues').click();
  await expect.element(button('Supprimer la vue')).toBeEnabled();
  // A followed value counts as part of the view, not as a change by the user, so there is nothing
  // to save.
  expect(button('Enregistrer les modifications').query()).toBeNull();

  await store(view('not_contains', 'cession'));
  // The button appearing proves that the new definition has arrived, so the rows can then be
  // checked without polling.
  await expect.element(button('Enregistrer les modifications')).toBeVisible();
  expect(shown_titles()).toEqual(['Acte de cession']);
});

test('when the server refuses, the unsaved work stays and a display setting is taken back', async () => {
  const { id, working_search } = await render_changed_view();
  // With the view gone from the store, the menu's later attempts to save and to delete it are both
  // refused.
  await delete_saved_view(id);
  await button('Enregistrer les modifications').click();
  await expect.element(menu.getByRole('alert')).toBeVisible();
  await button('Supprimer la vue').click();
  await button('Supprimer').click();
  await expect.element(menu.getByText('Échec de la suppression')).toBeVisible();
  expect(working_search()).toBe('rural');

  await choose(/^Densité/, 'Aéré');
  await expect.element(page.getByText('Réglage précédent rétabli.', { exact: true })).toBeVisible();
  // The density was shown before the server answered, and the refusal has put the earlier absence
  // of a setting back.
  expect(body_density()).toBeNull();

  await button('Rétablir « Baux »').click();
  await expect.poll(shown_titles).toHaveLength(2);
  // Restoring ends the unsaved changes and with them the save error; the deletion error doesn't
  // depend on them and stays.
  await expect.element(menu.getByRole('alert')).toHaveTextContent('Échec de la suppression');
});

test('when the saved views cannot be read, the menu says so in French and keeps the system views', async () => {
  // Set up before rendering, as the views are first read when the screen mounts.
  fail_requests(/settings-read\/saved-views/);
  await render_screen(<SampleView />);
  await button('Vues').click();
  const alert = menu.getByRole('alert');
  await expect.element(alert).toHaveTextContent(/^Vues sauvegardées indisponibles : .*serveur/);
  await expect.element(button(/^Toutes Vue système/)).toBeVisible();
});

test('an undo leaves alone what was changed again since', () => {
  const before = { density: null, dateFormat: null, dateDisplay: 'date' } as const;
  const current = { ...before, density: 'comfy', dateDisplay: 'datetime' } as const;
  // The density still has the value that the undone action gave it, so it goes back to null; the
  // date display, changed separately, is kept.
  expect(undone_settings(current, before, { density: 'comfy' })).toEqual({ ...current, density: null });
  // The action had set "regular" but the density is "comfy" by now, so there is nothing left to
  // undo.
  expect(undone_settings(current, before, { density: 'regular' })).toBeUndefined();
});

test('without a resource kind the menu sets the display of the view or of the application, and exports', async () => {
  // The spy still calls the real function and records the exported file, while the listener below
  // stops the download itself.
  const addresses = vi.spyOn(URL, 'createObjectURL');
  const stop_download = (event: Event) => event.target instanceof HTMLAnchorElement && event.preventDefault();
  document.addEventListener('click', stop_download);
  onTestFinished(() => {
    addresses.mockRestore();
    document.removeEventListener('click', stop_download);
  });
  await render_screen(<SampleView resourceKind={undefined} config={{ globalFilter: 'rural' }} />);
  await button('Vues').click();
  expect(button('Dupliquer la vue').query()).toBeNull();
  await choose(/^Densité/, 'Aéré');
  await expect.poll(body_density).toBe('comfy');
  await button('Icônes des colonnes Toutes').click();
  await page.getByRole('menuitemcheckbox', { name: 'Pages' }).click();
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Icônes des colonnes 1 masquée')).toBeVisible();

  await choose(/^Régler pour/, "Toute l'application");
  // The application's density is still normal; the row points out that this view overrides it with
  // its own.
  await expect.element(button('Densité Cette vue a son propre réglage Normal')).toBeVisible();
  await choose(/^Format des dates/, '17/09/2026');
  await expect.element(page.getByText('30/06/2026')).toBeInTheDocument();
  expect(localStorage.getItem('zelu.appearance')).toContain('"dmy"');

  await button('Exporter').click();
  await page.getByRole('menuitem', { name: 'En CSV (tableur)' }).click();
  await expect.element(menu).not.toBeInTheDocument();
  const [file] = addresses.mock.calls[0] ?? [];
  // The export holds the filtered row alone. It keeps the ISO date despite the display format just
  // chosen, and keeps "Pages" although its column icon is hidden.
  expect(file instanceof Blob && (await file.text())).toBe(
    'Titre;Statut;Échéance;Pages;Honoraires\r\nBail rural;Ouvert;2026-06-30;7;450\r\n',
  );
});

test('the library pins a view, and deletes one only after a confirmation', async () => {
  const rows = [
    { id: 'f', name: 'Baux', scope: 'tenant', updated_at: '2026-07-01T10:00:00Z' },
    { id: 'p', name: 'Actes', scope: 'perso' },
  ];
  const views = saved_view_descriptors('pieces', rows, { role: 'admin', pinnedIds: new Set(['p']) });
  const [onDelete, onTogglePin] = [vi.fn(), vi.fn()];
  await render_screen(<ViewLibrary views={views} onApply={() => {}} onDelete={onDelete} onTogglePin={onTogglePin} />);
  await expect.element(page.getByRole('row', { name: 'Baux Tableau Vue du cabinet 2026-07-01' })).toBeVisible();
  expect(button('Supprimer « Actes »').query()).toBeNull();
  await button('Épinglée — Désépingler « Actes » des favoris').click();
  expect(onTogglePin).toHaveBeenCalledWith('p');

  for (const answer of ['Annuler', 'Supprimer']) {
    await button('Supprimer « Baux »').click();
    await expect.element(page.getByText('pour tous les utilisateurs du cabinet')).toBeVisible();
    await button(answer).click();
  }
  // Two rounds but a single call: cancelling deleted nothing, and the callback received just the
  // id.
  expect(onDelete.mock.calls).toEqual([['f']]);
});
