/*
 * Renders the table through `Host` in a real browser, works it with clicks, keys and scrolling as
 * a user would, and reads the outcome from the DOM or from mocked callbacks. Rows are told apart
 * by id: `see_rows` gets the expected ids in displayed order, optionally narrowed by a selector
 * such as `[aria-current]` for the previewed row. `rerender` stands for data or props that change
 * while the table stays mounted, so sorting, selection, scroll position and open editors have to
 * survive it. Results that arrive after layout, measuring or a promise are polled. Expected pixel
 * heights rest on lines of 28 px, the header included.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { all, button } from '#e2e/component/find-elements.ts';
import {
  box,
  edit_title,
  FIELDS,
  Host,
  header,
  ids,
  item,
  many,
  menu_texts,
  ROWS,
  scroller,
  see_rows,
} from '#e2e/component/table-host.tsx';
import type { FieldDescriptor, Row } from '../model/types.ts';

// Ids are expected in title order d, c, b, a (Avenant, Bail, État, Pacte), so É has to sort as an
// E and not after P. The third click on the same header takes the sort off and brings back the
// order of the data.
test('a header cycles through its sorts, dates newest first, and Shift adds a key', async () => {
  await render(<Host />);
  await button('Trier par Titre').click();
  await see_rows('d c b a');
  await button('Trier par Date').click();
  await see_rows('c b d a');
  // A click without Shift replaces the earlier sort, so the title header has to report `none`
  // again.
  expect([header('title').ariaSort, header('day').ariaSort]).toEqual(['none', 'descending']);
  await button('Trier par Date').click();
  await see_rows('a d b c');
  await button('Trier par Date').click();
  await see_rows('a b c d');
  await button('Trier par Ville').click();
  // City stays the first key and title only orders equal cities: d (Avenant) comes before b (État)
  // within Brest, then c in Rennes, then a.
  await button('Trier par Titre').click({ modifiers: ['Shift'] });
  await see_rows('d b c a');
});

// The capitals in BREST have to match the stored Brest. The IBAN column is shown in the table, yet
// typing the start of its value must leave no row.
test('the quick search finds a column that is empty in the first row, and never a masked value', async () => {
  await render(<Host descriptors={[...FIELDS, { key: 'iban', label: 'IBAN', type: 'text', sensible: true }]} />);
  const search = page.getByRole('searchbox', { name: 'Filtrer les lignes' });
  await search.fill('BREST');
  await see_rows('b d');
  await search.fill('FR76');
  await expect.element(page.getByText('Aucune ligne ne correspond au filtre.')).toBeVisible();
});

// The expected list at the end is the whole history of reports, one string of ids per change. A
// report too many, such as one on a rerender that changes nothing, fails the test as surely as a
// missing one.
test('Shift selects a range, rows that are gone leave the selection, and turning it off reports once', async () => {
  const [onSelectionChange, run] = [vi.fn(), vi.fn()];
  const props = {
    onSelectionChange,
    selectionActions: { label: 'Agir', actions: [{ id: 'x', label: 'Classer', run }] },
  };
  const screen = await render(<Host {...props} />);
  await box('Sélectionner Avenant').click();
  // The range runs from the last clicked box, d, up to b, and gives b, c, d. With three of four
  // rows checked, the box for all is only partially checked.
  await box('Sélectionner État').click({ modifiers: ['Shift'] });
  await expect.element(box('Tout sélectionner')).toBePartiallyChecked();
  await box('Sélectionner État').click();
  // Shift copies what the last plain click did. That click took b out, so the range from b to c is
  // taken out too and only d is left.
  await box('Sélectionner Bail').click({ modifiers: ['Shift'] });
  await box('Tout sélectionner').click();
  // Only a and b remain in the data, so c and d have to drop out of the selection before the
  // action runs on it.
  await screen.rerender(<Host {...props} data={ROWS.slice(0, 2)} />);
  await button('Agir').click();
  await item('Classer').click();
  // Sorted first, because the order in which the ids reach the action is not part of what is
  // tested.
  expect(run.mock.calls[0]?.[0].sort()).toEqual(['a', 'b']);
  await screen.rerender(<Host {...props} selectionActions={undefined} data={ROWS.slice(0, 1)} />);
  await expect.element(page.getByText('1 sélectionné')).toBeVisible();
  // Turning selection off has to empty it with a single report, the last empty string below.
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
  // Ticking boxes must not preview a row: selection and preview are separate states.
  expect(ids('[aria-current]')).toBe('');
});

// Without `onCommitCell` no cell can be edited, so a click on a cell has nothing to do but preview
// its row.
test('a click on a row previews it, a click below the rows ends the preview, and the buttons name their row', async () => {
  const [onOpenRow, onDeleteRow] = [vi.fn(), vi.fn()];
  await render(<Host onCommitCell={undefined} onOpenRow={onOpenRow} onDeleteRow={onDeleteRow} />);
  await page.getByText('2026-03-01').click();
  await see_rows('b', '[aria-current]');
  await button('Ouvrir Bail').click({ modifiers: ['Control'] });
  await button('Supprimer Pacte').click();
  // Control asks for a new tab. The button hands over the record of its own row, c, although b is
  // the previewed one, and b stays previewed after both buttons.
  expect(onOpenRow.mock.calls).toEqual([[ROWS[2], { newTab: true }]]);
  expect(onDeleteRow.mock.calls).toEqual([[ROWS[0]]]);
  await see_rows('b', '[aria-current]');
  // The header and four rows of 28 px end at 140 px, so a click at a height of 300 px lands in the
  // empty part of the area.
  await userEvent.click(scroller(), { position: { x: 300, y: 300 } });
  await see_rows('', '[aria-current]');
});

// The title is locked and the city can be edited, so both kinds of text are pressed. The long
// title has 400 characters, more than its cell shows.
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
  // A press on a locked text selects the row and must not open a dialog, for instance with the
  // reason for the lock.
  expect(all('[role="dialog"]')).toEqual([]);
  expect(all('[aria-label$="nouvel onglet"]')).toEqual([]);

  // Enter acts on the row selected last, b, without a click in between.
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
  // Each press in the loop went to a row that was not the selected one, so none of them may have
  // opened an editor, even on the second visit to c.
  expect(all('textarea')).toEqual([]);
  await page.getByText('Rennes').click();
  // A double click inside the editor selects a word there. It must not reach the row and open the
  // record, so the count stays at two.
  await page.getByRole('textbox', { name: 'Modifier Ville' }).dblClick();
  expect(opened()).toHaveLength(2);
  await userEvent.keyboard('{Escape}');
  // Escape has to give the focus back to the row, or the Enter that follows would have nothing to
  // open.
  await see_rows('c', ':focus-within');
  await userEvent.keyboard('{Enter}');
  // Brest stands in the long row, in b and in d, so the last one belongs to d. Its city can be
  // edited, yet a double click opens the record.
  await page.getByText('Brest').last().dblClick();
  expect(opened()).toEqual(['b', 'long', 'c', 'd']);
  expect(all('[role="dialog"]')).toEqual([]);
});

// Row a keeps its short id while the others get UUIDs. It stays on screen but is missing from the
// reports, which only carry UUIDs.
test('groups fold, and only displayed rows are reported, when their ids or statuses change', async () => {
  const uuid = (index: number) => `00000000-0000-4000-8000-00000000000${index}`;
  const data = ROWS.map((row, index) => (index === 0 ? row : { ...row, id: uuid(index) }));
  const onPageRowsChange = vi.fn();
  const props = { onPageRowsChange, groupDescriptor: FIELDS[2] };
  const screen = await render(<Host {...props} data={data} />);
  await button('Groupe Brest, 2 éléments').click();
  await see_rows(`${uuid(2)} a`);
  // New titles leave the displayed ids and statuses as they were, so this rerender must not
  // report. New statuses must, although the ids are the same, hence the repeated last entry.
  await screen.rerender(<Host {...props} data={data.map((row) => ({ ...row, title: 'x' }))} />);
  await screen.rerender(<Host {...props} data={data.map((row) => ({ ...row, status: 'done' }))} />);
  expect(onPageRowsChange.mock.calls.map(([list]) => list)).toEqual([[1, 3, 2].map(uuid), [uuid(2)], [uuid(2)]]);
});

// With 50 rows a page, 120 rows make three pages and the third starts at 101. When the data
// shrinks to 60 rows, the third page is gone and the table has to fall back to the second.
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
  // The scroll height counts all 50,000 rows and the header, 1,400,028 px, although only a few
  // rows are in the document.
  await expect.poll(() => scroller().scrollHeight).toBe(50_001 * 28);
  scroller().scrollTop = scroller().scrollHeight;
  await expect.element(page.getByText('Acte 49999')).toBeInViewport();
  expect(all('[data-slot="data-row"]').length).toBeLessThan(30);
});

test('rows that a colleague adds or removes above don’t move those in view, nor a cell that is being edited', async () => {
  const rows = many(200);
  const added = [{ id: 'new', title: 'Nouveau' }];
  const screen = await render(<Host data={rows} pageSize="all" />);
  // Position on the screen, not within the list, since that is what the user sees move. It is
  // undefined while the row is not drawn.
  const place_of = (id: string) => all(`[data-row-id="${id}"]`)[0]?.getBoundingClientRect().top;
  const show = (data: Row[]) => screen.rerender(<Host data={data} pageSize="all" />);

  // At the beginning what is new shows.
  await show([...added, ...rows]);
  await expect.poll(() => place_of('new')).toBeGreaterThan(0);
  await show(rows);
  // The table is still at the top here, where a new row would normally push the others down. The
  // open editor alone has to keep r3 in place.
  await edit_title('Acte 3');
  const edited = place_of('r3');
  await show([...added, ...rows]);
  await expect.poll(() => place_of('r3')).toBe(edited);
  await userEvent.keyboard('{Escape}');

  scroller().scrollTo({ top: 1500 });
  await expect.poll(() => place_of('r70')).toBeDefined();
  const [before, scrolled] = [place_of('r70'), scroller().scrollTop];
  // The new row was there already, so this change takes out r0 to r4 above the view. That is 5 ×
  // 28 = 140 px less, and the scroll position has to drop by as much for r70 to stay put.
  await show([...added, ...rows.slice(5)]);
  await expect.poll(() => scroller().scrollTop).toBeLessThan(scrolled);
  expect(place_of('r70')).toBe(before);
});

test('editing a cell draws one row again, and scrolling only the new ones', async () => {
  const drawn = new Set<unknown>();
  // The table asks for a cell's title while it draws the cell, which makes this a probe for
  // rendering. A set tells which rows were drawn, not how often.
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
  // Cleared after the editor is open, so that only the drawing caused by the commit counts.
  drawn.clear();
  await page.getByRole('textbox').fill('Acte corrigé');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('gridcell').getByText('Acte corrigé')).toBeVisible();
  expect([...drawn]).toEqual(['r3']);

  drawn.clear();
  // At the top there are no rows above to drop or add, so moving down by five lines brings in
  // exactly five rows at the lower end.
  scroller().scrollTop = 28 * 5;
  await expect.poll(() => drawn.size).toBe(5);
});

// Rows of one height and measured rows are windowed by different code, and both have to keep the
// edited row in the document while it is far out of view.
test.each([
  ['of one height', false],
  ['measured', true],
])('among rows %s, an open editor and a refused text survive a scroll far away', async (_rows, wrapInTable) => {
  // The promise stays open until the test settles it, so the refusal arrives while the edited row
  // is scrolled away.
  const answer = Promise.withResolvers<boolean>();
  const onCommitCell = vi.fn((_row: Row, _key: string, _value: unknown) => answer.promise);
  const descriptors: FieldDescriptor[] = [{ key: 'title', label: 'Titre', type: 'text', wrapInTable }];
  await render(<Host data={many(600)} pageSize="all" descriptors={descriptors} onCommitCell={onCommitCell} />);
  const scroll_to = (top: number, title: string) =>
    expect
      .poll(() => {
        // Set again on each attempt: measured rows change the total height as they are drawn, so
        // one jump may stop short. The browser cuts 100,000 down to the end of the list.
        scroller().scrollTop = top;
        return page.getByText(title, { exact: true }).query()?.getBoundingClientRect().top;
      })
      .toBeLessThan(400);

  await edit_title('Acte 3');
  await userEvent.keyboard(' bis');
  await scroll_to(100_000, 'Acte 599');
  expect(scroller().scrollHeight).toBeGreaterThanOrEqual(601 * 28);
  // The editor's row is far outside the view, but it must still hold the focus to receive this
  // key.
  await userEvent.keyboard('{Enter}');
  expect(onCommitCell.mock.calls.map(([row, , value]) => [row.id, value])).toEqual([['r3', 'Acte 3 bis']]);

  answer.resolve(false);
  await scroll_to(0, 'Acte 0');
  await expect.element(page.getByRole('textbox')).toHaveValue('Acte 3 bis');
  await userEvent.keyboard('{Escape}');
  // The selected row stays too.
  await page.getByText('Acte 5', { exact: true }).click();
  await scroll_to(100_000, 'Acte 599');
  // With its editor closed, r3 has no reason left to stay and has to leave the document like other
  // rows out of view.
  await expect.poll(() => all('[data-row-id="r3"]')).toEqual([]);
});

test('a family cell keeps a refused list, and leaving the picker tries it again', async () => {
  // Only the first answer is a refusal. Later calls resolve to nothing, which counts as accepted.
  const onCommitCell = vi.fn().mockResolvedValueOnce(false);
  const tags: FieldDescriptor = { key: 'tags', label: 'Étiquettes', type: 'text_array', group: 'classification' };
  await render(
    <Host typeDeTable="entites" descriptors={[...FIELDS, tags]} data={many(1)} onCommitCell={onCommitCell} />,
  );
  button('Ajouter dans Classification').element().focus();
  await userEvent.keyboard('{Enter}');
  await item('Étiquettes').click();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // Enter adds the tag to the list in the picker, and Tab leaves the picker, which is what
  // commits. After the refusal the focus has to be back in the text box with the list intact.
  await userEvent.keyboard('urgent{Enter}{Tab}');
  await expect.poll(() => onCommitCell.mock.calls.length).toBe(1);
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  await userEvent.tab();
  await expect.element(button('Ajouter dans Classification')).toHaveFocus();
  expect(onCommitCell.mock.calls.map(([, , value]) => value)).toEqual([['urgent'], ['urgent']]);
});

// One row in three has a long text, so the first drawn row is tall and the second is short.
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
      // The height of undrawn rows is an estimate that changes as they are measured, so the end
      // has to be sought anew on each attempt. A precision of -1 allows a difference below 5 px.
      scroller().scrollTop = scroller().scrollHeight;
      return all('[data-row-id="r299"]')[0]?.getBoundingClientRect().bottom;
    })
    .toBeCloseTo(scroller().getBoundingClientRect().top + scroller().clientHeight, -1);
});

// The whole path runs on the keyboard, so the focus is checked at each step: menu, list of
// options, then back on the button.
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
  // The button has the same name in each row, so its description has to tell which row it belongs
  // to.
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
  // The enum holds one value and leaves the menu once it is set. The list of tags is still offered
  // although it had one from the start.
  await expect.poll(menu_texts).toEqual(['Étiquettes']);
});

test('values of the wrong type, markup and a huge text leave the rows and the widths usable', async () => {
  const types = ['text', 'number', 'enum', 'text_array', 'date'] as const;
  const descriptors = types.map((type): FieldDescriptor => ({ key: type, label: type, type, columnWidth: 'compact' }));
  // `Object.create(null)` has no `toString`, so turning it into a string throws. One such value
  // must not take the whole table down.
  const values = ['x'.repeat(100_000), '<img src=x>', Number.NaN, Object.create(null), [null, { a: 1 }], true];
  // Each value goes into all five columns, so each type meets the values that don't fit it. The
  // ids are numbers here, and 0 has to work as one.
  const data = values.map((value, index) => ({ id: index, ...Object.fromEntries(types.map((type) => [type, value])) }));
  await render(<Host descriptors={descriptors} data={data} largeurs_adaptatives />);
  await see_rows('0 1 2 3 4 5');
  // Markup has to show as text and not become an element.
  expect(all('[role="grid"] img')).toEqual([]);
  expect(Math.max(...types.map((type) => header(type).offsetWidth))).toBeLessThan(3000);
});
