/*
 * Drives the whole table in a real browser to check what presses, double clicks and keys do to its
 * rows: select, edit, open, move the focus. Most tests draw `Table` over the five `ROWS`, act
 * through the pointer or the keyboard, then poll the DOM, because selection, focus and popovers
 * settle after the event. Several tests change the data in the middle of a gesture or an edit, as
 * another user's write would, and check that the row concerned stays the same one.
 */
import { type ReactElement, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { all, button } from '#e2e/component/find-elements.ts';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import type { FieldDescriptor, Row } from '../model/types.ts';
import { InteractiveTable } from './interactive-table.tsx';
import type { InteractiveTableProps } from './types.ts';

const FIELDS: FieldDescriptor[] = [
  { key: 'title', label: 'Titre', type: 'text', editable: false },
  { key: 'city', label: 'Ville', type: 'text' },
];
/**
 * The city doubles as the id, so expected ids read as names. Brest alone has a title too long for
 * its cell; the others are found by "Acte 1" to "Acte 4".
 */
const ROWS: Row[] = ['Brest', 'Rennes', 'Nantes', 'Angers', 'Tours'].map((city, index) => ({
  id: city,
  title: index === 0 ? 'Bail commercial '.repeat(5) : `Acte ${index}`,
  city,
}));

/**
 * The box has a fixed size, so that long lists scroll and long titles are cut. `props` come last
 * and can replace any default.
 */
const Table = (props: Partial<InteractiveTableProps>) => (
  <Tooltip.Provider>
    <div style={{ height: 400, width: 700 }}>
      <InteractiveTable
        descriptors={FIELDS}
        data={ROWS}
        getRowId={({ id }) => String(id)}
        onCommitCell={() => true}
        {...props}
      />
    </div>
  </Tooltip.Provider>
);

/**
 * Comparing the whole list also proves that no second row is in that state.
 */
const see_row = (state: string, id: string) =>
  expect.poll(() => all(`[data-slot="data-row"]${state}`).map((row) => row.dataset.rowId)).toEqual([id]);
/**
 * Counts the editor of a city and the full text of a title alike, as both are placed popovers.
 */
const see_popovers = (count: number) => expect.poll(() => all('[data-side]').length).toBe(count);
/**
 * A locator looks the field up anew at each use, so it serves every test and every reopening.
 */
const editor = page.getByRole('textbox', { name: 'Modifier Ville' });

// Brest is pressed on its title, which can't be edited, Rennes on its city, which can. Either way
// the first press opens nothing and the second opens one popover.
test('without any preview too, a click selects its row, and only the next one edits a text or shows the whole of it', async () => {
  await render(<Table />);
  for (const [text, id] of [
    [/^Bail/, 'Brest'],
    ['Rennes', 'Rennes'],
  ] as const) {
    await page.getByText(text).click();
    await see_row('[aria-current]', id);
    expect(all('[data-side]')).toEqual([]);
    await page.getByText(text).click();
    await see_popovers(1);
    // A press on another row closes the popover and already selects that row.
    await page.getByText('Acte 4').click();
    await see_row('[aria-current]', 'Tours');
    await see_popovers(0);
  }
  // Tours is already selected here. With no preview to close, a further press must not take the
  // selection back.
  await page.getByText('Acte 4').click();
  await see_row('[aria-current]', 'Tours');
});

// Nantes lies two rows below Brest. The press selects it only if the open editor doesn't cover it.
test('the editor of a short text leaves the second row below in view', async () => {
  await render(<Table />);
  await page.getByText('Brest').click();
  await page.getByText('Brest').click();
  await expect.element(editor).toHaveFocus();
  await page.getByText('Nantes').click();
  await see_row('[aria-current]', 'Nantes');
});

test('after an edit Enter opens the row and F2 edits again; the arrows move from row to row, with the selection', async () => {
  const onOpenRow = vi.fn();
  await render(<Table onOpenRow={onOpenRow} />);
  const opened = () => onOpenRow.mock.calls.map(([row]) => row.id);
  // Enter on this button opens the editor; the list of opened rows further down proves that it
  // didn't open the row as well.
  button('Modifier Ville').first().element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(editor).toHaveFocus();
  // The arrow belongs to the text field while editing, so the focus must still be in Brest after
  // Escape.
  await userEvent.keyboard('{ArrowDown}{Escape}');
  await see_row(':focus-within', 'Brest');
  await userEvent.keyboard('{F2}');
  await expect.element(editor).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await see_row(':focus-within', 'Brest');
  await userEvent.keyboard('{Enter}');
  expect(opened()).toEqual(['Brest']);

  // Nothing lies above Brest, so the first arrow stays there; the next two lead to Rennes and
  // Nantes. No row was selected before, and arrows alone must not begin a selection.
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}');
  await see_row(':focus', 'Nantes');
  expect(all('[aria-current]')).toEqual([]);
  await page.getByText('Acte 3').click();
  await userEvent.keyboard('{F2}');
  await expect.element(editor).toHaveValue('Angers');
  await userEvent.keyboard('{Escape}');
  // Angers is now selected, so the selection follows the focus to Tours. The second arrow finds no
  // further row and stays.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  await see_row('[aria-current]', 'Tours');
  await userEvent.keyboard('{Enter}');
  expect(opened()).toEqual(['Brest', 'Tours']);
});

test('a row that a colleague deletes during an edit stays until the typed text is saved or given up', async () => {
  // Resolving to false stands for a refused write.
  const onCommitCell = vi.fn().mockResolvedValue(false);
  const { rerender } = await render(<Table onCommitCell={onCommitCell} />);
  button('Modifier Ville').nth(1).element().focus();
  await userEvent.keyboard('{Enter}');
  await editor.fill('Saint-Malo');
  await rerender(<Table onCommitCell={onCommitCell} data={ROWS.filter(({ id }) => id !== 'Rennes')} />);
  await expect.element(editor).toHaveValue('Saint-Malo');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => onCommitCell.mock.calls).toEqual([[ROWS[1], 'city', 'Saint-Malo']]);
  // Refused, the text is offered again.
  await expect.element(editor).toHaveValue('Saint-Malo');
  // Rennes is kept in its old second place, not moved to an end, although the data no longer holds
  // it.
  expect(all('[data-slot="data-row"]').map((row) => row.dataset.rowId)).toEqual(ROWS.map(({ id }) => id));
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => all('[data-row-id="Rennes"]')).toEqual([]);
});

test('a row stays on its page while it is edited, whatever a colleague adds above it', async () => {
  const acts = (first: number, count: number): Row[] =>
    Array.from({ length: count }, (_, index) => ({ id: `r${first + index}`, title: 'Acte', city: `${first + index}` }));
  const paging = { pageSize: 50 as const, onPageSizeChange: vi.fn(), onPageIndexChange: vi.fn() };
  const paged = { ...paging, renderAllRows: true };
  // r149 is the last of the 50 rows on this page. It is looked up without scrolling, hence
  // `renderAllRows`.
  const { rerender } = await render(<Table {...paged} data={acts(100, 50)} />);
  all('[data-row-id="r149"] [data-slot="field-edit-trigger"]')[0]?.focus();
  await userEvent.keyboard('{Enter}');
  await editor.fill('Saint-Malo');
  // Ten rows above push r149 from index 49 to 59, which belongs to the second page. The edit holds
  // it on the first, and giving up lets it go.
  await rerender(<Table {...paged} data={[...acts(90, 10), ...acts(100, 50)]} />);
  await expect.element(editor).toHaveValue('Saint-Malo');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => all('[data-row-id="r149"]')).toEqual([]);
});

test('the heading of a group counts all its rows, also those of other pages', async () => {
  const groupSpecs = FIELDS.slice(0, 1).map((descriptor) => ({ descriptor, grain: 'month' as const, interval: null }));
  // Every third of 300 rows makes 100 "Bail", twice what a page of 50 could hold, so the heading
  // can't be counting the page. `LONG_LIST` is declared further down, which works because the test
  // runs after the module has loaded.
  const data = LONG_LIST.map((row, index) => ({ ...row, title: index % 3 === 0 ? 'Bail' : 'Vente' }));
  const paged = { pageSize: 50 as const, onPageSizeChange: vi.fn(), onPageIndexChange: vi.fn() };
  await render(<Table {...paged} data={data} groupSpecs={groupSpecs} />);
  await expect.element(button('Groupe Bail, 100 éléments')).toBeVisible();
});

test('a row whose refused text was left stays if it had gone before, and leaves if the user now deletes it', async () => {
  const onCommitCell = vi.fn().mockResolvedValue(false);
  const { rerender } = await render(<Table onCommitCell={onCommitCell} />);
  const show = (...ids: string[]) =>
    rerender(<Table onCommitCell={onCommitCell} data={ROWS.filter(({ id }) => ids.includes(String(id)))} />);
  async function leave_refused(id: string, while_typing?: () => Promise<void>) {
    const row = `[data-row-id="${id}"]`;
    all(`${row} [data-slot="field-edit-trigger"]`)[0]?.focus();
    await userEvent.keyboard('{Enter}');
    await editor.fill('Saint-Malo');
    // Runs between typing and saving, so a row can vanish from the data while its editor is open.
    await while_typing?.();
    // Refused once, the text is offered again.
    await userEvent.keyboard('{Enter}');
    await expect.element(editor).toHaveAttribute('aria-invalid', 'true');
    // The second Enter leaves the refused text behind; the button's description is the sign that
    // the cell still reports it.
    await userEvent.keyboard('{Enter}');
    await expect.poll(() => all(`${row} [data-slot="field-edit-trigger"][aria-description]`)).toHaveLength(1);
  }
  // Rennes goes during its own edit. Nantes is refused while still in the data and deleted only
  // afterwards, so of the two only Rennes remains.
  await leave_refused('Rennes', () => show('Brest', 'Nantes', 'Tours'));
  await leave_refused('Nantes');
  await show('Brest', 'Tours');
  await expect
    .poll(() => all('[data-slot="data-row"]').map((row) => row.dataset.rowId))
    .toEqual(['Brest', 'Rennes', 'Tours']);
});

const BY_CITY = [{ key: 'city', desc: false }];

function SortedTable({ onOpenRow }: Pick<InteractiveTableProps, 'onOpenRow'>) {
  const [rows, set_rows] = useState(ROWS);
  // As a saved edit does, the change arrives just after the press that ended the edit.
  const save = (changed: Row, key: string, value: unknown) => {
    // Only the city changes, never the id: the row renamed to Vannes is still found as 'Angers'.
    setTimeout(() => set_rows((all) => all.map((row) => (row.id === changed.id ? { ...row, [key]: value } : row))));
    return true;
  };
  return <Table data={rows} sorts={BY_CITY} onCommitCell={save} onOpenRow={onOpenRow} />;
}

test('rows that move under a press change neither the row that it selects nor the one that a double click opens', async () => {
  const onOpenRow = vi.fn();
  await render(<SortedTable onOpenRow={onOpenRow} />);
  // The first press selects, the second edits. The typed text is left unsaved, so that the
  // caller's next press ends the edit and sets the rows moving.
  const rename_first = async (from: string, to: string) => {
    await page.getByText(from).click();
    await page.getByText(from).click();
    await editor.fill(to);
  };
  await rename_first('Angers', 'Vannes');
  // Holding the button for 100 ms lets the new order arrive before the release. Angers leaves the
  // top for the end, so Nantes moves from third to second under the pointer.
  await page.getByText('Acte 2').click({ delay: 100 });
  await see_row('[aria-current]', 'Nantes');
  await rename_first('Brest', 'Zuydcoote');
  // Brest now leaves the top in the same way; Rennes, where the double click began, must be the
  // row that opens.
  await page.getByText('Acte 1').dblClick({ delay: 100 });
  await expect.poll(() => onOpenRow.mock.calls.map(([row]) => row.id)).toEqual(['Rennes']);
});

const LONG_LIST = Array.from({ length: 300 }, (_, index) => ({
  id: `r${index}`,
  title: `Acte ${index}`,
  city: 'Brest',
}));

function Chosen() {
  // The button changes only the id: null, then r195, then r2. The page turns only if the table
  // itself asks for it through `onPageIndexChange`.
  const [[activeRowId, pageIndex], set_state] = useState<[string | null, number]>([null, 0]);
  const turn = (index: number) => set_state(([id]) => [id, index]);
  const paging = { pageIndex, onPageIndexChange: turn, onPageSizeChange: vi.fn() };
  return (
    <>
      <button type="button" onClick={() => set_state(([id, index]) => [id ? 'r2' : 'r195', index])}>
        Suivant
      </button>
      <Table data={LONG_LIST} activeRowId={activeRowId} onActiveRowChange={vi.fn()} {...paging} />
    </>
  );
}

test('a row that is chosen outside the table comes into view, from another page too', async () => {
  await render(<Chosen />);
  for (const title of ['Acte 195', 'Acte 2']) {
    await button('Suivant').click();
    await expect.element(page.getByText(title, { exact: true })).toBeInViewport();
  }
});

// Both cases end on r2, which shows that the first arrow only scrolls back: had it moved the
// focus, down twice would reach r3, and up then down would end on r1.
test.each([
  ['selected', '[aria-current]', '{ArrowDown}', () => page.getByText('Acte 1', { exact: true }).click()],
  ['focused', ':focus-within', '{ArrowUp}', async () => (all('[data-row-id="r1"]')[0] as HTMLElement).focus()],
])(
  'the %s row keeps the focus when it is scrolled out of view, and the arrows go on from it',
  async (_, state, first_arrow, reach) => {
    await render(<Table data={LONG_LIST} pageSize="all" />);
    await expect.element(page.getByText('Acte 1', { exact: true })).toBeVisible();
    await reach();
    all('[data-slot="grid-scroll"]')[0]?.scrollTo({ top: 5000 });
    await expect.element(page.getByText('Acte 185', { exact: true })).toBeVisible();
    // r1 must stay in the document though it is far out of view, or the browser would drop the
    // focus.
    await see_row(':focus-within', 'r1');
    await userEvent.keyboard(first_arrow);
    await expect.element(page.getByText('Acte 2', { exact: true })).toBeVisible();
    await userEvent.keyboard('{ArrowDown}');
    await see_row(state, 'r2');
  },
);

/** Adds nothing, and ends some time after it was asked to, as a write does. */
function SlowPanel({ anchor, close }: { anchor: ReactElement; close: () => void }) {
  // The panel takes the focus as soon as it is drawn, and closes 50 ms after the click. The focus
  // therefore has to be given back long after the key press.
  return (
    <>
      {anchor}
      <button type="button" ref={(panel) => panel?.focus()} onClick={() => setTimeout(close, 50)}>
        Relier
      </button>
    </>
  );
}

test('after a relation was written, the focus is back in its row', async () => {
  const ajoutRelation = {
    monter: (anchor: ReactElement, close: () => void) => <SlowPanel anchor={anchor} close={close} />,
  };
  // The rows hold no value for this key; the column is there for its add button.
  const matters: FieldDescriptor = { key: 'matters', label: 'Dossiers', type: 'text_array', ajoutRelation };
  await render(<Table descriptors={[...FIELDS, matters]} onOpenRow={vi.fn()} />);
  button('Ajouter à Dossiers').nth(1).element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(button('Relier')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await see_row(':focus-within', 'Rennes');
});
