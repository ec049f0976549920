/*
 * Hosts the interactive table with real state, and offers the locators and readers that its tests
 * share. The table's callbacks change the host's state, which returns to the table as props; tests
 * then read the outcome from the DOM through `data-` attributes and roles. Edits live in the
 * host's copy of the rows, never in the array that was passed in.
 */
import { useState } from 'react';
import { expect } from 'vitest';
import { page } from 'vitest/browser';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { InteractiveTable } from '#renderer/core/views/table/interactive-table.tsx';
import type { InteractiveTableProps, PageSize } from '#renderer/core/views/table/types.ts';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { all } from './find-elements.ts';

export const FIELDS: FieldDescriptor[] = [
  { key: 'title', label: 'Titre', type: 'text' },
  { key: 'day', label: 'Date', type: 'date' },
  { key: 'city', label: 'Ville', type: 'text' },
];
/**
 * Ids, titles and dates sort differently: by date the dated rows run a, d, b. There are empty
 * cells, a repeated city, and a key, `iban`, that has no descriptor.
 */
export const ROWS: Row[] = [
  { id: 'a', title: 'Pacte', day: '2026-01-02', city: null, iban: 'FR76' },
  { id: 'b', title: 'État', day: '2026-03-01', city: 'Brest' },
  { id: 'c', title: 'Bail', day: null, city: 'Rennes' },
  { id: 'd', title: 'Avenant', day: '2026-02-01', city: 'Brest' },
];
/**
 * `many(2)` gives r0 "Acte 0" and r1 "Acte 1", without values for the other columns.
 */
export const many = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `r${index}`, title: `Acte ${index}` }));

/** Keeps what a host keeps; handlers are written inline, as hosts write them. */
export function Host(props: Partial<InteractiveTableProps>) {
  const [rows, set_rows] = useState(props.data ?? ROWS);
  const [given, set_given] = useState(props.data);
  // A new `data` array replaces the rows during render, before the table is drawn with old ones.
  // It also drops earlier edits, so a test that rerenders must pass the same array to keep them.
  if (given !== props.data) {
    set_given(props.data);
    set_rows(props.data ?? ROWS);
  }
  // `props.pageSize` is only the starting value; later changes to the prop are ignored.
  const [pageSize, set_size] = useState<PageSize>(props.pageSize ?? 50);
  const [pageIndex, set_index] = useState(0);
  const [pinned, set_pinned] = useState(1);
  const [active, set_active] = useState<Row | null>(null);
  // The order of the props matters. Those spread from the test replace the defaults above them, so
  // its own `onCommitCell` means that the rows no longer change. `data` and `pageSize` follow the
  // spread, so the host's state wins.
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

/**
 * Joins the row ids in document order, as in "a b c d". `state` is a selector suffix that narrows
 * the rows, for example to those with a certain attribute.
 */
export const ids = (state = '') =>
  all(`[data-slot="data-row"]${state}`)
    .map((row) => row.dataset.rowId)
    .join(' ');
/**
 * Retries until the rows match, since the table may redraw after the action that precedes the
 * check.
 */
export const see_rows = (expected: string, state = '') => expect.poll(() => ids(state)).toBe(expected);
export const box = (name: string) => page.getByRole('checkbox', { name, exact: true });
export const item = (name: string) => page.getByRole('menuitem', { name, exact: true });
/**
 * Falls back to the body so that callers always get an element; an unknown key does not fail here.
 */
export const header = (key: string) => all(`[data-column="${key}"]`)[0] ?? document.body;
export const scroller = () => all('[data-slot="grid-scroll"]')[0] ?? document.body;
export const edit_title = async (title: string) => {
  await page.getByText(title, { exact: true }).dblClick();
  // Keys typed before the editor has focus would go elsewhere.
  await expect.element(page.getByRole('textbox')).toHaveFocus();
};
export const menu_texts = () => all('[role="menuitem"]').map((element) => element.textContent);
