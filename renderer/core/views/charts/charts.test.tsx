/*
 * Renders the charts in a browser and checks what a reader would meet: drawn positions, computed
 * colours, texts and tooltips. Most tests spread one fixed size into a chart, find its shapes by
 * test id or data slot, and compare them with values worked out from the data. Tooltips are
 * checked by hovering over a shape and polling, since they appear after the pointer moves. The
 * last test replaces a chart with a component whose loading fails.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { all, texts } from '#e2e/component/find-elements.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { ChartCanvas } from './chart-kit.tsx';
import { css_px_value, fade_hex_color, resolve_css_color } from './chart-theme.ts';
import { GaugeChart } from './gauge-chart.tsx';
import { HeatmapChart } from './heatmap-chart.tsx';
import { LineChart } from './line-chart.tsx';
import { StackedBarChart } from './stacked-bar-chart.tsx';
import { StatWidget } from './stat-widget.tsx';
import { TreemapChart } from './treemap-chart.tsx';

/**
 * Without animation the shapes can be measured right after rendering, and not halfway through a
 * transition.
 */
const SIZE = { animate: false, width: 400, height: 240 };

/**
 * Accepts undefined so that a test can pass an indexed element directly. The list must hold
 * exactly one tooltip, whose heading, label and value run together without spaces, as in "Total ·
 * Bail3".
 */
async function expect_tooltip(shape: Element | undefined, text: string) {
  if (!shape) throw new Error('The shape was not drawn.');
  await userEvent.hover(shape);
  await expect.poll(() => texts('[data-slot="chart-tooltip"]')).toEqual([text]);
}

test('tokens are read in the forms that the charts need', () => {
  const element = document.body.appendChild(document.createElement('div'));
  element.style.cssText = '--short: #fff; --rem: 0.75rem; --auto: auto';
  // The canvas turns "#fff" into "#ffffff", and an opacity of 0.4 is 102 of 255, or 66 in
  // hexadecimal.
  expect(fade_hex_color(resolve_css_color(element, '--short'))).toBe('#ffffff66');
  // An unset token stays empty, because only six-digit hexadecimal gets an opacity.
  expect(fade_hex_color(resolve_css_color(element, '--unset'))).toBe('');
  // 0.75rem times 16 is 12. "auto" and the unset token both parse to NaN and give the fallback of
  // 9.
  expect(['--rem', '--auto', '--unset'].map((token) => css_px_value(element, token, 9))).toEqual([12, 9, 9]);
  element.remove();
});

test('two categories with one label are two bars, each with its own value', async () => {
  // The ids differ and the labels match, so bars placed by label would fall together.
  const categories = [3, 8].map((value) => ({ id: `${value}`, label: 'Bail', values: { __category: value } }));
  await render(<StackedBarChart {...SIZE} segments={[{ id: '__category', label: 'Total' }]} categories={categories} />);
  const [first, second] = all('[data-testid^="bar.item"]');
  // Any comparison with NaN is false, so a missing first bar fails here instead of passing by
  // accident.
  expect(second?.getBoundingClientRect().left).toBeGreaterThan(first?.getBoundingClientRect().right ?? Number.NaN);
  await expect_tooltip(first, 'Total · Bail3');
  await expect_tooltip(second, 'Total · Bail8');
});

test('in a narrow chart every bar keeps its label', async () => {
  const categories = [...'ABCDEFGHIJ'].map((id) => ({ id, label: `${id} droit des sociétés`, values: { n: 1 } }));
  await render(<StackedBarChart {...SIZE} width={156} segments={[{ id: 'n', label: 'N' }]} categories={categories} />);
  // Labels may be cut with an ellipsis, so the filter looks only for the start of the second word.
  // All ten must have that much.
  expect(texts('svg text').filter((text) => text.includes(' dr'))).toHaveLength(10);
});

test('a line chart keeps its dates in order and its ticks inside the drawing', async () => {
  // Only the second series has "02". In order of first appearance it would come after "03".
  const series = [
    { id: 'a', label: 'Baux', points: ['01', '03'].map((x) => ({ x, y: 130 })) },
    { id: 'b', label: 'Ventes', points: [{ x: '02', y: 120 }] },
  ];
  const { container } = await render(<LineChart {...SIZE} series={series} xTickFormat={(x) => `le ${x}`} />);
  const left = (text: string) => page.getByText(text, { exact: true }).element().getBoundingClientRect().left;
  expect(left('le 02')).toBeLessThan(left('le 03'));
  // The values are whole numbers, so the ticks are 0, 50 and 100, and the scale reaches down to
  // zero. The lowest label is the one that could leave the drawing.
  const zero = page.getByText('0', { exact: true }).element().getBoundingClientRect();
  expect(zero.bottom).toBeLessThan(container.getBoundingClientRect().bottom);
  // The centre of the drawing lies on the middle of three dates, where only "Ventes" has a point.
  await expect_tooltip(container.querySelector('svg') ?? undefined, 'le 02Ventes120');
});

test('a heatmap shades from 30 % to full, and a missing cell has no value', async () => {
  const rows = [
    {
      id: 'a',
      label: 'Lundi',
      cells: [
        { column: 'x', value: 2 },
        { column: 'y', value: 12 },
      ],
    },
    { id: 'b', label: 'Mardi', cells: [{ column: 'x', value: Number.NaN }] },
  ];
  await render(<HeatmapChart {...SIZE} rows={rows} />);
  const cells = all('[data-testid^="cell."] rect');
  // Of the range 2 to 12, the value 2 has intensity 0, which is raised to 0.3, and 12 has
  // intensity 1.
  expect(cells.slice(0, 2).map((cell) => getComputedStyle(cell).fill)).toEqual([
    'rgba(51, 100, 163, 0.3)',
    'rgb(51, 100, 163)',
  ]);
  // NaN counts for neither end of the scale. The empty text in the middle is the gradient.
  expect(texts('[data-slot="heatmap-scale"] span')).toEqual(['2', '', '12']);
  // Two rows by two columns make four cells, though "Mardi" has no "y" in its data. The fourth is
  // that filled-in cell.
  await expect_tooltip(cells[3], 'Mardi · y—');
});

test('a treemap sizes a parent by its leaves and colours them by branch', async () => {
  const leaf = (id: string) => ({ id, label: id, value: 5 });
  // The parent declares 900 but its leaves add up to 10, and the tooltip has to show 10.
  const root = {
    id: 'all',
    label: 'Tout',
    children: [{ ...leaf('abc'), value: 900, children: [leaf('x'), leaf('y')] }],
  };
  await render(<TreemapChart {...SIZE} root={root} />);
  const node = (id: string) => page.getByTestId(`node.${id}`).element();
  expect(['x', 'y'].map((id) => getComputedStyle(node(id)).fill)).toEqual(['rgb(119, 78, 148)', 'rgb(119, 78, 148)']);
  // The pointer goes near the top edge, where it meets the parent itself and not one of its
  // leaves.
  await userEvent.hover(node('abc'), { position: { x: 200, y: 8 } });
  await expect.poll(() => texts('[data-slot="chart-tooltip"]')).toEqual(['abc10']);
});

test('a gauge writes the real value, and a ranking scales to its largest count', async () => {
  await render(
    <>
      <GaugeChart {...SIZE} value={140} min={100} max={0} />
      <StatWidget title="Types" buckets={[5, 2].map((count) => ({ key: `${count}`, count }))} />
      <StatWidget title="Rien" buckets={[]} footnote="Hier" />
    </>,
  );
  // The ends are given in reverse and the value lies beyond them: the range is put in order, but
  // 140 is not cut to 100.
  expect(texts('[data-slot="gauge-value"] div')).toEqual(['140', '0 – 100']);
  // The largest count fills the bar, and 2 of 5 is 40 %.
  expect(all('[data-slot="stat-bar-fill"]').map(({ style }) => style.width)).toEqual(['100%', '40%']);
  expect(texts('[data-slot="widget"] p')).toEqual(['7 au total.', 'Aucune donnée.', 'Hier']);
});

/**
 * The import always rejects, as it would when the chart's code cannot be fetched.
 */
const Unreachable = lazy_component(() => Promise.reject(new Error('offline')));

test('a chart that cannot be fetched offers a reload', async () => {
  await render(
    <ChartCanvas caption="Courbe" height={200}>
      <Unreachable />
    </ChartCanvas>,
  );
  await expect.element(page.getByText('Impossible de charger le graphique.')).toBeVisible();
  await expect.element(page.getByText("Recharger l'application", { exact: true })).toBeVisible();
});
