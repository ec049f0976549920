/*
 * Checks switches, radio buttons, tabs and tooltips as the browser lays them out and drives them.
 * Each test renders its own small tree, acts with a real pointer or keyboard where needed, and
 * reads back boxes, hit points, computed styles or `data-state`. Sizes are asserted in pixels, so
 * a change to the switch's size variables, padding or border shows up here.
 */
import type { ReactElement } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Checkbox } from './checkbox.tsx';
import { Icon } from './icons/icon.tsx';
import { RadioGroup } from './radio-group.tsx';
import { SettingToggleRow } from './setting-toggle-row.tsx';
import { Switch } from './switch.tsx';
import { Tabs } from './tabs.tsx';
import { Tooltip } from './tooltip.tsx';

// `travel` is the track's width less its height: 36 - 20 = 16 and 28 - 16 = 12.
test.each([
  { size: 'md', track: [36, 20], travel: 16 },
  { size: 'sm', track: [28, 16], travel: 12 },
] as const)('a $size switch moves its thumb half way when mixed, and offers 24 px to the pointer', async (shape) => {
  const screen = await render(
    <div style={{ padding: 20, display: 'grid', gap: 20 }}>
      <Switch.Root size={shape.size} checked={false} aria-label="off" />
      <Switch.Root size={shape.size} checked={false} mixed aria-label="mixed" />
      <Switch.Root size={shape.size} checked mixed aria-label="on" />
    </div>,
  );
  // Measured from the outer edge of the track, so border and padding count.
  const thumb_offset = (name: string) => {
    const root = screen.getByRole('switch', { name, exact: true }).element();
    const thumb = root.querySelector('[data-slot="thumb"]');
    return (thumb?.getBoundingClientRect().left ?? 0) - root.getBoundingClientRect().left;
  };
  // At rest the thumb sits behind 1 px of border and 2 px of padding. For `md` that makes 3, 11
  // and 19, for `sm` 3, 9 and 15.
  expect([thumb_offset('off'), thumb_offset('mixed'), thumb_offset('on')]).toEqual([
    3,
    3 + shape.travel / 2,
    3 + shape.travel,
  ]);
  // The third switch is given both `checked` and `mixed`: checked wins, and the mixed look must go
  // entirely.
  expect(screen.getByRole('switch', { name: 'on', exact: true }).element().hasAttribute('data-mixed')).toBe(false);

  const root = screen.getByRole('switch', { name: 'off' }).element();
  const box = root.getBoundingClientRect();
  expect([box.width, box.height]).toEqual(shape.track);
  // Both points lie 11.5 px from the middle, just inside a 24 px target. The `sm` track ends 8 px
  // from its middle, so only the invisible `after` layer can answer there; a hit on it reports the
  // switch itself.
  const [x, y] = [box.left + 10, box.top + box.height / 2];
  expect([y - 11.5, y + 11.5].map((edge) => document.elementFromPoint(x, edge))).toEqual([root, root]);
});

test('a setting row names its switch, says why it is locked, and then ignores presses', async () => {
  const on_change = vi.fn();
  // Both rows share one spy, so a count that stays at 1 proves that the locked row added no call.
  const row = { icon: Icon.Puzzle, checked: false, onCheckedChange: on_change };
  const screen = await render(
    <ul>
      <SettingToggleRow {...row} label="Annuaire" badge="Socle" />
      <SettingToggleRow {...row} label="SEO" disabled reason="Réservé aux administrateurs" />
    </ul>,
  );
  // The exact name shows that the badge "Socle" is not part of what the switch is called.
  await screen.getByRole('switch', { name: 'Annuaire', exact: true }).click();
  expect(on_change).toHaveBeenCalledExactlyOnceWith(true);

  const locked = screen.getByRole('switch', { name: 'SEO' });
  await expect.element(locked).toHaveAttribute('title', 'Réservé aux administrateurs');
  // `force` skips the wait for an enabled element, which would never end on a locked switch.
  await locked.click({ force: true });
  expect(on_change).toHaveBeenCalledTimes(1);
});

test('radio buttons and tabs follow the arrow keys; hidden tab contents stay hidden', async () => {
  const screen = await render(
    <>
      <RadioGroup.Root defaultValue="lin" aria-label="Rampe">
        <RadioGroup.Item value="lin" aria-label="Lin" />
        <RadioGroup.Item value="sable" aria-label="Sable">
          <span>pastille</span>
        </RadioGroup.Item>
      </RadioGroup.Root>
      <Tabs.Root defaultValue="text" orientation="vertical">
        <Tabs.List aria-label="Aperçu">
          <Tabs.Trigger value="text">Extrait</Tabs.Trigger>
          <Tabs.Trigger value="source">Source</Tabs.Trigger>
        </Tabs.List>
        <Tabs.Content value="text" forceMount>
          Premier
        </Tabs.Content>
        <Tabs.Content value="source">Second</Tabs.Content>
      </Tabs.Root>
    </>,
  );
  // Radix checks a radio button on focus only while an arrow key is down, and it moves the focus
  // after the key event. The key is therefore held until the check has been seen.
  await userEvent.keyboard('{Tab}{ArrowDown>}');
  await expect.element(screen.getByRole('radio', { name: 'Sable' })).toBeChecked();
  await userEvent.keyboard('{/ArrowDown}');

  const source = screen.getByRole('tab', { name: 'Source' });
  // Tab leaves the radio group for the active tab; the arrow then moves to the next one, which
  // opens on focus alone.
  await userEvent.keyboard('{Tab}{ArrowDown}');
  await expect.element(source).toHaveFocus();
  await expect.element(screen.getByText('Second')).toBeVisible();
  // `forceMount` keeps this content in the document, so it is the `data-[state=inactive]:hidden`
  // class that has to hide it.
  await expect.element(screen.getByText('Premier')).not.toBeVisible();
  expect(getComputedStyle(source.element()).borderBottomWidth).toBe('0px');
});

test('a tooltip leaves its state to the control that it names', async () => {
  const named = (control: ReactElement) => (
    <Tooltip.Root>
      <Tooltip.Trigger>{control}</Tooltip.Trigger>
      <Tooltip.Content>Aide</Tooltip.Content>
    </Tooltip.Root>
  );
  const screen = await render(
    <Tooltip.Provider delayDuration={0}>
      {named(<Switch.Root defaultChecked aria-label="Actif" />)}
      {named(<Checkbox.Root defaultChecked aria-label="Choisi" />)}
      <Tabs.Root defaultValue="a">
        <Tabs.List>{named(<Tabs.Trigger value="a">Fiche</Tabs.Trigger>)}</Tabs.List>
      </Tabs.Root>
    </Tooltip.Provider>,
  );
  await screen.getByRole('switch').hover();
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Aide');
  // The switch's tooltip is open and the other two are closed, so a state leaking from either kind
  // of tooltip would replace one of these values.
  const states = ['switch', 'checkbox', 'tab'].map((role) => screen.getByRole(role).element().dataset.state);
  expect(states).toEqual(['checked', 'checked', 'active']);
});
