import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { all, button } from '#e2e/component/find-elements.ts';
import { box, FIELDS, Host, header, item, many, menu_texts, scroller, see_rows } from '#e2e/component/table-host.tsx';
import type { FieldDescriptor, FilterTree, Row } from '../model/types.ts';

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

test('the header tells when the reader that a sort relies on has failed, and the rows keep their order', async () => {
  const etat = () => ({ statut: 'echec' as const, message: 'Délai dépassé' });
  const lectureGlobale = { etat, cleDeTri: (row: Row) => String(row.title), correspond: () => true };
  await render(<Host descriptors={[{ key: 'title', label: 'Titre', type: 'text', lectureGlobale }]} />);
  expect(header('title').textContent).not.toContain('Échec');
  await button('Trier par Titre').click();
  await expect.element(page.getByTitle('Délai dépassé')).toHaveTextContent('Échec');
  await see_rows('a b c d');
});
