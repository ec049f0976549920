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
const ROWS: Row[] = ['Brest', 'Rennes', 'Nantes', 'Angers', 'Tours'].map((city, index) => ({
  id: city,
  title: index === 0 ? 'Bail commercial '.repeat(5) : `Acte ${index}`,
  city,
}));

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

const see_row = (state: string, id: string) =>
  expect.poll(() => all(`[data-slot="data-row"]${state}`).map((row) => row.dataset.rowId)).toEqual([id]);
const see_popovers = (count: number) => expect.poll(() => all('[data-side]').length).toBe(count);
const editor = page.getByRole('textbox', { name: 'Modifier Ville' });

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
  await page.getByText('Acte 4').click();
  await see_row('[aria-current]', 'Tours');
});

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
  button('Modifier Ville').first().element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(editor).toHaveFocus();
  await userEvent.keyboard('{ArrowDown}{Escape}');
  await see_row(':focus-within', 'Brest');
  await userEvent.keyboard('{F2}');
  await expect.element(editor).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await see_row(':focus-within', 'Brest');
  await userEvent.keyboard('{Enter}');
  expect(opened()).toEqual(['Brest']);

  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}');
  await see_row(':focus', 'Nantes');
  expect(all('[aria-current]')).toEqual([]);
  await page.getByText('Acte 3').click();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  await see_row('[aria-current]', 'Tours');
  await userEvent.keyboard('{Enter}');
  expect(opened()).toEqual(['Brest', 'Tours']);
});
