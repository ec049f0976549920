/*
 * Browser tests that drive the slot host through small fake widgets and panels, plus one test that
 * calls the resolution function directly. The fakes either show where they are placed, throw, or
 * claim another kind than the manifest declares. Slot, widget and panel ids come from the real
 * manifest, so the expected lists change when its declarations do.
 */
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { useFullscreenOpener } from '#renderer/core/views/host/fullscreen-handoff.ts';
import type { WidgetKind } from '#renderer/manifest/types/widget-kinds.ts';
import { useWorkspaceTabs } from '#renderer/shell/state/shell-accessors.ts';
import { useWidgetContext } from '#renderer/ui/widget.tsx';
import { SlotHost } from './slot-host.tsx';
import { resolve_slot_entries } from './slot-resolution.ts';
import { RecordLabelContext } from './slot-widget-frame.tsx';
import type { WidgetRenderer } from './widget-contribution.ts';
import { type WidgetCatalogue, WidgetCatalogueContext } from './widget-registry-context.tsx';

const SLOT = 'shell.record_panel@1';
const widget = (kind: WidgetKind, render: () => ReactNode): WidgetRenderer => ({
  kind,
  label: 'Historique',
  grid: { span: 3, rows: 5 },
  render,
});
/**
 * Throws while rendering; it serves both as a widget's and as a panel's render function.
 */
const fail = () => {
  throw new Error('broken');
};

/**
 * Writes its placement and whether it has an opener into one text, so a single lookup such as
 * 'embedded with opener' checks both. The call is optional because the opener is null in a tab.
 */
function History() {
  const open = useFullscreenOpener();
  return (
    <button type="button" onClick={() => open?.({ resourceKind: 'history', title: '' })}>
      {useWidgetContext()} {open ? 'with' : 'without'} opener
    </button>
  );
}

/**
 * Stands in for the shell's tab area and shows all tab contents at once. The label matters: a
 * section has the region role only when it is named, and the tab test looks it up by that role.
 */
function Tabs() {
  return useWorkspaceTabs().tabs.map(({ id, title, content }) => (
    <section key={id} aria-label={title}>
      {content}
    </section>
  ));
}

const WIDGETS: Record<string, WidgetRenderer> = {
  'annuaire:entity_history': widget('custom_block', () => <History />),
  'annuaire:entity_lifecycle': widget('custom_block', fail),
  'annuaire:public_notices': widget('stat_tile', () => 'wrong kind'),
};
const CATALOGUE: WidgetCatalogue = {
  version: 1,
  resolve: (id) => WIDGETS[id] ?? null,
  // Every panel id resolves. Those ending in 'structure' throw; the others draw an uncontrolled
  // input labelled with the qualified id, whose typed text lives only in the DOM.
  resolve_panel: (id) => ({ render: id.endsWith('structure') ? fail : () => <input aria-label={id} /> }),
};

beforeEach(() => {
  // Broken widgets and mismatched kinds are expected to log here, so the console is muted for each
  // test and restored afterwards.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

test('a slot holds only what is declared, active and of the declared kind', () => {
  const resolve = (context: Record<string, unknown>, is_active = (_id: string) => true) => {
    // This layout belongs to another slot. If it were applied, its `hidden` flag would bear on
    // entity_history, which the test expects to find.
    const layout = { slot: 'dashboard.grid@1', items: [{ id: 'annuaire:entity_history', hidden: true }] };
    return resolve_slot_entries(SLOT, context, layout, CATALOGUE, is_active, false, 'search');
  };
  const slot = resolve({ entity_id: 'a', table: 'documents', secret: 1 });
  // The undeclared `secret` field is dropped from the context.
  expect(slot?.context).toEqual({ entity_id: 'a', table: 'documents' });
  expect(slot?.layout_refused).toBe(true);
  // public_notices is missing because its renderer says 'stat_tile' and the declared kind differs.
  // Order counts here, whereas the panel ids below are sorted first.
  expect(slot?.items.map(({ entry }) => entry.widget_id)).toEqual(['entity_history', 'entity_lifecycle']);
  expect(slot?.panels.map(({ entry }) => entry.id).sort()).toEqual(['metadata', 'structure']);
  // With all modules inactive the slot still resolves, but to empty lists. Null is kept for a slot
  // that cannot be opened, as with the NaN id below.
  expect(resolve({ table: 'documents' }, () => false)).toMatchObject({ items: [], panels: [] });
  expect(resolve({ entity_id: Number.NaN })).toBeNull();
});

test('broken widgets and panels leave the others working; only another record remounts a panel', async () => {
  const host = (entity_id: string) => (
    <WidgetCatalogueContext value={CATALOGUE}>
      <SlotHost reference={SLOT} context={{ entity_id, table: 'documents' }} consumer_id="documentation" />
    </WidgetCatalogueContext>
  );
  const screen = await render_screen(host('a'));
  const field = page.getByLabelText('documentation:metadata');
  await field.fill('draft');
  // Two failures: the entity_lifecycle widget and the structure panel. The metadata field filled
  // just before shows that its neighbours survive.
  expect(page.getByText("Une erreur inattendue s'est produite.").elements()).toHaveLength(2);
  await expect.element(page.getByText('embedded with opener')).toBeVisible();

  // The context is a new object with equal content, so the panel must stay mounted and keep its
  // draft. For 'b' the panel's key changes, and a fresh input starts empty.
  await screen.rerender(host('a'));
  await expect.element(field).toHaveValue('draft');
  await screen.rerender(host('b'));
  await expect.element(field).toHaveValue('');
});

test('a widget opens in a tab named after its record', async () => {
  await render_screen(
    <WidgetCatalogueContext value={CATALOGUE}>
      <RecordLabelContext value="SCI Orme">
        <SlotHost reference={SLOT} context={{ entity_id: 'a' }} />
      </RecordLabelContext>
      <Tabs />
    </WidgetCatalogueContext>,
  );
  // The fake passes an empty title, so the tab falls back on the widget's label, followed by the
  // record's label.
  await page.getByText('embedded with opener').click();
  await expect
    .element(page.getByRole('region', { name: 'Historique — SCI Orme' }))
    .toHaveTextContent('fullscreen without opener');
});

test('a table-view panel lists the rows that refer to the record, after a failed read too', async () => {
  // No catalogue is provided: a panel without a component is accepted before the catalogue is
  // asked for a panel renderer.
  const lire = vi.fn().mockRejectedValue(new Error('Lecture refusée'));
  await render_screen(
    <SlotHost
      reference={SLOT}
      context={{ entity_id: 'lot-1', entity_type: 'import_batches_settings' }}
      consumer_id="settings"
      record_panel_host={{ view_sources: new Map([['documents', { lire, stale_time: 0 }]]) }}
    />,
  );
  await expect.element(page.getByText('Lecture refusée')).toBeVisible();
  // The mock changes only once the error is visible, so these rows can arrive only through a later
  // read. The first two cover a plain value and a list; the third refers to another record and
  // must stay out.
  lire.mockResolvedValue([
    { id: '1', title: 'Bail', lot_id: 'lot-1' },
    { id: '2', title: 'Statuts', lot_id: ['lot-2', 'lot-1'] },
    { id: '3', title: 'Procuration', lot_id: 'lot-2' },
  ]);
  await page.getByRole('button', { name: 'Réessayer' }).click();
  await expect.element(page.getByText('Bail')).toBeVisible();
  await expect.element(page.getByText('Statuts')).toBeVisible();
  await expect.element(page.getByText('Procuration')).not.toBeInTheDocument();
});
