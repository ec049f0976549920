/*
 * Follows people into the application: by sign-up and code, by invitation, by password link, with
 * a session in the address, and while the server cannot be reached. One back end is opened before
 * the tests and shared by them, so accounts made in one test still exist in the next and addresses
 * must not collide. Codes and links are taken from the e-mails that the back end has sent, or made
 * with its secrets. Pages of one browser context share their stored session, which several tests
 * use to see what one page does to another. The last test weighs what the sign-in page loads.
 */
import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { make_password_link } from '#backend/auth/password-links.ts';
import { see } from '#e2e/screens/see.ts';
import { open_browser, open_window, stored_in_page } from '../browser.ts';
import { library_caller } from '../library-caller.ts';
import { prepare } from '../prepare.ts';
import { choose_in_row_menu, open_library } from '../screens/library.ts';
import { see_firm, sign_in, sign_out, sign_up } from '../screens/sign-in.ts';
import { last_email, make_client, open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const FIRM = 'Cabinet Vasseur, Morvan & Associés';
const PAUL_PASSWORD = 'Invitation-2026';
const HELENE = { email: 'h.vasseur@cabinet-vasseur.fr', password: 'Ouverture-2026' };

const MEMBER = { email: 's.lenoir@cabinet-lenoir.fr', password: PASSWORD };

let backend: TestBackend;
prepare(async () => {
  backend = await open_test_backend();
  await open_firm(backend, 'Cabinet Lenoir', MEMBER.email);
});

// The columns are the name, the first user, the address of the colleague, the way to open the
// application and the platforms expected at the end. The desktop row opens through a function
// because backend is still unset when this table is built. Both rows run against the same back
// end, so they need different addresses.
test.each([
  ['a browser', HELENE, 'p.riou@cabinet-vasseur.fr', open_browser, []],
  [
    'the desktop window',
    { ...HELENE, email: 'c.morvan@cabinet-morvan.fr' },
    'j.delaunay@cabinet-morvan.fr',
    () => open_window(backend.data_folder, `${backend.origin}/app/`),
    ['desktop'],
  ],
])(
  'in %s a firm is opened, a colleague joins it, and finds nothing of the first user',
  async (_, first, email, open, platforms) => {
    const context = await open();
    const refused: string[] = [];
    // The listener is set before the browser goes to the application, so refusals during the first
    // load are caught too. The list has to be empty at the end.
    context.on('console', (message) => /Content Security Policy/.test(message.text()) && refused.push(message.text()));
    // A context that comes with a page is the desktop window, already at the application.
    // Otherwise a page is made and sent there.
    const [window] = context.pages();
    const page = window ?? (await context.newPage());
    if (!window) await page.goto(`${backend.origin}/app/`);

    await sign_up(page, FIRM, first);
    const mailbox = await page.getByRole('link', { name: 'Ouvrir le courrier' }).getAttribute('href');
    // A stranger signs up with the same address before the code is typed.
    const intruder = { email: first.email, password: 'Intrus-de-2026', options: { data: { firm_name: 'Intrus' } } };
    // The intruder brings another password and another firm name. If this second sign-up replaced
    // the first, see_firm would find 'Intrus', or the later sign-in with the first password would
    // fail.
    await make_client(backend.origin).auth.signUp(intruder);
    await page.getByLabel('Code reçu par e-mail').fill(await code_in_mailbox(mailbox ?? '', first.email));
    await page.getByRole('button', { name: 'Valider le code' }).click();
    await see_firm(page, FIRM);
    // The reload shows that the session was stored, and did not just live in the open page.
    await page.reload();
    await see_firm(page, FIRM);

    // The invitation is sent by a client of its own, beside the page. Its sign-in also gives the
    // first user's id, which is looked for in the page's storage further down.
    const client = make_client(backend.origin);
    const { data } = await client.auth.signInWithPassword(first);
    const invited = await client.functions.invoke('invite-user', { body: { email, role: 'membre' } });
    expect(invited.error).toBeNull();
    // In a browser the link opens in this same page, so the first user has to leave before it.
    await sign_out(page);

    // A link in an e-mail always opens in a browser.
    const tab = window ? await (await open_browser()).newPage() : page;
    await tab.goto(last_email(backend, email).link ?? '');
    await agree(tab);
    await see(tab.getByRole('heading', { name: `Rejoindre « ${FIRM} »` })).toBeVisible();
    await see(tab.locator('[data-slot="accept-invite"]')).toContainText('en tant que membre');
    await tab.getByLabel('Mot de passe').first().fill(PAUL_PASSWORD);
    await tab.getByLabel('Confirmer le mot de passe').fill(PAUL_PASSWORD);
    await tab.getByRole('button', { name: 'Définir le mot de passe et continuer' }).click();
    await see(tab.getByRole('heading', { name: 'Rejoindre' })).toBeHidden();
    await sign_out(tab);
    // The colleague signs in where the first user was before. In the desktop row that is the
    // window and not the tab that set the password, so leftovers of the first user would show up
    // here.
    await sign_in(page, { email, password: PAUL_PASSWORD });
    await see_firm(page, FIRM);

    const stored = await stored_in_page(page);
    // This check gives the next two their weight: an empty storage would pass them as well.
    expect(stored).toContain(email);
    expect(stored).not.toContain(first.email);
    expect(stored).not.toContain(data.user?.id ?? 'nobody');
    await see(page.getByText(first.email)).toBeHidden();
    expect(refused).toEqual([]);
    // The first user's installations are asked for, not the colleague's. The browser row expects
    // none, the desktop row exactly one, although the page was reloaded.
    expect(await declared_platforms(first.email)).toEqual(platforms);
  },
);

/** The platforms that a user's installations have declared to the back end. */
async function declared_platforms(email: string): Promise<string[]> {
  // The result has one entry for each installation, repeats included, and is empty for a user
  // without one.
  const installations = await backend.database.as_owner((tx) =>
    tx.rows<{ platform: string }>(
      'select platform from app_installations join auth.users on user_id = users.id where email = $1',
      [email],
    ),
  );
  return installations.map(({ platform }) => platform);
}

/** As a person finds it: in the newest e-mail of the mail box. */
async function code_in_mailbox(mailbox: string, email: string): Promise<string> {
  const page = await (await open_browser()).newPage();
  await page.goto(mailbox);
  // The text below is read once, so the e-mail has to be on the screen before that.
  await see(page.getByText(email).first()).toBeVisible();
  // Takes the first group of exactly six digits: a year such as 2026 is too short, and six digits
  // inside a longer number do not count. Without a match the result is an empty string, and the
  // sign-up then fails at the code.
  return (await page.locator('body').innerText()).match(/\b\d{6}\b/)?.[0] ?? '';
}

test('a code and a first password that were accepted without an answer let their owner in at the next try', async () => {
  const [owner, guest] = [{ email: 'r.blin@cabinet-blin.fr', password: PASSWORD }, 'e.caro@cabinet-blin.fr'];
  const page = await (await open_browser()).newPage();
  // Presses a button twice and loses the answer to the first request only. The server handles that
  // request in full, but the page sees a broken connection and has to show the alert. The second
  // press then meets a server on which the work is already done.
  async function try_twice(path: string, button: string) {
    const lose = async (route: Route) => {
      // The fetch is awaited before the abort, so the server has answered by the time the page
      // sees the failure. An abort alone would test a request that never arrived.
      await route.fetch();
      await route.abort();
    };
    // The handler takes one request and is then gone, which lets the second press through.
    await page.route(`**/auth/v1/${path}`, lose, { times: 1 });
    await page.getByRole('button', { name: button }).click();
    await see(page.getByRole('alert')).toContainText('Serveur injoignable');
    await page.getByRole('button', { name: button }).click();
  }
  await page.goto(`${backend.origin}/app/`);
  await sign_up(page, FIRM, owner);
  const code = page.getByLabel('Code reçu par e-mail');
  await see(code).toBeVisible();
  await code.fill(last_email(backend, owner.email).code ?? '');
  // The code has been accepted once when it is sent again, and it must still let its owner in.
  await try_twice('verify', 'Valider le code');
  await see_firm(page, FIRM);

  const client = make_client(backend.origin);
  await client.auth.signInWithPassword(owner);
  await client.functions.invoke('invite-user', { body: { email: guest, role: 'membre' } });
  await sign_out(page);
  await page.goto(last_email(backend, guest).link ?? '');
  await agree(page);
  await page.getByLabel('Mot de passe').first().fill(PAUL_PASSWORD);
  await page.getByLabel('Confirmer le mot de passe').fill(PAUL_PASSWORD);
  // The first request has already set the password, so the second one asks for the password that
  // the guest has by then.
  await try_twice('user', 'Définir le mot de passe et continuer');
  await see_firm(page, FIRM);
});

test('a sign-in says what is wrong, and an expired link why it does not work', async () => {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/auth/v1/verify?type=invite&token=inconnu`);
  await see(page.getByText('Ce lien a expiré ou a déjà servi.')).toBeVisible();
  await sign_in(page, { ...HELENE, password: 'faux' });
  await see(page.getByRole('alert')).toContainText('Identifiants incorrects.');
  // The focus has to stay on the button after a refusal, and to move to the first field when the
  // form changes below, so that a keyboard user keeps their place.
  await see(page.getByRole('button', { name: 'Se connecter' })).toBeFocused();
  await page.getByRole('button', { name: 'Créer un compte' }).click();
  await see(page.getByLabel('Nom du cabinet')).toBeFocused();
});

/** A link's question, whose answer is the only thing that signs anybody in. */
const agree = (page: Page) => page.getByRole('button', { name: 'Continuer avec cette adresse' }).click();

// Both pages belong to one context and so to one session. The first holds an unsaved edit while
// the second opens an invitation: agreeing is held back until the edit is saved, then replaces the
// user in both pages. Until a password is chosen, neither a reload nor another address leads past
// the question for it.
test('a link asks before it replaces the user of every window, and leads to a password until there is one', async () => {
  const [admin, guest] = ['a.keller@cabinet-keller.fr', 'l.brun@cabinet-keller.fr'];
  const client = await open_firm(backend, 'Cabinet Keller', admin);
  const library = await library_caller(backend, client);
  await library.add_text({ title: 'Bail Dupont', content_markdown: 'Le loyer est payable' });
  await client.functions.invoke('invite-user', { body: { email: guest, role: 'membre' } });
  const { link = '' } = last_email(backend, guest);
  const context = await open_browser();
  const [first, second] = [await context.newPage(), await context.newPage()];
  await first.goto(`${backend.origin}/app/`);
  await sign_in(first, { email: admin, password: PASSWORD });
  await open_library(first);
  await choose_in_row_menu(first, 'Bail Dupont', 'Ouvrir');
  await first.getByRole('button', { name: 'Éditer le corps du document' }).click();
  const editor = first.locator('[contenteditable="true"]');
  await editor.getByText('Le loyer est payable').click();
  // The text is left unsaved on purpose, as this is what has to hold back the change of user
  // below.
  await first.keyboard.type(' par trimestre');

  await second.goto(link);
  await see(second.getByRole('heading')).toContainText('Cabinet Keller');
  await see(second.locator('[data-slot="link-question"]')).toContainText(guest);
  await see(second.locator('[data-slot="link-replaces"]')).toContainText(admin);
  // This agreement does not go through. The second page reports unsaved work, and the first keeps
  // its editor and its text.
  await agree(second);
  await see(second.locator('[data-slot="link-unsaved"]')).toBeVisible();
  await see(editor).toContainText('par trimestre');
  await second.getByRole('button', { name: 'Ne pas continuer' }).click();
  await see_firm(second, 'Cabinet Keller');

  await first.getByRole('button', { name: 'Enregistrer', exact: true }).click();
  await see(first.locator('[data-slot="save-notice"]')).toContainText('Modifications enregistrées');
  // In an open page a pasted link changes the fragment only.
  const pasted = new URLSearchParams({ type: 'invite', token_hash: new URL(link).searchParams.get('token') ?? '' });
  await second.evaluate((fragment) => window.location.assign(fragment), `#${pasted}`);
  await agree(second);
  const choice = second.getByRole('heading', { name: 'Rejoindre « Cabinet Keller »' });
  await see(choice).toBeVisible();
  await second.reload();
  await see(choice).toBeVisible();
  await second.goto(`${backend.origin}/app/#/documentation`);
  await see(choice).toBeVisible();
  // Nothing was done in the first page, which has followed the change of user made in the second.
  await see(first.getByRole('heading', { name: 'Rejoindre « Cabinet Keller »' })).toBeVisible();

  await second.getByRole('button', { name: 'Se déconnecter' }).click();
  await sign_in(first, { email: admin, password: PASSWORD });
  // The other direction: a sign-in in the first page brings the second one in as well.
  await see_firm(second, 'Cabinet Keller');
  await second.goto(`${backend.origin}/auth/v1/verify?type=invite&token=inconnu`);
  await see(second.locator('[data-slot="refused-link"]')).toContainText('Ce lien a expiré');
});

test('a member who forgot the password chooses another, and learns which assistants keep their access', async () => {
  const email = 'o.tissot@cabinet-tissot.fr';
  const client = await open_firm(backend, 'Cabinet Tissot', email);
  // The credential has to exist before the link is opened, because its label is what the password
  // page must list.
  await client.rpc('issue_mcp_user_credential', { p_label: 'Assistant du greffe', p_eu_declared: true });
  const page = await (await open_browser()).newPage();
  // The link is made here with the back end's secrets, so the request for it and its e-mail are
  // not part of this test.
  await page.goto(make_password_link(backend.secrets, backend.origin, email));
  await agree(page);
  await see(page.getByRole('heading', { name: 'Choisir un nouveau mot de passe' })).toBeVisible();
  await see(page.locator('[data-slot="accept-invite-assistants"]')).toContainText('Assistant du greffe');
  await page.getByLabel('Mot de passe').first().fill(PAUL_PASSWORD);
  await page.getByLabel('Confirmer le mot de passe').fill(PAUL_PASSWORD);
  await page.getByRole('button', { name: 'Définir le mot de passe et continuer' }).click();
  await see_firm(page, 'Cabinet Tissot');
  // Leaving and coming back with the new password shows that it was stored, and that the page was
  // not let in by the link alone.
  await sign_out(page);
  await sign_in(page, { email, password: PAUL_PASSWORD });
  await see_firm(page, 'Cabinet Tissot');
});

test('a session in the address signs nobody in who hasn’t agreed', async () => {
  await open_firm(backend, 'Cabinet Fidèle', 'm.fidele@cabinet-fidele.fr');
  const stranger = await open_firm(backend, 'Cabinet Piège', 'x@piege.fr');
  const { access_token = '', refresh_token = '' } = (await stranger.auth.getSession()).data.session ?? {};
  // The same string is used behind # and behind ?, to try both places in which an address can
  // carry a session.
  const tokens = new URLSearchParams({ access_token, refresh_token, expires_in: '3600', token_type: 'bearer' });
  const context = await open_browser();
  // The pages share one context, so a session that one of them stores is there for the next.
  const open = async (end: string) => {
    const page = await context.newPage();
    await page.goto(`${backend.origin}/app/${end}`);
    return page;
  };
  const decline = async (page: Page) => {
    await see(page.getByRole('heading')).toContainText('Cabinet Piège');
    // While the question is open, nothing of the stranger may be in the storage yet. Otherwise a
    // reload could sign them in without an answer.
    expect(await stored_in_page(page)).not.toContain('piege.fr');
    await page.getByRole('button', { name: 'Ne pas continuer' }).click();
  };
  const first = await open(`#${tokens}`);
  await decline(first);
  await sign_in(first, { email: 'm.fidele@cabinet-fidele.fr', password: PASSWORD });
  await see_firm(first, 'Cabinet Fidèle');

  // In the query the tokens raise no question at all, and the user who is signed in stays.
  await see_firm(await open(`?${tokens}`), 'Cabinet Fidèle');
  const posing = await open(`#${tokens}&type=invite`);
  await decline(posing);
  await see_firm(posing, 'Cabinet Fidèle');

  // The same address as before, now with consent: this is the one case in which the stranger's
  // session takes over.
  const agreed = await open(`#${tokens}&type=invite`);
  await agree(agreed);
  await see(agreed.getByRole('heading', { name: 'Rejoindre « Cabinet Piège »' })).toBeVisible();
});

test('without its server the page says so, and goes on by itself when it is back', async () => {
  const context = await open_browser();
  const page = await context.newPage();
  await page.goto(`${backend.origin}/app/`);
  // The page is loaded before this. Only calls to the back end's interfaces are cut off, so the
  // files under /app/ still arrive at the reload further down.
  await context.route(/\/(auth|rest|functions)\/v1\//, (route) => route.abort());
  await sign_in(page, MEMBER);
  await see(page.getByRole('alert')).toContainText('Serveur injoignable.');
  await context.unroute(/\/(auth|rest|functions)\/v1\//);
  await page.getByRole('button', { name: 'Se connecter' }).click();
  await see_firm(page, 'Cabinet Lenoir');

  // The same, at a start with a session that has run out. The open page would renew it if it still had its server.
  await context.route(/\/(auth|rest|functions)\/v1\//, (route) => route.abort());
  await page.evaluate(() => {
    const session = JSON.parse(localStorage.getItem('zelu-session') ?? '{}');
    // A session that ran out at second 1 of 1970 must be renewed at the next start, which the
    // blocked routes prevent. The rest of it stays as it was, so the renewal can succeed later.
    localStorage.setItem('zelu-session', JSON.stringify({ ...session, expires_at: 1 }));
  });
  // The clock is replaced before the reload, so that the reloaded page sets its timers on it and
  // they can be moved forward.
  await context.clock.install();
  // The splash may be gone by the end of the reload, so the wait for it runs beside the reload and
  // not after it.
  await Promise.all([see(page.locator('[data-slot="auth-splash"]')).toBeVisible(), page.reload()]);
  const notice = page.getByText('Le serveur ne répond pas');
  await see(notice).toBeVisible();
  // The client library gives up at the first failure after half a minute, and reports a sign-out.
  const given_up = page.waitForEvent('console', (message) => message.text().includes('AuthRetryableFetchError'));
  // Forty seconds are enough to pass the half minute after which the library gives up. The wait
  // for its message is set up before, since the message can come at once.
  await context.clock.fastForward(40_000);
  await given_up;
  // The sign-out reported by the library must not bring up the sign-in form: the notice has to
  // stay.
  await see(notice).toBeVisible();
  await context.unroute(/\/(auth|rest|functions)\/v1\//);
  // No button is pressed after the routes are opened again, so the page has found its server by
  // itself.
  await see_firm(page, 'Cabinet Lenoir');
});

const SIGNED_IN_TREE = /\/app\/assets\/signed-in-tree.*\.js$/;

test('the sign-in page is there after less than 500 kB, and the application once the form is filled in', async () => {
  const page = await (await open_browser()).newPage();
  // Runs in the page before its own scripts and marks the moment at which the form first appears.
  // The observer then stops, so there is a single mark. It watches the document because the body
  // does not exist yet.
  await page.addInitScript(() => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector('[data-slot="login"]')) return;
      performance.mark('form');
      observer.disconnect();
    });
    observer.observe(document, { childList: true, subtree: true });
  });
  const application = page.waitForEvent('requestfinished', (request) => SIGNED_IN_TREE.test(request.url()));
  await page.goto(`${backend.origin}/app/`);
  await see(page.getByRole('button', { name: 'Se connecter' })).toBeVisible();
  // Adds up the bytes of what the form needed. If it appears at 400 ms, a script asked for at 120
  // ms counts, one at 450 ms does not, and a font at 420 ms does. Waiting for the fonts first
  // makes sure that their entries are there.
  const transferred = await page.evaluate(async () => {
    await document.fonts.ready;
    const shown_at = performance.getEntriesByName('form')[0]?.startTime ?? 0;
    const loads = [...performance.getEntriesByType('navigation'), ...performance.getEntriesByType('resource')];
    // Fonts are asked for by the form itself; scripts after it belong to the application.
    const needed = loads.filter(({ name, startTime }) => startTime <= shown_at || /\.woff2/.test(name));
    return needed.reduce((sum, load) => sum + ('transferSize' in load ? Number(load.transferSize) : 0), 0);
  });
  // The lower limit guards the measurement itself: loads from a cache report a size of 0, and a
  // sum near zero would pass the upper limit without proving anything.
  expect(transferred).toBeGreaterThan(100_000);
  expect(transferred).toBeLessThan(500_000);

  await application;
  // The code of the application has arrived by now. Cutting off further requests for it shows that
  // the sign-in uses what was loaded ahead.
  await page.context().route(SIGNED_IN_TREE, (route) => route.abort());
  await sign_in(page, MEMBER);
  await see_firm(page, 'Cabinet Lenoir');
});
