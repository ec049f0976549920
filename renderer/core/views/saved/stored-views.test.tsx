/*
 * Runs the saved view and dashboard layout hooks in a rendered component, and checks what they
 * report against what the back end or local storage then holds. Hook results arrive over several
 * renders, so the tests poll a getter until it shows the expected state. Legacy layouts are put in
 * local storage before the hook mounts, because the takeover starts from what it finds there.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { DEFAULT_VIEW_CONFIG } from '../model/view-config.ts';
import type { DashboardLayout } from './dashboard-layout.ts';
import { read_dashboard_layout, save_dashboard_layout } from './dashboard-layout-calls.ts';
import { purge_legacy_dashboard_layout, read_legacy_dashboard_layout } from './legacy-dashboard-layout.ts';
import { saved_view_pins_read } from './saved-view-calls.ts';
import { useDashboardLayout } from './use-dashboard-layout.ts';
import { useSavedViews } from './use-saved-views.ts';
import { read_view_state, view_state_key, write_view_state } from './view-state.ts';

const KIND = 'dashboard:annuaire';
const layout_of = (...ids: string[]): DashboardLayout => ({ blocks: ids.map((id) => ({ id, span: 6 })) });
const DEFAULT_LAYOUT = layout_of('default');
const LEGACY = {
  lire: () => read_legacy_dashboard_layout('annuaire'),
  purger: () => purge_legacy_dashboard_layout('annuaire'),
};

/**
 * Hooks may only be called while a component renders, so this one exists to call the hook and hand
 * out the result of each render.
 */
function Probe<Result>({ useResult, onResult }: { useResult: () => Result; onResult: (result: Result) => void }) {
  onResult(useResult());
  return null;
}

/** Returns a function that gives the hook's latest result. */
async function render_hook<Result>(useResult: () => Result, options?: Parameters<typeof render_screen>[1]) {
  let result: Result;
  await render_screen(
    <Probe
      useResult={useResult}
      onResult={(latest) => {
        result = latest;
      }}
    />,
    options,
  );
  // Each render replaces `result`, so a value returned here would go stale; callers ask again
  // after a change.
  return () => result;
}

test('a working state comes back for its owner only, and a damaged one counts as absent', () => {
  const me = { company_id: 'firm', user_id: 'me' };
  const key = view_state_key('documents', 'v', me);
  onTestFinished(() => localStorage.removeItem(key));
  // An entry under the older `v1` prefix, which the write below is expected to clear away.
  localStorage.setItem('zelu.views.state:v1:old', '{}');
  write_view_state('documents', 'v', { ...DEFAULT_VIEW_CONFIG, globalFilter: 'bail' }, me);

  expect(key).toBe('zelu.views.state:v2:firm:me:documents:v');
  expect(localStorage.getItem('zelu.views.state:v1:old')).toBeNull();
  const readers = [me, { ...me, user_id: 'her' }, { ...me, company_id: 'other' }, null];
  expect(readers.map((reader) => read_view_state('documents', 'v', reader)?.globalFilter ?? null)).toEqual([
    'bail',
    null,
    null,
    null,
  ]);

  const read_back = (text: string) => {
    localStorage.setItem(key, text);
    return read_view_state('documents', 'v', me);
  };
  // An array is read as a configuration that sets nothing and yields the defaults; the other four
  // texts count as absent.
  expect(['{"sorts', 'null', '42', '', '[]'].map(read_back)).toEqual([null, null, null, null, DEFAULT_VIEW_CONFIG]);
});

test('pins are stored in the order of the clicks, and a refused one is taken back', async () => {
  const defaults = ['system:documents:recent'];
  const [recent = ''] = defaults;
  const views = await render_hook(() => useSavedViews('documents', defaults));
  await views().saveView('perso', 'Baux', DEFAULT_VIEW_CONFIG);
  await expect.poll(() => views().savedDescriptors).toHaveLength(1);
  const id = views().savedDescriptors[0]?.id ?? '';

  // Unpinning the saved view removes its entry, so pinning it again adds it after the one that
  // unpins `recent`. That one is for a system view and has a null `view_id`, hence the stored
  // order null, id.
  for (const [toggled, pinned] of [
    [id, true],
    [recent, false],
    [id, false],
    [id, true],
  ] as const) {
    views().togglePin(toggled);
    await expect.poll(() => views().pinnedIds.has(toggled), { interval: 1 }).toBe(pinned);
  }
  await expect.poll(async () => (await saved_view_pins_read()).map((pin) => pin.view_id)).toEqual([null, id]);

  // No stored view has this random id, so the pin is refused and the set returns to what it was.
  views().togglePin(crypto.randomUUID());
  await expect.poll(() => views().pinError).toBeTruthy();
  await expect.poll(() => [...views().pinnedIds]).toEqual([id]);
});

test('a view configuration is never written over a dashboard layout', async () => {
  const views = await render_hook(() => useSavedViews(KIND));
  await expect(views().saveView('perso', 'x', DEFAULT_VIEW_CONFIG)).rejects.toThrow('`saveView` refuse');
  expect(await read_dashboard_layout(KIND)).toBeNull();
});

test('a legacy layout is taken over once, under a former id too, and a reset brings the default back', async () => {
  // Stored under a former id, which `legacy_dashboard_keys` also tries for `annuaire`.
  localStorage.setItem('zelu.dashboard.entites', JSON.stringify(layout_of('a', 'b')));
  const dashboard = await render_hook(() => useDashboardLayout(KIND, DEFAULT_LAYOUT, LEGACY));
  await expect.poll(dashboard).toMatchObject({ isStored: true, layout: layout_of('a', 'b') });
  expect(localStorage.getItem('zelu.dashboard.entites')).toBeNull();

  await dashboard().reset();
  await expect.poll(dashboard).toMatchObject({ isStored: false, layout: DEFAULT_LAYOUT });
});

test('a partly unreadable legacy layout blocks saving until it is given up', async () => {
  // Three blocks are counted in the source, but the repeated `a` is not read back, so the layout
  // is incomplete and saving is refused.
  localStorage.setItem('zelu.dashboard.annuaire', JSON.stringify(layout_of('a', 'a', 'b')));
  const dashboard = await render_hook(() => useDashboardLayout(KIND, DEFAULT_LAYOUT, LEGACY));
  await expect.poll(() => dashboard().repriseError).toContain('compte 3 bloc(s), dont 1 non repris');
  await expect(dashboard().save(layout_of('a'), null)).rejects.toThrow('version incomplète');

  await dashboard().abandonnerReprise();
  // Another window creates the view first.
  await save_dashboard_layout(KIND, null, layout_of('theirs'));
  // The second argument is the layout that the caller believes is stored. Null no longer holds
  // once the other window has saved, and the error carries the layout found instead, which the
  // next save passes in order to replace it.
  const conflict = await dashboard()
    .save(layout_of('mine'), null)
    .catch((error: unknown) => error);
  expect(conflict).toMatchObject({
    message: expect.stringContaining('dans une autre fenêtre'),
    stored: layout_of('theirs'),
  });
  await dashboard().save(layout_of('mine'), Object(conflict).stored);
  await expect.poll(dashboard).toMatchObject({ isStored: true, layout: layout_of('mine'), repriseError: null });
});

test('the default layout is not saved over one that could not be read', async () => {
  const firm = await open_firm();
  await save_dashboard_layout(KIND, null, layout_of('mine'));
  const real_fetch = window.fetch;
  // Fails only requests whose address contains `saved-views`. The rest go to the fetch kept above,
  // since calling `window.fetch` here would enter the mock again.
  const network = vi
    .spyOn(window, 'fetch')
    .mockImplementation((input, init) =>
      String(input instanceof Request ? input.url : input).includes('saved-views')
        ? Promise.reject(new TypeError('offline'))
        : real_fetch(input, init),
    );
  onTestFinished(() => network.mockRestore());
  const dashboard = await render_hook(() => useDashboardLayout(KIND, DEFAULT_LAYOUT), { firm });
  await expect.poll(() => dashboard().isError).toBe(true);
  // With the network back, the refusal below comes from the failed first reading and not from a
  // lost connection.
  network.mockRestore();

  await expect(dashboard().save(DEFAULT_LAYOUT, null)).rejects.toThrow("n'a pas pu être chargée");
  expect((await read_dashboard_layout(KIND))?.layout).toEqual(layout_of('mine'));
});
