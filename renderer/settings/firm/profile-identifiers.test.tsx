import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { unsaved_input } from '#renderer/ui/unsaved-input.ts';
import { ProfilCabinetIdentifiants } from './profile-identifiers.tsx';

test('once a refused change is taken back, a colleague’s list shows again', async () => {
  // Resolving to `false` is how the component learns that a list wasn't saved.
  const refuse = async () => false;
  const list = (valeur: string) => (
    <ProfilCabinetIdentifiants
      {...{ idPrefixe: 'identifiant', types: [], pays: [], disabled: false, onCommit: refuse }}
      valeur={[{ type: 'siren', valeur, pays: null }]}
    />
  );
  const screen = await render_screen(list('552 100 554'));
  const value = screen.getByLabelText('Valeur de l’identifiant 1');
  const type = async (text: string) => {
    await value.fill(text);
    // React listens to `focusout` for `onBlur`, so this commits the text without moving the focus.
    value.element().dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  };

  // The refused number stays in the row, and the list that arrives next must not overwrite it.
  await type('552 100 555');
  await screen.rerender(list('732 829 320'));
  await expect.element(value).toHaveValue('552 100 555');
  // This is the number the row started from, so nothing is left to save and the waiting list may
  // come in.
  await type('552 100 554');
  await expect.element(value).toHaveValue('732 829 320');
});

test('a number that was stored although no answer came is replaced by the next one, not kept beside it', async () => {
  // Answers `false` although the new number is then rendered as stored, as after a lost answer.
  const onCommit = vi.fn(async (_list: unknown) => false);
  const list = (valeur: string) => (
    <ProfilCabinetIdentifiants
      {...{ idPrefixe: 'identifiant', types: [], pays: [], disabled: false, onCommit }}
      valeur={[{ type: 'siren', valeur, pays: null }]}
    />
  );
  const screen = await render_screen(list('1'));
  const value = screen.getByLabelText('Valeur de l’identifiant 1');
  // The last number equals the first one on purpose. It still has to be sent, because by then `3`
  // is stored; compared with the original list it would pass for a change taken back.
  for (const text of ['2', '3', '1']) {
    await value.fill(text);
    await userEvent.tab();
    // The outer array holds the call's arguments, the inner one the list. A single entry shows
    // that the former number was replaced.
    await expect.poll(() => onCommit.mock.lastCall).toEqual([[{ type: 'siren', valeur: text, pays: null }]]);
    await screen.rerender(list(text));
  }
});

test('Escape puts back the number that stood there, and nothing is saved', async () => {
  const onCommit = vi.fn(async () => true);
  const screen = await render_screen(
    <ProfilCabinetIdentifiants
      {...{ idPrefixe: 'identifiant', types: [], pays: [], disabled: false, onCommit }}
      valeur={[{ type: 'siren', valeur: '552 100 554', pays: null }]}
    />,
  );
  const value = screen.getByLabelText('Valeur de l’identifiant 1');
  await value.click();
  // Selects the whole text, types over it and then presses Escape in the same field.
  await userEvent.keyboard('{Control>}a{/Control}111{Escape}');
  await expect.element(value).toHaveValue('552 100 554');
  // Leaving the field still commits, but the rows equal the list they started from, so no save
  // follows.
  await userEvent.tab();
  expect(onCommit).not.toHaveBeenCalled();
});

test('a number whose type isn’t chosen yet is not left unasked', async () => {
  const screen = await render_screen(
    <ProfilCabinetIdentifiants
      {...{ idPrefixe: 'identifiant', types: [], pays: [], disabled: false, onCommit: async () => true, valeur: [] }}
    />,
  );
  await screen.getByRole('button', { name: 'Ajouter un identifiant' }).click();
  await screen.getByLabelText('Valeur de l’identifiant 1').fill('552 100 554');
  await userEvent.tab();
  // The row has no type and is left out of what is saved, yet its number must count as unsaved
  // input.
  await expect.poll(() => unsaved_input()).toBe('typed');
});
