/*
 * Drives `start_pointer_reorder` with real mouse input sent through the browser's debugging
 * protocol. `SortableList` holds the order in state, and its `place` callback rewrites it while
 * the drag is running, so the expected order can be read from the list's text between two moves.
 * `mouse_over` fixes its coordinates once, at the start, and expresses every later position as a
 * number of rows from there.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { start_pointer_reorder } from './pointer-reorder.ts';
import { ReorderGrip } from './reorder-grip.tsx';

const ROW_HEIGHT = 24;

function SortableList({ exclude }: { exclude: string }) {
  const [keys, set_keys] = useState(['fixed', 'a', 'b', 'c', 'd']);
  const place = (key: string, target: string, before: boolean) =>
    set_keys((current) => {
      const others = current.filter((other) => other !== key);
      // `target` must differ from `key`, which is already filtered out here. Placing "a" after "c"
      // in fixed a b c d: the others are fixed b c d, "c" is at 2, so "a" goes in at 3. Repeating
      // it gives the same order.
      others.splice(others.indexOf(target) + (before ? 0 : 1), 0, key);
      return others;
    });
  return (
    <ul aria-label="Colonnes">
      {keys.map((key) => (
        <li key={key} data-sort-key={key} style={{ height: ROW_HEIGHT }}>
          <ReorderGrip
            aria-label={`Déplacer ${key}`}
            onPointerDown={(event) => start_pointer_reorder(event, { key, datasetKey: 'sortKey', exclude, place })}
          />{' '}
          {key}
        </li>
      ))}
    </ul>
  );
}

/** The real mouse over the page; the runner may show the test's frame at another scale. */
function mouse_over(element: Element) {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, window.innerWidth);
  // Element boxes are in the frame's own pixels, while the mouse events are in those of the outer
  // page.
  const scale = frame.width / window.innerWidth;
  const { x, y, width, height } = element.getBoundingClientRect();
  const send = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', rows: number, buttons: number) =>
    cdp().send('Input.dispatchMouseEvent', {
      type,
      x: frame.x + (x + width / 2) * scale,
      y: frame.y + (y + height / 2 + rows * ROW_HEIGHT) * scale,
      button: 'left',
      buttons,
      clickCount: 1,
    });
  return {
    press: () => send('mousePressed', 0, 1),
    release: (rows: number) => send('mouseReleased', rows, 0),
    move: async (from: number, to: number, buttons = 1) => {
      const step = to > from ? 0.25 : -0.25;
      // The distance has to be a multiple of 0.25, or `rows !== to` stays true and the loop
      // doesn't end.
      for (let rows = from; rows !== to; rows += step) await send('mouseMoved', rows + step, buttons);
    },
  };
}

test('a row follows the pointer down and up the list, never past the excluded row', async () => {
  const screen = await render(<SortableList exclude="fixed" />);
  const order = () => screen.getByRole('list').element().textContent?.trim().split(/\s+/).join(' ');
  const mouse = mouse_over(screen.getByLabelText('Déplacer a').element());

  await mouse.press();
  await mouse.move(0, 3.5);
  await expect.poll(order).toBe('fixed b c d a');
  // Row -1 is the excluded one: it gives no placement, so "a" stays just below it.
  await mouse.move(3.5, -1);
  await expect.poll(order).toBe('fixed a b c d');
  await mouse.move(-1, 1.25);
  await expect.poll(order).toBe('fixed b a c d');
  expect(getSelection()?.toString()).toBe('');

  await mouse.release(1.25);
  await mouse.move(1.25, 3, 0);
  // The button counts as held again but nothing was pressed on the grip, so the listeners must be
  // gone for the order to hold.
  await mouse.move(3, 0, 1);
  expect(order()).toBe('fixed b a c d');
});
