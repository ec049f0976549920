import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { DatePrecisionEditor } from './date-precision-editor.tsx';

const MARCH_15 = { date: '2024-03-15', precision: 'jour' };

async function open_editor(value: unknown) {
  const [commit, cancel] = [vi.fn(), vi.fn()];
  const descriptor = { label: 'signature', dateMin: '2024-03-10', dateMax: '2024-06-30' };
  const screen = await render(
    <>
      <p>Ailleurs</p>
      <DatePrecisionEditor value={value} descriptor={descriptor} onCommit={commit} onCancel={cancel} />
    </>,
  );
  const input = screen.getByLabelText('Date de signature');
  const select = screen.getByRole('combobox', { name: 'Précision de signature' });
  await expect.element(input).toHaveFocus();

  async function choose(name: string) {
    await select.click();
    await screen.getByRole('option', { name }).click();
    await expect.element(select).toHaveFocus();
  }
  return { screen, input, select, choose, commit, cancel, leave: () => screen.getByText('Ailleurs').click() };
}

test('changing the precision keeps the day and commits nothing until the editor is left', async () => {
  const { input, choose, commit, leave } = await open_editor(MARCH_15);
  await choose('Année');
  await expect.element(input).toHaveValue('2024');
  await choose('Jour');
  await expect.element(input).toHaveValue('2024-03-15');
  await choose('Mois');
  await expect.element(input).toHaveValue('2024-03');
  await leave();
  expect(commit.mock.calls).toEqual([[{ date: '2024-03-01', precision: 'mois' }]]);
});

test('a year that is incomplete or out of bounds is refused; one that overlaps the bounds is committed once', async () => {
  const { screen, input, commit, leave } = await open_editor({ date: '2023-01-01', precision: 'annee' });
  for (const year of ['202', '2025']) {
    await input.fill(year);
    await userEvent.keyboard('{Enter}');
    await leave();
    await expect.element(input).toHaveAccessibleDescription('Date invalide');
    await expect.element(screen.getByRole('button', { name: 'Valider' })).toBeDisabled();
  }
  await input.fill('2024');
  await userEvent.keyboard('{Enter}');
  await leave();
  expect(commit.mock.calls).toEqual([[{ date: '2024-01-01', precision: 'annee' }]]);
});

test('a half-typed date does not clear the field, an emptied one does', async () => {
  const { screen, commit } = await open_editor(MARCH_15);
  await userEvent.keyboard('{Backspace}{Enter}');
  await expect.element(screen.getByRole('alert')).toHaveTextContent('Date invalide');
  expect(commit).not.toHaveBeenCalled();
  await userEvent.keyboard('{ArrowRight}{Backspace}{ArrowRight}{Backspace}{Enter}');
  expect(commit.mock.calls).toEqual([[null]]);
});

test('Escape closes the list of precisions first, then cancels without committing', async () => {
  const { screen, select, commit, cancel, leave } = await open_editor('illisible');
  await select.click();
  await expect.element(screen.getByRole('option', { name: 'Jour' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(select).toHaveFocus();
  expect(cancel).not.toHaveBeenCalled();
  await userEvent.keyboard('{Tab}{Tab}{Escape}');
  await leave();
  expect(cancel).toHaveBeenCalledOnce();
  expect(commit).not.toHaveBeenCalled();
});

function ShrinkingForm({ onSend }: { onSend: (date: unknown) => void }) {
  const [date, set_date] = useState<unknown>();
  return (
    <>
      {date === undefined && (
        <DatePrecisionEditor
          value={MARCH_15}
          descriptor={{ label: 'signature' }}
          onCommit={set_date}
          onCancel={vi.fn()}
        />
      )}
      <button type="button" onClick={() => onSend(date)}>
        Créer
      </button>
    </>
  );
}

test('a press on a button that moves when the editor closes still counts, with the date', async () => {
  const send = vi.fn();
  const screen = await render(<ShrinkingForm onSend={send} />);
  await expect.element(screen.getByLabelText('Date de signature')).toHaveFocus();
  await screen.getByRole('button', { name: 'Créer' }).click({ delay: 100 });
  expect(send.mock.calls).toEqual([[MARCH_15]]);
});
