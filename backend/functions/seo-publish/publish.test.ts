/*
 * Runs the publishing functions end to end, from a signed-in user's call to a real WordPress and
 * back to the database; without a WordPress to run against, the tests are skipped. Backend, site
 * and firm are shared, while each test gets a new intention, ready to publish, under a numbered
 * title. Posts are therefore looked up by title, as those of earlier tests may still be there.
 * Direct REST calls play the colleague who works in WordPress, and `wp.interfere` steps in between
 * backend and site to delay, cut or replace an answer.
 */
import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { mark_headers } from '#contract/kit/request-marks.ts';
import { at_the_end } from '#e2e/at-the-end.ts';
import { call_as } from '#e2e/call-as.ts';
import { obtain_peer } from '#e2e/peers/peer.ts';
import { type Account, open_wordpress, type SiteRequest, WORDPRESS, type WordPress } from '#e2e/peers/wordpress.ts';
import { add_document, identity_of } from '#e2e/sample-library.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';

/** Long enough to pass the review. */
const BODY = 'Le preneur donne congé par écrit. '.repeat(50);

describe.skipIf(!obtain_peer(WORDPRESS))('publishing to a real WordPress', () => {
  let backend: TestBackend;
  let wp: WordPress;
  let anne: SupabaseClient;
  let site_id: string;
  let intention_id: string;
  let document_id: string;
  let title: string;
  let articles = 0;

  const call = (action: string, fields = {}) => call_as(anne, 'seo-publish', { action, intention_id, ...fields });
  // 'publish' is a dry run unless told otherwise, so this is the call that really reaches the
  // site. Without a status it sends a draft.
  const send = (fields = {}) => call('publish', { dry_run: false, ...fields });
  const connect = (account: Account) => call_as(anne, 'seo-site-connect', { url: wp.url, name: 'Site', ...account });
  const sql = (text: string, ...values: unknown[]) => backend.database.as_owner((tx) => tx.rows(text, values));
  // Saves as the application does, through its function, whereas `write` below sets the column
  // directly and adds the heading and a body long enough for the review.
  const save = (content_markdown: string, fields = {}) =>
    call_as(anne, 'ingest-document', { document_id, content_markdown, ...fields });
  const write = (text: string) =>
    sql('update documents set content_markdown = $2 where id = $1', document_id, `# ${title}\n\n${text}\n\n${BODY}`);
  /** The posts of this test's article. */
  const posts = async () => (await wp.posts()).filter((post) => post.title.raw === title);
  // Limits an interference to the request that saves the post, so that the lookup before it gets
  // its normal answer.
  const is_write = ({ method }: SiteRequest) => method === 'POST';
  const saying = (text: string) => ({ raw: expect.stringContaining(text) });

  beforeAll(async () => {
    [backend, wp] = await Promise.all([open_test_backend(), open_wordpress()]);
    at_the_end(wp.close);
    anne = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
  });

  beforeEach(async () => {
    // Connected anew before each test, since some leave another account or no password behind.
    site_id = (await connect(wp.accounts.editor)).site.site_id;
    title = `Le congé ${++articles}`;
    await backend.database.as_system(await identity_of(anne), async (tx) => {
      // The null `content_raw` marks a document written here: one with a value counts as an
      // imported file and is refused.
      document_id = await add_document(tx, { title: `Article : ${title}`, content_raw: null });
      const intention = { site_id, document_id, source_entree: 'mot_cle', cible: 'congé', statut: 'qa' };
      intention_id = (await tx.insert('seo_intentions', intention)).id;
    });
    await write('Premier texte.');
    // Stays last, so that the log holds only what the test itself causes.
    wp.requests.length = 0;
  });

  test('the site is left alone while the module is switched off', async () => {
    const switch_module = (p_active: boolean) => anne.rpc('set_module_active', { p_module: 'seo', p_active });
    await switch_module(false);
    const responses = [await send({ status: 'publish' }), await call_as(anne, 'seo-site-refresh', { site_id })];
    // Switched on again before the expectations: a failing one would otherwise leave the module
    // off for the tests that follow.
    await switch_module(true);
    const refusal = { refused: 'refus_metier', message: expect.stringContaining('désactivé') };
    expect([responses, wp.requests]).toEqual([[refusal, refusal], []]);
  });

  test('nothing leaves before a real sending, which makes one draft however often it is repeated', async () => {
    const preview = await call('preview');
    expect(preview).toMatchObject({ wp_status: 'simulated', is_update: false, payload: { title, status: 'draft' } });
    expect(await call('get')).toBeNull();
    // Even with the status 'publish', a call without `dry_run: false` only simulates. Unlike the
    // preview, it leaves a row, which the next expectation reads.
    expect(await call('publish', { status: 'publish' })).toMatchObject({ dry_run: true, transitioned: false });
    expect([(await call('get')).wp_status, wp.requests]).toEqual(['simulated', []]);

    const sent = await send();
    // The simulation stored no post id, so this is a creation. `transitioned` is true because the
    // intention goes from 'qa' to 'deploye'; the second sending below finds it there and reports
    // false.
    expect(sent).toMatchObject({ wp_status: 'draft', is_update: false, transitioned: true, rank_math: false });
    const intention = await call_as(anne, 'seo-intentions', { action: 'get', intention_id });
    expect(intention).toMatchObject({ statut: 'deploye', wp_status: 'draft' });
    expect(await posts()).toMatchObject([
      {
        id: Number(sent.wp_post_id),
        status: 'draft',
        slug: `le-conge-${articles}`,
        content: { raw: preview.payload.content },
      },
    ]);

    await write('Second texte.');
    expect(await send()).toMatchObject({ wp_post_id: sent.wp_post_id, is_update: true, transitioned: false });
    expect(await posts()).toMatchObject([{ status: 'draft', content: saying('Second') }]);
    // A simulation after a real sending must not overwrite what is known of the real post.
    await call('publish');
    expect(await call('get')).toMatchObject({ wp_status: 'draft', dry_run: false, published_at: null });

    // Without `force`, WordPress moves the post to the trash. Its id and marker remain, so the
    // next sending brings the same post back, this time with an explicit status.
    await wp.rest(`/posts/${sent.wp_post_id}?_method=DELETE`, {});
    expect(await send()).toMatchObject({ wp_post_id: sent.wp_post_id, wp_status: 'draft' });
    // Now the post is gone for good: the stored id leads nowhere, the search by marker finds
    // nothing, and a new post is made.
    await wp.rest(`/posts/${sent.wp_post_id}?_method=DELETE&force=true`, {});
    expect(await send()).toMatchObject({ is_update: false });
    expect(await posts()).toHaveLength(1);
  });

  test('what a colleague has written in the draft is replaced only by somebody who has seen it', async () => {
    const { wp_post_id } = await send();
    await write('Second texte.');
    // The article has changed here, but the post is still as it was sent, so there is no
    // colleague's work to warn about.
    expect(await call('preview')).not.toHaveProperty('edited_post');
    const [sent] = await posts();
    await wp.rest(`/posts/${wp_post_id}`, { content: `${sent?.content.raw}\n<p>Délai &amp; frais : voir Paul.</p>` });

    const refused = { refused: 'content_conflict', message: expect.stringContaining('modifié ce brouillon') };
    expect(await send()).toMatchObject(refused);
    const { edited_post } = await call('preview');
    expect(edited_post).toMatchObject({ replaced_passages: ['Délai & frais : voir Paul.'], more_passages: 0 });
    // The title changes after the preview, so the mark obtained above no longer stands for what is
    // on the site. Only the mark of a fresh preview is accepted.
    await wp.rest(`/posts/${wp_post_id}`, { title: `${title} (relu)` });
    const replace = (replaced_text: string) =>
      call_as(
        anne,
        'seo-publish',
        { action: 'publish', intention_id, dry_run: false },
        mark_headers({ replaced_text }),
      );
    expect(await replace(edited_post.mark)).toMatchObject(refused);
    expect(await replace((await call('preview')).edited_post.mark)).toMatchObject({ wp_post_id, is_update: true });
    expect(await posts()).toMatchObject([{ content: saying('Second texte') }]);
    // Once replaced, the post is again what was last sent, and a plain sending needs no mark.
    expect(await send()).toMatchObject({ wp_post_id });

    // A slug chosen by hand counts as a colleague's work too, as long as the post is a draft.
    await wp.rest(`/posts/${wp_post_id}`, { slug: 'conge-a-lyon' });
    expect(await send()).toMatchObject(refused);
    expect((await call('preview')).edited_post).toMatchObject({ replaced_passages: ['conge-a-lyon'] });
    expect(await replace((await call('preview')).edited_post.mark)).toMatchObject({ wp_post_id });

    // Nobody knows what a post that was sent by an earlier version looked like then.
    await sql(`update seo_sendings set sent_texts = '{}'`);
    // Passes without any record of sent texts, because the post still says what the article says.
    expect(await send()).toMatchObject({ wp_post_id });
    await write('Troisième texte.');
    // Emptied again after that sending, so that the post, now different from the article, can't be
    // recognised as our own text.
    await sql(`update seo_sendings set sent_texts = '{}'`);
    expect(await send()).toMatchObject(refused);
  });

  test('a deployed article that is rewritten goes out only if it would pass its review', async () => {
    await send();
    // This finding belongs to an earlier text, as its hash differs. It must still block while the
    // passage it quotes is in the article, which the second case puts to the test.
    const finding = { site_id, document_id, scan_run_id: crypto.randomUUID(), content_hash: 'avant', localisation: {} };
    await backend.database.as_system(await identity_of(anne), (tx) =>
      tx.insert('seo_rin_findings', {
        ...finding,
        ...{ interdit_type: 'promesse_resultat', detecteur: 'llm', extrait: 'l’affaire est pliée' },
      }),
    );
    wp.requests.length = 0;
    // Each case fails for one reason. BODY has 6 × 50 = 300 words, just the minimum, so only the
    // third is too short; in the last, the text is fine and the document's name alone is at fault.
    const cases: [string, object, RegExp][] = [
      [`# ${title}\n\nSuccès **garanti**. ${BODY}`, {}, /Succès \*\*garanti/],
      [`# ${title}\n\nAvec nous, l’affaire est pliée. ${BODY}`, {}, /l’affaire est pliée/],
      [`# ${title}\n\nTrop court.`, {}, /au moins 300 mots/],
      [BODY, { title: 'Le meilleur avocat de Lyon' }, /meilleur avocat/],
    ];
    for (const [text, fields, sentence] of cases) {
      await save(text, fields);
      expect((await send()).message).toMatch(sentence);
    }
    expect(wp.requests).toEqual([]);
    // The heading gives the post its title, whatever name the last case left on the document.
    await save(`# ${title}\n\nTexte corrigé. ${BODY}`);
    await send();
    expect(await posts()).toMatchObject([{ content: saying('Texte corrigé') }]);
  });

  test('a post that has taken the id of ours, on a restored site, is not overwritten', async () => {
    const { wp_post_id } = await send();
    // An editor that drops the marker leaves the post ours.
    await wp.rest(`/posts/${wp_post_id}`, { content: 'Retouché' });
    // A conflict, not a second post: a draft that has no marker at all is still taken for the
    // article's.
    expect(await send()).toMatchObject({ refused: 'content_conflict' });

    // Published, without marker and unlike the article in title and text, this post is no longer
    // taken for ours although it has the stored id. The sending creates another.
    await wp.rest(`/posts/${wp_post_id}`, { title: 'Vœux', slug: 'voeux', content: 'Bonne année', status: 'publish' });
    const { wp_post_id: second_id } = await send({ status: 'publish' });
    expect(second_id).not.toBe(wp_post_id);
    // The marker of another article rules the post out even as a draft, so the sending creates yet
    // another one.
    await wp.rest(`/posts/${second_id}`, { content: `<!-- zelu-${crypto.randomUUID()} -->`, status: 'draft' });
    expect(await send({ status: 'publish' })).toMatchObject({ is_update: false });
    expect(await wp.rest(`/posts/${wp_post_id}?context=edit`)).toMatchObject({ content: { raw: 'Bonne année' } });
  });

  test('a post that a colleague has reworked is still the article’s, online or not', async () => {
    const { wp_post_id } = await send();
    const rework = (fields: object) => wp.rest(`/posts/${wp_post_id}`, { slug: 'conge-lyon', ...fields });
    // Half reworked, then wholly rewritten below: as a draft, the post is the article's in both
    // cases, and the sending stops at the colleague's changes.
    await rework({ content: `<p>Un nouveau début.</p>\n<p>${BODY.trim()}</p>` });
    expect(await send()).toMatchObject({ refused: 'content_conflict' });
    await rework({ title: 'Tout autre titre', content: '<p>Tout autre texte.</p>' });
    expect(await send()).toMatchObject({ refused: 'content_conflict' });
    const { replaced_passages } = (await call('preview')).edited_post;
    expect(replaced_passages).toEqual(['Tout autre titre', 'Tout autre texte.', 'conge-lyon']);

    // Online, the post must resemble the article to be recognised. The kept body is enough, though
    // title, slug and opening differ; the refusal as already online shows that it was found.
    await rework({ content: `<p>Un nouveau début.</p>\n<p>${BODY.trim()}</p>`, status: 'publish' });
    expect((await send()).message).toMatch(/déjà en ligne/);
    expect(await wp.rest(`/posts/${wp_post_id}?context=edit`)).toMatchObject({ content: saying('nouveau début') });
    // The post now bears another title, so an empty list means that no second post was created
    // under the article's own.
    expect(await posts()).toEqual([]);
  });

  test('a post that is taken down in WordPress is no longer called published, until it is again', async () => {
    const { wp_post_id } = await send({ status: 'publish' });
    async function status_after(change: string, fields = {}) {
      await wp.rest(`/posts/${wp_post_id}${change}`, fields);
      await sql('update seo_sites set refreshed_at = null');
      await call_as(anne, 'seo-site-refresh', { site_id });
      // The worker does the refresh after the call has answered, so the stored status is read only
      // once it is idle.
      await backend.worker.until_idle();
      const { wp_status, published_at } = await call('get');
      return [wp_status, published_at !== null];
    }
    // 'withdrawn' is our own word for it: a private post, like one in the trash, loses its
    // publication date. A password, by contrast, leaves the post published.
    expect(await status_after('', { status: 'private' })).toEqual(['withdrawn', false]);
    expect(await status_after('', { status: 'publish' })).toEqual(['publish', true]);
    expect(await status_after('', { password: 'réservé' })).toEqual(['publish', true]);
    expect(await status_after('?_method=DELETE')).toEqual(['withdrawn', false]);
  });

  test('a second sending during the first is refused', async () => {
    let second: unknown;
    wp.interfere(async (response, forward) => {
      // Sent while the first one's write is held back. It has to be refused at once: if it waited
      // for the first to end, neither would.
      second = await send();
      response.end(await (await forward()).text());
    }, is_write);
    expect((await send()).wp_status).toBe('draft');
    expect(second).toMatchObject({ message: expect.stringContaining('déjà en cours') });
    expect(await posts()).toHaveLength(1);
  });

  test.each(['editor', 'contributor'] as const)('a sending by the %s that is cut off leaves one post', async (role) => {
    await connect(wp.accounts[role]);
    // The site saves the post only after the back end has given up.
    let finish = async (): Promise<unknown> => undefined;
    wp.interfere((response, forward) => {
      // Keeps the request instead of passing it on, then cuts the connection: the backend can't
      // tell whether the site has saved the post.
      finish = forward;
      response.destroy();
    }, is_write);
    expect((await send()).message).toMatch(/pas confirmé l’envoi/);
    expect((await call('get')).wp_status).toBe('error');
    // As long as the outcome is unknown, another attempt could create a second post.
    expect((await send()).message).toMatch(/peut-être encore l’envoi précédent/);

    await finish();
    // The late post is found by its marker, as its id never came back. The intention moves on only
    // now, since the cut-off sending had left it at 'qa'.
    expect(await send()).toMatchObject({ wp_status: 'draft', is_update: true, transitioned: true });
    expect(await posts()).toHaveLength(1);
  });

  test('an update that the site finishes late doesn’t replace a newer one', async () => {
    await send();
    await write('Deuxième texte.');
    let finish = async (): Promise<unknown> => undefined;
    wp.interfere((response, forward) => {
      finish = forward;
      response.destroy();
    }, is_write);
    expect((await send()).message).toMatch(/dans 2 minutes/);
    await write('Troisième texte.');
    // The site still shows the old text, so the second update may yet arrive and would overwrite a
    // third sent now.
    expect((await send()).message).toMatch(/ancien texte/);
    await finish();
    expect(await posts()).toMatchObject([{ content: saying('Deuxième') }]);
    // Three minutes back is beyond the two minutes announced, without the test having to wait.
    await sql(`update seo_sendings set unanswered_at = unanswered_at - interval '3 minutes'`);
    expect(await send()).toMatchObject({ wp_status: 'draft', is_update: true });
    expect(await posts()).toMatchObject([{ content: saying('Troisième') }]);
  });

  test('a sending that never arrived can be repeated a little later', async () => {
    // Answers in the site's place without forwarding, so the post is never saved.
    wp.interfere((response) => response.writeHead(504).end(), is_write);
    expect((await send()).refused).toBe('provider_unavailable');
    // The wait begins again when the clock is set back.
    await sql(`update seo_sendings set unanswered_at = unanswered_at + interval '1 day'`);
    expect((await send()).message).toMatch(/peut-être encore l’envoi précédent/);
    // Three minutes off a time still a day ahead wouldn't end the wait: this passes only because
    // the refused attempt had set the time back.
    await sql(`update seo_sendings set unanswered_at = unanswered_at - interval '3 minutes'`);
    expect(await send()).toMatchObject({ wp_status: 'draft', is_update: false });
  });

  test('a post that has gone online is neither withdrawn nor changed by a draft', async () => {
    const { wp_post_id } = await send();
    await wp.rest(`/posts/${wp_post_id}`, { status: 'publish', slug: 'adresse-choisie' });
    await write('Second texte.');
    expect((await send()).message).toMatch(/déjà en ligne/);
    expect((await send({ status: 'future', schedule_date: '2099-01-01T09:00:00Z' })).message).toMatch(/déjà en ligne/);
    expect(await posts()).toMatchObject([{ status: 'publish', content: saying('Premier') }]);
    // The sending was refused, yet the stored status follows what was seen on the site.
    expect(await call('get')).toMatchObject({ wp_status: 'publish', published_at: expect.any(String) });

    // Publishing is the one status that an online post accepts. Its slug isn't sent, so the
    // address chosen in WordPress stays.
    expect((await send({ status: 'publish' })).wp_status).toBe('publish');
    expect(await posts()).toMatchObject([{ slug: 'adresse-choisie', content: saying('Second') }]);
  });

  test('a post that goes online during a draft sending stays online', async () => {
    const { wp_post_id } = await send();
    wp.interfere(async (response, forward) => {
      // Happens after the backend has seen a draft and before its write arrives. The update of a
      // draft carries no status, so it can't take the post down.
      await wp.rest(`/posts/${wp_post_id}`, { status: 'publish' });
      response.end(await (await forward()).text());
    }, is_write);
    await send();
    expect(await posts()).toMatchObject([{ status: 'publish' }]);
  });

  test('a scheduled post waits for its date, unless it is then published', async () => {
    expect((await send({ status: 'future' })).refused).toBe('refus_metier');
    expect(wp.requests).toEqual([]);
    // 09:00 at +02:00 is 07:00 UTC, which is what `date_gmt` must show.
    expect((await send({ status: 'future', schedule_date: '2099-01-01T09:00:00+02:00' })).wp_status).toBe('future');
    expect(await posts()).toMatchObject([{ status: 'future', date_gmt: '2099-01-01T07:00:00' }]);
    expect((await send()).message).toMatch(/est programmé/);
    // The clock of this machine is fast.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 60_000 });
    // Only Date is faked, so timeouts still run. The real clock returns even if the expectation
    // below fails.
    onTestFinished(() => void vi.useRealTimers());
    // The post has a date ahead, so the site is told to use its own now. This machine's time, ten
    // minutes fast, would have scheduled it again.
    expect((await send({ status: 'publish' })).wp_status).toBe('publish');
  });

  test('an account that may not publish changes nothing', async () => {
    const { editor, contributor, subscriber } = wp.accounts;
    const cases: [Account, string, RegExp][] = [
      [{ ...editor, wp_application_password: 'faux' }, 'draft', /mot de passe/],
      [subscriber, 'draft', /n’a pas le droit/],
      [contributor, 'publish', /n’a pas le droit/],
    ];
    await sql('update seo_sites set wp_password_chiffre = null');
    for (const [account, status, sentence] of cases) {
      await connect(account);
      expect((await send({ status })).message).toMatch(sentence);
    }
    // None of the refused sendings leaves a post or a publication row, not even one in error.
    expect([await posts(), await call('get')]).toEqual([[], null]);
    expect(await sql('select statut from seo_intentions where id = $1', intention_id)).toEqual([{ statut: 'qa' }]);
  });

  test.each([
    [`update seo_intentions set statut = 'en_redaction' where document_id = $1`, /pas prêt/],
    ['update documents set deleted_at = now() where id = $1', /corbeille/],
    [`update documents set content_raw = 'Pièce du client' where id = $1`, /fichier importé/],
  ])('only the reviewed article of the intention is sent: %s', async (change, sentence) => {
    await sql(change, document_id);
    // The preview refuses for the same reason as the sending, so nobody is shown an article that
    // can't go out.
    expect([(await call('preview')).message, (await send()).message]).toEqual([
      expect.stringMatching(sentence),
      expect.stringMatching(sentence),
    ]);
    expect(wp.requests).toEqual([]);
  });
});
