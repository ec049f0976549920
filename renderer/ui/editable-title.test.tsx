import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { EditableTitle, type EditableTitleProps } from './editable-title.tsx';
import { Tooltip } from './tooltip.tsx';

const LONG_NAME = 'Conclusions en défense déposées devant la cour d’appel de Rennes';

function Title({ onCommit, ...props }: Partial<EditableTitleProps>) {
  const [name, set_name] = useState('Conclusions');
  const commit = (next: string, seen: string) => {
    onCommit?.(next, seen);
    set_name(next);
  };
  return (
    <Tooltip.Provider delayDuration={0}>
      <div style={{ width: 180 }}>
        <EditableTitle value={name} inputLabel="Nom de la vue" onCommit={commit} {...props} />
      </div>
      <p>Ailleurs</p>
    </Tooltip.Provider>
  );
}

test.each([
  ['Enter', 'Échéances{Enter}', 'Échéances', 1],
  ['Enter with blanks around', '  Échéances {Enter}', 'Échéances', 1],
  ['Enter on blanks', '  {Enter}', 'Conclusions', 0],
  ['Enter on the same name between blanks', ' Conclusions {Enter}', 'Conclusions', 0],
  ['Escape', 'Échéances{Escape}', 'Conclusions', 0],
])(
  '%s: typed text replaces the name only when it is another one, and focus returns',
  async (_, typed, name, commits) => {
    const on_commit = vi.fn();
    const screen = await render(<Title onCommit={on_commit} />);
    const title = screen.getByRole('button', { name: 'Renommer' });
    await expect.element(title).toHaveAccessibleName('Renommer Conclusions');
    await title.click();
    await expect.element(screen.getByLabelText('Nom de la vue')).toHaveFocus();
    await userEvent.keyboard(typed);
    await expect.element(title).toHaveTextContent(name);
    await expect.element(title).toHaveFocus();
    expect(on_commit.mock.calls).toEqual(commits ? [[name, 'Conclusions']] : []);
  },
);

test('leaving the field commits once', async () => {
  const on_commit = vi.fn();
  const screen = await render(<Title onCommit={on_commit} />);
  await screen.getByRole('button').click();
  await userEvent.keyboard('Échéances');
  await screen.getByText('Ailleurs').click();
  await expect.element(screen.getByRole('button')).toHaveTextContent('Échéances');
  expect(on_commit.mock.calls).toEqual([['Échéances', 'Conclusions']]);
});

test('the host may hold the editing state, and a name that changes meanwhile leaves the typed text alone', async () => {
  const on_change = vi.fn();
  const title = (value: string, editing: boolean) => (
    <EditableTitle value={value} editing={editing} onEditingChange={on_change} onCommit={() => {}} />
  );
  const screen = await render(title('Un', false));
  await screen.getByRole('button').click();
  expect(on_change.mock.calls).toEqual([[true]]);
  await expect.element(screen.getByRole('textbox')).not.toBeInTheDocument();

  await screen.rerender(title('Un', true));
  await userEvent.keyboard('Saisi');
  await screen.rerender(title('Deux', true));
  await expect.element(screen.getByRole('textbox')).toHaveValue('Saisi');
  await screen.rerender(title('Deux', false));
  await expect.element(screen.getByRole('button')).toHaveTextContent('Deux');
});

test.each([
  ['a cut name', { value: LONG_NAME }, LONG_NAME],
  ['a name shown whole', {}, null],
  ['a reason', { readOnly: true, readOnlyReason: 'Vue système' }, 'Conclusions — Vue système'],
])('a truncated title explains %s on hover', async (_, props, tooltip) => {
  const screen = await render(<Title truncate slot="view-name" {...props} />);
  const title = document.querySelector('[data-slot="view-name"]');
  if (!title) throw new Error('no title');
  await userEvent.hover(title);
  if (tooltip) await expect.element(screen.getByRole('tooltip')).toHaveTextContent(tooltip);
  else {
    await new Promise((done) => setTimeout(done, 100));
    await expect.element(screen.getByRole('tooltip')).not.toBeInTheDocument();
  }
});
