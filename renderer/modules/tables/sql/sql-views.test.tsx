import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm, type TestFirm } from '#e2e/component/test-firm.ts';
import { set_fullscreen_handoff } from '#renderer/core/views/host/fullscreen-handoff.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { create_saved_view } from '#renderer/core/views/saved/saved-view-calls.ts';
import { ViewStateIdentityContext, view_state_key } from '#renderer/core/views/saved/view-state.ts';
import { sql_table_by_regime } from '#renderer/manifest/table-lookups.ts';
import { TabReopenedContext } from '#renderer/shell/state/tab-context.ts';
import { SqlReadTable } from './sql-read-table.tsx';
import type { InitialView, ViewsHandle } from './sql-table-props.ts';
import { sql_system_views } from './sql-views.ts';

const DOCUMENTS = sql_table_by_regime('documents');
const [DEFAULT_VIEW] = sql_system_views(DOCUMENTS);
const ROWS = ['Bail', 'Bail rural', 'Statuts'].map((title) => ({
  id: crypto.randomUUID(),
  title,
  status: 'processed',
}));
const SOURCE = { lire: async () => ROWS, stale_time: 60_000 };

const shown_titles = () =>
  ROWS.filter(({ id }) => document.querySelector(`[data-row-id="${id}"]`)).map(({ title }) => title);

function filtered_on(value: string, id = 'title', conjunction: 'and' | 'or' = 'and'): ViewConfig {
  const children = [{ id, field: 'title', operator: 'contains', value }] as const;
  return { ...DEFAULT_VIEW.config, filterTree: { id: 'root', conjunction, children } };
}

async function show(firm: TestFirm, stored?: string, initial_view?: InitialView) {
  const identity = { company_id: crypto.randomUUID(), user_id: crypto.randomUUID() };
  if (stored) localStorage.setItem(view_state_key(DOCUMENTS.id, (initial_view ?? DEFAULT_VIEW).id, identity), stored);
  await page.viewport(1280, 800);
  await render_screen(
    <ViewStateIdentityContext value={identity}>
      <div style={{ height: 600, display: 'flex' }}>
        <SqlReadTable table={DOCUMENTS} source_sql={SOURCE} initial_view={initial_view} />
      </div>
    </ViewStateIdentityContext>,
    { firm },
  );
}

const ALL = ['Bail', 'Bail rural', 'Statuts'];
const NONSENSE = { template: 'gone', sorts: [{ key: 'gone' }, null], columnOrder: 7, filterTree: { children: [3] } };

test.each([
  ['a filter', JSON.stringify(filtered_on('rural')), ['Bail rural']],
  ['cut short', '{"sorts":[', ALL],
  ['of the wrong shape', JSON.stringify(NONSENSE), ALL],
])('the table opens on a stored state: %s', async (_name, stored, titles) => {
  await show(await open_firm(), stored);
  await expect.poll(shown_titles).toEqual(titles);
});

test.each([
  ['replace it', filtered_on('Statuts', 'fixed'), ['Bail', 'Bail rural']],
  ['widen it', filtered_on('u', 'own', 'or'), ['Bail rural']],
])('a fixed filter holds although the stored state would %s', async (_name, stored, titles) => {
  const initial_view = { ...DEFAULT_VIEW, config: filtered_on('Bail', 'fixed'), fixed_filter_ids: ['fixed'] };
  await show(await open_firm(), JSON.stringify(stored), initial_view);
  await expect.poll(shown_titles).toEqual(titles);
});

test('a view that a colleague has deleted leaves on screen what one had changed in it', async () => {
  const deleted = { ...DEFAULT_VIEW, id: crypto.randomUUID(), source: 'tenant' as const, name: 'Baux' };
  await show(await open_firm(), JSON.stringify(filtered_on('rural')), deleted);
  await expect
    .element(page.getByRole('main').or(page.getByRole('region')).getByText('Documents').first())
    .toBeVisible();
  await expect.element(page.getByText('Baux')).not.toBeInTheDocument();
  await expect.poll(shown_titles).toEqual(['Bail rural']);
});

test('a view that keeps no row says so in its own words, which the trash does not repeat', async () => {
  await show(await open_firm(), undefined, {
    ...DEFAULT_VIEW,
    id: 'matter',
    config: filtered_on('Assignation', 'fixed'),
    fixed_filter_ids: ['fixed'],
    empty_key: 'documentation.document_fields.no_document_in_matter',
  });
  await expect.element(page.getByText('Aucun document dans ce dossier.')).toBeVisible();
  await page.getByRole('button', { name: 'Corbeille' }).click();
  await expect.element(page.getByText('Rien ne correspond dans la corbeille.')).toBeVisible();
});

test('a tab that is opened again shows its own view, whatever was chosen in it since; the trash says that it is one', async () => {
  const initial_view = {
    ...DEFAULT_VIEW,
    id: 'matter',
    config: filtered_on('Bail', 'fixed'),
    fixed_filter_ids: ['fixed'],
  };
  const handles: (ViewsHandle | null)[] = [];
  const vues = { enregistrer: (views: ViewsHandle | null) => void handles.push(views) };
  const tab = (times_reopened: number) => (
    <TabReopenedContext value={times_reopened}>
      <SqlReadTable table={DOCUMENTS} source_sql={SOURCE} initial_view={initial_view} vues={vues} />
    </TabReopenedContext>
  );
  const { rerender } = await render_screen(tab(0));
  await expect.poll(shown_titles).toEqual(['Bail', 'Bail rural']);
  expect(handles.at(-1)?.appliquer(DEFAULT_VIEW.id)).toBe(true);
  await expect.poll(shown_titles).toEqual(ALL);
  await page.getByRole('button', { name: 'Corbeille' }).click();
  const heading = page.getByText('Corbeille : Documents', { exact: true });
  await expect.element(heading).toBeVisible();
  await rerender(tab(1));
  await expect.poll(shown_titles).toEqual(['Bail', 'Bail rural']);
  expect(heading.query()).toBeNull();
});

test('the firm’s default columns don’t bring back the one that says the same in every row', async () => {
  const firm = await open_firm();
  await firm.call('settings-columns/set', {
    module_id: 'documentation',
    table_id: DOCUMENTS.id,
    config: {
      column_layout: ['title', 'document_date', 'status', 'created_at'].map((column) => ({ column })),
      columnVisibility: { title: true, document_date: true, status: true, created_at: false },
      relation_mode: 'entity_type',
    },
  });
  await show(firm, undefined, { ...DEFAULT_VIEW, id: 'matter', constant_columns: ['document_date'] });
  await expect.poll(shown_columns).toContain('Statut');
  await expect.poll(shown_columns).not.toContain('Créé le');
  expect(shown_columns()).not.toContain('Date du document');
});

test('a saved view is handed off once it is read, and renamed in place', async () => {
  const firm = await open_firm();
  await create_saved_view({ scope: 'perso', name: 'Baux', resource_kind: DOCUMENTS.id, config: filtered_on('Bail') });
  const [saved] = await firm.sql("select id from ui_views where name = 'Baux'");
  set_fullscreen_handoff({ resourceKind: DOCUMENTS.id, viewId: String(saved?.id) });
  await show(firm);
  await expect.poll(shown_titles).toEqual(['Bail', 'Bail rural']);

  const title = (name: string) => page.getByRole('button', { name: new RegExp(`^Renommer.* ${name}$`) });
  await title('Baux').click();
  await userEvent.keyboard('Locations{Enter}');
  await expect.element(title('Locations')).toBeVisible();
  expect(await firm.sql('select name from ui_views where id = $1', [saved?.id])).toEqual([{ name: 'Locations' }]);
  expect(shown_titles()).toEqual(['Bail', 'Bail rural']);
});

const shown_columns = () =>
  [...document.querySelectorAll('[role="columnheader"]')].map(({ textContent }) => textContent.trim()).filter(Boolean);

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

async function save_view() {
  await button('Vues').click();
  await button('Enregistrer la vue actuelle…').click();
  await page.getByRole('textbox', { name: 'Nom de la vue' }).fill('Ma vue');
  await button('Enregistrer la vue actuelle').click();
  await expect.element(page.getByRole('dialog', { name: 'Vues' })).not.toBeInTheDocument();
}

test('a view that is saved under a fixed filter keeps it, in words that the filter panel knows', async () => {
  const firm = await open_firm();
  const { filterTree } = filtered_on('Statuts', 'own', 'or');
  const stored = { ...DEFAULT_VIEW.config, filterTree };
  const shown_as = [{ id: 'known', field: 'title', operator: 'starts_with', value: 'Bail' }] as const;
  const config = filtered_on('Bail', 'fixed');
  await show(firm, JSON.stringify(stored), { ...DEFAULT_VIEW, config, fixed_filter_ids: ['fixed'], shown_as });
  await save_view();
  const [saved] = await firm.sql("select config -> 'filterTree' as tree from ui_views where name = 'Ma vue'");
  expect(saved?.tree).toEqual({
    ...filterTree,
    conjunction: 'and',
    children: [shown_as[0], { ...filterTree, id: 'root-own' }],
  });
});

test('a saved view has the columns that were on screen, in their order', async () => {
  await show(await open_firm());
  await expect.poll(shown_columns).toContain('Relations');
  const columns = shown_columns();
  await save_view();
  await button('Vues').click();
  await button(/^Ma vue/).click();
  await expect.element(button(/^Renommer.* Ma vue$/)).toBeVisible();
  expect(shown_columns()).toEqual(columns);
});
