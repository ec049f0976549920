/*
 * Renders the context menu in a browser, first without an object and then with one, and checks
 * what opens, in which order the entries stand and what a click runs.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ObjectAction, ObjectRef } from '#renderer/manifest/runtime/object-actions.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { EntityContextMenu } from './entity-context-menu.tsx';

test('a right click lists the actions of the object in groups and runs one; without an object nothing opens', async () => {
  // The actions share this one mock, so its calls show that nothing else ran.
  const run = vi.fn();
  const action = (id: ObjectAction['id'], label: string, more?: Partial<ObjectAction>): ObjectAction => ({
    ...{ id, label, run, icon: Icon.Dot, scope: 'entity', capability: id, agentInvocable: false },
    ...{ appliesTo: () => true, available: () => true, ...more },
  });
  // The list order differs from the expected order on purpose: the destructive action comes first
  // here but must end up last, after a separator. The one whose `available` gives false must not
  // appear.
  const actions = [
    action('view-delete', 'Supprimer', { destructive: true }),
    action('view-pin', 'Épingler', { available: () => 'coming-soon' }),
    action('view-rename', 'Renommer', { available: () => false }),
  ];
  const menu = (object: ObjectRef | null) => (
    <EntityContextMenu entityRef={object} actions={actions}>
      <p>Bail</p>
    </EntityContextMenu>
  );
  const screen = await render(menu(null));
  await page.getByText('Bail').click({ button: 'right' });
  const object = { kind: 'document', id: 'd', title: 'Bail' } as const;
  await screen.rerender(menu(object));
  // Checked after the object has arrived, so the earlier right click must not open a menu
  // belatedly.
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument();

  await page.getByText('Bail').click({ button: 'right' });
  await expect
    .element(page.getByRole('menuitem', { name: 'Épingler (indisponible)' }))
    .toHaveAttribute('aria-disabled', 'true');
  // Reads the direct children, so separators are checked along with the entries.
  const children = [...page.getByRole('menu').element().children];
  expect(children.map((child) => child.getAttribute('data-slot'))).toEqual([
    'entity-action-view-pin',
    'separator',
    'entity-action-view-delete',
  ]);
  await page.getByRole('menuitem', { name: 'Supprimer' }).click();
  // One call with the object as its sole argument.
  expect(run.mock.calls).toEqual([[object]]);
});
