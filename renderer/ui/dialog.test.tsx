/*
 * Runs the dialogs in a real browser, since focus, layout and scrolling are what is checked. The
 * small components here hold the open state as a caller would, so that a test can open a dialog
 * from a button or a menu, close it, and follow where the focus goes. Most steps wait for an
 * element or for the focus before the next key, because a key goes to whatever has the focus at
 * that moment. The texts are French, except in the last test, which changes the shared locale and
 * sets it back.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { set_locale } from '#renderer/i18n/locale.ts';
import { useCloseQuestion } from './close-question.tsx';
import { ContextMenu } from './context-menu.tsx';
import { DestructiveConfirmDialog, type DestructiveConfirmDialogProps } from './destructive-confirm-dialog.tsx';
import { Dialog, DialogsShownContext } from './dialog.tsx';
import { DropdownMenu } from './dropdown-menu.tsx';

// `aria-describedby={undefined}` tells Radix that the missing description is intended; otherwise
// it warns.
test('Escape closes a dialog, except where the focused field handles the key itself', async () => {
  const on_escape = vi.fn();
  const screen = await render(
    <Dialog.Root>
      <Dialog.Trigger>Ouvrir</Dialog.Trigger>
      <Dialog.Content aria-describedby={undefined} onEscapeKeyDown={on_escape}>
        <Dialog.Title>Titre</Dialog.Title>
        <input aria-label="Nom" data-captures-escape="true" />
        <input aria-label="Ville" />
      </Dialog.Content>
    </Dialog.Root>,
  );
  await screen.getByText('Ouvrir').click();
  await expect.element(screen.getByLabelText('Nom')).toHaveFocus();
  // The focus is in the field marked with data-captures-escape, so the dialog stays open.
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('dialog', { name: 'Titre' })).toBeVisible();

  await screen.getByLabelText('Ville').click();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  await expect.element(screen.getByText('Ouvrir')).toHaveFocus();
  // The caller's handler also hears the first Escape, the one that closed nothing.
  expect(on_escape).toHaveBeenCalledTimes(2);
});

// The paragraph is far taller than the window and may not shrink, so something has to scroll, and
// it should be the body rather than the panel.
test('a framed dialog keeps to the window, between header and footer only its body scrolls', async () => {
  const screen = await render(
    <Dialog.Root open>
      <Dialog.Content frame aria-describedby={undefined}>
        <Dialog.Header>
          <Dialog.Title band>Titre</Dialog.Title>
        </Dialog.Header>
        <Dialog.Body data-testid="body">
          <p style={{ height: 3000, flexShrink: 0 }}>Texte</p>
        </Dialog.Body>
        <Dialog.Footer data-testid="footer">Pied</Dialog.Footer>
      </Dialog.Content>
    </Dialog.Root>,
  );
  const panel = screen.getByRole('dialog').element();
  const body = screen.getByTestId('body').element();
  // The opening animation can scale or move the panel, and getBoundingClientRect includes that, so
  // it is measured at rest.
  await Promise.all(panel.getAnimations().map((animation) => animation.finished));
  const box = panel.getBoundingClientRect();
  // In a window 900 px high this is 765 px.
  expect(box.height).toBe(Math.round(window.innerHeight * 0.85));
  // A remainder of 0 means that the panel starts on whole pixels.
  expect([box.top, box.left].map((side) => side % 1)).toEqual([0, 0]);
  expect(panel.scrollHeight).toBe(panel.clientHeight);
  expect(body.scrollHeight).toBeGreaterThan(body.clientHeight);
  // The last pixel below the footer belongs to the panel itself.
  expect(screen.getByTestId('footer').element().getBoundingClientRect().bottom).toBe(box.bottom - 1);
});

// A box that merely hides its overflow can still be scrolled by scrollIntoView. The paragraph at
// 3000 px lies far outside the panel and would drag the title out of sight.
test('what is brought into view never moves the header of a framed dialog', async () => {
  const screen = await render(
    <Dialog.Root open>
      <Dialog.Content frame aria-describedby={undefined}>
        <Dialog.Title>Titre</Dialog.Title>
        <p style={{ position: 'absolute', top: 3000 }}>Fin</p>
      </Dialog.Content>
    </Dialog.Root>,
  );
  screen.getByText('Fin').element().scrollIntoView();
  expect(screen.getByRole('dialog').element().scrollTop).toBe(0);
});

/**
 * `name` and `open` live above the dialog, so they outlast its content when DialogsShownContext
 * takes it off the screen. Requests to close go to useCloseQuestion, and `open` turns false only
 * through its onClose.
 */
function NameForm({ is_tab_shown }: { is_tab_shown: boolean }) {
  const [open, set_open] = useState(true);
  const [name, set_name] = useState('');
  const { request_close, question } = useCloseQuestion({ has_input: name !== '', onClose: () => set_open(false) });
  return (
    <DialogsShownContext value={is_tab_shown}>
      <Dialog.Root open={open} onOpenChange={request_close}>
        <Dialog.Content aria-describedby={undefined}>
          <Dialog.Title>Nouvelle fiche</Dialog.Title>
          <input aria-label="Nom" value={name} onChange={(event) => set_name(event.target.value)} />
          {question}
        </Dialog.Content>
      </Dialog.Root>
    </DialogsShownContext>
  );
}

test('a form with input asks before it closes, and only leaves the screen with its tab', async () => {
  const screen = await render(<NameForm is_tab_shown />);
  const form = screen.getByRole('dialog', { name: 'Nouvelle fiche' });
  const field = screen.getByLabelText('Nom');
  const keep = screen.getByRole('button', { name: 'Continuer la saisie' });
  // A click in the corner of the window, outside the dialog. `force` skips the wait for the body
  // to be clickable, as a modal dialog is open over it.
  const press_beside = () => userEvent.click(document.body, { position: { x: 3, y: 3 }, force: true });
  await field.fill('Morvan');
  // Both ways out raise the question, and keeping the input leads back to the field, ready for the
  // next round.
  for (const close of [press_beside, () => userEvent.keyboard('{Escape}')]) {
    await close();
    await keep.click();
    await expect.element(field).toHaveFocus();
  }
  // Hiding the tab asks nothing: the form leaves the page while `open` stays true, and comes back
  // with its text.
  await screen.rerender(<NameForm is_tab_shown={false} />);
  await expect.element(form).not.toBeInTheDocument();
  await screen.rerender(<NameForm is_tab_shown />);
  await expect.element(field).toHaveValue('Morvan');

  await press_beside();
  await screen.getByRole('button', { name: 'Fermer et effacer' }).click();
  await expect.element(form).not.toBeInTheDocument();
});

// With an empty name `has_input` is false, so no question comes between Escape and closing.
test('an untouched form closes at once', async () => {
  const screen = await render(<NameForm is_tab_shown />);
  await expect.element(screen.getByLabelText('Nom')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
});

/** Opened from a menu as rows do it; the caller closes it when the action has ended. */
function Deletion(props: Partial<DestructiveConfirmDialogProps>) {
  // The confirmation just closes the dialog, in place of a real action. `props` are spread last,
  // so a test can override any of the defaults.
  const [open, set_open] = useState(false);
  return (
    <>
      <DropdownMenu.Root>
        <DropdownMenu.Trigger>Actions</DropdownMenu.Trigger>
        <DropdownMenu.Content>
          <DropdownMenu.Item onSelect={() => set_open(true)}>Supprimer</DropdownMenu.Item>
        </DropdownMenu.Content>
      </DropdownMenu.Root>
      <DestructiveConfirmDialog
        open={open}
        onOpenChange={set_open}
        title="Supprimer ?"
        description="Rien ne revient."
        confirmLabel="Supprimer tout"
        onConfirm={() => set_open(false)}
        {...props}
      />
    </>
  );
}

// A zero-width space is a phrase that nobody could see, so the dialog asks for SUPPRIMER instead.
test('the phrase must be typed exactly, and again at the next opening', async () => {
  const screen = await render(<Deletion confirmPhrase={'\u200b'} details="Trois dossiers." />);
  const confirm = screen.getByRole('button', { name: 'Supprimer tout' });
  // Expects the focus on the menu button, so its first line also proves that closing the dialog
  // has brought the focus back there.
  async function open_by_keyboard() {
    await expect.element(screen.getByText('Actions')).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    await expect.element(screen.getByRole('menuitem')).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    await expect.element(screen.getByLabelText('Pour confirmer, saisissez SUPPRIMER')).toHaveFocus();
  }
  screen.getByText('Actions').element().focus();
  await open_by_keyboard();
  // The details are part of the description only because aria-describedby names both ids.
  await expect
    .element(screen.getByRole('dialog', { name: 'Supprimer ?' }))
    .toHaveAccessibleDescription('Rien ne revient. Trois dossiers.');

  const field = screen.getByRole('textbox');
  // Only the asked phrase is trimmed, not what was typed, so a space at either end counts as
  // wrong, and so does lower case.
  for (const wrong of ['', 'supprimer', 'SUPPRIMER ', ' SUPPRIMER']) {
    await field.fill(wrong);
    await expect.element(confirm).toBeDisabled();
  }
  await field.fill('SUPPRIMER');
  await expect.element(confirm).toBeEnabled();

  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  // The dialog stays mounted between openings; it empties the field itself when `open` turns
  // false.
  await open_by_keyboard();
  await expect.element(field).toHaveValue('');
  await field.fill('SUPPRIMER');
  await confirm.click();
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  await expect.element(screen.getByText('Actions')).toHaveFocus();
});

test('a title is typed as the keyboard allows, in its own capitals', async () => {
  // Holds invisible signs (a direction mark, a zero-width space, a soft hyphen), a combining
  // accent, a double space, two kinds of no-break space, a long dash, a ligature and typographic
  // quotes.
  const title = '\u202aE\u0301tat  des\u00a0lieux\u200b – l’Œu\u00advre « n°\u202f12 » ';
  const screen = await render(<Deletion confirmPhrase={title} />);
  await screen.getByText('Actions').click();
  await screen.getByRole('menuitem').click();
  // Plain letters and signs are enough, but not lower case or only the beginning. The title itself
  // passes by direct comparison.
  for (const [typed, is_enough] of [
    [`etat des lieux - l'oeuvre "n° 12"`, false],
    [`Etat des lieux - l'Oeuvre "n° 12"`, true],
    ['État des lieux', false],
    [title, true],
  ] as const) {
    await screen.getByRole('textbox').fill(typed);
    // Polls because the button changes with the next render. A missing button gives undefined,
    // which is neither true nor false, so it can't pass for a disabled one.
    await expect
      .poll(() => screen.getByRole('button', { name: 'Supprimer tout' }).query()?.matches(':enabled'))
      .toBe(is_enough);
  }
});

/**
 * The dialog stands beside the menu, not in it, so it survives when the menu closes. It has no
 * trigger of its own to return the focus to.
 */
function RowWithMenu() {
  const [open, set_open] = useState(false);
  return (
    <>
      <ContextMenu.Root>
        <ContextMenu.Trigger>
          <button type="button">Bail</button>
        </ContextMenu.Trigger>
        <ContextMenu.Content>
          <ContextMenu.Item onSelect={() => set_open(true)}>Détails</ContextMenu.Item>
        </ContextMenu.Content>
      </ContextMenu.Root>
      <Dialog.Root open={open} onOpenChange={set_open}>
        <Dialog.Content aria-describedby={undefined}>
          <Dialog.Title>Détails</Dialog.Title>
        </Dialog.Content>
      </Dialog.Root>
    </>
  );
}

// The menu item that opened the dialog is gone by the time it closes, so the focus has to reach
// the button that was right-clicked.
test('a dialog that was opened by a right click gives the focus back to where it was before', async () => {
  const screen = await render(<RowWithMenu />);
  await screen.getByText('Bail').click({ button: 'right' });
  await screen.getByRole('menuitem').click();
  await expect.element(screen.getByRole('dialog')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByText('Bail')).toHaveFocus();
});

test('without a phrase the action is enabled, unless a state forbids it', async () => {
  const on_confirm = vi.fn();
  const question = {
    open: true,
    // Nothing here closes the dialog, so the same one passes through the states below.
    onOpenChange: () => {},
    title: 'Relancer ?',
    description: 'Tout le fonds.',
    confirmLabel: 'Relancer',
    onConfirm: on_confirm,
  };
  const screen = await render(<DestructiveConfirmDialog {...question} />);
  const cancel = screen.getByRole('button', { name: 'Annuler' });
  // Without a phrase field the focus starts on the button that does no harm; one Tab further is
  // the action.
  await expect.element(cancel).toHaveFocus();
  await userEvent.keyboard('{Tab}{Enter}');
  expect(on_confirm).toHaveBeenCalledTimes(1);

  await screen.rerender(<DestructiveConfirmDialog {...question} pending />);
  await expect.element(cancel).toBeDisabled();
  // While the action runs, its label gives way to the ellipsis, so the button is found by that
  // name.
  await expect.element(screen.getByRole('button', { name: '…' })).toBeDisabled();

  // The action has failed: the keyboard finds its way back into the dialog.
  await screen.rerender(<DestructiveConfirmDialog {...question} />);
  await userEvent.keyboard('{Tab}');
  await expect.element(cancel).toHaveFocus();

  await screen.rerender(<DestructiveConfirmDialog {...question} blocked />);
  // Unlike `pending`, `blocked` keeps the label.
  await expect.element(screen.getByRole('button', { name: 'Relancer' })).toBeDisabled();
});

// An empty phrase is not the same as none: it still asks, with the fallback in the current
// language.
test('the fallback phrase follows the language', async () => {
  set_locale('en');
  const screen = await render(
    <DestructiveConfirmDialog
      open
      onOpenChange={() => {}}
      title="?"
      description="."
      confirmLabel="OK"
      confirmPhrase=""
      onConfirm={() => {}}
    />,
  );
  await screen.getByRole('textbox').fill('DELETE');
  await expect.element(screen.getByRole('button', { name: 'OK' })).toBeEnabled();
  // The locale is shared by the whole page, so it goes back to French.
  set_locale('fr');
});
