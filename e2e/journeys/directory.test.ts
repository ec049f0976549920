/*
 * Follows one company through the directory in a browser: refused without its required field,
 * created, checked against duplicates, linked to a person, then corrected from its row and its
 * sheet. A single page and a single backend serve the whole journey, so each step builds on the
 * records left by the one before. The IBAN typed at the start stays out of sight until it is
 * revealed near the end, and the last checks read the audit log and the stored record straight
 * from the database.
 */
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser, stored_in_page } from '../browser.ts';
import {
  COMPANY_COLUMNS,
  edit_field,
  focused_editor,
  open_directory_table,
  open_record,
} from '../screens/directory.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const EMAIL = 'a.keller@cabinet-keller.fr';
/**
 * Typed in groups and later expected on screen in the same form. The pattern below takes both 0607
 * 0809 and 06070809, so a copy kept without spaces is found too.
 */
const IBAN = 'FR76 0000 0000 0000 0607 0809 020';
/** Long enough not to stand in an id or a time by chance. */
const PART_OF_IBAN = /0607 ?0809/;

test('a company and a related person are created, corrected, and a sensitive value is revealed', async () => {
  const backend = await open_test_backend();
  const client = await open_firm(backend, 'Cabinet Keller', EMAIL);
  await client.functions.invoke('settings-columns/set', { body: COMPANY_COLUMNS });
  const rows = (sql: string) => backend.database.as_owner((tx) => tx.rows(sql));
  // Otherwise the sheet of a company would ask the real public register for its notices.
  await rows('update company_settings set opendata_enrichissement_actif = false');
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email: EMAIL, password: PASSWORD });

  const table = await open_directory_table(page, 'Personnes morales');
  // Locators are looked up again at each use, so these go on working after the switch to the table
  // of persons and back.
  const add = table.locator('[data-slot="primary-action"]');
  const form = page.locator('[data-slot="creation-generee"]');
  const create = form.getByRole('button', { name: 'Créer' });
  await see(table.getByText('Aucune entité dans Personnes morales')).toBeVisible();
  await add.click();
  // Filled before the required field on purpose: the refusal must leave the IBAN in the form,
  // since it is not typed again and has to be revealed later.
  await form.getByRole('textbox', { name: 'IBAN' }).fill(IBAN);
  await create.click();
  await see(form.getByRole('alert')).toHaveText(/Le champ « Dénomination.* » est obligatoire\./);
  await form.getByRole('textbox', { name: 'Dénomination' }).fill('Transports Galvarin');
  await form.getByRole('textbox', { name: 'SIREN' }).fill('000100008');
  await create.click();
  await see(table.getByText('Transports Galvarin')).toBeVisible();

  // A similar name is a warning; the same identifier is a refusal, which leaves the form as it was.
  await add.click();
  await form.getByRole('textbox', { name: 'Dénomination' }).fill('Transports Galvarin');
  await see(form.locator('[data-slot="entite-creation-doublons"]')).toContainText('Fiches existantes proches');
  await form.getByRole('textbox', { name: 'SIREN' }).fill('000100008');
  await create.click();
  await see(form.getByRole('alert')).toContainText('Doublon signalé');
  await see(form.getByRole('textbox', { name: 'SIREN' })).toHaveValue('000100008');
  expect(await accessibility_faults(page)).toEqual([]);
  await form.getByRole('button', { name: 'Annuler' }).click();
  await page.getByRole('button', { name: 'Fermer et effacer' }).click();

  // The relation fails once the person exists: the retry writes the relation alone.
  await open_directory_table(page, 'Personnes physiques');
  await add.click();
  await form.getByRole('textbox', { name: 'Nom', exact: true }).fill('Tournebise');
  await form.getByRole('button', { name: 'Ajouter à Relations' }).click();
  await page.getByRole('option', { name: 'Personnes morales' }).click();
  await page.keyboard.type('galva');
  await page.getByRole('option', { name: /Transports Galvarin/ }).click();
  await page.locator('[data-slot="relation-ajout-panneau"]').getByRole('option').first().click();
  // Set before the click, and for one request only: the first attempt to write the relation is cut
  // off, and the retry goes through.
  await page.route('**/relations/poser', (route) => route.abort(), { times: 1 });
  await create.click();
  await see(form.getByRole('alert')).toContainText('Certaines relations n’ont pas été enregistrées');
  // The person already exists at this point, so a second press here would create a duplicate.
  await see(create).toBeDisabled();
  await form.getByRole('button', { name: 'Réessayer' }).click();
  // An array of one pattern also demands exactly one row, so a retry that created the person again
  // would fail here. The surname is typed in mixed case and shown in capitals.
  await see(table.locator('[data-row-id]')).toHaveText([/TOURNEBISE.*Transports Galvarin/]);

  await open_directory_table(page, 'Personnes morales');
  // Names no company, which works only while the table holds a single row.
  const row = table.locator('[data-row-id]');
  await edit_field(row, 'Effectif', '86');
  await see(row).toContainText('86');
  const sheet = await open_record(page, row);
  await see(sheet.getByText(/TOURNEBISE/).first()).toBeAttached();
  await edit_field(sheet, 'Code APE (NAF)', '49.41A');
  await see(row).toContainText('49.41A');

  await edit_field(sheet, 'SIREN', '12');
  await see(page.locator('[data-slot="table-generee-erreur"]')).toContainText(
    'Le format du champ « SIREN » est invalide.',
  );
  // The refused value stays in the editor, still focused, so that it can be corrected; Escape then
  // gives it up.
  await see(focused_editor(page)).toHaveValue('12');
  await page.keyboard.press('Escape');

  // Has to come before the reveal, which puts the number in the page.
  expect(await page.content()).not.toMatch(PART_OF_IBAN);
  await sheet.getByRole('button', { name: 'Révéler « IBAN »' }).click();
  // Without the exact match, this name would also fit the button « Révéler « IBAN » » pressed just
  // before.
  await page.getByRole('button', { name: 'Révéler', exact: true }).click();
  await see(sheet.getByText(IBAN)).toBeVisible();
  // Showing the value must not leave a copy in what the page stores.
  expect(await stored_in_page(page)).not.toMatch(PART_OF_IBAN);
  expect(await rows("select from action_audit_log where action_code like '%sensi%'")).toHaveLength(1);
  // Other keys of the payload are ignored. The headcount typed as the text 86 is expected as a
  // number.
  expect(await rows("select payload from noeuds where label = 'Transports Galvarin'")).toMatchObject([
    { payload: { effectif: 86, code_naf: '49.41A' } },
  ]);
  expect(await accessibility_faults(page)).toEqual([]);
});
