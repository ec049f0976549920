/*
 * Checks the manifest against the code that must back it, using the real registrations and the
 * real explorer providers. The first test turns the declarations of the manifest into pairs of id
 * and code, and expects none of them to lack its code. The second mounts the providers, captures
 * the explorers they build and compares each primary module's menu with its landing tab.
 */
import { expect, test } from 'vitest';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { widget_id } from '#renderer/core/records/slots/widget-contribution.ts';
import {
  find_contextual_action_renderer,
  find_record_panel_renderer,
  find_slot_widget_renderer,
} from '#renderer/core/records/slots/widget-registry.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import { settings_page_table } from '#renderer/settings/overlay/section-table.tsx';
import { section_content } from '#renderer/settings/overlay/settings-section.tsx';
import { type ModuleExplorers, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { register_module_contributions } from './contributions.ts';
import { ExplorerProviders } from './explorers/explorer-providers.tsx';

// Runs while the file loads, before any test looks something up: the finders read registries that
// this call fills.
register_module_contributions();

/** Each declaration of a module: its id, and the code that was found for it. */
type Found = (module: ModuleManifestEntry) => [id: string, code: unknown][];

const SETTINGS = { t: translate, pages: settings_page_table({}), is_admin: true };

/**
 * Registry keys combine module and declaration ids, so the combined id is both the key searched
 * and the name shown on failure.
 */
const look_up = (module: ModuleManifestEntry, ids: string[], find: (id: string) => unknown): ReturnType<Found> =>
  ids.map((id) => widget_id(module.id, id)).map((id) => [id, find(id)]);

/**
 * A panel without a component adds nothing, as flatMap drops the empty array.
 */
function panel_components({ tables = [], projections = [] }: ModuleManifestEntry): string[] {
  const panels = [...tables, ...projections].flatMap(({ record_panels = [] }) => record_panels);
  return panels.flatMap(({ component }) => component ?? []);
}

const ids = (declared: readonly { id: string }[] = []) => declared.map(({ id }) => id);

test.each<[string, Found]>([
  ['settings section', (module) => module.parametres.map((each) => [each.source, section_content(each, SETTINGS)])],
  ['widget', (module) => look_up(module, ids(module.widgets), find_slot_widget_renderer)],
  ['record panel', (module) => look_up(module, panel_components(module), find_record_panel_renderer)],
  ['contextual action', (module) => look_up(module, ids(module.contextual_actions), find_contextual_action_renderer)],
])('every %s that the manifest declares has its code', (_kind, found) => {
  const declarations = MODULE_MANIFEST.flatMap(found);
  // Without this, an empty list would let the next expectation pass without checking anything.
  expect(declarations).not.toEqual([]);
  // Compares ids with an empty list, so that a failure names the missing ones.
  expect(declarations.filter(([, code]) => !code).map(([id]) => id)).toEqual([]);
});

let explorers: ModuleExplorers;

function Reader() {
  explorers = useModuleExplorers();
  return null;
}

test('every primary module lands on an entry of its explorer, and every entry has a screen', async () => {
  await render_screen(
    <ExplorerProviders navigate={() => {}}>
      <Reader />
    </ExplorerProviders>,
    { firm: await open_firm() },
  );

  for (const { id } of MODULE_MANIFEST.filter(({ group }) => group === 'primary')) {
    const { menu = [], landing } = explorers.get(id) ?? {};
    const with_screen = menu.filter(({ content }) => content).map(({ tabId }) => tabId);
    expect(with_screen, id).toEqual(menu.map(({ tabId }) => tabId));
    // An empty menu passes the comparison above and fails here, which also catches a module that
    // has no explorer.
    expect(with_screen, id).toContain(landing);
  }
});
