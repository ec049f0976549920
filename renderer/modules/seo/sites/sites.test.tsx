/*
 * Drives the site pages in a real browser, through visible French texts and accessible roles. Most
 * tests open a firm, insert rows straight into its database, render a page for that firm and check
 * both the screen and, where something was saved, the stored rows. Answers that the back end would
 * not readily give are substituted at `window.fetch`, and the stubs are removed when the test
 * ends. Absence is checked after something else has become visible, because `query()` looks once
 * and does not wait.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm, type TestFirm } from '#e2e/component/test-firm.ts';
import { add_test_site, SITE_URL } from '#e2e/component/test-site.ts';
import { SiteDetail } from './site-detail.tsx';
import { SitesSpace } from './sites-space.tsx';

const HOUR_MS = 3_600_000;

const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * Takes the first match because a text can occur more than once on a page, and the locator would
 * otherwise be ambiguous.
 */
const text = (wanted: string | RegExp) => page.getByText(wanted).first();
/**
 * The name must match exactly, so that a region whose name merely contains the wanted one is not
 * taken.
 */
const region = (name: string) => page.getByRole('region', { name, exact: true });
const hours_ago = (hours: number) => new Date(Date.now() - hours * HOUR_MS).toISOString();

/**
 * Adds a library document and the site article that points to it. The page address is built
 * exactly as in `observe`, so the same slug ties an article to its observations. Returns the
 * document's id, by which findings refer to it.
 */
async function add_article(firm: TestFirm, site_id: string, slug: string): Promise<string> {
  const document_id = await firm.add_document({ title: slug });
  const page_url = `${SITE_URL}/${slug}`;
  await firm.insert('seo_site_articles', {
    company_id: firm.company_id,
    site_id,
    document_id,
    source_ref: slug,
    page_url,
    fetched_at: hours_ago(1),
  });
  return document_id;
}

/**
 * The observed day is always the one 72 hours back, cut to its ten-character date, whatever
 * `fetched_at` is. Two calls for the same slug thus differ only in when they were fetched, which
 * is what the freshness badge looks at.
 */
function observe(firm: TestFirm, site_id: string, slug: string, fetched_at = hours_ago(1)) {
  const figures = { clicks: 5, impressions: 500, position: 4 };
  const row = { site_id, date: hours_ago(72).slice(0, 10), page: `${SITE_URL}/${slug}`, query: 'avocat divorce' };
  return firm.insert('seo_observations', { company_id: firm.company_id, ...row, ...figures, fetched_at });
}

/** Replaces the answers to the requests whose address or body matches, as another back end might give them. */
function answer_with(pattern: RegExp, answer: unknown) {
  // Must be taken before the spy is installed: it is the way through for requests that do not
  // match, and read later it would be the spy itself.
  const real_fetch = window.fetch;
  // Address and body are joined into one string, so a pattern can name either an endpoint or a
  // function mentioned in the body.
  const network = vi
    .spyOn(window, 'fetch')
    .mockImplementation(async (url, init) =>
      pattern.test(`${url} ${init?.body}`) ? Response.json(answer) : real_fetch(url, init),
    );
  // Without this, the substituted answers would carry over into the next test.
  onTestFinished(() => network.mockRestore());
}

test('a refused address keeps the form open; a site that fails its test is saved and reported as an error', async () => {
  await render_screen(<SitesSpace />);
  await expect.element(text('Connectez votre premier site avec le bouton ci-dessus.')).toBeVisible();
  await button('Connecter').click();
  const dialog = page.getByRole('dialog');
  // Fills in every field again on each call. The second call works on the same dialog, so it also
  // shows that the first refusal left the form open.
  async function submit(url: string) {
    await dialog.getByLabelText(/^URL du site/).fill(url);
    await dialog.getByRole('textbox', { name: /^Nom/ }).fill('Intranet');
    await dialog.getByRole('textbox', { name: /^Utilisateur/ }).fill('anne');
    await dialog.getByPlaceholder(/xxxx/).fill('abcd efgh');
    await dialog.getByRole('button', { name: 'Connecter' }).click();
  }
  // This address is refused outright: the alert appears inside the dialog and nothing is saved.
  await submit('http://10.0.0.1');
  await expect.element(dialog.getByRole('alert')).toHaveTextContent("La connexion n'a pas pu être enregistrée.");
  // The same host without a scheme is accepted, but its check fails. The title therefore says both
  // that the site was saved and that its address was refused, and the table has a new row.
  await submit('10.0.0.1');
  await expect.element(text('Site enregistré, URL refusée au test')).toBeVisible();
  await expect.element(page.getByRole('row', { name: /Intranet/ })).toBeVisible();

  // The ingestion of this site fails too. The error must show in the article panel, and the alert
  // is awaited first so that the missing toast is checked after the answer, not before it.
  await button('Ingérer maintenant').click();
  await expect.element(region('Parc d’articles').getByRole('alert')).toBeVisible();
  expect(text(/Ingestion enfilée/).query()).toBeNull();
});

test('an update keeps the address and the stored password, says so, and empties what was emptied', async () => {
  const firm = await open_firm();
  // A stored password marked as refused: the page must show the refusal even though a credential
  // exists, and the dialog must treat the address as locked.
  const site_id = await add_test_site(firm, {
    ...{ wp_username: 'anne', wp_password_chiffre: 'sealed', wp_refused: true },
    gsc_property: 'sc-domain:faux.example',
  });
  await render_screen(<SiteDetail siteId={site_id} />, { firm });
  await expect.element(text('Identifiants WordPress refusés')).toBeVisible();
  await button('Modifier la connexion du site').click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox', { name: /^Nom/ }).fill('Blog');
  // Emptied on purpose. The property has to be cleared in the database, unlike the password, whose
  // untouched field means that the stored one is kept.
  await dialog.getByRole('textbox', { name: /^Propriété/ }).fill('');
  // Looks for an input that holds the site's address and can still be edited. Finding none proves
  // the lock, whether the field is disabled, read-only or replaced by text.
  expect(dialog.element().querySelector(`input[value="${SITE_URL}"]:read-write`)).toBeNull();
  await dialog.getByRole('button', { name: 'Modifier la connexion du site' }).click();
  await expect.element(text(/Identifiants WordPress existants conservés/)).toBeVisible();
  await expect.element(page.getByRole('heading', { name: 'Blog' })).toBeVisible();
  // Read after the new heading has appeared, so the save is complete. The address and the sealed
  // password are unchanged, and the emptied property is stored as null, not as an empty string.
  expect(await firm.sql('select url, wp_password_chiffre, gsc_property from seo_sites')).toEqual([
    { url: SITE_URL, wp_password_chiffre: 'sealed', gsc_property: null },
  ]);
});

test.each([
  ['of an empty site corrects it', false, /^Site enregistré$/, 1],
  ['of a site with articles makes another site, and says so', true, 'Une nouvelle adresse désigne un nouveau site', 2],
] as const)('another address %s', async (_name, has_article, title, count) => {
  // Whether the site has an article decides the result: without one, its row is corrected in
  // place; with one, a second row is made and the first stays as it was.
  const firm = await open_firm();
  const site_id = await add_test_site(firm);
  if (has_article) await add_article(firm, site_id, 'divorce');
  await render_screen(<SiteDetail siteId={site_id} />, { firm });
  await button('Modifier la connexion du site').click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabelText(/^URL du site/).fill('https://blog.example');
  await dialog.getByRole('button', { name: 'Modifier la connexion du site' }).click();
  // The plain success title is anchored at both ends, because other outcomes begin with the same
  // words, such as the one for an address refused by its check.
  await expect.element(page.getByText(title).first()).toBeVisible();
  const sites = await firm.sql('select id, url from seo_sites');
  expect(sites).toHaveLength(count);
  // Looks at the original row only. With an article, it still has the old address, so the
  // comparison gives false and `!has_article` is false as well; without one, both are true.
  expect(sites.find(({ id }) => id === site_id)?.url === 'https://blog.example').toBe(!has_article);
});

test('an address that a colleague has corrected meanwhile is replaced only by who has been told', async () => {
  const firm = await open_firm();
  const addresses = async () => (await firm.sql('select url from seo_sites')).map(({ url }) => url);
  await render_screen(<SiteDetail siteId={await add_test_site(firm)} />, { firm });
  await button('Modifier la connexion du site').click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabelText(/^URL du site/).fill('https://blog.example');
  // Changes the row behind the open dialog, which still holds the address it was opened with. That
  // difference is what the submission must detect.
  await firm.sql("update seo_sites set url = 'https://juste.example'");
  await dialog.getByRole('button', { name: 'Modifier la connexion du site' }).click();
  await expect.element(dialog.getByText(/^Cette valeur a changé/)).toBeVisible();
  // The first submission wrote nothing: the colleague's address is still there while the message
  // is on screen.
  expect(await addresses()).toEqual(['https://juste.example']);
  // The conflict made the component refresh the list of sites, so this second submission is made
  // against the value that the user has now been told about, and it goes through.
  await dialog.getByRole('button', { name: 'Modifier la connexion du site' }).click();
  // Polls, because no element on the screen is awaited here to show that the write has finished.
  await expect.poll(addresses).toEqual(['https://blog.example']);
});

test('each panel starts on a site that has its credential, and says how fresh its data is', async () => {
  const firm = await open_firm();
  // Added before the linked site and given no Search Console credential. Starting on the other one
  // therefore shows the preference at work, not just the first site of the list.
  const bare = await add_test_site(firm);
  const linked = await add_test_site(firm, {
    ...{ url: 'https://blog.example', name: 'Blog', gsc_token_chiffre: 'sealed' },
    ...{ gsc_error: 'Google a retiré son autorisation.', gsc_requested_at: hours_ago(0) },
  });
  // One hour beyond the 48-hour limit, so this site's observations must raise the freshness alert.
  await observe(firm, bare, 'ancien', hours_ago(49));
  // The linked site has a row 300 hours old and one 47 hours old. Its data must count as up to
  // date, so the newest row decides, not the oldest.
  await observe(firm, linked, 'ancien', hours_ago(300));
  await observe(firm, linked, 'recent', hours_ago(47));
  // 8 × 24 = 192 hours old. That would be stale for the performance panel, but the provider panel
  // is expected to call it up to date: its limit is longer.
  await firm.insert('seo_keyword_metrics', {
    company_id: firm.company_id,
    site_id: bare,
    keyword: 'bail',
    fetched_at: hours_ago(8 * 24),
  });
  await render_screen(<SitesSpace />, { firm, as: 'membre' });

  // Neither site was given a WordPress password, so there is nothing to ingest from.
  await expect.element(button('Ingérer maintenant')).toBeDisabled();
  const performance = region('Performance Search Console');
  // One pattern checks content and order together: site name, freshness, the note on the pending
  // baseline, then the stored error.
  await expect.element(performance).toHaveTextContent(/Blog.*Données à jour.*pas encore gelée.*Google a retiré/);
  await performance.getByRole('combobox', { name: 'Site à consulter' }).click();
  await page.getByRole('option', { name: 'Vitrine' }).click();
  // After the switch, the same panel shows the other site's state: a stale badge and the note that
  // no connection exists, in place of the baseline note.
  await expect.element(performance).toHaveTextContent(/Fraîcheur en alerte.*pas de connexion Search Console/);

  await button('Vérifier les crédits Haloscan').click();
  const provider = region('Magasin data SEO (Haloscan)');
  await expect.element(provider).toHaveTextContent(/Données à jour.*une clé n’y changerait rien/);
  const credit = { available: false, credits: {}, checked_at: '', reason: 'no_credential' };
  // Installed after the first check, which went to the test back end. Only the second click
  // receives this answer, so the panel has to replace what it already shows.
  answer_with(/seo-provider-credit/, credit);
  await button('Vérifier les crédits Haloscan').click();
  await expect.element(provider).toHaveTextContent(/Aucune clé Haloscan configurée.*Aucune clé provider/);
});

test('an ingestion that is not queued is a warning, not a success', async () => {
  const firm = await open_firm();
  // The stored password is what enables the button; without it the click could not be made.
  const site_id = await add_test_site(firm, { wp_username: 'anne', wp_password_chiffre: 'sealed' });
  // A successful response that declines the work. It reaches the success callback, so the test
  // covers the branch on `queued` and not the handling of errors.
  answer_with(/seo-site-refresh/, { site_id, queued: false, reason: 'cooldown' });
  await render_screen(<SitesSpace />, { firm });
  await button('Ingérer maintenant').click();
  await expect.element(text(/Ingestion déjà demandée récemment/)).toBeVisible();
  expect(text(/Ingestion enfilée/).query()).toBeNull();
});

test('findings are counted and their excerpts shown as text; a dismissed conflict leaves list and counters', async () => {
  const firm = await open_firm();
  const site_id = await add_test_site(firm);
  const [first, second] = [await add_article(firm, site_id, 'divorce'), await add_article(firm, site_id, 'rupture')];
  // Both articles get an observation for the same query, which makes them compete for it. This is
  // the one conflict that is dismissed further down.
  for (const slug of ['divorce', 'rupture']) await observe(firm, site_id, slug);
  // Fields shared by the findings, so that the list below holds only what differs: document, kind,
  // detector and excerpt.
  const finding = { scan_run_id: site_id, content_hash: 'h', regle_ref: null, created_at: '', localisation: {} };
  // Three findings on two articles. The excerpt with markup must come out as literal text; the one
  // from `llm` is the only one not current; and only the first document gets a title.
  const findings = [
    [first, 'superlatif', 'regle', '<img src="x" alt="le meilleur">'],
    [second, 'specialiste_sans_certificat', 'regle', 'spécialiste'],
    [second, 'superlatif', 'llm', 'le plus rapide'],
  ].map(([document_id, interdit_type, detecteur, extrait]) => ({
    ...{ ...finding, id: crypto.randomUUID(), site_id },
    ...{ document_id, interdit_type, detecteur, extrait, is_current: detecteur === 'regle' },
    document_title: document_id === first ? 'Le divorce' : undefined,
  }));
  answer_with(/rin_findings_read/, { findings });
  await render_screen(<SiteDetail siteId={site_id} />, { firm, as: 'membre' });

  // The text of neighbouring elements is joined without a space. `: 13 signalements` is thus a
  // count of 1 for the other kind, directly followed by the total of 3. The two superlatives both
  // count, including the one no longer current.
  await expect.element(region('Synthèse')).toHaveTextContent(/Superlatif : 2.*: 13 signalements sur 2 articles/);
  await expect.element(text('<img src="x" alt="le meilleur">')).toBeVisible();
  // The finding with `is_current` false stays in the list but is marked as withdrawn.
  await expect.element(page.getByText('Superlatif (retiré depuis)')).toBeVisible();
  await expect.element(page.getByText('Le divorce', { exact: true })).toBeVisible();
  // Without a title, a document is named by the first eight characters of its id and an ellipsis.
  await expect.element(text(`${second.slice(0, 8)}…`)).toBeVisible();

  const counters = region('Compteurs');
  const dismiss = button('Écarter du suivi (90 j)');
  await expect.element(counters).toHaveTextContent('Faux négatifs : 1');
  // Dismissing is not possible until the query has been clicked. After that click the first button
  // must work, while the last one stays disabled.
  await expect.element(dismiss.first()).toBeDisabled();
  await text('avocat divorce').click();
  await expect.element(dismiss.last()).toBeDisabled();
  await dismiss.first().click();
  await expect.element(text('Aucun conflit réel')).toBeVisible();
  // The counter goes from 1 to 0 together with the emptied list, so both were refreshed after the
  // dismissal.
  await expect.element(counters).toHaveTextContent('Faux négatifs : 0');

  // The back end gives costs to administrators only.
  await expect.element(page.getByRole('columnheader', { name: /Δ Clics/ })).toBeVisible();
  // The column header awaited above shows that the returns panel has rendered, so the missing cost
  // texts are not merely late.
  expect(text(/Coût inférence|Coût data providers/).query()).toBeNull();
  // The edit button is rendered for administrators alone, and this screen is opened as a member.
  expect(button('Modifier la connexion du site').query()).toBeNull();
});

test('a failed read is never shown as a missing site or a zero, nor an audit that did not start as a success', async () => {
  const firm = await open_firm();
  const site_id = await add_test_site(firm);
  // Makes the read of the sites fail, so the page has an error and no row: the case that must not
  // end in the text for a missing site.
  const network = fail_requests(/seo-read/);
  const screen = await render_screen(<SiteDetail siteId={site_id} />, { firm });
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(text('Site introuvable').query()).toBeNull();

  // Lifted before `answer_with`, which captures the current `window.fetch` to pass other requests
  // through. Captured earlier, that would not be the real one.
  network.mockRestore();
  // A well-formed response of the wrong shape, given to the H1 reads alone. Their panel must show
  // the schema error and a dash, since a 0 would claim a count that was never read, while the
  // remaining panels load normally.
  answer_with(/h1_counters|h1_phantom/, { unexpected: true });
  await button('Réessayer').click();
  await expect.element(text('Réponse de seo-h1 (h1_phantom) non conforme au schéma.')).toBeVisible();
  await expect.element(text('Aucun conflit réel')).toBeVisible();
  await expect.element(region('Compteurs')).toHaveTextContent('Faux négatifs : —');
  await expect.element(region('Coût data providers — niveau SITE')).toBeVisible();

  // The site has no article, so the request is answered but starts no audit. The message must say
  // so, and the success text must be absent.
  await button('Relancer l’audit').click();
  await expect.element(text(/Aucun audit n’a été lancé : ce site n’a aucun article/)).toBeVisible();
  expect(text(/Audit relancé/).query()).toBeNull();

  // With the reads working again, an id that is in no row does give the text for a missing site.
  // This completes the distinction tested at the start.
  await screen.rerender(<SiteDetail siteId={crypto.randomUUID()} />);
  await expect.element(text('Site introuvable')).toBeVisible();
});

test('Search Console is connected from the desktop only, and an incomplete consent is explained', async () => {
  const firm = await open_firm();
  const site_id = await add_test_site(firm);
  const screen = await render_screen(<SiteDetail siteId={site_id} />, { firm });
  const connect = button('Connecter Google Search Console');
  // No bridge exists on the window yet, so the page behaves as in a browser: it explains the
  // restriction and disables the button, even for a user who may connect.
  await expect.element(text(/uniquement dans l’application de bureau/)).toBeVisible();
  await expect.element(connect).toBeDisabled();

  const config = { client_id: 'zelu', scope: 'lecture', auth_endpoint: 'https://accounts.example/auth' };
  // Stands for the desktop side of the consent. Its answer holds just a code and a redirect
  // address, which the application must report as an incomplete flow.
  const invoke = vi.fn(async () => ({ code: 'abc', redirect_uri: 'http://127.0.0.1:4000/gsc-callback' }));
  answer_with(/seo-gsc-oauth/, config);
  Object.assign(window, { messageBridge: { invoke, on: () => () => {} } });
  // The bridge is a plain property of the shared window. Left in place, it would make later tests
  // run as if on the desktop.
  onTestFinished(() => void Reflect.deleteProperty(window, 'messageBridge'));
  // The new key forces a fresh mount. The component looks for the bridge once, at mount, so a
  // rerender of the same instance would leave the button disabled.
  await screen.rerender(<SiteDetail key="desktop" siteId={site_id} />);
  await connect.click();
  await expect.element(text("Le consentement Google n'a pas abouti (flux OAuth incomplet).")).toBeVisible();
  // Exactly one call, on this channel, with the configuration from the back end passed on
  // unchanged.
  expect(invoke.mock.calls).toEqual([['gsc-oauth:authorize', config]]);
});
