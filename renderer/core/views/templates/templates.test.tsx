/*
 * Runs the data view in a real browser and checks each template through what a user sees and does.
 * The tests share a few fields and rows and one set of minimal props per template; `show` mounts a
 * view and waits for it to load, and later steps rerender the same screen so that its state
 * carries over. Covered are opening and editing cards, redrawing and virtual scrolling, charts,
 * calendar, timeline and stat, and finally values of the wrong type and masked fields.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { all, button, texts } from '#e2e/component/find-elements.ts';
import { series_color_var } from '../charts/series-colors.ts';
import { field, options } from '../model/sample-fields.ts';
import type { FieldDescriptor, Row } from '../model/types.ts';
import { DataView as View } from './data-view.tsx';
import type { DataViewProps } from './types.ts';

/**
 * The order matters: the first visible field is the title of cards and marks, and the next ones
 * follow it.
 */
const FIELDS = [
  field('text', { key: 'title', label: 'Titre' }),
  field('enum', { key: 'state', label: 'État', enumValues: options({ a: 'Ouvert', b: 'Clos' }) }),
  field('date', { key: 'day', label: 'Date' }),
  field('number', { key: 'fee', label: 'Honoraires' }),
];
/**
 * The rows differ on purpose: the first has a time with a zone, the second a number stored as
 * text, and the third nulls in each field but the title.
 */
const ROWS = [
  { id: '1', title: 'Bail', state: 'a', day: '2024-03-05T23:30:00-08:00', fee: 100 },
  { id: '2', title: 'Pacte', state: 'b', day: '2023-11-02', fee: '250' },
  { id: '3', title: 'Note', state: null, day: null, fee: null },
];
const BY_STATE = [{ key: 'state', grain: 'month' as const, interval: null }];
/**
 * The keys double as test names, and `satisfies` keeps them as literal types while checking the
 * props.
 */
const TEMPLATES = {
  kanban: { template: 'kanban', pivotKey: 'state' },
  gallery: { template: 'gallery' },
  grouped_gallery: { template: 'gallery', groupRules: BY_STATE },
  calendar: { template: 'calendar', pivotKey: 'day' },
  timeline: { template: 'timeline', pivotKey: 'day', groupRules: BY_STATE },
  line: { template: 'line', chartXKey: 'day', chartMeasureKeys: ['fee'] },
  bars: { template: 'bars', chartCategoryKey: 'state', chartMeasureKeys: ['fee'] },
  stat: { template: 'stat', statMeasureKey: 'fee', statAggregate: 'sum' },
} satisfies Record<string, Partial<DataViewProps>>;

/**
 * The fixed box decides how many cards fit side by side and how many rows are near the screen.
 * `props` comes last, so a test can replace the default fields and rows.
 */
const view = (props: Partial<DataViewProps>) => (
  <div style={{ width: 1000, height: 500 }}>
    <View
      descriptors={FIELDS}
      data={ROWS}
      getRowId={(row) => String(row.id)}
      openRowLabel={(row) => `Ouvrir ${row.id}`}
      {...props}
    />
  </div>
);
/**
 * Reads again until the assertion holds, since observers and transitions update the page after a
 * render.
 */
const eventually = <Value,>(read: () => Value) => expect.poll(read);
/**
 * Ids are numbers from 0 and the rest copies the first row, so on a board all these rows share one
 * column.
 */
const many = (length: number): Row[] => Array.from({ length }, (_, id) => ({ ...ROWS[0], id }));

async function show(props: Partial<DataViewProps>) {
  await page.viewport(1100, 700);
  const screen = await render(view(props));
  // Templates are loaded on first use, so nothing can be asserted until the placeholders are gone.
  await eventually(() => all('[data-slot="dataview-loading"], [data-slot="skeleton"]')).toEqual([]);
  return screen;
}

test('a board card opens its row, and keeps what was typed when an edit is refused', async () => {
  // Returning false is how the callback refuses an edit.
  const [onOpenRow, onCommitCell] = [vi.fn(), vi.fn(() => false)];
  await show({ ...TEMPLATES.kanban, onOpenRow, onCommitCell });
  expect(all('[data-column]').map(({ ariaLabel }) => ariaLabel)).toEqual(['Ouvert (1)', 'Clos (1)', '(vide) (1)']);
  // État is missing from the card because it is the pivot of the board.
  expect(texts('[data-column="a"] dt')).toEqual(['Date', 'Honoraires']);

  await button('Ouvrir 2').click();
  expect(onOpenRow).toHaveBeenCalledWith(ROWS[1], { newTab: false });
  // The click left the focus on the open button; Tab moves on to the title cell and Enter starts
  // its editor.
  await userEvent.keyboard('{Tab}{Enter}');
  await page.getByRole('textbox').fill('Pacte signé');
  await userEvent.keyboard('{Enter}');
  expect(onCommitCell).toHaveBeenCalledWith(ROWS[1], 'title', 'Pacte signé');
  await expect.element(page.getByRole('textbox')).toHaveValue('Pacte signé');
});

test('a card is selected, edited and opened like a row, by mouse and by keyboard', async () => {
  const onOpenRow = vi.fn();
  // Four cards with three to a line put card 3 right below card 0, which the arrow key relies on
  // further down.
  const data = ['Bail', 'Pacte', 'Note', 'Acte'].map((title, id) => ({ ...ROWS[0], id, title }));
  await show({ ...TEMPLATES.gallery, data, onOpenRow, onCommitCell: vi.fn() });
  const selected = () => all('[data-slot="row-card"][aria-current]').map(({ dataset }) => dataset.rowId);
  const opened = () => onOpenRow.mock.calls.map(([row]) => row.title);
  const editor = page.getByRole('textbox');

  // The first click only selects the card; the second one, on a card already active, starts the
  // editor.
  await page.getByText('Bail').click();
  await eventually(selected).toEqual(['0']);
  await expect.element(editor).not.toBeInTheDocument();
  await page.getByText('Bail').click();
  await expect.element(editor).toHaveValue('Bail');
  await userEvent.keyboard('{Escape}');

  // Three cards stand side by side.
  await page.getByText('Bail').element().closest<HTMLElement>('[data-slot="row-card"]')?.focus();
  await userEvent.keyboard('{ArrowDown}');
  await eventually(selected).toEqual(['3']);
  await userEvent.keyboard('{F2}');
  await expect.element(editor).toHaveValue('Acte');
  await userEvent.keyboard('{Escape}');
  await expect.element(editor).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  // A double click opens the row and must leave no editor behind, although two single clicks would
  // start one.
  await page.getByText('Pacte').dblClick();
  await eventually(opened).toEqual(['Acte', 'Pacte']);
  await expect.element(editor).not.toBeInTheDocument();
});

test.each(['kanban', 'gallery'] as const)(
  '%s draws only the card that changed, and keeps an editor that is scrolled away',
  async (name) => {
    const drawn = new Set<unknown>();
    // Serves as a probe: it is called when a card is drawn, and so records which rows were.
    const enumValuesFor = (row: Row) => {
      drawn.add(row.id);
      return [];
    };
    const descriptors = FIELDS.with(0, field('text', { key: 'title', label: 'Titre', enumValuesFor }));
    const data = many(500);
    // Each call makes new callbacks, so the rerender also checks that a change of callbacks alone
    // redraws no card.
    const props = () => ({ ...TEMPLATES[name], descriptors, data, onOpenRow() {}, onCommitCell() {} });
    const screen = await show(props());
    await eventually(() => drawn.has(2)).toBe(true);
    const shown = all('[data-row-id]').map(({ dataset }) => Number(dataset.rowId));
    // Forgets the first drawing, so that only the rerender counts.
    drawn.clear();
    // Only row 1 becomes a new object; the other rows keep their identity, which is what lets
    // their cards be skipped.
    await screen.rerender(view({ ...props(), data: data.with(1, { ...data[1], title: 'Avenant' }) }));
    expect(shown.filter((id) => drawn.has(id))).toEqual([1]);

    await page.getByText('Avenant').click();
    await page.getByText('Avenant').click();
    await page.getByRole('textbox').fill('Avenant signé');
    all('[data-slot="list-view"]')[0]?.scrollTo({ top: 20_000 });
    // Row 4 leaving the page proves that the scroll took effect, while the editor of row 1 must
    // stay with its unsaved text.
    await eventually(() => all('[data-row-id="4"]')).toEqual([]);
    await expect.element(page.getByRole('textbox')).toHaveValue('Avenant signé');
  },
);

test('the series of a chart differ in colour even when their ids give the same one', async () => {
  const data = ['a', 'i', 'q'].map((state) => ({ ...ROWS[0], id: state, state }));
  // Makes sure the three ids do share a colour on their own, or the check of the chart below would
  // prove nothing.
  expect(new Set(data.map(({ state }) => series_color_var(state))).size).toBe(1);
  await show({ ...TEMPLATES.line, chartSplitKey: 'state', data });
  await eventually(() => all('[data-slot="line-points"]').length).toBe(3);
  const fills = all('[data-slot="line-points"]').map((points) => getComputedStyle(points).fill);
  expect(new Set(fills).size).toBe(3);
  expect(all('[data-slot="chart-legend"] li > span').map((swatch) => getComputedStyle(swatch).backgroundColor)).toEqual(
    fills,
  );
  // Path data has to start with a move command, so this finds paths left empty or malformed.
  expect(all('[data-slot="chart-canvas"] path:not([d^="M"])')).toEqual([]);
});

test('a gallery fits its cards to the width, and a collapsed group stays so when the rows change', async () => {
  const screen = await show({ ...TEMPLATES.gallery, data: many(4) });
  // Four cards fill one line of three and one of a single card.
  await eventually(() => all('[data-index]').map((line) => line.querySelectorAll('[role="listitem"]').length)).toEqual([
    3, 1,
  ]);

  await screen.rerender(view(TEMPLATES.grouped_gallery));
  await button('Groupe Sans état, 1 élément').click();
  await screen.rerender(view({ ...TEMPLATES.grouped_gallery, globalFilter: 'introuvable' }));
  await expect.element(page.getByText('Aucun élément ne correspond au filtre.')).toBeVisible();
  // The filter removed all the groups in between. Row 3, alone in the collapsed group, must still
  // be hidden once they return.
  await screen.rerender(view(TEMPLATES.grouped_gallery));
  expect(all('[data-slot="row-card"]').map(({ dataset }) => dataset.rowId)).toEqual(['1', '2']);
});

test('a calendar opens on the latest date, steps, jumps, and returns when a later row arrives', async () => {
  const onOpenRow = vi.fn();
  const screen = await show({ ...TEMPLATES.calendar, onOpenRow });
  const cells = () => [all('[data-slot="calendar-blank"]').length, all('section').length];
  // March 2024 starts on a Friday, hence 4 blank cells before its 31 days. February, checked
  // below, starts on a Thursday: 3 blanks and 29 days.
  expect(cells()).toEqual([4, 31]);
  expect(texts('[data-slot="calendar-undated"]')).toEqual(['1 élément non daté — absent de la grille.']);
  await page
    .getByRole('region', { name: '2024-03-05 (1)' })
    .getByRole('button')
    .click({ modifiers: ['Control'] });
  expect(onOpenRow).toHaveBeenCalledWith(ROWS[0], { newTab: true });

  await button('Période précédente').click();
  expect(cells()).toEqual([3, 29]);
  await button('Recentrer').click();
  await button('Aller à une période — actuellement mars 2024').click();
  // Month and year are chosen separately, and the button that follows applies them together.
  for (const [name, option] of [
    ['Mois', 'Novembre'],
    ['Année', '2023'],
  ]) {
    await page.getByRole('combobox', { name }).click();
    await page.getByRole('option', { name: option }).click();
  }
  await button('Aller à cette période').click();
  await expect.element(button('Ouvrir 2')).toBeVisible();

  // The new row is later than the others, so the calendar leaves the November 2023 chosen by hand
  // and goes to June 2025.
  await screen.rerender(view({ ...TEMPLATES.calendar, data: [...ROWS, { id: '4', day: '2025-06-01' }] }));
  await expect.element(button(/juin 2025$/)).toBeVisible();
});

test('a timeline lane stops at 56 rows until everything is stacked', async () => {
  // The 100 rows share one day and one state, so none can stand beside another: 56 are stacked and
  // 44 remain.
  await show({ ...TEMPLATES.timeline, data: many(100) });
  await button('+ 44 marques — tout empiler').click();
  const tops = all('[data-slot="row-mark"]').map((mark) => Math.round(mark.getBoundingClientRect().top));
  expect(new Set(tops).size).toBe(100);
});

test.each([
  ['kanban', '[data-slot="list-view"]'],
  ['gallery', '[data-slot="list-view"]'],
  ['grouped_gallery', '[data-slot="gallery-groups"]'],
  ['calendar', '[data-slot="calendar-grid"]'],
  ['timeline', '[data-slot="timeline-lanes"]'],
] as const)('%s draws few of 3,000 rows, and the last one once scrolled to', async (name, scroller) => {
  // With the same day everywhere, the calendar has to fit the 3,000 rows into a single cell.
  await show({ ...TEMPLATES[name], data: many(3000).map((row) => ({ ...row, day: '2024-03-31' })) });
  // The last row is beyond the limit of a lane until everything is stacked.
  if (name === 'timeline') await button(/tout empiler/).click();
  // The scroll is repeated at each attempt, because the height of the list can change as rows are
  // drawn. The browser cuts the distance down to the real end.
  await eventually(() => {
    all(scroller)[0]?.scrollTo({ top: 1e7 });
    return all('[data-row-id="2999"]').length;
  }).toBe(1);
  expect(all('[data-row-id]').length).toBeLessThan(200);
});

test('a chart says what it left out, hides a series on demand, and explains when it has nothing to draw', async () => {
  const screen = await show(TEMPLATES.line);
  await eventually(() => all('[data-slot="line-points"]').length).toBe(1);
  expect(texts('[data-slot="chart-status"]')).toEqual(["1 élément sans valeur d'axe — absent du tracé."]);
  await page.getByRole('checkbox', { name: 'Honoraires' }).click();
  await eventually(() => all('[data-slot="line-points"]').length).toBe(0);
  // Hiding the series empties the drawing but not the data table, which lists the values by date:
  // November 2023 before March 2024.
  await eventually(() => texts('[data-slot="chart-data-table"] td')).toEqual(['250', '100']);

  // 2,003 rows with 3 values left out means that 2,000 are drawn.
  await screen.rerender(view({ ...TEMPLATES.line, data: many(2003) }));
  expect(texts('[data-slot="chart-status"]')).toEqual([
    '3 valeurs au-delà des limites du graphique — absentes du tracé.',
  ]);
  // Only the row without a date is left, so the chart has nothing to draw and must say why.
  await screen.rerender(view({ ...TEMPLATES.line, data: ROWS.slice(2) }));
  await expect.element(page.getByText(/^Sur 1 ligne, .* \(dont 1 sans valeur d'axe\)/)).toBeVisible();
  await screen.rerender(view({ ...TEMPLATES.bars, globalFilter: 'introuvable' }));
  await expect.element(page.getByText('Aucun élément ne correspond au filtre.')).toBeVisible();
  await screen.rerender(view({ template: 'bars' }));
  await expect.element(page.getByText('Graphique à configurer')).toBeVisible();
});

test('a stat shows its figure with a detail in the tone of its caption', async () => {
  const screen = await show({
    ...TEMPLATES.stat,
    statCaption: ({ value }) => ({ tone: value ? 'success' : 'warning' }),
  });
  // 100 plus 250 gives 350: the number stored as text counts and the null adds nothing. The second
  // text also shows that the caption's tone reached the default detail.
  expect(texts('[data-slot="stat-value"], [data-tone="success"]')).toEqual(['350', 'Somme — Honoraires']);
  // Without a measure the figure is the number of rows, and the tile has no detail line.
  await screen.rerender(view({ template: 'stat', data: [] }));
  expect(texts('[data-slot="stat-tile"]')).toEqual(['0']);
});

/**
 * Each value strains a different step: `Object.create(null)` has no `toString`, so a plain
 * conversion to text throws, and -1e308 added to itself overflows to minus infinity.
 */
const ODD_VALUES = [
  { a: [1] },
  [[], null],
  true,
  Number.NaN,
  '<img src=x>',
  'é'.repeat(100_000),
  Object.create(null),
  -1e308,
];
/**
 * Three separate ways for a field to be masked. The condition cannot hold, as the row tested has
 * no `kind`.
 */
const MASKS: Partial<FieldDescriptor>[] = [
  { sensible: true },
  { write_only_secret: true },
  { condition: { attribut_code: 'kind', valeur: 'other' } },
];

test.each(Object.entries(TEMPLATES))(
  '%s survives values of the wrong type and shows no masked value',
  async (_, props) => {
    // Each value is used twice: once in every field, and once beside a valid state and day, so
    // that the row finds a place in the templates and its odd title and fee are drawn.
    const odd = ODD_VALUES.flatMap((value, index) => [
      { id: `all-${index}`, title: value, state: value, day: value, fee: value },
      { ...ROWS[0], id: `some-${index}`, title: value, fee: value },
    ]);
    const screen = await show({ ...props, data: [...ROWS, ...odd] });
    expect(all(`[data-slot$="-view"]`)).not.toEqual([]);
    // An `img` element would mean that the markup in a value was taken as HTML instead of text.
    expect(all('img, [data-slot="error-state"]')).toEqual([]);

    const data = [{ id: '1', title: 'Confidentiel', state: 'Confidentiel', day: '1987-06-05', fee: 777 }];
    // The pattern for the fee skips a 777 that follows a digit or a dot, as inside a coordinate of
    // a drawing.
    const secrets = { title: /Confidentiel/, day: /1987/, fee: /(?<![\d.])777/ };
    for (const mask of MASKS) {
      for (const [key, secret] of Object.entries(secrets)) {
        // Title and state hold the same text, so they are masked together; otherwise the unmasked
        // one would rightly show it.
        const keys = key === 'title' ? ['title', 'state'] : [key];
        const descriptors = FIELDS.map((field) => (keys.includes(field.key) ? { ...field, ...mask } : field));
        await screen.rerender(view({ ...props, descriptors, data }));
        // Reading the HTML covers attributes such as tooltips and accessible names as well as the
        // visible text.
        await eventually(() => screen.container.innerHTML).not.toMatch(secret);
      }
    }
  },
);
