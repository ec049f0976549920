/*
 * Drives the tag settings screens in a real browser against a test firm whose database can be read
 * and changed directly. A typical test creates documents with tags, renders a screen, acts as a
 * user would, then checks both the visible text and the stored rows. SQL run in the middle of a
 * test stands for changes made elsewhere while the screen is open. Failures are produced by
 * intercepting requests, and restoring the interception lets a retry succeed.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { button, see } from '#e2e/component/find-elements.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm, type TestFirm } from '#e2e/component/test-firm.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { ClassificationSettings } from './classification-settings.tsx';
import { TagMergeQueue } from './tag-merge-queue.tsx';
import { TagsSettings } from './tags-settings.tsx';

// A table is drawn only once it has been in view.
beforeEach(() => page.viewport(1400, 3000));

/**
 * A locator is resolved at each use, so this one constant serves every dialog that opens later.
 */
const dialog = page.getByRole('dialog');
/**
 * Activates the button from the keyboard, after waiting until it is enabled; Enter on a disabled
 * button would do nothing.
 */
const press = async (name: string | RegExp) => {
  const target = button(name);
  await expect.element(target).toBeEnabled();
  target.element().focus();
  await userEvent.keyboard('{Enter}');
};

/**
 * Fills the phrase first, because the confirming button stays disabled until the phrase matches.
 */
async function confirm(phrase: string, action: string) {
  await dialog.getByRole('textbox').fill(phrase);
  await dialog.getByRole('button', { name: action }).click();
}

/** One document for each list of tags. */
async function firm_with_tags(...lists: string[][]): Promise<TestFirm> {
  const firm = await open_firm();
  // The index goes into the title, so the first list belongs to Acte 0; a later test finds its
  // document by that name.
  for (const [index, etiquettes] of lists.entries()) {
    const document_id = await firm.add_document({ title: `Acte ${index}` });
    await firm.call('classement/remplacer', { document_id, etiquettes });
  }
  return firm;
}

const labels_of = async (firm: TestFirm) =>
  (await firm.sql('select label from etiquettes order by label')).map(({ label }) => label);

/**
 * The call needs tag ids while the tests know labels. The column aliases match the argument names,
 * so the row can be spread straight into the call.
 */
async function propose(firm: TestFirm, source: string, target: string) {
  const [ids] = await firm.sql(
    `select (select id from etiquettes where label = $1) as source_tag_id,
       (select id from etiquettes where label = $2) as target_tag_id`,
    [source, target],
  );
  await firm.call('classement/tag-merge-propose', { ...ids, justification: 'Même notion.' });
}

/**
 * Start watching before rendering, or the first requests are missed. The spy still lets requests
 * through, and the returned function reads the calls made up to that moment.
 */
function watch_requests(): () => string {
  const network = vi.spyOn(window, 'fetch');
  onTestFinished(() => network.mockRestore());
  return () => network.mock.calls.map(([url]) => String(url)).join(' ');
}

test('a member sees the caps and the tags, and nothing of an administrator is shown or read', async () => {
  const firm = await firm_with_tags(['bail']);
  const requests = watch_requests();
  await render_screen(<ClassificationSettings flags={{}} kind="free_entry" />, { firm, as: 'membre' });
  await see('Déclaré par : Plateforme');
  await see('Documentation › Documents (défaut 5, maximum 10)');
  await see('Consultation seule');
  await press(/^Aperçu de bail/);
  await expect.element(page.getByRole('tab', { name: 'Documents' })).toBeVisible();
  // The tab awaited above shows that the preview has opened, so the absence of administrator texts
  // isn't just a screen that hasn't loaded yet.
  expect(page.getByText(/Fusionner|Purger|Équivalences|Propositions/).elements()).toEqual([]);
  expect(requests()).not.toMatch(/purgeables|equivalences|tag-merge|fusionner/);
});

test('several types of a kind get a disclosure each; a type that allows no merge offers none', async () => {
  // Both hierarchical and free, so that it is neither of the two universal types.
  const themes = {
    code: 'themes',
    persisted_code: 'themes',
    label_key: '',
    is_hierarchical: true,
    allows_free_entry: true,
  };
  // Switches merging and equivalences off for every type, and adds a themes type with no tables
  // after each type that allows free entry, which gives the screen several types to separate.
  const manifest = MODULE_MANIFEST.map((module) => ({
    ...module,
    classification_types: module.classification_types.flatMap((type) => [
      { ...type, allows_merge: false, allows_equivalences: false },
      ...(type.allows_free_entry ? [{ ...type, ...themes, tables: [] }] : []),
    ]),
  }));
  await render_screen(<ClassificationSettings flags={{}} kind="free_entry" manifest={manifest} />);
  await see('Rien à purger');
  expect(page.getByText(/Fusionner|Équivalences|Propositions|Aucune table active/).elements()).toEqual([]);
  await button('themes').click();
  await see('Aucune table active ne porte ce type.');
});

test('failed reads are shown as failures, never as zero', async () => {
  const firm = await firm_with_tags(['bail']);
  const network = fail_requests(/compter-purgeables|classification-data/);
  await render_screen(<TagsSettings />, { firm });
  await see("Le nombre d'Étiquettes purgeables n'est pas disponible.");
  await expect.element(button('Purger les Étiquettes inutilisées')).toBeDisabled();
  // Two retries are expected, one for the purge count and one for the table. The last one is
  // pressed below, and the table then shows its single tag.
  await expect.poll(() => button('Réessayer').elements().length).toBe(2);
  expect(page.getByText(/Étiquettes \(0\)|Aucune étiquette$/).elements()).toEqual([]);
  network.mockRestore();
  await button('Réessayer').last().click();
  await see('Étiquettes (1)');
});

test('unused tags are purged after the exact phrase; a failure shows in the dialog', async () => {
  const firm = await firm_with_tags(['bail', 'oubliée']);
  // Removing its only assignment leaves oubliée unused. Both tags are then dated two days back, so
  // use is the only difference between them, and bail must survive.
  await firm.sql("delete from classement_etiquettes where libelle = 'oubliée'");
  await firm.sql("update etiquettes set created_at = now() - interval '2 days'");
  await render_screen(<TagsSettings />, { firm });
  await press('Purger les Étiquettes inutilisées');
  // The phrase is case sensitive: purger in lower case leaves the button disabled.
  await dialog.getByRole('textbox').fill('purger');
  await expect.element(button('Purger définitivement')).toBeDisabled();
  const network = fail_requests(/purger-etiquettes/);
  await confirm('PURGER', 'Purger définitivement');
  await expect.element(dialog.getByText('La purge a échoué.')).toBeVisible();
  network.mockRestore();
  // The dialog is still open with its phrase filled in, so a second click is enough to retry.
  await button('Purger définitivement').click();
  await see('1 Étiquette(s) supprimée(s).');
  await see('Rien à purger');
  expect(await labels_of(firm)).toEqual(['bail']);
});

test('equivalences are rejected at once, approved and revoked after a phrase; an emptied page leads back', async () => {
  const firm = await firm_with_tags(['bail']);
  // With 101 proposals the second page holds exactly one row, which the single reject button
  // confirms. Rejecting it empties that page, and the way back to the first must still be offered.
  await firm.sql(
    `insert into etiquettes_equivalences (company_id, etiquette_id, alias, alias_norm, justification, origine)
     select company_id, id, 'alias ' || n, 'alias ' || n, 'Synonyme', 'ia' from etiquettes, generate_series(1, 101) as n`,
  );
  const count = async (status: string) =>
    (await firm.sql('select id from etiquettes_equivalences where statut = $1', [status])).length;
  await render_screen(<TagsSettings allows_merge={false} />, { firm });
  await press('Page suivante');
  await expect.poll(() => document.querySelectorAll('[aria-label^="Rejeter"]').length).toBe(1);
  await press(/^Rejeter/);
  await page.getByText('Page précédente', { exact: true }).click();
  expect(await count('rejetee')).toBe(1);

  // Many rows carry a matching button, so the first is taken from the DOM. A plain querySelector
  // doesn't wait, hence the poll before each click.
  await expect.poll(() => document.querySelector('[aria-label^="Approuver"]')).not.toBeNull();
  document.querySelector<HTMLElement>('[aria-label^="Approuver"]')?.click();
  await confirm('APPROUVER', 'Approuver');
  await expect.poll(() => count('approuvee')).toBe(1);
  await expect.poll(() => document.querySelector('[aria-label^="Révoquer"]:enabled')).not.toBeNull();
  document.querySelector<HTMLElement>('[aria-label^="Révoquer"]')?.click();
  await confirm('REVOQUER', 'Révoquer');
  await expect.poll(() => count('revoquee')).toBe(1);
});

test('a preview that changes closes its confirmation, and a blocker forbids the merge', async () => {
  // Acte 0 carries both tags and is the shared document; the second list gives loyer one more use.
  const firm = await firm_with_tags(['loyer', 'loyers'], ['loyer']);
  await render_screen(<TagsSettings />, { firm });
  await press('Préparer la fusion de loyers vers loyer');
  await see('ont la même forme');
  await page
    .getByLabelText(/^Motif/)
    .first()
    .fill('   ');
  // A reason made only of spaces doesn't count as a reason.
  await expect.element(button('Fusionner…')).toBeDisabled();
  await page.getByRole('textbox', { name: /^Motif/ }).fill('Pluriel');
  await button('Fusionner…').click();
  await expect.element(dialog).toBeVisible();

  await firm.call('document-lifecycle', {
    action: 'delete',
    document_id: (await firm.sql("select id from documents where title = 'Acte 0'"))[0]?.['id'],
  });
  // The deletion went straight to the server, so the screen learns of it only when its cached
  // reads are invalidated. The new preview differs from the one being confirmed, which closes the
  // dialog.
  await QUERY_CLIENT.invalidateQueries();
  await see("L'aperçu a changé");
  await expect.element(dialog).not.toBeInTheDocument();
  await see('Un document à la corbeille porte les deux Étiquettes');
  await expect.element(button('Fusionner…')).toBeDisabled();
});

test('a merge without its equivalence leaves the absorbed label free', async () => {
  const firm = await firm_with_tags(['location'], ['bail']);
  await render_screen(<TagsSettings />, { firm });
  // Each side is opened, searched and chosen in turn. Once open, the search box shares its label
  // with the field, so the last match is the one to fill.
  for (const [side, label] of [
    ['à absorber', 'location'],
    ['conservée', 'bail'],
  ] as const) {
    await button(new RegExp(`^Étiquette ${side}`)).click();
    await page.getByLabelText(`Étiquette ${side}`).last().fill(label);
    await page.getByRole('menuitemradio', { name: label }).click();
  }
  await page.getByRole('textbox', { name: /^Motif/ }).fill('Même notion');
  // The equivalence is kept by default; this click unticks it, and the empty table at the end
  // shows that no alias was stored.
  await page.getByRole('checkbox', { name: /location/, checked: true }).click();
  await button('Fusionner…').click();
  await confirm('FUSIONNER', 'Fusionner définitivement');
  await expect.poll(() => labels_of(firm)).toEqual(['bail']);
  expect(await firm.sql('select alias from etiquettes_equivalences')).toEqual([]);
});

test('an approved proposal merges, and the merged tag leaves the table', async () => {
  const firm = await firm_with_tags(['location'], ['bail']);
  await propose(firm, 'location', 'bail');
  await render_screen(<TagsSettings />, { firm });
  await see('Étiquettes (2)');
  await press(/^Aperçu de.*location.*→/);
  await page.getByRole('checkbox', { name: /^Garder l'équivalence/ }).click();
  await button('Approuver la fusion').click();
  // Approving a proposal asks for the absorbed tag's own label, not a fixed word, when that label
  // can be typed back.
  await confirm('location', 'Approuver la fusion');
  await see('La décision a été enregistrée.');
  await see('Étiquettes (1)');
  await expect.element(button('Refuser la fusion')).not.toBeInTheDocument();
  expect(await firm.sql('select alias from etiquettes_equivalences')).toEqual([]);
});

// The first statement makes the proposal expire. The second removes the only use of bail but not
// the tag itself, which alters the preview the proposal was based on.
test.each([
  ["update tag_merge_proposals set expires_at = now() - interval '1 hour'", 'ExpiréeLe délai de décision a expiré.'],
  ["delete from classement_etiquettes where libelle = 'bail'", "PériméeL'aperçu de la fusion a changé."],
])('an approval that comes too late is no success: %s', async (meanwhile, told) => {
  const firm = await firm_with_tags(['location'], ['bail']);
  await propose(firm, 'location', 'bail');
  await render_screen(<TagMergeQueue admin />, { firm });
  await press(/^Aperçu de/);
  await button('Approuver la fusion').click();
  await dialog.getByRole('textbox').fill('location');
  const approve = dialog.getByRole('button', { name: 'Approuver la fusion' });
  await expect.element(approve).toBeEnabled();
  // Runs after the button is enabled and before the click, so the screen still believes the
  // approval is possible and the server has to refuse it.
  await firm.sql(meanwhile);
  await approve.click();
  // The notice's title and detail are joined without a space because textContent simply
  // concatenates their elements.
  await expect.poll(() => document.querySelector('li[data-tone="warning"]')?.textContent).toBe(told);
  expect(page.getByText('La décision a été enregistrée.').elements()).toEqual([]);
  expect(await labels_of(firm)).toEqual(['bail', 'location']);
});

test('a proposal that has run out since the list was read is told so in the list too', async () => {
  const firm = await firm_with_tags(['location'], ['bail']);
  await propose(firm, 'location', 'bail');
  await render_screen(<TagMergeQueue admin />, { firm });
  const listed = page.getByRole('row', { name: /location/ });
  await expect.element(listed).toHaveTextContent('Proposée');
  await firm.sql("update tag_merge_proposals set expires_at = now() - interval '1 hour'");
  // Nothing refreshes the list by hand. Opening the preview is what reveals the expiry, and the
  // listed row must then follow.
  await press(/^Aperçu de/);
  await expect.element(listed).toHaveTextContent('Expirée');
});

test('a rejection keeps its reason; one with a line break is refused in words', async () => {
  const firm = await firm_with_tags(['location', 'bail']);
  await propose(firm, 'location', 'bail');
  await render_screen(<TagMergeQueue admin />, { firm });
  await press(/^Aperçu de/);
  const reason = page.getByRole('textbox', { name: /^Motif du refus/ });
  // The line break is refused before anything is stored: the final query finds only the second,
  // corrected reason.
  await reason.fill('Deux\nnotions');
  await button('Refuser la fusion').click();
  await see(/^Caractère invisible ou de contrôle interdit$/);
  await reason.fill('Deux notions');
  await button('Refuser la fusion').click();
  await see('Refusée par une personne administratrice.');
  expect(await firm.sql('select motif_refus from tag_merge_proposals')).toEqual([{ motif_refus: 'Deux notions' }]);
});

test('with fixture rows the queue opens on its confirmation and sends nothing', async () => {
  const requests = watch_requests();
  // The source label starts with a space and so can't confirm by being typed back; the fixed word
  // FUSIONNER is asked for instead.
  const rows = [{ id: '1', source_label: ' a', target_label: 'b', pair: ' a → b', status: 'proposed' }];
  await render_screen(<TagMergeQueue admin fixture_rows={rows} initial_confirmation />);
  await confirm('FUSIONNER', 'Approuver la fusion');
  // Confirming sent nothing, so the dialog is still open and has to be cancelled before the
  // refusal button is used. The status must remain Proposée after both decisions.
  await button('Annuler').click();
  await button('Refuser la fusion').click();
  expect(document.querySelector('[data-slot="tag-merge-proposed"]')?.textContent).toBe('Proposée');
  expect(requests()).not.toContain('tag-merge');
});
