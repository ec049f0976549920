/*
 * Checks that operations which require a recent sign-in are refused to an old session without
 * losing what the user typed. A table maps each operation to a gesture that triggers it from its
 * own screen. The test first compares that table with the declared operations, prepares the rows
 * the gestures need, ages the sessions in the database, then plays each gesture on a newly loaded
 * page. It ends by signing in again from the last gesture and completing it.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { SERVED_OPERATIONS } from '#backend/isolation/served-operations.ts';
import { open_browser } from '../browser.ts';
import { see } from '../screens/see.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const EMAIL = 'a.keller@cabinet-keller.fr';

/** Sends a request from its page. Returns the field whose text must stay, if there is one. */
type Gesture = (page: Page) => Promise<Locator | undefined>;

const slot = (page: Page, name: string) => page.locator(`[data-slot="${name}"]`);

async function open_section(page: Page, name: string): Promise<void> {
  await slot(page, 'user-button').click();
  await page.getByRole('menuitem', { name: 'Paramètres' }).click();
  await page.getByRole('dialog').getByText(name, { exact: true }).first().click();
}

/** In a section of the settings, fills the form that a button opens, and sends it. */
const form =
  (section: string, opener: string, fields: readonly string[]): Gesture =>
  async (page) => {
    await open_section(page, section);
    await slot(page, opener).click();
    // The same address fills every field: it suits the one that expects a URL and is simply a
    // non-empty text for the others.
    for (const field of fields) await page.locator(field).fill('https://s3.exemple.fr');
    // Radix wraps the content of a popover in this element, so the submit button is the one of the
    // form just opened.
    await page.locator('[data-radix-popper-content-wrapper] [type="submit"]').click();
    // The last field stands for the whole form, for instance the secret key of the storage form.
    return page.locator(fields.at(-1) ?? '');
  };

const row_button =
  (section: string, name: string): Gesture =>
  async (page) => {
    await open_section(page, section);
    // Forcing the click skips Playwright's checks that the button is visible and not covered.
    // Nothing is typed in this gesture, so there is no field to return.
    await slot(page, name).first().click({ force: true });
    return undefined;
  };

/**
 * These keys serve as the ends of the input ids, such as #storage-backend-bucket.
 */
const STORE_FIELDS = ['endpoint_url', 'bucket', 'access_key_id', 'secret_access_key'];

/** Where each operation is called that an old session is refused. */
const GESTURES: Record<string, Gesture> = {
  'configure-provider': form('Fournisseurs', 'provider-key-add', ['#cle-api-key']),
  'configure-storage-backend': form(
    'Stockage',
    'storage-backend-add',
    STORE_FIELDS.map((key) => `#storage-backend-${key}`),
  ),
  'invite-user invitation_replace': row_button('Équipe', 'resend-invitation'),
  issue_mcp_user_credential: form('MCP', 'mcp-credential-add', ['#mcp-libelle']),
  async rotate_mcp_user_credential(page) {
    await row_button('MCP', 'mcp-credential-rotate')(page);
    // The button in the row only asks for a confirmation; the request leaves with this second
    // button, taken as the last of that name.
    await page.getByRole('button', { name: 'Changer le secret', exact: true }).last().click();
    return undefined;
  },
  'set_cle_plateforme_ia set_cle_plateforme_ia': async (page) => {
    await open_section(page, 'Fournisseurs');
    await slot(page, 'cle-plateforme-row').getByRole('switch').click();
    return undefined;
  },
  'set_storage_backend_active set_storage_backend_active': row_button('Stockage', 'storage-backend-toggle'),
  async 'seo-site-connect'(page) {
    await page.getByRole('link', { name: 'SEO' }).click();
    await page.getByRole('button', { name: 'Connecter', exact: true }).click();
    const field = (name: string) => page.getByRole('dialog').getByLabel(name).first();
    const password = field("Mot de passe d'application");
    for (const input of [field('URL du site'), field('Nom'), password]) await input.fill('https://site.exemple.fr');
    await page.getByRole('dialog').getByRole('button', { name: 'Connecter', exact: true }).click();
    return password;
  },
  // This entry must stay last. String keys keep their insertion order, and after the loop the test
  // goes on with the invitation form that this gesture leaves open.
  async 'invite-user invitation_create'(page) {
    await open_section(page, 'Équipe');
    await slot(page, 'team-invite').click();
    await page.getByLabel('Email à inviter').fill('l.brun@cabinet-keller.fr');
    await page.getByRole('button', { name: 'Inviter', exact: true }).click();
    return page.getByLabel('Email à inviter');
  },
};

test('each page that refuses an old session offers to sign in, and keeps what was typed', async () => {
  const declared = SERVED_OPERATIONS.filter(({ operation }) => operation.recent_sign_in);
  // Compares both lists of names once sorted, so an operation that starts to require a recent
  // sign-in fails here until it has a gesture, and so does a gesture whose operation no longer
  // requires one.
  expect(Object.keys(GESTURES).sort()).toEqual(declared.map(({ name }) => name).sort());

  const backend = await open_test_backend();
  const firm = await open_firm(backend, 'Cabinet Keller', EMAIL);
  // From here to the storage call, the firm's client creates what the row gestures act on: an
  // invitation to resend, a credential to rotate, a platform key and a storage to switch. It must
  // come before the sessions are aged, because these are operations that an old session is
  // refused.
  await firm.functions.invoke('invite-user', { body: { email: 'p.riou@cabinet-keller.fr', role: 'membre' } });
  await firm.rpc('issue_mcp_user_credential', { p_label: 'Poste', p_eu_declared: false });
  await firm.rpc('set_cle_plateforme_ia', { p_active: false });
  const keys = { access_key_id: 'cle', secret_access_key: 'secret' };
  const store = { endpoint_url: 'https://s3.exemple.fr', bucket: 'dossiers', ...keys };
  await firm.functions.invoke('configure-storage-backend', { body: store });

  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email: EMAIL, password: PASSWORD });
  await see(slot(page, 'user-button')).toBeVisible();
  // The update has no condition, so every session becomes 31 minutes old, including the one the
  // page is using. The user stays signed in but no longer counts as recently signed in.
  await backend.database.as_owner((tx) =>
    tx.run(`update auth.sessions set created_at = now() - interval '31 minutes'`),
  );
  const offer = page.getByRole('button', { name: 'Se connecter' });
  for (const [name, send] of Object.entries(GESTURES)) {
    // Each gesture starts from a fresh load, so an offer left by the previous one cannot satisfy
    // the check. Some names contain a space, hence the encoding.
    await page.goto(`${backend.origin}/app/?${encodeURIComponent(name)}`);
    const field = await send(page);
    // The name is passed as the message of the assertion, which tells which operation failed
    // inside the loop.
    await see(offer, name).toBeVisible();
    if (field) await see(field, name).not.toHaveValue('');
  }

  await offer.click();
  await see(slot(page, 'waiting-text')).toBeVisible();
  await sign_in(page, { email: EMAIL, password: PASSWORD });
  // The test does not reload the page between the refusal and this line, so the address must have
  // outlived the new sign-in.
  await see(page.getByLabel('Email à inviter')).toHaveValue('l.brun@cabinet-keller.fr');
  await page.getByRole('button', { name: 'Inviter', exact: true }).click();
  // Two invitations: the one prepared through the client and the one that was refused at first and
  // has now been sent.
  await see(page.getByRole('heading', { name: 'Invitations (2)' })).toBeVisible();
});
