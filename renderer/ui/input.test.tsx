/*
 * Follows one field through enabled, disabled and enabled again in the same form, checking that
 * focus survives and typing resumes.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Input } from './input.tsx';

test('a field that is disabled while its text is saved keeps the focus, takes no keys and sends nothing again', async () => {
  const on_submit = vi.fn((event: SubmitEvent) => event.preventDefault());
  // The inline ref runs again on each render, but adding the same listener twice has no effect, so
  // a submission counts once.
  const form = (disabled: boolean) => (
    <form ref={(element) => element?.addEventListener('submit', on_submit)}>
      <Input aria-label="Nom" defaultValue="Bail" disabled={disabled} />
    </form>
  );
  const screen = await render(form(false));
  const field = screen.getByLabelText('Nom');
  await userEvent.tab();
  await screen.rerender(form(true));
  await userEvent.keyboard('x{Enter}');
  await expect.element(field).toHaveFocus();
  await expect.element(field).toBeDisabled();
  await expect.element(field).toHaveValue('Bail');
  expect(on_submit).not.toHaveBeenCalled();

  await screen.rerender(form(false));
  // Tabbing in selected the text; End drops the selection so that x is appended.
  await userEvent.keyboard('{End}x');
  await expect.element(field).toHaveValue('Bailx');
});
