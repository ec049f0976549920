/*
 * Renders a whole palette in a browser and drives it as a user would, by typing and by keys, to
 * check which commands the filter leaves and which one Enter runs. Both enabled items share one
 * mock, so the value it last received tells which item ran.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { CommandPalette } from './command-palette.tsx';

test('commands are found by label or keyword, without accents, and run by keyboard', async () => {
  const on_run = vi.fn();
  const screen = await render(
    <CommandPalette.Root label="Commandes">
      <CommandPalette.Input autoFocus placeholder="Tapez pour filtrer…" />
      <CommandPalette.List>
        <CommandPalette.Empty>Aucun résultat.</CommandPalette.Empty>
        <CommandPalette.Group heading="Navigation">
          <CommandPalette.Item value="Documents fichiers" onSelect={on_run}>
            Documents
          </CommandPalette.Item>
          <CommandPalette.Item value="Paramètres réglages" disabled>
            Paramètres
          </CommandPalette.Item>
          <CommandPalette.Item value="Étiquettes" onSelect={on_run}>
            Étiquettes
          </CommandPalette.Item>
        </CommandPalette.Group>
      </CommandPalette.List>
    </CommandPalette.Root>,
  );
  const field = screen.getByRole('combobox');
  // The first item is selected from the start; the arrow passes over the disabled Paramètres, so
  // Enter runs the third.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(on_run).toHaveBeenLastCalledWith('Étiquettes');

  // This word stands in the item's value but not in its visible text.
  await field.fill('fichiers');
  await userEvent.keyboard('{Enter}');
  expect(on_run).toHaveBeenLastCalledWith('Documents fichiers');
  await field.fill('etiq');
  expect(
    screen
      .getByRole('option')
      .elements()
      .map((option) => option.textContent),
  ).toEqual(['Étiquettes']);

  await field.fill('zzz');
  await expect.element(screen.getByText('Aucun résultat.')).toBeVisible();
  await expect.element(screen.getByText('Navigation')).not.toBeVisible();
});
