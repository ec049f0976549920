import { expect as see } from '@playwright/test';
import { beforeAll, expect, test } from 'vitest';
import { open_browser, open_window, stored_in_page } from '../browser.ts';
import { see_firm, sign_in, sign_out, sign_up } from '../screens/sign-in.ts';
import { last_letter, make_client, open_test_backend, type TestBackend } from '../test-backend.ts';

const FIRM = 'Cabinet Vasseur, Morvan & Associés';
const PAUL_PASSWORD = 'Invitation-2026';
const HELENE = { email: 'h.vasseur@cabinet-vasseur.fr', password: 'Ouverture-2026' };

let backend: TestBackend;
beforeAll(async () => {
  backend = await open_test_backend();
});

test.each([
  ['a browser', HELENE, 'p.riou@cabinet-vasseur.fr', open_browser],
  [
    'the desktop window',
    { ...HELENE, email: 'c.morvan@cabinet-morvan.fr' },
    'j.delaunay@cabinet-morvan.fr',
    () => open_window(backend.data_folder, `${backend.origin}/app/`),
  ],
])(
  'in %s a firm is opened, a colleague joins it, and finds nothing of the first user',
  async (_, first, email, open) => {
    const context = await open();
    const refused: string[] = [];
    context.on('console', (message) => /Content Security Policy/.test(message.text()) && refused.push(message.text()));
    const [window] = context.pages();
    const page = window ?? (await context.newPage());
    if (!window) await page.goto(`${backend.origin}/app/`);

    await sign_up(page, FIRM, first);
    await page.getByLabel('Code reçu par e-mail').fill(await code_in_mailbox(first.email));
    await page.getByRole('button', { name: 'Valider le code' }).click();
    await see_firm(page, FIRM);
    await page.reload();
    await see_firm(page, FIRM);

    const client = make_client(backend.origin);
    const { data } = await client.auth.signInWithPassword(first);
    const invited = await client.functions.invoke('invite-user', { body: { email, role: 'membre' } });
    expect(invited.error).toBeNull();
    await sign_out(page);

    await page.goto(last_letter(backend, email).link ?? '');
    await see(page.getByRole('heading', { name: `Rejoindre « ${FIRM} »` })).toBeVisible();
    await see(page.getByText('en tant que membre')).toBeVisible();
    await page.getByLabel('Mot de passe').first().fill(PAUL_PASSWORD);
    await page.getByLabel('Confirmer le mot de passe').fill(PAUL_PASSWORD);
    await page.getByRole('button', { name: 'Définir le mot de passe et continuer' }).click();
    await see(page.getByRole('heading', { name: 'Rejoindre' })).toBeHidden();
    await sign_out(page);
    await sign_in(page, { email, password: PAUL_PASSWORD });
    await see_firm(page, FIRM);

    const stored = await stored_in_page(page);
    expect(stored).toContain(email);
    expect(stored).not.toContain(first.email);
    expect(stored).not.toContain(data.user?.id ?? 'nobody');
    await see(page.getByText(first.email)).toBeHidden();
    expect(refused).toEqual([]);
  },
);

/** As a person finds it: in the newest letter of the mail box. */
async function code_in_mailbox(email: string): Promise<string> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/courrier`);
  await see(page.getByText(email).first()).toBeVisible();
  return (await page.locator('body').innerText()).match(/\b\d{6}\b/)?.[0] ?? '';
}

test('a sign-in says what is wrong, and an expired link why it does not work', async () => {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/auth/v1/verify?type=invite&token=inconnu`);
  await see(page.getByText('Ce lien a expiré ou a déjà servi.')).toBeVisible();
  await sign_in(page, { ...HELENE, password: 'faux' });
  await see(page.getByRole('alert')).toContainText('Identifiants incorrects.');
});

test('without its server the page says so, and goes on by itself when it is back', async () => {
  const context = await open_browser();
  const page = await context.newPage();
  await page.goto(`${backend.origin}/app/`);
  await context.route(/\/(auth|rest|functions)\/v1\//, (route) => route.abort());
  await sign_in(page, HELENE);
  await see(page.getByRole('alert')).toContainText('Serveur injoignable.');
  await context.unroute(/\/(auth|rest|functions)\/v1\//);
  await page.getByRole('button', { name: 'Se connecter' }).click();
  await see_firm(page, FIRM);

  // The same, at a start with a session that has run out.
  await page.evaluate(() => {
    const session = JSON.parse(localStorage.getItem('zelu-session') ?? '{}');
    localStorage.setItem('zelu-session', JSON.stringify({ ...session, expires_at: 1 }));
  });
  await context.route(/\/(auth|rest|functions)\/v1\//, (route) => route.abort());
  await page.reload();
  await see(page.getByText('Le serveur ne répond pas')).toBeVisible();
  await context.unroute(/\/(auth|rest|functions)\/v1\//);
  await see_firm(page, FIRM);
}, 60_000);
