import { type ReactNode, useState } from 'react';
import { cdp, type Locator, page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AppProviders } from '#renderer/app/root/providers.tsx';
import { AnnouncerContext, useAnnouncer } from '#renderer/ui/announcer.ts';

type Draw<Value> = (value: Value, change: (value: Value) => void, announce: (text: string) => void) => ReactNode;

/** Renders a controlled editor, and records its current value and everything that it announces. */
export async function render_controlled<Value>(initial: Value, draw: Draw<Value>) {
  const announced: string[] = [];
  const state = { value: initial, announced };
  const announce = (text: string) => void announced.push(text);

  await render(
    <AppProviders>
      <AnnouncerContext value={announce}>
        <Owner state={state} draw={draw} />
      </AnnouncerContext>
    </AppProviders>,
  );
  return state;
}

function Owner<Value>({ state, draw }: { state: { value: Value }; draw: Draw<Value> }) {
  const [value, set_value] = useState(state.value);
  const change = (next: Value) => {
    state.value = next;
    set_value(next);
  };
  return draw(value, change, useAnnouncer());
}

/** Opens a menu and chooses one of its single choices. */
export async function choose(trigger: Locator, name: string | RegExp) {
  await trigger.click();
  await page.getByRole('menuitemradio', { name, exact: true }).click();
}

/** Drags with the real mouse to a fraction of the target's height. `before_release` runs with the button still held. */
export async function drag(grip: Element, target: Element, fraction: number, before_release?: () => Promise<unknown>) {
  // The runner may show the test's frame at another scale.
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, window.innerWidth);
  const scale = frame.width / window.innerWidth;
  const point = (element: Element, y: number) => {
    const box = element.getBoundingClientRect();
    return { x: frame.x + (box.x + box.width / 2) * scale, y: frame.y + (box.y + box.height * y) * scale };
  };
  const [start, end] = [point(grip, 0.5), point(target, fraction)];
  const send = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', at: typeof start, buttons: number) =>
    cdp().send('Input.dispatchMouseEvent', { type, ...at, button: 'left', buttons, clickCount: 1 });

  await send('mousePressed', start, 1);
  await send('mouseMoved', end, 1);
  await before_release?.();
  await send('mouseReleased', end, 0);
}
