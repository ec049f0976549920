import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { button } from '#e2e/component/find-elements.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { AppProviders } from '#renderer/app/root/providers.tsx';
import type { CellPlace } from './cell-rules.ts';
import { FieldCell } from './field-cell.tsx';
import { sample_descriptor } from './sample-fields.tsx';

type Store = { value: unknown; answer?: Promise<unknown> };

/** A cell over a stored value that colleagues change. It shows what was read at first, and each value that it has written. */
function SharedCell({ store, place, type }: { store: Store; place: CellPlace; type: 'text' | 'date' }) {
  const [read, set_read] = useState(store.value);
  async function commit(value: unknown, seen: unknown) {
    await store.answer;
    if (store.value !== seen) throw new ValueConflict({ value: store.value }, store.value);
    store.value = value;
    set_read(value);
  }
  return (
    <FieldCell
      descriptor={sample_descriptor(type, { editable: true })}
      value={read}
      place={place}
      commitOnBlur
      onCommit={commit}
    />
  );
}

const show = (store: Store, place: CellPlace, type: 'text' | 'date' = 'text') =>
  render(
    <AppProviders>
      <SharedCell store={store} place={place} type={type} />
      <p>Ailleurs</p>
    </AppProviders>,
  );
async function open_editor() {
  button(/^Modifier/)
    .element()
    .focus();
  await userEvent.keyboard('{Enter}');
}
const choice = page.getByRole('region', { name: /changé depuis que vous/ });
const keep_mine = button('Garder ma saisie');
const keep_stored = button('Garder la valeur enregistrée');

test.each<CellPlace>(['table', 'card', 'inspector', 'form'])(
  '%s: a colleague’s value stands beside the typed one, until one click decides',
  async (place) => {
    const store: Store = { value: 'Note commune.' };
    await show(store, place);
    if (place !== 'form') await open_editor();
    const editor = page.getByRole('textbox');
    store.value = 'Note commune. Le client renonce.';
    await editor.fill('Note commune. Pièces reçues.');
    await userEvent.keyboard('{Enter}');
    await expect.element(choice.getByText('Note commune. Le client renonce.')).toBeVisible();
    await expect.element(choice.getByText('Note commune. Pièces reçues.')).toBeVisible();
    // A key that was meant for the cell, and leaving the field, decide nothing.
    await userEvent.keyboard('{Enter}');
    if (place === 'form') await page.getByText('Ailleurs').click();
    expect(store.value).toBe('Note commune. Le client renonce.');

    store.value = 'Autre chose.';
    await keep_mine.click();
    await expect.element(choice.getByText('Autre chose.')).toBeVisible();
    await keep_mine.click();
    await expect.poll(() => store.value).toBe('Note commune. Pièces reçues.');
    await expect.element(choice).not.toBeInTheDocument();
  },
);

test('the colleague’s value is kept by one click; a choice that was put off waits in its cell', async () => {
  const store: Store = { value: 'Bail' };
  await show(store, 'table');
  await open_editor();
  store.value = 'Bail Dupont';
  await page.getByRole('textbox').fill('Bail rural');
  await userEvent.keyboard('{Enter}');
  await expect.element(choice).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(choice).not.toBeInTheDocument();
  await open_editor();
  await expect.element(choice.getByText('Bail rural')).toBeVisible();
  await keep_stored.click();
  await expect.element(choice).not.toBeInTheDocument();
  expect(store.value).toBe('Bail Dupont');
});

test('a correction begins with the value that is being written, and given up it shows what became of that one', async () => {
  const answer = Promise.withResolvers<void>();
  const store: Store = { value: '2026-04-01', answer: answer.promise };
  await show(store, 'inspector', 'date');
  await open_editor();
  await page.getByLabelText(/^Modifier/).fill('2026-05-01');
  await userEvent.keyboard('{Enter}');
  await open_editor();
  await expect.element(page.getByLabelText(/^Modifier/)).toHaveValue('2026-05-01');
  store.value = '2027-03-24';
  answer.resolve();
  await new Promise((resolve) => setTimeout(resolve, 50));
  await userEvent.keyboard('{Escape}');
  await expect.element(choice).toHaveTextContent(/2027/);
  await keep_stored.click();
  expect(store.value).toBe('2027-03-24');
});

test.each([
  ['another value', 'Bail rural', 'Bail rural'],
  ['the former value', 'Bail', 'Bail'],
  ['nothing', null, 'Bail Dupont'],
])('a field of a form that is entered again while it is written, and given %s', async (_case, correction, stored) => {
  const answer = Promise.withResolvers<void>();
  const store: Store = { value: 'Bail', answer: answer.promise };
  await show(store, 'form');
  const field = page.getByRole('textbox');
  await field.fill('Bail Dupont');
  await userEvent.tab();
  await field.click();
  if (correction !== null) await field.fill(correction);
  await userEvent.tab();
  answer.resolve();
  await new Promise((resolve) => setTimeout(resolve, 50));
  await expect.poll(() => store.value).toBe(stored);
  await expect.element(field).toHaveValue(stored);
  await expect.element(choice).not.toBeInTheDocument();
});

test('passing through a field of a form hides no refusal of what it is writing', async () => {
  const answer = Promise.withResolvers<void>();
  const store: Store = { value: 'Bail', answer: answer.promise };
  await show(store, 'form');
  const field = page.getByRole('textbox');
  await field.fill('Bail rural');
  await userEvent.tab();
  await field.click();
  await userEvent.tab();
  store.value = 'Bail Dupont';
  answer.resolve();
  await expect.element(choice.getByText('Bail Dupont')).toBeVisible();
  await keep_mine.click();
  await expect.poll(() => store.value).toBe('Bail rural');
});
