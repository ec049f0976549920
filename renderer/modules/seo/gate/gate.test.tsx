/*
 * Mounts the verdict panel and the coverage plan panel side by side in a browser page, on a test
 * firm with one site, and works them through their French labels. Both tests compare what a failed
 * request does to a result already on screen: a verdict disappears, while a coverage plan stays.
 * Each test opens its own firm, adds the site and only then renders, because the panels take their
 * sites from the query in Panels.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { button } from '#e2e/component/find-elements.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { add_test_site } from '#e2e/component/test-site.ts';
import { useSeoSites } from '../data/sites-data.ts';
import { CoveragePlanPanel } from './coverage-plan-panel.tsx';
import { GateVerdictPanel } from './gate-verdict-panel.tsx';

const text = (wanted: string | RegExp) => page.getByText(wanted).first();

function Panels() {
  const sites = useSeoSites().data ?? [];
  return (
    <>
      <GateVerdictPanel sites={sites} />
      <CoveragePlanPanel sites={sites} />
    </>
  );
}

test('a verdict on an empty site says that nothing was compared, and a failure removes it', async () => {
  const firm = await open_firm();
  await add_test_site(firm);
  await render_screen(<Panels />, { firm });
  const target = page.getByRole('textbox', { name: 'Intention (mot-clé ou sujet)' });
  // Two spaces count as no intention, so the button stays disabled.
  await target.fill('  ');
  await expect.element(button('Rendre le verdict')).toBeDisabled();
  await target.fill(' bail rural ');
  await button('Rendre le verdict').click();
  await expect.element(text(/^pour «\sbail rural\s»$/)).toBeVisible();
  await expect.element(text(/Nuance : aucun contenu/)).toBeVisible();
  await expect.element(text('Aucune page en cause')).toBeVisible();

  // Installed only after the first verdict is on screen: otherwise there would be nothing for the
  // failure to remove.
  fail_requests(/seo-gate-check/);
  await button('Rendre le verdict').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  // query() looks once and does not wait, so the alert has to be awaited first.
  expect(text(/Nuance/).query()).toBeNull();
  await expect.element(target).toHaveValue(' bail rural ');
});

test('the themes of a document are kept or discarded, and a failed analysis leaves the plan', async () => {
  const firm = await open_firm();
  await add_test_site(firm);
  const id = await firm.add_document({ title: 'Note', content_markdown: 'Texte.' });
  // Three themes are stored, one more than the 2 asked for below, so the total of 2 shows the
  // effect of the number field.
  await firm.sql(
    `update documents set themes = array['Bail rural', 'Droit de passage', 'Bornage des terrains'],
       semantic_extract = '{"outline_text_hash": ""}'`,
  );
  await render_screen(<Panels />, { firm, as: 'membre' });
  const source = page.getByRole('textbox', { name: 'Identifiant du document (UUID)' });
  async function analyse(document_text: string) {
    await source.fill(document_text);
    await button('Analyser le document').click();
  }
  // Without its hyphens the identifier is refused in the form itself, before a request is
  // possible.
  await source.fill(id.replaceAll('-', ''));
  await expect.element(text(/Saisissez l’identifiant/)).toBeVisible();
  await expect.element(button('Analyser le document')).toBeDisabled();
  // A well-formed identifier that belongs to no document passes the form and fails in the request.
  await analyse(crypto.randomUUID());
  await expect.element(text('Impossible de charger les données.')).toBeVisible();
  expect(button('Réessayer').query()).toBeNull();

  const leads = page.getByRole('spinbutton');
  // 40 becomes 12 once the Tab key leaves the field.
  await leads.fill('40');
  await userEvent.tab();
  await expect.element(leads).toHaveValue('12');
  await leads.fill('2');
  await analyse(` ${id} `);
  await expect.element(text('2 thèmes au total')).toBeVisible();
  await button('Retenir').first().click();
  // Waiting for this decision leaves a single theme to discard, so the next click needs no
  // first().
  await expect.element(text('Retenu (brief créé)')).toBeVisible();
  await button('Écarter').click();
  await expect.element(page.getByText('Déjà décidé')).toHaveLength(2);

  await analyse(crypto.randomUUID());
  await expect.element(page.getByRole('alert')).toBeVisible();
  await expect.element(page.getByText('Écarté', { exact: true })).toBeVisible();
});
