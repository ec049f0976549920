import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { all, button } from '#e2e/component/find-elements.ts';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import type { FieldDescriptor, FilterTree, Row } from '../model/types.ts';
import { InteractiveTable } from './interactive-table.tsx';
import type { InteractiveTableProps, PageSize } from './types.ts';

const FIELDS: FieldDescriptor[] = [
  { key: 'title', label: 'Titre', type: 'text' },
  { key: 'day', label: 'Date', type: 'date' },
  { key: 'city', label: 'Ville', type: 'text' },
];
const ROWS: Row[] = [
  { id: 'a', title: 'Pacte', day: '2026-01-02', city: null, iban: 'FR76' },
  { id: 'b', title: 'État', day: '2026-03-01', city: 'Brest' },
  { id: 'c', title: 'Bail', day: null, city: 'Rennes' },
  { id: 'd', title: 'Avenant', day: '2026-02-01', city: 'Brest' },
];
const many = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `r${index}`, title: `Acte ${index}` }));

/** Keeps what a host keeps; handlers are written inline, as hosts write them. */
function Host(props: Partial<InteractiveTableProps>) {
  const [rows, set_rows] = useState(props.data ?? ROWS);
  const [given, set_given] = useState(props.data);
  if (given !== props.data) {
    set_given(props.data);
    set_rows(props.data ?? ROWS);
  }
  const [pageSize, set_size] = useState<PageSize>(props.pageSize ?? 50);
  const [pageIndex, set_index] = useState(0);
  const [pinned, set_pinned] = useState(1);
  const [active, set_active] = useState<Row | null>(null);
  return (
    <Tooltip.Provider>
      <div style={{ height: 400, width: 1200 }}>
        <InteractiveTable
          descriptors={FIELDS}
          getRowId={(row) => String(row.id)}
          onCommitCell={(row, key, value) =>
            set_rows(rows.map((other) => (other === row ? { ...row, [key]: value } : other)))
          }
          onPageSizeChange={set_size}
          pageIndex={pageIndex}
          onPageIndexChange={set_index}
          stickyColumnCount={pinned}
          onStickyColumnCountChange={set_pinned}
          activeRowId={active && String(active.id)}
          onActiveRowChange={(row) => set_active(row)}
          {...props}
          data={rows}
          pageSize={pageSize}
        />
      </div>
    </Tooltip.Provider>
  );
}

const ids = (state = '') =>
  all(`[data-slot="data-row"]${state}`)
    .map((row) => row.dataset.rowId)
    .join(' ');
const see_rows = (expected: string, state = '') => expect.poll(() => ids(state)).toBe(expected);
const box = (name: string) => page.getByRole('checkbox', { name, exact: true });
const item = (name: string) => page.getByRole('menuitem', { name, exact: true });
const header = (key: string) => all(`[data-column="${key}"]`)[0] ?? document.body;
const scroller = () => all('[data-slot="grid-scroll"]')[0] ?? document.body;
const edit_title = async (title: string) => {
  await page.getByText(title, { exact: true }).dblClick();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
};
const menu_texts = () => all('[role="menuitem"]').map((element) => element.textContent);

test('a header cycles through its sorts, dates newest first, and Shift adds a key', async () => {
  await render(<Host />);
  await button('Trier par Titre').click();
  await see_rows('d c b a');
  await button('Trier par Date').click();
  await see_rows('c b d a');
  expect([header('title').ariaSort, header('day').ariaSort]).toEqual(['none', 'descending']);
  await button('Trier par Date').click();
  await see_rows('a d b c');
  await button('Trier par Date').click();
  await see_rows('a b c d');
  await button('Trier par Ville').click();
  await button('Trier par Titre').click({ modifiers: ['Shift'] });
  await see_rows('d b c a');
});

test('the quick search finds a column that is empty in the first row, and never a masked value', async () => {
  await render(<Host descriptors={[...FIELDS, { key: 'iban', label: 'IBAN', type: 'text', sensible: true }]} />);
  const search = page.getByRole('searchbox', { name: 'Filtrer les lignes' });
  await search.fill('BREST');
  await see_rows('b d');
  await search.fill('FR76');
  await expect.element(page.getByText('Aucune ligne ne correspond au filtre.')).toBeVisible();
});

test('Shift selects a range, rows that are gone leave the selection, and turning it off reports once', async () => {
  const [onSelectionChange, run] = [vi.fn(), vi.fn()];
  const props = {
    onSelectionChange,
    selectionActions: { label: 'Agir', actions: [{ id: 'x', label: 'Classer', run }] },
  };
  const screen = await render(<Host {...props} />);
  await box('Sélectionner Avenant').click();
  await box('Sélectionner État').click({ modifiers: ['Shift'] });
  await expect.element(box('Tout sélectionner')).toBePartiallyChecked();
  await box('Sélectionner État').click();
  await box('Sélectionner Bail').click({ modifiers: ['Shift'] });
  await box('Tout sélectionner').click();
  await screen.rerender(<Host {...props} data={ROWS.slice(0, 2)} />);
  await button('Agir').click();
  await item('Classer').click();
  expect(run.mock.calls[0]?.[0].sort()).toEqual(['a', 'b']);
  await screen.rerender(<Host {...props} selectionActions={undefined} data={ROWS.slice(0, 1)} />);
  await expect.element(page.getByText('1 sélectionné')).toBeVisible();
  await screen.rerender(<Host {...props} rowSelectionEnabled={false} />);
  expect(onSelectionChange.mock.calls.map(([list]) => list.join(''))).toEqual([
    'd',
    'bcd',
    'cd',
    'd',
    'abcd',
    'ab',
    'a',
    '',
  ]);
  expect(ids('[aria-current]')).toBe('');
});

test('a click on a row previews it, a click below the rows ends the preview, and the buttons name their row', async () => {
  const [onOpenRow, onDeleteRow] = [vi.fn(), vi.fn()];
  await render(<Host onCommitCell={undefined} onOpenRow={onOpenRow} onDeleteRow={onDeleteRow} />);
  await page.getByText('2026-03-01').click();
  await see_rows('b', '[aria-current]');
  await button('Ouvrir Bail').click({ modifiers: ['Control'] });
  await button('Supprimer Pacte').click();
  expect(onOpenRow.mock.calls).toEqual([[ROWS[2], { newTab: true }]]);
  expect(onDeleteRow.mock.calls).toEqual([[ROWS[0]]]);
  await see_rows('b', '[aria-current]');
  await userEvent.click(scroller(), { position: { x: 300, y: 300 } });
  await see_rows('', '[aria-current]');
});

test('a press selects the row under any text, a double click or Enter opens it unless a cell is edited', async () => {
  const onOpenRow = vi.fn();
  const long = { id: 'long', title: 'Bail '.repeat(80), city: 'Brest' };
  const descriptors = [{ ...FIELDS[0], editable: false, lockedReason: 'Clos.' }, FIELDS[2]] as FieldDescriptor[];
  await render(<Host data={[long, ...ROWS]} descriptors={descriptors} onOpenRow={onOpenRow} opensTabs={false} />);
  for (const [text, id] of [
    [/^Bail Bail/, 'long'],
    ['État', 'b'],
  ] as const) {
    await page.getByText(text).click();
    await see_rows(id, '[aria-current]');
  }
  expect(all('[role="dialog"]')).toEqual([]);
  expect(all('[aria-label$="nouvel onglet"]')).toEqual([]);

  await userEvent.keyboard('{Enter}');
  await page.getByText(/^Bail Bail/).dblClick();
  const opened = () => onOpenRow.mock.calls.map(([row]) => row.id);
  expect(opened()).toEqual(['b', 'long']);

  // The first click selects the row also under a text that can be edited; the next one edits it.
  for (const [text, id] of [
    ['Rennes', 'c'],
    ['Pacte', 'a'],
    ['Rennes', 'c'],
  ] as const) {
    await page.getByText(text).click();
    await see_rows(id, '[aria-current]');
  }
  expect(all('textarea')).toEqual([]);
  await page.getByText('Rennes').click();
  await page.getByRole('textbox', { name: 'Modifier Ville' }).dblClick();
  expect(opened()).toHaveLength(2);
  await userEvent.keyboard('{Escape}');
  await see_rows('c', ':focus-within');
  await userEvent.keyboard('{Enter}');
  await page.getByText('Brest').last().dblClick();
  expect(opened()).toEqual(['b', 'long', 'c', 'd']);
  expect(all('[role="dialog"]')).toEqual([]);
});

test('groups fold, and only displayed rows are reported, when their ids or statuses change', async () => {
  const uuid = (index: number) => `00000000-0000-4000-8000-00000000000${index}`;
  const data = ROWS.map((row, index) => (index === 0 ? row : { ...row, id: uuid(index) }));
  const onPageRowsChange = vi.fn();
  const props = { onPageRowsChange, groupDescriptor: FIELDS[2] };
  const screen = await render(<Host {...props} data={data} />);
  await button('Groupe Brest, 2 éléments').click();
  await see_rows(`${uuid(2)} a`);
  await screen.rerender(<Host {...props} data={data.map((row) => ({ ...row, title: 'x' }))} />);
  await screen.rerender(<Host {...props} data={data.map((row) => ({ ...row, status: 'done' }))} />);
  expect(onPageRowsChange.mock.calls.map(([list]) => list)).toEqual([[1, 3, 2].map(uuid), [uuid(2)], [uuid(2)]]);
});

test('pages follow the data, and "Tout" draws only the rows in view', async () => {
  const screen = await render(<Host data={many(120)} />);
  await button('Page suivante').click();
  await button('Page suivante').click();
  await expect.element(page.getByText('101–120 sur 120')).toBeVisible();
  await screen.rerender(<Host data={many(60)} />);
  await expect.element(page.getByText('Page 2 sur 2')).toBeVisible();

  await screen.rerender(<Host data={many(50_000)} />);
  await page.getByRole('combobox', { name: 'Lignes par page' }).click();
  await page.getByRole('option', { name: 'Tout' }).click();
  await expect.poll(() => scroller().scrollHeight).toBe(50_001 * 28);
  scroller().scrollTop = scroller().scrollHeight;
  await expect.element(page.getByText('Acte 49999')).toBeInViewport();
  expect(all('[data-slot="data-row"]').length).toBeLessThan(30);
});

test('rows that a colleague adds or removes above don’t move those in view, nor a cell that is being edited', async () => {
  const rows = many(200);
  const added = [{ id: 'new', title: 'Nouveau' }];
  const screen = await render(<Host data={rows} pageSize="all" />);
  const place_of = (id: string) => all(`[data-row-id="${id}"]`)[0]?.getBoundingClientRect().top;
  const show = (data: Row[]) => screen.rerender(<Host data={data} pageSize="all" />);

  // At the beginning what is new shows.
  await show([...added, ...rows]);
  await expect.poll(() => place_of('new')).toBeGreaterThan(0);
  await show(rows);
  await edit_title('Acte 3');
  const edited = place_of('r3');
  await show([...added, ...rows]);
  await expect.poll(() => place_of('r3')).toBe(edited);
  await userEvent.keyboard('{Escape}');

  scroller().scrollTo({ top: 1500 });
  await expect.poll(() => place_of('r70')).toBeDefined();
  const [before, scrolled] = [place_of('r70'), scroller().scrollTop];
  await show([...added, ...rows.slice(5)]);
  await expect.poll(() => scroller().scrollTop).toBeLessThan(scrolled);
  expect(place_of('r70')).toBe(before);
});

test('editing a cell draws one row again, and scrolling only the new ones', async () => {
  const drawn = new Set<unknown>();
  const cellTitleFor = (row: Row) => void drawn.add(row.id);
  await render(
    <Host
      data={many(200)}
      pageSize="all"
      descriptors={[{ key: 'title', label: 'Titre', type: 'text', cellTitleFor }]}
    />,
  );
  // The rows below the visible ones come a moment later.
  await expect.poll(() => drawn.size).toBeGreaterThan(20);
  await edit_title('Acte 3');
  drawn.clear();
  await page.getByRole('textbox').fill('Acte corrigé');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('gridcell').getByText('Acte corrigé')).toBeVisible();
  expect([...drawn]).toEqual(['r3']);

  drawn.clear();
  scroller().scrollTop = 28 * 5;
  await expect.poll(() => drawn.size).toBe(5);
});

test.each([
  ['of one height', false],
  ['measured', true],
])('among rows %s, an open editor and a refused text survive a scroll far away', async (_rows, wrapInTable) => {
  const answer = Promise.withResolvers<boolean>();
  const onCommitCell = vi.fn((_row: Row, _key: string, _value: unknown) => answer.promise);
  const descriptors: FieldDescriptor[] = [{ key: 'title', label: 'Titre', type: 'text', wrapInTable }];
  await render(<Host data={many(600)} pageSize="all" descriptors={descriptors} onCommitCell={onCommitCell} />);
  const scroll_to = (top: number, title: string) =>
    expect
      .poll(() => {
        scroller().scrollTop = top;
        return page.getByText(title, { exact: true }).query()?.getBoundingClientRect().top;
      })
      .toBeLessThan(400);

  await edit_title('Acte 3');
  await userEvent.keyboard(' bis');
  await scroll_to(100_000, 'Acte 599');
  expect(scroller().scrollHeight).toBeGreaterThanOrEqual(601 * 28);
  await userEvent.keyboard('{Enter}');
  expect(onCommitCell.mock.calls.map(([row, , value]) => [row.id, value])).toEqual([['r3', 'Acte 3 bis']]);

  answer.resolve(false);
  await scroll_to(0, 'Acte 0');
  await expect.element(page.getByRole('textbox')).toHaveValue('Acte 3 bis');
  await userEvent.keyboard('{Escape}');
  // The selected row stays too.
  await page.getByText('Acte 5', { exact: true }).click();
  await scroll_to(100_000, 'Acte 599');
  await expect.poll(() => all('[data-row-id="r3"]')).toEqual([]);
});

test('a family cell keeps a refused list, and leaving the picker tries it again', async () => {
  const onCommitCell = vi.fn().mockResolvedValueOnce(false);
  const tags: FieldDescriptor = { key: 'tags', label: 'Étiquettes', type: 'text_array', group: 'classification' };
  await render(
    <Host typeDeTable="entites" descriptors={[...FIELDS, tags]} data={many(1)} onCommitCell={onCommitCell} />,
  );
  button('Ajouter dans Classification').element().focus();
  await userEvent.keyboard('{Enter}');
  await item('Étiquettes').click();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  await userEvent.keyboard('urgent{Enter}{Tab}');
  await expect.poll(() => onCommitCell.mock.calls.length).toBe(1);
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  await userEvent.tab();
  await expect.element(button('Ajouter dans Classification')).toHaveFocus();
  expect(onCommitCell.mock.calls.map(([, , value]) => value)).toEqual([['urgent'], ['urgent']]);
});

test('rows of wrapping text take the height of their content, down to the last one', async () => {
  const data = many(300).map((row, index) => ({
    ...row,
    title: `${row.title} ${'mot '.repeat(index % 3 === 0 ? 60 : 0)}`,
  }));
  await render(
    <Host
      data={data}
      pageSize="all"
      descriptors={[{ key: 'title', label: 'Titre', type: 'text', wrapInTable: true }]}
    />,
  );
  const [tall = 0, short = 0] = all('[data-slot="data-row"]').map((row) => row.offsetHeight);
  expect(tall).toBeGreaterThan(2 * short);
  await expect
    .poll(() => {
      scroller().scrollTop = scroller().scrollHeight;
      return all('[data-row-id="r299"]')[0]?.getBoundingClientRect().bottom;
    })
    .toBeCloseTo(scroller().getBoundingClientRect().top + scroller().clientHeight, -1);
});

test('dragging an edge resizes the column and reports the last width once; a pinned column stays in place', async () => {
  const onColumnSizingChange = vi.fn();
  await render(<Host onColumnSizingChange={onColumnSizingChange} />);
  const handle = page.getByRole('separator', { name: 'Redimensionner la colonne Ville' });
  const { left, width } = handle.element().getBoundingClientRect();
  await userEvent.dragAndDrop(handle, scroller(), { targetPosition: { x: left + width / 2 + 380, y: 200 } });
  expect(onColumnSizingChange.mock.calls).toEqual([[{ city: 700 }]]);
  expect(header('city').offsetWidth).toBe(700);

  await button('Options de la colonne Date').click();
  await item('Épingler').click();
  scroller().scrollLeft = 15;
  const lefts = () => all('[data-row-id="a"] [role="gridcell"]').map((cell) => cell.getBoundingClientRect().left);
  await expect.poll(() => lefts().slice(0, 3)).toEqual([0, 320, 465]);
});

test('a column menu offers what the column allows, and under server paging neither sort, filter nor hide', async () => {
  const filterTree: FilterTree = { id: 'root', conjunction: 'and', children: [] };
  const descriptors = FIELDS.map((field) =>
    field.key === 'city' ? { ...field, sortable: false, filterable: false } : field,
  );
  const props = { descriptors, filterTree, onFilterTreeChange() {}, onHideColumn() {} };
  const entries = async (label: string) => {
    await button(`Options de la colonne ${label}`).click();
    const texts = menu_texts();
    await userEvent.keyboard('{Escape}');
    return texts;
  };
  const screen = await render(<Host {...props} />);
  expect(await entries('Titre')).toEqual(['Tri ascendant', 'Tri descendant', 'Désépingler', 'Filtrer']);
  expect(await entries('Ville')).toEqual([
    'Tri indisponible — valeurs limitées à la page affichée',
    'Filtre indisponible — valeurs limitées à la page affichée',
    'Épingler',
    'Masquer',
  ]);

  const paging = {
    pageIndex: 1,
    pageSize: 4,
    hasPrevious: true,
    hasNext: false,
    isFetching: false,
    orderLabel: 'date',
  };
  await screen.rerender(<Host {...props} serverPagination={{ ...paging, onPrevious() {}, onNext() {} }} />);
  expect(await entries('Date')).toEqual(['Tri et filtre indisponibles — ordre fixé par le serveur : date', 'Épingler']);
  expect(all('[data-slot="header-sort"], [aria-sort], [role="checkbox"], [data-slot="table-toolbar"]')).toEqual([]);
  expect(all('[data-row-id="a"]')[0]?.ariaRowIndex).toBe('6');
});

test('a column group unfolds and folds, and its toggle keeps the focus', async () => {
  await render(
    <Host column_layout={[{ column: 'title' }, { group: 'more', label: 'Détails', columns: ['city', 'day'] }]} />,
  );
  await button('Déplier Détails en colonnes').click();
  expect(all('[data-column]').map((cell) => cell.dataset.column)).toEqual(['title', 'city', 'day']);
  await expect.element(button('Replier Détails en une colonne')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(button('Déplier Détails en colonnes')).toHaveFocus();
});

test('a family cell adds a value to one member from the keyboard and takes the focus back', async () => {
  const enumValues = [{ value: 'rural', label: 'Droit rural' }];
  const descriptors: FieldDescriptor[] = [
    { key: 'title', label: 'Titre', type: 'text' },
    { key: 'area', label: 'Matière', type: 'enum', group: 'classification', enumValues },
    { key: 'tags', label: 'Étiquettes', type: 'text_array', group: 'classification' },
  ];
  await render(
    <Host typeDeTable="entites" descriptors={descriptors} data={[{ id: 'a', title: 'Bail', tags: ['signé'] }]} />,
  );
  const plus = button('Ajouter dans Classification');
  await expect.element(plus).toHaveAccessibleDescription('Ligne Bail');
  plus.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(item('Matière')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('option', { name: 'Droit rural' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('gridcell').getByText('Droit rural')).toBeVisible();
  await expect.element(plus).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(menu_texts).toEqual(['Étiquettes']);
});

test('in a long list the columns out of view are drawn when the user scrolls or tabs towards them', async () => {
  const extra = Array.from(
    { length: 9 },
    (_, index): FieldDescriptor => ({ key: `k${index}`, label: 'Note', type: 'text' }),
  );
  const props = { data: many(600), pageSize: 'all' as const, descriptors: [...FIELDS, ...extra] };
  const screen = await render(<Host {...props} />);
  const drawn = () => all('[data-row-id="r0"] [data-slot="field-cell"]').length;
  expect(drawn()).toBe(5);
  scroller().scrollLeft = 600;
  await expect.poll(drawn).toBe(7);
  // Narrower columns bring others into view without any scrolling.
  await screen.rerender(<Host {...props} columnSizing={{ k0: 120, k1: 120, k2: 120 }} />);
  expect(drawn()).toBe(9);
  box('Sélectionner Acte 0').element().focus();
  await userEvent.tab();
  await expect.poll(drawn).toBe(12);
});

test('pinned columns hide neither the focus nor, when they fill the area, the other columns', async () => {
  const sizing = { title: 600, day: 700, city: 700 };
  const screen = await render(<Host columnSizing={sizing} />);
  const edge = (key: string, side: 'left' | 'right') => header(key).getBoundingClientRect()[side];
  scroller().scrollLeft = 400;
  button('Options de la colonne Date').element().focus({ preventScroll: true });
  await userEvent.tab({ shift: true });
  expect(edge('day', 'left')).toBe(edge('title', 'right'));

  await screen.rerender(<Host columnSizing={sizing} stickyColumnCount={2} />);
  scroller().scrollLeft = 800;
  expect(edge('day', 'right')).toBe(edge('city', 'left'));
});

test('hiding a column passes the focus to the menu of the one before it', async () => {
  const onHideColumn = () => void screen.rerender(<Host descriptors={FIELDS.slice(0, 2)} />);
  const screen = await render(<Host onHideColumn={onHideColumn} />);
  await button('Options de la colonne Ville').click();
  await item('Masquer').click();
  await expect.element(button('Options de la colonne Date')).toHaveFocus();
});

test('with adaptive widths, a cell whose chip is too wide shows all its labels on focus', async () => {
  const label = 'Droit de la famille, des personnes et de leur patrimoine';
  const topic: FieldDescriptor = { key: 'topic', label: 'Thème', type: 'enum', enumValues: [{ value: 'f', label }] };
  await render(<Host largeurs_adaptatives descriptors={[topic]} data={[{ id: 'a', topic: 'f' }]} />);
  button('Options de la colonne Thème').element().focus();
  await userEvent.tab();
  await expect.element(page.getByRole('tooltip')).toHaveTextContent(label);
});

test('"Filtrer" opens a popover that takes the focus and adds its condition to the filter of the view', async () => {
  const other = { id: 'x', field: 'day', operator: 'is_empty' as const, value: null };
  const onFilterTreeChange = vi.fn();
  await render(
    <Host filterTree={{ id: 'root', conjunction: 'and', children: [other] }} onFilterTreeChange={onFilterTreeChange} />,
  );
  await button('Options de la colonne Ville').click();
  await item('Filtrer').click();
  await expect.element(page.getByRole('dialog', { name: 'Filtrer par Ville' })).toHaveFocus();
  await button('Ajouter un filtre').click();
  expect(onFilterTreeChange.mock.lastCall?.[0].children).toMatchObject([other, { field: 'city' }]);
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Options de la colonne Ville')).toHaveFocus();
});

test('values of the wrong type, markup and a huge text leave the rows and the widths usable', async () => {
  const types = ['text', 'number', 'enum', 'text_array', 'date'] as const;
  const descriptors = types.map((type): FieldDescriptor => ({ key: type, label: type, type, columnWidth: 'compact' }));
  const values = ['x'.repeat(100_000), '<img src=x>', Number.NaN, Object.create(null), [null, { a: 1 }], true];
  const data = values.map((value, index) => ({ id: index, ...Object.fromEntries(types.map((type) => [type, value])) }));
  await render(<Host descriptors={descriptors} data={data} largeurs_adaptatives />);
  await see_rows('0 1 2 3 4 5');
  expect(all('[role="grid"] img')).toEqual([]);
  expect(Math.max(...types.map((type) => header(type).offsetWidth))).toBeLessThan(3000);
});

test('the header tells when the reader that a sort relies on has failed, and the rows keep their order', async () => {
  const etat = () => ({ statut: 'echec' as const, message: 'Délai dépassé' });
  const lectureGlobale = { etat, cleDeTri: (row: Row) => String(row.title), correspond: () => true };
  await render(<Host descriptors={[{ key: 'title', label: 'Titre', type: 'text', lectureGlobale }]} />);
  expect(header('title').textContent).not.toContain('Échec');
  await button('Trier par Titre').click();
  await expect.element(page.getByTitle('Délai dépassé')).toHaveTextContent('Échec');
  await see_rows('a b c d');
});
