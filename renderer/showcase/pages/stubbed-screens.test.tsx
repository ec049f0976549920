/*
 * Drives showcase pages in a real browser and checks that their stubs do the work without the
 * network. A test mounts its page through a shared helper, which can add a state to the address,
 * then reads the visible text or the data attributes that the page puts on its slots. Hooks around
 * each test spy on fetch and fail the test if it was called.
 */
import { type ReactNode, StrictMode, Suspense } from 'react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { button } from '#e2e/component/find-elements.ts';
import { FicheDocumentShowcase } from './document-sheet-page.tsx';
import { IngestShowcase } from './ingest-page.tsx';
import { InspecteurShowcase } from './inspector-page.tsx';
import { ProcessusShowcase } from './process-panel-page.tsx';
import { PublicNoticesShowcase } from './public-notices-page.tsx';
import { SeoShowcase } from './seo-states-page.tsx';
import { FichesSettingsShowcase } from './settings-sheets-page.tsx';

/**
 * The address is extended before the render, so a page that reads its state while mounting finds
 * it. The original address comes back when the test ends, even after a failure, so no state leaks
 * into the next test.
 */
function show(ui: ReactNode, query = '') {
  const { href } = window.location;
  window.history.replaceState(null, '', `${href}&${query}`);
  onTestFinished(() => window.history.replaceState(null, '', href));
  return render(<Suspense>{ui}</Suspense>, { wrapper: StrictMode });
}

const by_slot = (slot: string) => document.querySelector<HTMLElement>(`[data-slot="${slot}"]`);
/**
 * Polls a plain copy of the slot's data attributes. A slot that is not there yet gives an empty
 * object, so the poll goes on until it appears. Attribute values are strings, hence '1' and not 1.
 */
const marks_of = (slot: string) => expect.poll(() => ({ ...by_slot(slot)?.dataset }));

// The void matters: Vitest runs a function returned by beforeEach as a cleanup, and the spy is
// itself a function.
beforeEach(() => void vi.spyOn(window, 'fetch'));
afterEach(() => {
  // This must come before the restore, after which window.fetch is no longer a spy that can be
  // asked about its calls.
  expect(window.fetch).not.toHaveBeenCalled();
  vi.restoreAllMocks();
});

test('a hostile notice shows as text, runs nothing, and the raw answer shows nowhere', async () => {
  await show(<PublicNoticesShowcase />);
  await page.getByRole('row').filter({ hasText: '2024-08-01' }).getByText('Texte', { exact: true }).click();
  await expect.element(page.getByText(/<script>.*<img src="x" onerror=.*« <SARL> »/s)).toBeVisible();
  await expect.element(page.getByText('Texte tronqué par la source.')).toBeVisible();
  // The tag is visible as text above, so finding no such element shows that it was not parsed as
  // markup.
  expect(document.querySelector('img[src="x"]')).toBeNull();
  expect(window).not.toHaveProperty('notice_probe_ran');
  expect(document.body.innerHTML).not.toContain('SENTINELLE');
});

test('a failed file of a batch is written again alone', async () => {
  await show(<IngestShowcase />, 'ingest_state=reprise');
  await marks_of('showcase-ingest-reprise').toMatchObject({ writeFirst: '1', writeSecond: '1' });
  await button('Réessayer').click();
  // Only the second counter moves, from 1 to 2: the file that had succeeded is not written twice.
  await marks_of('showcase-ingest-reprise').toMatchObject({ writeFirst: '1', writeSecond: '2' });
});

test('the import dialog creates a matter through its own relation panel', async () => {
  await show(<IngestShowcase />, 'ingest_state=relations');
  await marks_of('showcase-ingest-relations').toMatchObject({ created: 'true', sourceCount: '1' });
});

test('an SEO creation is written by the stub, and the forced failure writes nothing', async () => {
  const failing = await show(<SeoShowcase />, 'seo_state=erreur_creation');
  await expect.element(page.getByText(/^Requête invalide/)).toBeVisible();
  await marks_of('showcase-seo-erreur_creation').toMatchObject({ localWrites: '0' });
  await failing.unmount();

  // The state is replaced in place, because calling the helper again would append a second
  // seo_state after the first.
  window.history.replaceState(null, '', window.location.href.replace('erreur_creation', 'creation_domaine'));
  await render(<SeoShowcase />);
  await page.getByRole('textbox').fill('Droit du travail');
  await userEvent.keyboard('{Enter}');
  await marks_of('showcase-seo-creation_domaine').toMatchObject({ localWrites: '1' });
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('the failure of a form that is taller than the window is in sight', async () => {
  await show(<SeoShowcase />, 'seo_state=connexion_wordpress_erreur');
  await expect.element(page.getByText(/^Requête invalide/)).toBeInViewport();
});

test('the process panel opens its first row and refuses every selection', async () => {
  await show(<ProcessusShowcase />);
  await expect.element(page.getByText('Conclusions récapitulatives')).toBeVisible();
  await page.getByText('Tous les processus').click();
  expect(document.querySelector('[aria-checked="true"]')).toBeNull();
  await expect.element(button('Relancer (0)')).toBeDisabled();
});

test('the sheets keep an edit in the page', async () => {
  await show(
    <>
      <FicheDocumentShowcase />
      <FichesSettingsShowcase />
    </>,
  );
  for (const slot of ['meta-sub-description', 'showcase-fiche-category_usage-admin']) {
    by_slot(slot)?.querySelector<HTMLElement>('[data-slot="field-edit-trigger"][aria-label*="Description"]')?.click();
    await page.getByRole('textbox', { name: /Description/ }).fill('Relue par le client.');
    await userEvent.keyboard('{Enter}');
    await expect.poll(() => by_slot(slot)?.textContent).toContain('Relue par le client.');
  }
  // toBeNull fails on undefined, so this also requires the member's sheet to be on the page.
  expect(by_slot('showcase-fiche-category_usage-membre')?.querySelector('[data-slot="field-edit-trigger"]')).toBeNull();
  expect(document.querySelector('[data-slot="cell-provenance-error"], [data-slot^="showcase-category-"]')).toBeNull();
});

test('the conversation of the inspector sends nothing', async () => {
  await show(<InspecteurShowcase />);
  await button('conversation').click();
  const composer = page.getByPlaceholder('Posez votre question…').first();
  await composer.fill('Quel préavis ?');
  await userEvent.keyboard('{Enter}');
  // Submits the form directly as well, in case the key alone does not reach it. The text must
  // still be in the field afterwards.
  composer.element().closest('form')?.requestSubmit();
  await expect.element(composer).toHaveValue('Quel préavis ?');
});
