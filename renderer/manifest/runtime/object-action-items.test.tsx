/*
 * Renders the menu components inside an open menu and checks them against one action whose
 * availability each test sets. The values that the components hand over through run_value land in
 * one array, which therefore shows both what was passed and in which order. The last test checks
 * what is left in the menu when the action can't be run.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { ObjectActionMenuItem, ObjectActionRadioGroup, ObjectActionSwitchItem } from './object-action-items.tsx';
import type { ObjectAction, ObjectRef } from './object-actions.ts';

const VIEW: ObjectRef = {
  kind: 'view',
  id: '',
  title: '',
  resource_kind: '',
  source: 'system',
  can_manage: false,
};

/**
 * The action itself fills `chosen`, so a test keeps the array that it passes in and reads it after
 * the clicks.
 */
function render_menu(available: boolean | 'coming-soon', chosen: unknown[] = []) {
  const action: ObjectAction = {
    id: 'view-density',
    label: 'Densité',
    icon: Icon.Sliders,
    scope: 'entity',
    agentInvocable: false,
    appliesTo: () => true,
    available: () => available,
    run: () => undefined,
    run_value: (_object, value) => chosen.push(value),
  };
  const common = { action, entity_ref: VIEW };
  return render(
    <DropdownMenu.Root defaultOpen>
      <DropdownMenu.Trigger>Vues</DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <ObjectActionMenuItem {...common} value="csv">
          Exporter
        </ObjectActionMenuItem>
        <ObjectActionMenuItem {...common} action={undefined}>
          Inconnu
        </ObjectActionMenuItem>
        <ObjectActionRadioGroup {...common} value="compact" to_value={(density) => ({ scope: 'vue', density })}>
          <DropdownMenu.RadioItem value="comfy">Aéré</DropdownMenu.RadioItem>
        </ObjectActionRadioGroup>
        <ObjectActionSwitchItem {...common} checked={false} data_key="stripes">
          Rayures
        </ObjectActionSwitchItem>
      </DropdownMenu.Content>
    </DropdownMenu.Root>,
  );
}

test('a switch leaves the menu open, a choice closes it, and each hands over its value', async () => {
  const chosen: unknown[] = [];
  const screen = await render_menu(true, chosen);
  // The switch has to come first: the menu is still open after it, so the radio item can be
  // clicked without opening the menu again.
  await screen.getByRole('menuitemcheckbox', { name: 'Rayures' }).click();
  await screen.getByRole('menuitemradio', { name: 'Aéré' }).click();
  await expect.element(screen.getByRole('menu')).not.toBeInTheDocument();
  // The radio choice closed the menu, so the trigger must open it again before the plain item can
  // be reached.
  await screen.getByText('Vues').click();
  await screen.getByRole('menuitem', { name: 'Exporter' }).click();
  await expect.element(screen.getByRole('menu')).not.toBeInTheDocument();
  // The switch has no to_value and hands over true itself, while 'comfy' goes through to_value and
  // arrives as an object.
  expect(chosen).toEqual([true, { scope: 'vue', density: 'comfy' }, 'csv']);
});

test.each([false, 'coming-soon'] as const)('of an action that is %j only the plain item stays', async (available) => {
  const screen = await render_menu(available);
  await expect.element(screen.getByRole('menuitem')).toHaveAttribute('aria-disabled', 'true');
  // The exact text shows that the radio group and the switch are gone, and also the item whose
  // action is undefined.
  expect(screen.getByRole('menu').element().textContent).toBe('Exporter');
});
