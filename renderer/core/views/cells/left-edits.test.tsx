import type { ReactNode } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { button } from '#e2e/component/find-elements.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { AppProviders } from '#renderer/app/root/providers.tsx';
import { Inspector } from '#renderer/core/records/inspector/inspector.tsx';
import { SectionContent } from '#renderer/settings/overlay/focus-stage.tsx';
import { InspectorPanelsContext } from '#renderer/shell/state/inspector-panels.ts';
import { ShellProvider } from '#renderer/shell/state/shell-provider.tsx';
import { TabPanels } from '#renderer/shell/workspace/tab-panels.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { has_unsaved_work } from '#renderer/ui/unsaved-input.ts';
import type { FieldCellProps } from './cell-props.ts';
import { FieldCell } from './field-cell.tsx';
import { EditedRecordContext } from './left-edits.ts';
import { LeftEditsProvider } from './left-edits-notice.tsx';
import { sample_descriptor } from './sample-fields.tsx';

type Cell = Pick<FieldCellProps, 'onCommit'> & Partial<FieldCellProps>;

const BAIL = () => ({ label: 'Bail Dupont' });
const sheet = (cell: Cell | null) => (
  <AppProviders>
    <ShellProvider>
      <LeftEditsProvider>
        <button type="button">Ailleurs</button>
        <EditedRecordContext value={BAIL}>
          {cell && (
            <FieldCell
              descriptor={sample_descriptor('text', { editable: true })}
              value="Bail"
              place="inspector"
              {...cell}
            />
          )}
        </EditedRecordContext>
      </LeftEditsProvider>
    </ShellProvider>
  </AppProviders>
);

async function type_in(text: string) {
  button(/^Modifier/)
    .element()
    .focus();
  await userEvent.keyboard('{Enter}');
  await page.getByRole('textbox').fill(text);
  await userEvent.keyboard('{Enter}');
}

const notice = page.getByText('Une saisie n’est pas enregistrée').first();
const kept = page.getByRole('region', { name: 'Champ — Bail Dupont' });

test.each(['before', 'after'])('a value that a colleague has changed, refused %s its sheet is left', async (moment) => {
  const answer = Promise.withResolvers<void>();
  let stored = 'Bail de Hugo';
  const onCommit = async (value: unknown, seen: unknown) => {
    await answer.promise;
    if (stored !== seen) throw new ValueConflict({ value: stored }, stored);
    stored = String(value);
  };
  const screen = await render(sheet({ onCommit }));
  await type_in('Bail rural');
  if (moment === 'before') {
    answer.resolve();
    await expect.element(page.getByText('Bail de Hugo').first()).toBeVisible();
  }
  await screen.rerender(sheet(null));
  answer.resolve();
  await expect.element(notice).toBeVisible();
  expect(has_unsaved_work()).toBe(true);

  await button('Décider').click();
  await expect.element(kept).toHaveTextContent(/Bail de Hugo.*Bail rural/);
  stored = 'Bail de Paul';
  await button('Garder ma saisie').click();
  await expect.element(kept).toHaveTextContent(/Bail de Paul.*Bail rural/);
  expect(stored).toBe('Bail de Paul');
  await button('Garder ma saisie').click();
  await expect.element(kept).not.toBeInTheDocument();
  expect([stored, has_unsaved_work()]).toEqual(['Bail rural', false]);
});

test('a tick that is refused after its sheet was left is kept as well', async () => {
  const answer = Promise.withResolvers<void>();
  const descriptor = sample_descriptor('boolean', { editable: true });
  const screen = await render(sheet({ descriptor, value: false, onCommit: () => answer.promise }));
  await page.getByRole('checkbox').click();
  await screen.rerender(sheet(null));
  answer.reject(new Error('Refusé.'));
  await expect.element(notice).toBeVisible();
});

test('values that met no server are sent again together, or given up', async () => {
  let is_away = true;
  const stored: unknown[] = [];
  const onCommit = async (value: unknown) => {
    if (is_away) throw new TypeError('Failed to fetch');
    stored.push(value);
  };
  const screen = await render(sheet(null));
  for (const text of ['un', 'deux', 'trois']) {
    await screen.rerender(sheet({ onCommit }));
    await type_in(text);
    await screen.rerender(sheet(null));
  }
  await expect.element(page.getByText('3 saisies ne sont pas enregistrées').first()).toBeVisible();
  button('Ailleurs').element().focus();
  await userEvent.keyboard('{F8}{Tab}{Tab}{Enter}');
  await expect.element(kept.first()).toHaveTextContent(/Serveur injoignable/);
  await button('Abandonner').first().click();
  is_away = false;
  await button('Tout enregistrer').click();
  await expect.element(kept).not.toBeInTheDocument();
  expect(stored).toEqual(['deux', 'trois']);
  // Left in the region of the toasts, the focus would keep every later one there.
  await expect.element(button('Ailleurs')).toHaveFocus();
});

const PLACES: Record<string, (cell: ReactNode) => ReactNode> = {
  'Gestion des duplicatas': (content) => (
    <SectionContent section={{ id: 'duplicatas', label: 'Gestion des duplicatas', icon: Icon.Copy, content }} />
  ),
  'Clé Mistral': (meta) => (
    <InspectorPanelsContext
      value={{ panels: { mode: 'selection', subjectTitle: 'Clé Mistral', meta }, setPanels: () => {} }}
    >
      <Inspector conversation={false} />
    </InspectorPanelsContext>
  ),
  'Mes notes': (content) => <TabPanels tabs={[{ id: 'notes', title: 'Mes notes', content }]} activeTabId="notes" />,
};

test.each(Object.entries(PLACES))(
  'a screen that names no record gets the name of its place: %s',
  async (name, place) => {
    const answer = Promise.withResolvers<void>();
    const descriptor = sample_descriptor('boolean', { editable: true });
    const cell = <FieldCell descriptor={descriptor} value={false} place="inspector" onCommit={() => answer.promise} />;
    const shown = (content: ReactNode) => (
      <AppProviders>
        <ShellProvider>
          <LeftEditsProvider>{content}</LeftEditsProvider>
        </ShellProvider>
      </AppProviders>
    );
    const screen = await render(shown(place(cell)));
    await page.getByRole('checkbox').click();
    await screen.rerender(shown(null));
    answer.reject(new Error('Refusé.'));
    await expect.element(page.getByText(`Champ — ${name}`).first()).toBeVisible();
  },
);

test.each<[string, Cell]>([
  ['stored late', { onCommit: () => new Promise((resolve) => setTimeout(resolve, 50)) }],
  ['refused in a form that is sent as a whole', { onCommit: () => false, place: 'form' }],
])('nothing is kept of a value %s', async (_case, cell) => {
  const screen = await render(sheet(cell));
  if (cell.place === 'form') await page.getByRole('textbox').fill('Bail rural');
  else await type_in('Bail rural');
  await screen.rerender(sheet(null));
  await new Promise((resolve) => setTimeout(resolve, 150));
  await expect.element(notice).not.toBeInTheDocument();
});
