/*
 * Follows an assistant's credential from the settings page to an outside client and back. The
 * server address and the authorization line are read from the clipboard, as a user would paste
 * them, and the client built from them is kept while the page switches off a tool and then revokes
 * the credential. Console messages are gathered from before the first load, because the last step
 * searches them for the secret, together with the browser's storage and the page's content.
 */
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { connect_assistant } from '../peers/assistant.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const EMAIL = 'a.keller@cabinet-keller.fr';
const TOOL = 'ent_zelu_civilites';

test('an assistant works with what is copied from the page, until its tool and its credential are withdrawn', async () => {
  const backend = await open_test_backend();
  await open_firm(backend, 'Cabinet Keller', EMAIL);
  const page = await (await open_browser()).newPage();
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const logged: string[] = [];
  page.on('console', (message) => logged.push(message.text()));
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email: EMAIL, password: PASSWORD });
  await page.locator('[data-slot="user-button"]').click();
  await page.getByRole('menuitem', { name: 'Paramètres' }).click();
  await page.locator('[data-section="mcp"]').click();

  async function copy(name: string): Promise<string> {
    const button = page.getByRole('button', { name });
    await button.click();
    // The changed title tells that the copy is done; reading earlier could return what the
    // previous copy left in the clipboard.
    await see(button).toHaveAttribute('title', 'Copié');
    return page.evaluate<string>('navigator.clipboard.readText()');
  }
  const address = await copy('Copier adresse du serveur');
  await page.getByRole('button', { name: 'Créer un identifiant MCP' }).click();
  await page.locator('[data-slot="mcp-libelle"]').fill('Poste d’Anne');
  // Sessions are aged by 31 minutes while the form is open, so that the Enter below is refused for
  // want of a recent sign-in. The label isn't typed again afterwards, so it has to survive the new
  // sign-in.
  await backend.database.as_owner((tx) =>
    tx.run(`update auth.sessions set created_at = now() - interval '31 minutes'`),
  );
  await page.keyboard.press('Enter');
  await see(page.locator('[data-slot="mcp-emission-erreur"]')).toContainText('peu après une connexion');
  await page.getByRole('button', { name: 'Se connecter' }).click();
  await see(page.locator('[data-slot="waiting-text"]')).toBeVisible();
  await page.keyboard.press('Escape');
  await sign_in(page, { email: EMAIL, password: PASSWORD });
  await page.getByRole('button', { name: 'Créer', exact: true }).click();
  // The copied line is a whole header; the client wants its value without the name.
  const authorization = (await copy('Copier ligne à coller')).replace('Authorization: ', '');
  await see(page.getByRole('heading', { name: 'Identifiants (1)' })).toBeVisible();
  expect(await accessibility_faults(page)).toEqual([]);

  const assistant = await connect_assistant(address, authorization);
  // This first call has to succeed, or the refusal after the switch would prove nothing.
  await assistant.call(TOOL);
  // A table draws its rows only when it is in sight.
  await page.getByRole('heading', { name: 'Outils (83)' }).evaluate((heading) => heading.scrollIntoView());
  await page.getByRole('row').filter({ hasText: TOOL }).hover();
  const tool_switch = page.getByRole('switch', { name: `Activer l’outil ${TOOL}` });
  await tool_switch.click();
  await see(tool_switch).not.toBeChecked();
  expect(await assistant.attempt(TOOL)).toMatchObject({ error: { code: 'forbidden' } });

  // The secret must be hidden before the page's content is searched for it at the end.
  await page.getByRole('button', { name: 'J’ai copié le secret, le masquer' }).click();
  const row = page.getByRole('row').filter({ hasText: 'Poste d’Anne' });
  await row.hover();
  await page.getByRole('button', { name: 'Révoquer Poste d’Anne' }).click();
  await page.getByRole('button', { name: 'Révoquer', exact: true }).click();
  await see(row).toContainText('Révoqué');
  await expect(assistant.tool_names()).rejects.toThrow(/révoqué/);

  const stored = await page.context().storageState({ indexedDB: true });
  const kept = [stored, await page.evaluate('JSON.stringify(sessionStorage)'), await page.content(), logged];
  // Looks for the second of the parts separated by dots, so the first may appear in what is kept.
  expect(JSON.stringify(kept)).not.toContain(authorization.split('.')[1]);
});
