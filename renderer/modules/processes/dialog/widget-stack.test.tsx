/*
 * Mounts a stack in a real browser, because the checks compare laid-out pixel heights. One test
 * follows the top panel through its own collapse button and then the Enter key on the handle.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AppProviders } from '#renderer/app/root/providers.tsx';
import { Widget } from '#renderer/ui/widget.tsx';
import { type StackPanel, WidgetStack } from './widget-stack.tsx';

const PANELS: StackPanel[] = [
  {
    key: 'top',
    slot: 'top',
    defaultSize: 40,
    minSize: 15,
    collapsible: true,
    children: (collapse) => (
      <Widget title="Haut" {...collapse}>
        Contenu
      </Widget>
    ),
  },
  { key: 'bottom', defaultSize: 60, minSize: 25, children: <Widget title="Bas">Suite</Widget> },
];

const height_of = (slot: string) => document.querySelector<HTMLElement>(`[data-slot="${slot}"]`)?.offsetHeight ?? 0;

test('a panel collapses to its header by its own button, and Enter on the handle toggles it once', async () => {
  const screen = await render(
    <AppProviders>
      <div style={{ height: 600 }}>
        <WidgetStack panels={PANELS} handleLabel={(position) => `Poignée ${position}`} />
      </div>
    </AppProviders>,
  );
  const open_height = height_of('top');
  // What is left of the panel once its header is taken away. A few pixels are tolerated, since the
  // widget's borders stay when it is collapsed.
  const below_header = () => height_of('top') - height_of('widget-header');
  await screen.getByRole('button', { name: /Haut/ }).click();
  await expect.poll(below_header).toBeLessThan(4);

  screen.getByRole('separator', { name: 'Poignée 1' }).element().focus();
  await userEvent.keyboard('{Enter}');
  // If both the stack and the panel library answered the same Enter, the panel would open and fold
  // again, and this height would not hold.
  await expect.poll(() => height_of('top')).toBe(open_height);
  await userEvent.keyboard('{Enter}');
  await expect.poll(below_header).toBeLessThan(4);
});
