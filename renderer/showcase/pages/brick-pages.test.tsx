/*
 * Renders gallery pages in a browser and works them by click, hover and keyboard. `expect.element`
 * and `expect.poll` retry until the page has settled, while a plain `expect` reads it at that
 * instant, so its place after a wait matters.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { set_locale } from '#renderer/i18n/locale.ts';
import { Toast } from '#renderer/ui/toast.tsx';
import { ChartWidget } from '../chart-widget.tsx';
import { ChipsShowcase } from './chips-page.tsx';
import { ComparaisonShowcase } from './comparison-page.tsx';
import { Showcase } from './controls-page.tsx';
import { FinitionsShowcase } from './finishing-states-page.tsx';
import { AnnulationShowcase } from './refusal-undo-page.tsx';
import { ViewLibraryShowcase } from './view-library-page.tsx';

/**
 * Looks once and throws when nothing matches, so the element must already be rendered. The locator
 * is bound to the element found.
 */
function find(selector: string) {
  const element = document.querySelector(selector);
  if (!element) throw new Error(`Nothing matches ${selector}`);
  return page.elementLocator(element);
}
const button = (name: string | RegExp) => page.getByRole('button', { name });

test('a chart is capped, and a hidden series stays in the legend and the table', async () => {
  const series = Array.from({ length: 25 }, (_, y) => ({ id: `s${y}`, label: `Série ${y}`, points: [{ x: 'J1', y }] }));
  // The title is an element, not a string, so the caption falls back to the default text that the
  // next line looks for.
  await render(<ChartWidget type="line" title={<b>Clics</b>} series={series} defaultHiddenIds={['s1']} />);
  await expect.element(page.getByRole('img', { name: 'Données du graphique' })).toBeVisible();
  // 25 series are capped to 24, and the hidden `s1` is still counted: a legend built from the
  // drawn series would have 23.
  expect(page.getByRole('checkbox').all()).toHaveLength(24);
  // Without `exact`, the name would also match `Série 10` and those after it.
  const hidden = page.getByRole('checkbox', { name: 'Série 1', exact: true });
  await expect.element(hidden).not.toBeChecked();
  await expect.element(page.getByRole('columnheader', { name: 'Série 1', exact: true })).toBeInTheDocument();
  await hidden.click();
  await expect.element(hidden).toBeChecked();
});

test('in a merge the kept values follow the kept record, until the user picks one', async () => {
  await render(<ComparaisonShowcase />);
  expect(find('[data-case="lecture"]').getByRole('button').all()).toHaveLength(3);
  const merge = find('[data-case="fusion"]');
  await merge.getByRole('radio', { name: /Existant 2/ }).click();
  await button('Garder la valeur de Nouveau pour Titre').click();
  // The kept record is column 2 and the new file column 0. Only the user's own pick is listed as a
  // choice.
  await expect.element(merge).toHaveTextContent('fiche gardée : 2 · choix : {"titre":0}');
  const kept = merge.getByRole('button', { name: /^Garder la valeur/, pressed: true }).elements();
  // Titre follows the click and three fields follow the kept record. Résumé goes to column 1, as
  // `default_choice` decides when the kept record has no value and that column is the first with
  // one.
  expect(kept.map(({ ariaLabel }) => ariaLabel?.replace('Garder la valeur de ', ''))).toEqual([
    'Nouveau pour Titre',
    'Existant 2 pour Date du document',
    'Existant 2 pour Catégories',
    'Existant 2 pour Étiquettes',
    'Existant 1 pour Résumé',
  ]);
});

test('approving all relations changes the member’s sample alone; the picker shows a failed search', async () => {
  await render(<ChipsShowcase />);
  const proposals = (id: string) =>
    document.querySelectorAll(`[data-showcase="relations-propositions-${id}"] [data-approbation="proposed"]`).length;
  // Without proposals at the start, the later count of 0 would prove nothing.
  expect(proposals('membre')).toBeGreaterThan(0);
  await find('[data-showcase="fiche-relations-membre-regroupee"]')
    .getByRole('button', { name: /^Tout approuver/ })
    .click();
  await expect.poll(() => proposals('membre')).toBe(0);
  expect(proposals('lecteur')).toBeGreaterThan(0);

  await button('Erreur').click();
  // The keys go to whatever has the focus, so the search field must have it once the button is
  // clicked.
  await userEvent.keyboard('va');
  await expect.element(page.getByText('Source indisponible (fixture)')).toBeVisible();
});

// The last value tells whether the chip is present at the end: a failed undo leaves it removed.
test.each([
  ['succes', 'Proposition restaurée', true],
  ['echec', 'Fenêtre serveur de 12 secondes dépassée.', false],
])('a refusal is undone by keyboard in the example %s', async (id, outcome, is_back) => {
  // As in the gallery, another page has a region for toasts too.
  await render(
    <>
      <AnnulationShowcase />
      <Toast.Provider>
        <Toast.Viewport />
      </Toast.Provider>
    </>,
  );
  const example = find(`[data-showcase="annulation-refus-${id}"]`);
  const chip = example.getByText('SCI des Trois Tilleuls');
  await chip.hover();
  await example.getByRole('button', { name: /^Refuser/ }).click();
  await expect.element(chip).not.toBeInTheDocument();
  await expect.element(button('Annuler')).toBeVisible();
  // These keys must reach `Annuler` although a second, empty toast region is on the page.
  await userEvent.keyboard('{F8}{Tab}{Tab}');
  await expect.element(button('Annuler')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('listitem').getByText(outcome)).toBeVisible();
  // Read only after the outcome is shown, when the undo has settled. `query` gives null for a
  // missing chip instead of throwing.
  expect(chip.query() !== null).toBe(is_back);
});

test('closing one of the five notifications leaves the others', async () => {
  await render(<Showcase />);
  await expect.element(page.getByRole('slider', { name: 'Slider (0 – 100)' })).toHaveAttribute('aria-valuenow', '42');
  await button('Afficher les cinq tons de notification').click();
  await find('li[data-tone="error"]').getByRole('button').click();
  // Each notification has one close button, so five less the error one leaves four.
  await expect.poll(() => button('Fermer la notification').all()).toHaveLength(4);
});

test('the column group and the saved views follow the language', async () => {
  // Other tests look for French labels, so French is set again even when this test fails.
  onTestFinished(() => set_locale('fr'));
  await render(<ViewLibraryShowcase />);
  await userEvent.keyboard('{Escape}');
  await button('English').click();
  await expect.element(page.getByText('My gallery')).toBeVisible();
  // These plain reads rely on the wait above, which ends once the English text is there.
  expect(document.body.textContent).toContain('Classification and date');
  expect(document.body.textContent).not.toContain('Classification et date');
});

test('the board opens on its last column', async () => {
  await render(<FinitionsShowcase />);
  // Polled because the scroll may come after the first render. A value above 0 also needs a board
  // wider than its frame.
  await expect.poll(() => find('[data-slot="kanban-view"]').element().scrollLeft).toBeGreaterThan(0);
});
