/*
 * Exercises widgets, their grid and the move of a settings table to the fullscreen stage in a real
 * browser, because the results depend on computed styles, hovering, focus and scrolling. Elements
 * are found by role or text where a user would do so, and by `data-slot` for the frame's own
 * parts. Tests that rerender build on the state left by their earlier steps, so the order of those
 * steps matters. Expected button names are the French translations.
 */
import { type ReactNode, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { FullscreenResourceKindContext, FullscreenStageContext, SettingsDataset } from './settings-dataset.tsx';
import { useWidgetContext, WIDGET_CELL_CLASSES, Widget, WidgetPlacementContext } from './widget.tsx';
import { WidgetGrid } from './widget-grid.tsx';

/**
 * Gives the first match in the document, so with several widgets on the page it reads the first
 * one.
 */
const slot = (name: string) => document.querySelector<HTMLElement>(`[data-slot="widget-${name}"]`);
const actions_opacity = () => Number(getComputedStyle(slot('actions') ?? document.body).opacity);

test('embedded, the actions show on hover and on keyboard focus; elsewhere always', async () => {
  const widget = <Widget title="Dossiers" collapsible actions={<button type="button">Actualiser</button>} />;
  const view = await render(
    <>
      {widget}
      <p>À côté</p>
    </>,
  );
  // Something to hover outside the widget, so that the pointer can leave it.
  const beside = page.getByText('À côté');
  await userEvent.hover(beside);
  // Polled, as the opacity may take a moment to reach its end value.
  await expect.poll(actions_opacity).toBe(0);
  await userEvent.hover(page.getByRole('heading', { level: 3, name: 'Dossiers' }));
  await expect.poll(actions_opacity).toBe(1);
  await userEvent.hover(beside);
  await expect.poll(actions_opacity).toBe(0);
  // The pointer is still outside, so only the focus that lands on the button can reveal the
  // actions.
  await userEvent.tab();
  await expect.poll(actions_opacity).toBe(1);

  await view.rerender(<WidgetPlacementContext value="fullscreen">{widget}</WidgetPlacementContext>);
  await userEvent.hover(document.body);
  expect(actions_opacity()).toBe(1);
  // No provider surrounds the widget now, so it is embedded again and only `actionsAlwaysVisible`
  // keeps its actions in sight.
  await view.rerender(<Widget title="Dossiers" actions="Actualiser" actionsAlwaysVisible />);
  expect(actions_opacity()).toBe(1);
});

test('a widget folds: toolbar, body and actions go, and the button names what it does next', async () => {
  const onCollapsedChange = vi.fn();
  const parts = {
    actions: 'Actualiser',
    toolbar: 'Filtres',
    children: 'Contenu',
    collapsible: true,
    onCollapsedChange,
  };
  const view = await render(<Widget title="Dossiers" actionsAlwaysVisible {...parts} />);
  // Counts a text as gone whether it was removed, as the actions are, or merely hidden, as the
  // toolbar and body are.
  const shown = () =>
    ['Actualiser', 'Filtres', 'Contenu'].filter((text) => page.getByText(text).query()?.checkVisibility());
  expect(shown()).toEqual(['Actualiser', 'Filtres', 'Contenu']);

  const fold = page.getByRole('button', { name: 'Replier « Dossiers »' });
  await expect.element(fold).toHaveAttribute('aria-expanded', 'true');
  await expect.element(fold).toHaveAttribute('aria-controls', slot('body')?.id);
  await fold.click();
  expect(shown()).toEqual([]);
  expect(onCollapsedChange).toHaveBeenLastCalledWith(true);
  // The click left the focus on the button. Enter unfolds the widget only because that same button
  // stays mounted through the fold.
  await userEvent.keyboard('{Enter}');
  expect(onCollapsedChange).toHaveBeenLastCalledWith(false);
  expect(shown()).toHaveLength(3);

  // Controlled, and the caller ignores the change.
  await view.rerender(<Widget title=" " collapsed {...parts} />);
  // A blank title can't name the block, so the button falls back to its general label.
  const unfold = page.getByRole('button', { name: 'Déplier le bloc' });
  await unfold.click();
  // From `collapsed` true the button asks for false. As the prop stays true, the widget must
  // remain folded.
  expect(onCollapsedChange).toHaveBeenLastCalledWith(false);
  await expect.element(unfold).toHaveAttribute('aria-expanded', 'false');
});

test('without title, actions or folding there is no header', async () => {
  const view = await render(<Widget toolbar="Filtres">Contenu</Widget>);
  expect(slot('header')).toBeNull();
  // Without a header the toolbar forms the top edge and takes its rounded corners; with one,
  // below, it is square.
  expect(getComputedStyle(slot('toolbar') ?? document.body).borderTopLeftRadius).toBe('8px');
  await view.rerender(<Widget title="Titre" toolbar="Filtres" />);
  expect(getComputedStyle(slot('toolbar') ?? document.body).borderTopLeftRadius).toBe('0px');
});

test('in a cell of fixed size the widget fills it; the wheel scrolls its body, or the page where the body is short', async () => {
  const cell = (title: string, lines: number) => (
    <div className={WIDGET_CELL_CLASSES} style={{ height: 200 }}>
      <Widget title={title}>
        {Array.from({ length: lines }, (_, index) => `${title} ${index}`).map((line) => (
          <p key={line}>{line}</p>
        ))}
      </Widget>
    </div>
  );
  await render(
    <div data-testid="page" className="overflow-y-auto" style={{ height: 450 }}>
      {cell('Dossier', 50)}
      {cell('Tribunal', 1)}
      <div style={{ height: 800 }} />
    </div>,
  );
  // The page's scroll position, then that of the long widget's body, which comes first in the
  // document.
  const scrolled = () => [page.getByTestId('page').element().scrollTop, slot('body')?.scrollTop];
  await userEvent.wheel(page.getByText('Dossier 1', { exact: true }), { delta: { y: 5000 } });
  await expect.poll(() => slot('body')?.scrollTop).toBeGreaterThan(500);
  expect(slot('header')?.getBoundingClientRect().top).toBeGreaterThanOrEqual(0);
  const end = slot('body')?.scrollTop;
  // The long body is already at its end. If these 50 px passed on to the page, it would stand at
  // 90 after the next step instead of 40.
  await userEvent.wheel(page.getByText('Dossier 49'), { delta: { y: 50 } });
  await userEvent.wheel(page.getByText('Tribunal 0'), { delta: { y: 40 } });
  await expect.poll(scrolled).toEqual([40, end]);
});

// The first two widths lie on either side of the point where three columns of 16rem and their two
// gaps fit. At a root font size of 16px the columns alone would take 768 px, so these counts
// depend on a smaller one. The last width is narrower than a single minimum column.
test.each([
  [700, 3],
  [690, 2],
  [150, 1],
])('a grid %i px wide has %i columns', async (width, columns) => {
  await render(
    <div style={{ width }}>
      <WidgetGrid label="Indicateurs">
        <Widget>Un</Widget>
      </WidgetGrid>
    </div>,
  );
  const grid = page.getByRole('group', { name: 'Indicateurs' }).element();
  // The computed value lists one length for each track, and `auto-fill` keeps empty tracks, so one
  // widget is enough to count columns.
  expect(getComputedStyle(grid).gridTemplateColumns.split(' ')).toHaveLength(columns);
  // Nothing sticks out: at 150 px the `min(…, 100%)` in the grid has to shrink the column below
  // 16rem.
  expect(grid.scrollWidth).toBe(width);
});

/**
 * Prints the placement it reads from the context, so the text shows both where it is rendered and
 * what it was told.
 */
function Table({ name }: { name: string }) {
  return <p>{`${name} ${useWidgetContext()}`}</p>;
}

/**
 * The stage is null on the first render. The ref then stores the element in state, and the second
 * render hands it to the datasets as the place to move to.
 */
function FullscreenTab({ children }: { children: ReactNode }) {
  const [stage, set_stage] = useState<HTMLElement | null>(null);
  return (
    <FullscreenResourceKindContext value="settings:lots">
      <FullscreenStageContext value={stage}>
        <div ref={set_stage} data-testid="stage" />
        <div data-testid="source">{children}</div>
      </FullscreenStageContext>
    </FullscreenResourceKindContext>
  );
}

test('a settings table opened alone moves to the stage, and the rest of its page stays out of sight', async () => {
  const page_content = (
    <>
      <SettingsDataset resourceKind="settings:equipe">
        <Table name="Équipe" />
      </SettingsDataset>
      <SettingsDataset resourceKind="settings:lots">
        <Table name="Lots" />
      </SettingsDataset>
    </>
  );
  const view = await render(<div data-testid="page">{page_content}</div>);
  // The texts of the two paragraphs join without a space.
  await expect.element(page.getByTestId('page')).toHaveTextContent('Équipe embeddedLots embedded');
  await view.rerender(<FullscreenTab>{page_content}</FullscreenTab>);
  await expect.element(page.getByTestId('stage')).toHaveTextContent('Lots fullscreen');
  // Empty means both that the chosen table has left its place and that the other one isn't shown.
  await expect.element(page.getByTestId('source')).toBeEmptyDOMElement();
});
