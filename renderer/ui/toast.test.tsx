/*
 * Follows toasts through their whole life: shown by a notice, replaced, closed by hand, by time or
 * by Escape, and stacked in the viewport. Most checks poll, since a toast stays mounted for its
 * leaving animation after it was closed. One test drives `useNotice` alone, without any toast, to
 * control the order of the calls.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import { Dialog } from './dialog.tsx';
import { useNotice } from './notices.tsx';
import { Toast } from './toast.tsx';

function SavingScreen() {
  return (
    <Toast.Provider>
      <SavingButtons />
    </Toast.Provider>
  );
}

/**
 * The toast is in the tree only while there is a notice. Saving sets one, "Effacer" takes it away
 * with `show(null)`, and closing the toast reports back through `toastProps`.
 */
function SavingButtons() {
  const { notice, show, toastProps } = useNotice<string>();
  return (
    <>
      <button type="button" onClick={() => show('enregistré')}>
        Enregistrer
      </button>
      <button type="button" onClick={() => show(null)}>
        Effacer
      </button>
      {notice && (
        <Toast.Root {...toastProps} tone="success" data-slot="save-notice">
          <Toast.Title>{notice.value}</Toast.Title>
          <Toast.Close>Fermer</Toast.Close>
        </Toast.Root>
      )}
      <Toast.Viewport />
    </>
  );
}

test('the same notice twice is two toasts, closed by hand or at once', async () => {
  const screen = await render(<SavingScreen />);
  const toast = () => document.querySelector('[data-slot="save-notice"]');
  const save = screen.getByRole('button', { name: 'Enregistrer' });

  await save.click();
  await expect.poll(toast).not.toBeNull();
  // The text is the same both times, so only the identity of the element can tell the second toast
  // from the first.
  const first = toast();
  await save.click();
  await expect.poll(() => toast() !== null && toast() !== first).toBe(true);

  await screen.getByRole('button', { name: 'Fermer' }).click();
  await expect.poll(toast).toBeNull();
  await save.click();
  await expect.poll(toast).not.toBeNull();
  // Clearing the notice unmounts the toast directly, without its close button.
  await screen.getByRole('button', { name: 'Effacer' }).click();
  await expect.poll(toast).toBeNull();
});

test('after the last toast was closed by hand, the next one still leaves by itself', async () => {
  const lasting = (duration: number) => (
    <Toast.Provider duration={duration}>
      <SavingButtons />
    </Toast.Provider>
  );
  // Ten minutes rule out the timer: the first toast can only leave through its button.
  const screen = await render(lasting(600_000));
  const toast = () => document.querySelector('[data-slot="save-notice"]');
  const save = screen.getByRole('button', { name: 'Enregistrer' });
  await save.click();
  // The press leaves pointer and focus in the region, and then the toast vanishes from under them.
  // Unless the region is told that they left, its timers stay paused.
  await screen.getByRole('button', { name: 'Fermer' }).click();
  await expect.poll(toast).toBeNull();
  // The provider stays mounted, so a pause left over from the first toast would still hold for the
  // next one.
  await screen.rerender(lasting(500));

  // Not by the pointer, which stays where the toast was.
  save.element().dispatchEvent(new MouseEvent('click', { bubbles: true }));
  // Polls quickly, to catch a toast that lives for only 500 ms.
  await expect.poll(toast, { interval: 20 }).not.toBeNull();
  await expect.poll(toast).toBeNull();
});

test('a toast that closes late leaves the newer notice alone', async () => {
  const { result, act } = await renderHook(() => useNotice<string>());
  await act(() => result.current.show('un'));
  // Kept from the first notice, as a toast does that is still leaving when the next one arrives.
  const first = result.current.toastProps;
  await act(() => result.current.show('un'));
  await act(() => first.onOpenChange(false));
  // The late call belongs to notice 1 and must not clear notice 2, though both have the value
  // "un".
  expect(result.current.notice).toEqual({ id: 2, value: 'un' });
  await act(() => result.current.toastProps.onOpenChange(false));
  expect(result.current.notice).toBeNull();
});

/**
 * Enough toasts to overflow the window, so that the viewport has to cut some off.
 */
const NUMBERS = Array.from({ length: 30 }, (_, index) => index + 1);

test('the viewport keeps the newest toasts in sight, above everything, inside the window', async () => {
  // The description is 160 characters without a space, which would push a toast past the fixed
  // width if it could not wrap anywhere.
  await render(
    <Toast.Provider duration={60_000}>
      {NUMBERS.map((number) => (
        <Toast.Root key={number} tone={number === 30 ? 'neutral' : 'warning'} data-testid={`toast-${number}`}>
          <Toast.Title>Titre</Toast.Title>
          <Toast.Description>{'texte-sans-blanc'.repeat(10)}</Toast.Description>
        </Toast.Root>
      ))}
      <Toast.Viewport />
    </Toast.Provider>,
  );
  const viewport = () => document.querySelector('[data-slot="viewport"]')?.getBoundingClientRect();
  const last = () => document.querySelector('[data-testid="toast-30"]');
  // The newest toast stays fully in view at the bottom, and the older ones overflow at the top.
  await expect.poll(() => last()?.getBoundingClientRect().bottom).toBe(window.innerHeight - 24);
  // A margin of 24 px on each side: a window 800 px tall leaves a viewport of 752 px.
  expect(viewport()).toMatchObject({ width: 336, right: window.innerWidth - 24, height: window.innerHeight - 48 });
  // The last toast is the neutral one, the only tone without an icon.
  expect(last()?.querySelector('svg')).toBeNull();
});

test('Escape goes to the dialog under a toast, and closes a toast only while it has the focus', async () => {
  const screen = await render(
    <Toast.Provider duration={60_000}>
      <Dialog.Root>
        <Dialog.Trigger>Ouvrir</Dialog.Trigger>
        <Dialog.Content aria-describedby={undefined}>
          <Dialog.Title>Dialogue</Dialog.Title>
          <Toast.Root>
            <Toast.Title>Refusé</Toast.Title>
            <Toast.Close>Fermer</Toast.Close>
          </Toast.Root>
        </Dialog.Content>
      </Dialog.Root>
      <Toast.Root data-testid="older">
        <Toast.Title>Enregistré</Toast.Title>
      </Toast.Root>
      <Toast.Viewport />
    </Toast.Provider>,
  );
  const dialog = screen.getByRole('dialog');
  const older = screen.getByTestId('older');
  const open_dialog = screen.getByRole('button', { name: 'Ouvrir' });
  const close_toast = screen.getByRole('button', { name: 'Fermer' });

  // Opening the dialog also mounts the toast inside it, which thus arrives after the dialog and
  // must still not take Escape from it.
  await open_dialog.click();
  await expect.element(close_toast).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).not.toBeInTheDocument();

  await open_dialog.click();
  // A press on a toast lies outside the dialog's own box, yet it must close the toast alone.
  await close_toast.click();
  await expect.element(close_toast).not.toBeInTheDocument();
  await expect.element(dialog).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).not.toBeInTheDocument();

  // No dialog is left to take the key, so the older toast hears it, but ignores it without the
  // focus.
  await userEvent.keyboard('{Escape}');
  await expect.element(older).toBeVisible();
  // The click puts the focus on the toast, after which the same key closes it.
  await older.click();
  await userEvent.keyboard('{Escape}');
  await expect.element(older).not.toBeInTheDocument();
});
