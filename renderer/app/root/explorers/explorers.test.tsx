/*
 * Exercises the explorer providers in a browser with a test firm, replacing some screens by stubs
 * that return plain text. The first test covers what the explorers list and how a view enters and
 * leaves the favourites. The second covers both ways out of the table assistant, and what the
 * workspace, the recent consultations and the navigation calls show afterwards. A small component
 * inside the providers copies their latest state into variables that the tests read.
 */
import { useQuery } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { type SavedViews, useSavedViews } from '#renderer/core/views/saved/use-saved-views.ts';
import { type ModuleExplorers, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { useWorkspaceTabs } from '#renderer/shell/state/shell-accessors.ts';
import { NavigationJournal } from '#renderer/shell/workspace/navigation-journal.tsx';
import { useRecentConsultations } from '#renderer/shell/workspace/recent-consultations.ts';
import { ExplorerProviders } from './explorer-providers.tsx';
import {
  EXPLORER_SCREENS,
  type ExplorerScreens,
  ExplorerScreensContext,
  type TableAssistantProps,
} from './screens.tsx';
import type { FirmTableEntry } from './table-targets.ts';

/**
 * Reassigned on each render of Workspace, so a test must read it again after a change and not keep
 * an earlier value.
 */
let explorers: ModuleExplorers;
let views: SavedViews;

/**
 * Draws the content of the first tab in main and the recent consultations in aside, which the
 * tests find by their roles.
 */
function Workspace() {
  explorers = useModuleExplorers();
  views = useSavedViews('legal_persons');
  const recent = useRecentConsultations().data?.map(({ module, titre, icone }) => `${module} ${titre} ${icone}`);
  return (
    <>
      <NavigationJournal />
      <main>{useWorkspaceTabs().tabs[0]?.content}</main>
      <aside>{recent?.join(', ')}</aside>
    </>
  );
}

/**
 * The given screens override the defaults one by one; the navigate mock is returned so that a test
 * can inspect its calls.
 */
async function render_explorers(screens: Partial<ExplorerScreens>) {
  const navigate = vi.fn();
  await render_screen(
    <ExplorerScreensContext value={{ ...EXPLORER_SCREENS, ...screens }}>
      <ExplorerProviders navigate={navigate}>
        <Workspace />
      </ExplorerProviders>
    </ExplorerScreensContext>,
    { firm: await open_firm() },
  );
  return navigate;
}

test('the directory lists its dashboard, its tables and the pinned views, and a module its own page', async () => {
  await render_explorers({
    // Writes its options into the text: a plain table gives "legal_persons", a creation
    // "legal_persons true" and a view named Clients "legal_persons Clients".
    generated_table: ({ table, view, creating }) => [table.id, view?.name, creating].filter(Boolean).join(' '),
    module_pages: { approvals: () => null },
    // Neither data nor an error, which is how a read still in progress looks.
    useFirmTables: () => ({ isError: false, refetch: vi.fn() }),
  });
  // They are still being read.
  expect(explorers.get('notebook')?.tree?.emptyLabel).toBe('');
  const directory = () => explorers.get('annuaire');
  expect(directory()?.landing).toBe('entites:dashboard');
  // The generated provider must keep the dashboard that the directory already has and not add a
  // second one.
  expect(directory()?.menu.filter(({ label }) => label === 'Tableau de bord')).toHaveLength(1);
  expect(directory()?.menu).toContainEqual(
    expect.objectContaining({ tabId: 'annuaire:legal_persons', content: 'legal_persons' }),
  );
  expect(directory()?.creations?.legal_persons).toEqual({ kind: 'tab', content: 'legal_persons true' });
  // Approvals has a page component here and takes the module's label; notebook has none and falls
  // back to a dashboard entry.
  expect(['dashboard', 'approvals', 'notebook'].map((id) => explorers.get(id)?.menu[0])).toMatchObject([
    { tabId: 'dashboard:transverse' },
    { tabId: 'approvals:tableau-de-bord', label: 'Approbations' },
    { tabId: 'notebook:tableau-de-bord', label: 'Tableau de bord' },
  ]);

  await views.saveView('perso', 'Clients', DEFAULT_VIEW_CONFIG);
  await expect.poll(() => views.savedDescriptors).toHaveLength(1);
  // Saving alone does not pin: the list exists but is empty.
  expect(directory()?.favorites).toEqual([]);
  const view_id = views.savedDescriptors[0]?.id ?? '';
  views.togglePin(view_id);
  await expect
    .poll(() => directory()?.favorites)
    .toMatchObject([
      { tabId: `annuaire:legal_persons:view:${view_id}`, label: 'Clients', content: 'legal_persons Clients' },
    ]);
  // Uses the callback of the favourite itself, which must undo the pin made above.
  directory()?.favorites?.[0]?.onUnpin?.();
  await expect.poll(() => directory()?.favorites).toEqual([]);
});

test('the assistant leads to the table that it created or to an existing one, and the journal records both', async () => {
  // While this is undefined the read rejects; the test fills it later to make the next read
  // succeed.
  let stored: FirmTableEntry[] | undefined;
  const table_assistant = vi.fn((_props: TableAssistantProps) => <p>Assistant</p>);
  const navigate = await render_explorers({
    table_assistant,
    firm_table: ({ name }) => `Table ${name}`,
    generated_table: ({ table }) => table.id,
    useFirmTables: (module_id) =>
      useQuery({ queryKey: ['tables', module_id], queryFn: async () => stored ?? Promise.reject(new Error('down')) }),
  });
  const tree = () => explorers.get('notebook')?.tree;
  // Returns the props of the latest call, since the callbacks are created again with each render.
  async function open_assistant() {
    tree()?.onOpenCreate?.();
    await expect.element(page.getByText('Assistant')).toBeVisible();
    return table_assistant.mock.lastCall?.[0];
  }
  await expect.poll(() => tree()?.emptyLabel).toBe('Impossible de lire les tables du cabinet.');
  // Only the module that hosts the firm's tables gets a tree.
  expect(explorers.get('approvals')?.tree).toBeUndefined();

  stored = [{ id: 't1', code: 'audiences', name: 'Audiences', type: 'simple' }];
  // The explorer still holds the failed read at this point, so the new table can be found only
  // because onCreated reads again.
  await (await open_assistant())?.onCreated('t1');
  await expect.element(page.getByRole('main')).toHaveTextContent('Table Audiences');
  await expect.element(page.getByRole('complementary')).toHaveTextContent('notebook Audiences table');
  expect(page.getByText('Assistant').query()).toBeNull();

  const assistant = await open_assistant();
  expect(assistant?.resolveExistingLabel({ kind: 'table', code: 'audiences' })).toBe('Audiences');
  // The same code exists as a firm table, but the kind is part of the target.
  expect(assistant?.canOpenExisting({ kind: 'entity_type', code: 'audiences' })).toBe(false);
  assistant?.onOpenExisting({ kind: 'table', code: 'legal_persons' });
  await expect.element(page.getByRole('main')).toHaveTextContent('legal_persons');
  // The latest consultation is expected first, so the directory precedes the notebook.
  await expect.element(page.getByRole('complementary')).toHaveTextContent(/^annuaire .*, notebook/);
  // One navigation for each table opened, to the path of the module that owns it.
  expect(navigate.mock.calls).toEqual([['/bloc-notes'], ['/annuaire']]);
});
