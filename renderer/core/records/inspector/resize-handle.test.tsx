import { Panel, PanelGroup } from 'react-resizable-panels';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { MOVES_BETWEEN_RENDERS, ResizeHandle } from './resize-handle.tsx';

/** The state updates that React holds for the component of an element. Each hook has them in a ring. */
function held_updates(element: Element): number {
  const fiber = Object.entries(element).find(([key]) => key.startsWith('__reactFiber'))?.[1];
  const updates = new Set<unknown>();
  for (let hook = fiber.return.memoizedState; hook; hook = hook.next) {
    for (let update = hook.queue?.pending; update && !updates.has(update); update = update.next) updates.add(update);
  }
  return updates.size;
}

test('moves of the pointer far from a handle do not pile up in memory', async () => {
  const screen = await render(
    <PanelGroup direction="horizontal">
      <Panel defaultSize={50} />
      <ResizeHandle label="Redimensionner" />
      <Panel defaultSize={50} />
    </PanelGroup>,
  );
  const held = () => held_updates(screen.getByRole('separator').element());
  function move(times: number) {
    for (let done = 0; done < times; done += 1) {
      document.body.dispatchEvent(new PointerEvent('pointermove', { bubbles: true, isPrimary: true, clientY: 999 }));
    }
  }

  // If this fails, the library or React has changed and the handle may no longer need its extra renders.
  await vi.waitFor(() => {
    move(1);
    expect(held()).toBeGreaterThan(2);
  }, 60_000);
  move(MOVES_BETWEEN_RENDERS);
  await expect.poll(held).toBeLessThan(MOVES_BETWEEN_RENDERS);
});
