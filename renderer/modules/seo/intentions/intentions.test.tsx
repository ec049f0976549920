/*
 * Checks the intentions screen in a real browser page, from creating an idea to sending its
 * article to WordPress. Each test opens a firm with one site, puts rows in the state it needs,
 * renders the panel and then works through visible French labels. Requests normally reach the test
 * back end; where it cannot be made to give an answer, fetch is patched for the rest of that test.
 * Rows have to be in place before the render, and a change made by SQL afterwards shows once the
 * screen reads again.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { button } from '#e2e/component/find-elements.ts';
import { lose_next_answer } from '#e2e/component/lost-answer.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { add_test_site } from '#e2e/component/test-site.ts';
import { OntologyIdeasPanel } from '../maps/ideas-panel.tsx';
import { IntentionsPanel } from './intentions-panel.tsx';

/**
 * The first match is taken because the same wording can stand in several places, and a locator
 * that finds more than one element is refused when it is used.
 */
const text = (wanted: string | RegExp) => page.getByText(wanted).first();
/**
 * The first grid is that of the intentions, also in the test that renders the ideas panel below
 * it. The match is exact so that a target contained in a longer text is not clicked instead.
 */
const select = (target: string) => page.getByRole('grid').first().getByText(target, { exact: true }).click();
const dialog = page.getByRole('dialog');

async function firm_with_site() {
  const firm = await open_firm();
  const site = { company_id: firm.company_id, site_id: await add_test_site(firm) };
  // The values come last in the row, so a test can override the defaults, as `source_entree:
  // 'idee'` does for an idea.
  const add = (cible: string, values = {}) =>
    firm.insert('seo_intentions', { ...site, source_entree: 'mot_cle', cible, ...values });
  return { firm, site, add };
}

/** Changes the back end's answers to one action, for the answers that it cannot be brought to give. */
function answer_action(action: string, answer: (real: () => Promise<Response>) => Promise<object>) {
  // Kept before the spy takes its place. If real() looked up window.fetch at the time of the call,
  // it would reach the mock again and never end.
  const real_fetch = window.fetch;
  const network = vi.spyOn(window, 'fetch').mockImplementation(async (url, init) => {
    const real = () => real_fetch(url, init);
    // The action is found in the serialised body, so the text must match exactly, without a space
    // after the colon. A request without a body becomes the string "undefined" and goes through.
    // The replacement is a successful response whatever the real one was.
    return String(init?.body).includes(`"action":"${action}"`) ? Response.json(await answer(real)) : real();
  });
  onTestFinished(() => network.mockRestore());
}

test('an idea is created and selected, and the keyword picked for it is that of its brief', async () => {
  const { firm } = await firm_with_site();
  await render_screen(<IntentionsPanel />, { firm, as: 'membre' });
  await button("Créer l'intention").click();
  const target = (name: string) => expect.element(dialog.getByRole('textbox', { name }));
  await target('Mot-clé cible').toHaveAttribute('placeholder', 'Mot-clé visé');
  await dialog.getByRole('combobox', { name: "Type d'entrée" }).click();
  await page.getByRole('option', { name: 'Idée' }).click();
  await target("Idée d'article").toHaveAttribute('placeholder', 'Votre idée d’article, en une phrase');
  // One refused length, 1001 characters, then a valid sentence in the same field: the refusal has
  // to leave the dialog open for the second attempt to work.
  await dialog.getByRole('textbox').fill('é'.repeat(1001));
  await dialog.getByRole('button', { name: "Créer l'intention" }).click();
  await expect.element(dialog.getByRole('alert')).toHaveTextContent(/texte est trop long/);
  await dialog.getByRole('textbox').fill('Expliquer la garde alternée et la pension alimentaire');
  await dialog.getByRole('button', { name: "Créer l'intention" }).click();

  // An idea is a sentence, so there is no volume to resolve until a keyword is chosen. Its gate
  // can be crossed without one, and the brief is then offered.
  await expect.element(button('Résoudre la volumétrie')).toBeDisabled();
  await button('Traverser la porte').click();
  await expect.element(button('Créer le brief')).toBeVisible();
  const candidate = page.getByRole('button', { name: /pension alimentaire/, pressed: false }).last();
  // Read before the click. The locator is evaluated at each use and asks for a button that is not
  // pressed, so after the click it would no longer find this one.
  const keyword = candidate.element().textContent;
  await candidate.click();
  await button('Préflight (coût)').click();
  await expect.element(text(/zelu n’interroge aucun fournisseur/)).toBeVisible();
  await button('Résoudre la volumétrie').click();

  // The verdict was that of the sentence.
  await expect.element(button('Créer le brief')).not.toBeInTheDocument();
  await expect.element(text(/Il est enregistré/)).not.toBeInTheDocument();
  // Picking a keyword has withdrawn the first verdict, so the gate is crossed a second time before
  // a brief can be made.
  await button('Traverser la porte').click();
  await button('Créer le brief').click();
  // The brief has to quote the text of the picked candidate and not the sentence typed as the
  // idea.
  await expect
    .element(page.getByRole('region', { name: 'Routage & brief' }))
    .toHaveTextContent(`Brief créé« ${keyword} »`);
  await expect.element(button('Ouvrir l’article')).toBeVisible();
});

test('an idea without candidates takes a typed keyword; a verdict stays with its intention', async () => {
  const { firm, add } = await firm_with_site();
  await add('Une idée', { source_entree: 'idee' });
  await add('bail', { metadata: { volumetrie: { volume: 1200 } } });
  await render_screen(<IntentionsPanel />, { firm });
  await select('Une idée');
  const field = page.getByRole('textbox', { name: 'Mot-clé retenu' });
  // Spaces alone count as no keyword. The spaces around the next value are dropped, as the last
  // line of this test shows by expecting "congé".
  await field.fill('  ');
  await expect.element(button('Préflight (coût)')).toBeDisabled();
  await field.fill(' congé ');
  // The request still reaches the back end, and its answer is kept apart from the reason, which is
  // overwritten to show the degraded message.
  answer_action('resolve', async (real) => ({ ...(await (await real()).json()), reason: 'no_provider_credential' }));
  await button('Résoudre la volumétrie').click();
  await expect.element(text(/Résolution dégradée.*Aucune clé provider configurée/)).toBeVisible();
  await button('Traverser la porte').click();
  await expect.element(button('Créer le brief')).toBeVisible();

  await select('bail');
  await expect.element(text('Volumétrie : 1200 rech./mois')).toBeVisible();
  // The verdict just given to "Une idée" must not carry over to "bail", which still asks for its
  // own gate.
  await expect.element(text(/Faites d'abord traverser la porte/)).toBeVisible();
  await button('Abandonner').click();
  await button('Réactiver (→ idée)').click();
  await expect.element(button('Abandonner')).toBeVisible();
  await select('Une idée');
  // The field belongs to its intention: selecting another one, abandoning it and reactivating it
  // leaves the retained keyword as it was.
  await expect.element(field).toHaveValue('congé');
});

test('an abandoned intention frees its subject on the map, and a check that failed is not awaited', async () => {
  const { firm, site } = await firm_with_site();
  const { site_id } = site;
  // Returns the id of the saved node, which the next call needs: the domain comes before the
  // cluster, and both the cluster and the subject before the membership that joins them.
  const save = async (action: string, fields: object) =>
    (await firm.call<{ noeud_id: string }>('seo-ontology', { action, site_id, ...fields })).noeud_id;
  const domaine_noeud_id = await save('domaine_upsert', { label: 'Baux' });
  const cluster_noeud_id = await save('cluster_upsert', { label: 'Fin du bail', domaine_noeud_id });
  const entite_noeud_id = await save('entite_upsert', { label: 'congé' });
  await save('membership_set', { cluster_noeud_id, entite_noeud_id, role: 'primary' });
  await firm.call('seo-ideas', { action: 'generate_one', site_id, entite_noeud_id });
  // As a failed run leaves it: being written, without a review.
  await firm.sql(`update seo_intentions set statut = 'en_redaction'`);
  // Both panels are on screen together, so that abandoning in the first has to refresh what the
  // second says about the same subject.
  await render_screen(
    <>
      <IntentionsPanel />
      <OntologyIdeasPanel siteId={site_id} />
    </>,
    { firm },
  );
  await expect.element(text('Déjà couverte')).toBeVisible();
  await select('congé');
  await expect.element(text(/La vérification n’a pas abouti/)).toBeVisible();
  await button('Abandonner').click();
  // The map holds one subject. Once its intention is abandoned it counts as missing again, hence
  // the 1 in the label.
  await expect.element(button('Générer les idées manquantes (1)')).toBeEnabled();
});

test('an intention is shown as it is stored when the answer to its change was lost', async () => {
  const { firm, add } = await firm_with_site();
  await add('divorce');
  await render_screen(<IntentionsPanel />, { firm });
  await select('divorce');
  // Set just before the click, since it applies to the next answer: the one lost has to be the
  // answer to the abandonment.
  lose_next_answer('seo-intentions');
  await button('Abandonner').click();
  // This button belongs to an abandoned intention, so the stored state was read again although the
  // answer never came.
  await expect.element(button('Réactiver (→ idée)')).toBeVisible();
  await expect.element(text(/Erreur réseau lors de la transition/)).not.toBeInTheDocument();
});

test('a conflict is heeded without a brief, or forced', async () => {
  const { firm, add } = await firm_with_site();
  await add('divorce');
  answer_action('check_gate', async (real) => {
    const verdict = await (await real()).json();
    // Runs after the real check, which has to store its verdict first. The stored row and the
    // answer then both say conflict, whichever of them a later step relies on.
    await firm.sql(`update seo_verdicts set verdict = 'conflit'`);
    return { ...verdict, verdict: 'conflit' };
  });
  await render_screen(<IntentionsPanel />, { firm });
  await select('divorce');
  await button('Traverser la porte').click();
  await button("Suivre l'avertissement").click();
  await expect.element(text(/Avertissement honoré/)).toBeVisible();
  await button('Forcer (créer quand même)').click();
  await expect.element(page.getByText('Forcé', { exact: true })).toBeVisible();
  // query() looks once without waiting, so it comes after the awaited "Forcé", when the new
  // decision is already on screen.
  expect(text(/Avertissement honoré/).query()).toBeNull();
});

test('an article is not called online while its post is a draft, and the pages that it may double are named', async () => {
  const { firm, site, add } = await firm_with_site();
  const document_id = await firm.add_document({
    title: 'Article : congé',
    content_raw: null,
    content_markdown: `# Congé\n\n${'Texte. '.repeat(300)}`,
  });
  const intention_id = await add('congé', { statut: 'deploye', document_id });
  // The title may be null, in which case the warning has to name the page by its address. The two
  // pages below cover both cases.
  const page_of = (page_title: string | null, page_url: string) => ({
    document_id: null,
    page_title,
    page_url,
    score: 1,
  });
  await firm.insert('seo_briefs', {
    ...{ ...site, intention_id, primary_keyword: 'congé' },
    pages_en_cause: [page_of('Donner congé', 'https://a.example/1'), page_of(null, 'https://a.example/2')],
  });
  await firm.insert('seo_publications', { ...site, intention_id, wp_post_id: '7', wp_status: 'draft', dry_run: false });
  await render_screen(<IntentionsPanel />, { firm });
  await expect.element(text('Déployé : Brouillon WordPress')).toBeVisible();
  await select('congé');
  await button('Simuler la publication').click();
  await expect.element(text(/2 pages qui traitent déjà ce sujet.*Donner congé.*https:\/\/a.example\/2/)).toBeVisible();

  // Changed directly in the database, so the screen learns of it through the refresh below. The
  // intention's own status stays "deploye" throughout; the draft label comes from the publication.
  await firm.sql(`update seo_publications set wp_status = 'publish'`);
  await button('Actualiser').click();
  await expect.element(text('Déployé : Brouillon WordPress')).not.toBeInTheDocument();
});

test('a failed read or sending is never shown as no site, never published, or sent', async () => {
  const { firm, add } = await firm_with_site();
  const document_id = await firm.add_document({
    title: 'Article : congé',
    content_raw: null,
    content_markdown: `# Congé\n\n${'Texte. '.repeat(300)}`,
  });
  const intention_id = await add('congé', { statut: 'qa', document_id });
  const network = fail_requests(/seo-read|seo-publish/);
  await render_screen(<IntentionsPanel />, { firm });
  await select('congé');
  // Two reads have failed, the one for the site and the one for the publication, and each offers
  // its own retry.
  await expect.element(button('Réessayer')).toHaveLength(2);
  // A failed read must not look like an empty one: neither "no site" nor "never published" may be
  // claimed from it.
  expect([text('Aucun site connecté').query(), text('Jamais publié').query()]).toEqual([null, null]);
  network.mockRestore();
  await button('Réessayer').last().click();
  await expect.element(text('Jamais publié')).toBeVisible();

  // A real simulation supplies a complete result, from which the failed sending below is made by
  // changing two fields.
  const simulated = await firm.call<object>('seo-publish', { action: 'preview', intention_id });
  // real() is not called here, so the publish request never leaves the page.
  answer_action('publish', async () => ({ ...simulated, dry_run: false, wp_status: 'error' }));
  await button('Simuler la publication').click();
  await button('Publier réellement sur WordPress…').click();
  // A second Enter then cancels and sends nothing.
  await expect.element(button('Annuler')).toHaveFocus();
  await button('Confirmer la publication réelle').click();
  await expect.element(text(/WordPress n’a pas enregistré l’article/)).toBeVisible();
  // After a failure the confirmation stays open and can be used again. Simulating once more closes
  // it and brings back the first button.
  await expect.element(button('Confirmer la publication réelle')).toBeEnabled();
  expect(text(/Publication réelle effectuée|Brouillon envoyé/).query()).toBeNull();
  await button('Simuler la publication').click();
  await expect.element(button('Publier réellement sur WordPress…')).toBeVisible();
});
