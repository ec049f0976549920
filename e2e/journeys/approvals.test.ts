/*
 * Takes five extracted proposals through approval and refusal in two places that must agree: the
 * approvals queue and the metadata sheet in a document's preview. The setup seeds a firm through
 * calls and direct SQL, signs a browser in, and hands back the page with the firm's caller, so
 * that the test can still reach the database midway. The test is one sequence over the same
 * proposals, and the number left at a step depends on the decisions before it: 5, 2, 5, 4, 3, 2.
 */
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { library_caller } from '../library-caller.ts';
import { library_row, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const USER = { email: 'a.keller@cabinet-keller.fr', password: PASSWORD };

/** A lease with five proposals: a category, two tags and two mentioned companies. */
async function open_proposals() {
  const backend = await open_test_backend();
  const firm = await library_caller(backend, await open_firm(backend, 'Cabinet Keller', USER.email));
  const document_id = await firm.add_text({ title: 'Bail Dupont' });
  // Seeding goes on once the worker is idle, so that its work on the new document can't interleave
  // with the rows written below.
  await backend.worker.until_idle();
  await firm.sql("insert into taxonomie_categories (company_id, label) values ($1, 'Fermage')", firm.company_id);
  await firm.call('classement/remplacer', { document_id, categories: ['Fermage'], etiquettes: ['caution', 'loyer'] });
  for (const table of ['classement_categories', 'classement_etiquettes']) {
    // The call above classified the document outright; this turns the links into extracted ones
    // that nobody has decided. There is no where clause, so the setup counts on having no other
    // classification around.
    await firm.sql(
      `update ${table} set provenance = 'extraite', approbation = null, approuvee_par = null, approuvee_le = null`,
    );
  }
  for (const denomination of ['Acme', 'Brume']) {
    const company = { nature: 'personne_morale', chemin: 'creation', payload: { denomination } };
    // The type is looked up by its code. If it weren't found, the select would insert nothing and
    // raise no error; the count of five at the start of the test would show it.
    await firm.sql(
      `insert into relations (company_id, type_id, source_id, target_id, status, provenance)
       select $1, id, $2, $3, 'proposed', 'extraite' from types_relations where code = 'mentions'`,
      firm.company_id,
      document_id,
      (await firm.call('entites/creer', company)).noeud_id,
    );
  }
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, USER);
  return { page, firm };
}

test('proposals are decided in the queue and on the sheet, refusals are undone, and each place follows the other', async () => {
  const { page, firm } = await open_proposals();
  const module = page.getByRole('link', { name: /^Approbations/ });
  // The colon and space before the number keep 2 from matching 12, and the open end accepts
  // singular and plural.
  const see_waiting = (count: number) => see(module).toHaveAccessibleName(new RegExp(`: ${count} élément`));
  const queue = page.locator('[data-slot="approvals-page"]');
  const sheet = page.locator('[data-slot="meta-ligne-generee"]:visible');
  const classification = sheet.locator('[data-slot="lignes-de-famille-classification"]');
  const toast = page.locator('[data-slot="refus-annulation"]');
  const undo = toast.getByRole('button', { name: 'Annuler' });
  // The name must end in "proposition", so an item stops matching once it is approved, even though
  // its text stays on the sheet.
  const proposal = (name: string) => sheet.getByRole('group', { name: new RegExp(`^${name}.*proposition$`) });

  await module.click();
  await see(queue.locator('[data-row-id]')).toHaveCount(5);
  await open_library(page);
  await library_row(page, 'Bail Dupont')
    .getByRole('button', { name: /^Aperçu de/ })
    .click();
  await page.getByRole('tab', { name: 'Métadonnées' }).click();

  // The category and the tags are refused together, and come back together.
  await classification.getByRole('button', { name: 'Autres façons d’approuver' }).click();
  await page.locator('[data-slot="refuser-tout"]').click();
  // Neither the toast, which stays under the pointer, nor its receipts may expire on a slow machine.
  await toast.hover();
  await firm.sql("update recus_refus set expires_at = now() + interval '1 hour'");
  await see(classification).not.toContainText(/Fermage|caution|loyer/);
  await see_waiting(2);
  await undo.click();
  await see(toast).toContainText('Proposition restaurée');
  for (const name of ['Fermage', 'caution', 'loyer']) await see(proposal(name)).toBeVisible();
  await see_waiting(5);

  // The next undo request is cut off before it reaches the server, so Brume stays refused. With a
  // limit of one, later requests pass.
  await page.route('**/relations/annuler', (route) => route.abort(), { times: 1 });
  await proposal('Brume').hover();
  await sheet.getByRole('button', { name: /^Refuser « Brume/ }).click();
  await undo.click();
  await see(toast).toContainText('L’annulation a échoué');
  await see(proposal('Brume')).toBeHidden();
  await toast.getByRole('button', { name: 'Fermer' }).click();

  // By keyboard alone: the row's button leads to the decisions, and a decision leads to the next row.
  await page.getByRole('tab', { name: 'Approbations' }).click();
  // Five less Brume, whose refusal stood.
  await see(queue.locator('[data-row-id]')).toHaveCount(4);
  await queue.getByRole('button', { name: /^Aperçu de.*Acme/ }).press('Enter');
  await see(queue.getByRole('button', { name: 'Approuver' })).toBeFocused();
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').getByRole('button', { name: 'Approuver' }).press('Enter');
  await see(queue.locator('[data-row-id]')).toHaveCount(3);
  await see(queue.locator('[data-slot="row-actions"] button:focus')).toBeVisible();

  await queue.getByRole('button', { name: /^Aperçu de loyer/ }).press('Enter');
  expect(await accessibility_faults(page)).toEqual([]);
  await queue.getByRole('button', { name: 'Refuser' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Refuser' }).click();
  // Acme is approved and loyer refused, which leaves Fermage and caution.
  await see_waiting(2);

  await page.getByRole('tab', { name: 'Documents' }).click();
  await page.getByRole('tab', { name: 'Métadonnées' }).click();
  await see(proposal('caution')).toBeVisible();
  await see(classification).not.toContainText('loyer');
  // Approved in the queue, Acme is now an ordinary relation here: its text is shown, but no longer
  // as a proposal.
  await see(sheet.getByText('Acme · mentionne')).toBeVisible();
  await see(proposal('Acme')).toBeHidden();
});
