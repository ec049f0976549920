/*
 * Takes one subject through the whole SEO path against a running WordPress: connecting the site,
 * reading its posts, mapping the subject, writing the article and sending it as a draft. It is one
 * long test because each stage needs what the former left behind. The helpers at the top wrap
 * repeated gestures, and wp.requests records what the application asked of WordPress. The last
 * part resends the article after changes on either side, checking that a single post is updated
 * and that a published one is left alone.
 */
import { describe, expect, test } from 'vitest';
import { FINISHED_DRAFT } from '#backend/demo/site/drafts.ts';
import { accessibility_faults } from '../accessibility.ts';
import { at_the_end } from '../at-the-end.ts';
import { open_browser } from '../browser.ts';
import { obtain_peer } from '../peers/peer.ts';
import { type Account, open_wordpress, WORDPRESS } from '../peers/wordpress.ts';
import { see } from '../screens/see.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const EMAIL = 'anne@cabinet-essai.fr';
/**
 * WordPress returns at most 100 posts per request, so 120 force a second page.
 */
const POSTS = 120;
const SUBJECT = 'inaptitude médicale du salarié';
const TITLE = 'Inaptitude médicale du salarié';
const BOAST = 'Nous sommes le meilleur cabinet de la région.';
/**
 * The text is pasted inside an HTML paragraph, where Markdown heading marks would remain as
 * visible characters.
 */
const ARTICLE_BODY = FINISHED_DRAFT.replaceAll('#', '');

describe.skipIf(!obtain_peer(WORDPRESS))('with a real WordPress', () => {
  test('a subject of a connected site becomes one draft post', async () => {
    const [backend, wp, context] = await Promise.all([open_test_backend(), open_wordpress(), open_browser()]);
    at_the_end(wp.close);
    await Promise.all([wp.add_posts(POSTS), open_firm(backend, 'Cabinet', EMAIL)]);
    const page = await context.newPage();
    // Limited to visible elements, so that a hidden copy of the same slot does not make the
    // locator ambiguous.
    const slot = (name: string) => page.locator(`[data-slot="${name}"]:visible`);
    const button = (name: string) => page.getByRole('button', { name, exact: true });
    const dialog = page.getByRole('dialog');
    const detail = slot('seo-intention-detail');
    // The edit context returns the raw title and content, which the comparisons below need.
    const drafts = () => wp.rest('/posts?context=edit&status=draft');
    const writes = () => wp.requests.filter(({ method }) => method === 'POST');
    const open_space = (name: string) => page.getByRole('treeitem', { name }).click();

    // The button that opens the dialog and the one that submits it bear the same name. Choices are
    // applied to the comboboxes by position, so their order matters: [SUBJECT, 'Primaire'] puts
    // the subject in the first and the role in the second. Waiting for the dialog to close keeps
    // the next call from acting on the former one.
    async function through_dialog(name: string, texts: Record<string, string>, choices: string[] = []) {
      await button(name).click();
      for (const [rank, option] of choices.entries()) {
        await dialog.getByRole('combobox').nth(rank).click();
        await page.getByRole('option', { name: option }).click();
      }
      for (const [field, text] of Object.entries(texts)) await dialog.getByLabel(field).first().fill(text);
      await dialog.getByRole('button', { name, exact: true }).click();
      await see(dialog).toBeHidden();
    }

    const connect = (account: Account) =>
      through_dialog('Connecter', {
        'URL du site': wp.url,
        Nom: 'Vitrine',
        'Utilisateur WordPress': account.wp_username,
        "Mot de passe d'application": account.wp_application_password,
      });

    /** Replaces the text of the article in the reader, then returns to the intention. */
    async function write(text: string) {
      await button('Ouvrir l’article').click();
      await button('Éditer le corps du document').click();
      const editor = page.locator('[contenteditable="true"]');
      await editor.click();
      await page.keyboard.press('Control+A');
      // A scripted paste event inserts nothing by itself: the editor's own handler has to read the
      // HTML from it. It replaces the whole text because everything was selected just before. It
      // bubbles so that a handler on a parent element receives it, and it can be cancelled as a
      // real paste can.
      await editor.evaluate((element, html) => {
        const clipboardData = new DataTransfer();
        clipboardData.setData('text/html', html);
        element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
      }, `<h1>${TITLE}</h1><p>${text}</p>`);
      await button('Enregistrer').click();
      await see(editor).toBeHidden();
      await page.getByRole('tab', { name: 'Production' }).click();
    }

    async function simulate_and_send() {
      const writes_before = writes().length;
      await button('Simuler la publication').click();
      await see(slot('seo-publish-preview')).toContainText('inaptitude-medicale-du-salarie');
      await button('Publier réellement sur WordPress…').click();
      // Neither the simulation nor opening the confirmation may write to WordPress.
      expect(writes()).toHaveLength(writes_before);
      // The double click checks that two quick confirmations send the article once; a second write
      // would upset the final count of three.
      await button('Confirmer la publication réelle').dblclick();
    }

    await page.goto(`${backend.origin}/app/`);
    await sign_in(page, { email: EMAIL, password: PASSWORD });
    await page.getByRole('link', { name: 'SEO' }).click();
    // This account can sign in but may not write, so the connection must be refused before the
    // editor's is accepted.
    await connect(wp.accounts.subscriber);
    await see(page.getByText(/n’a pas le droit d’écrire/).first()).toBeVisible();
    await connect(wp.accounts.editor);
    await see(page.getByText('Site connecté et vérifié').first()).toBeVisible();

    // A reading that fails in the background, once the page has shown it as under way.
    const updating = page.getByText('Mise à jour en cours…');
    // Holds the answer to the posts request until the page shows the update under way, then
    // redirects it to another host. It must be in place before the ingestion is started.
    wp.interfere(
      (response) => updating.waitFor().then(() => response.writeHead(301, { location: 'https://autre.example' }).end()),
      ({ route }) => route === '/posts',
    );
    await button('Ingérer maintenant').click();
    await see(page.getByText(/Ingestion enfilée/).first()).toBeVisible();
    await see(slot('seo-articles-last-error')).toContainText('redirige');

    await button('Ingérer maintenant').click();
    await see(slot('seo-articles-last-error')).toBeHidden();
    await backend.worker.until_idle();
    const pages_read = wp.requests.filter(({ route }) => route === '/posts').map(({ query }) => query.get('page'));
    // The failed attempt also asked for posts, so extra or repeated page numbers are accepted.
    expect(pages_read).toEqual(expect.arrayContaining(['1', '2']));
    // 120 posts give 121. The attribute describes the full table, whichever rows are present in
    // the page.
    await see(slot('seo-articles-table').getByRole('grid')).toHaveAttribute('aria-rowcount', String(POSTS + 1));

    await page.getByRole('textbox', { name: 'Intention (mot-clé ou sujet)' }).fill('divorce : les frais');
    await button('Rendre le verdict').click();
    await see(slot('seo-gate-verdict')).toContainText('Conflit');
    await see(slot('seo-gate-pages-table')).toContainText('divorce : les frais');
    expect(await accessibility_faults(page)).toEqual([]);

    // The order is imposed by the choices: the cluster needs its domain, and the assignment needs
    // both the subject and a selected group.
    await open_space('Cartes');
    await through_dialog('Ajouter un domaine', { Nom: 'Travail' });
    await through_dialog('Ajouter un cluster', { Nom: 'Santé au travail' }, ['Travail']);
    await through_dialog('Ajouter un sujet', { Nom: SUBJECT });
    // An exact match is needed because "Santé au travail" contains the same word, and inexact
    // matching ignores case.
    await slot('seo-clusters-table').getByText('Travail', { exact: true }).click();
    await through_dialog('Affecter au cluster', {}, [SUBJECT, 'Primaire']);
    await see(button('Générer les idées manquantes (1)')).toBeEnabled();
    expect(await accessibility_faults(page)).toEqual([]);

    await open_space('Production');
    await through_dialog("Créer l'intention", { 'Mot-clé cible': SUBJECT });
    await button('Traverser la porte').click();
    await button('Créer le brief').click();
    await see(slot('seo-brief-card')).toContainText(SUBJECT);

    // One boastful sentence fails twice: it is far below the required 300, and its claim is listed
    // among the findings. Simulation must therefore not be offered yet.
    await write(BOAST);
    await see(detail).toContainText('il en faut 300 pour passer en relecture');
    await see(slot('seo-article-findings')).toContainText('le meilleur cabinet');
    await see(button('Simuler la publication')).toBeHidden();
    await write(ARTICLE_BODY);
    await see(slot('seo-publication-table')).toContainText('Jamais publié');

    await simulate_and_send();
    await see(page.getByText(/Brouillon envoyé à WordPress/).first()).toBeVisible();
    await see(slot('seo-publish-preview')).not.toContainText('aucune publication');
    await see(slot('seo-publication-table')).toContainText('Brouillon WordPress');
    await see(detail).toContainText('Déployé');
    const saying = (text: string) => ({ raw: expect.stringContaining(text) });
    // Kept for later: the id shows whether the same post is updated, and the raw content is that
    // of the first sending.
    const [post] = await drafts();
    expect(post).toMatchObject({ title: { raw: TITLE }, content: saying('Seul le médecin du travail constate') });
    expect(await accessibility_faults(page)).toEqual([]);

    // The simulation on screen is that of the former text.
    await write(`${ARTICLE_BODY} Ce texte a été relu.`);
    await button('Publier réellement sur WordPress…').click();
    await button('Confirmer la publication réelle').click();
    await see(slot('seo-publish-submit-error')).toContainText('a changé depuis la simulation');
    await simulate_and_send();
    await see(button('Publier réellement sur WordPress…')).toBeVisible();
    // Matching an array also compares its length, so this proves that the second sending updated
    // the post instead of adding another.
    expect(await drafts()).toMatchObject([{ id: post.id, content: saying('Ce texte a été relu.') }]);

    // Mimics an edit made in WordPress. It starts from the first text, which lacks "Ce texte a été
    // relu."; finding that sentence again below proves that the confirmed sending replaced the
    // edit.
    await wp.rest(`/posts/${post.id}`, { content: `${post.content.raw}<p>Délai confirmé par Paul.</p>` });
    await button('Simuler la publication').click();
    await see(slot('seo-publish-edited-post')).toContainText('Délai confirmé par Paul.');
    expect(await accessibility_faults(page)).toEqual([]);
    await button('Publier réellement sur WordPress…').click();
    await see(page.getByText(/remplace le brouillon de WordPress/)).toBeVisible();
    await button('Confirmer la publication réelle').click();
    // The button's return marks the end of the sending, before the drafts are read.
    await see(button('Publier réellement sur WordPress…')).toBeVisible();
    expect(await drafts()).toMatchObject([{ id: post.id, content: saying('Ce texte a été relu.') }]);

    // Once the post is online, a draft must not take it offline.
    await wp.rest(`/posts/${post.id}`, { status: 'publish' });
    await simulate_and_send();
    await see(slot('seo-publish-submit-error')).toContainText('en ligne');
    await see(slot('seo-publish-submit-error')).toBeInViewport();
    await see(slot('seo-publication-table').getByText('Publié', { exact: true })).toBeVisible();
    // The three writes are the first sending, the corrected text and the replacement of the edited
    // draft. The two refused sendings add none, nor do the test's own calls through wp.rest. No
    // draft remains because the post is now published.
    expect([writes().length, await drafts()]).toEqual([3, []]);
  });
});
