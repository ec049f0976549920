/*
 * Checks how a tab id or destination is traced to what stands for it: the module that owns it, the
 * open tab that shows it, a module's landing entry, an icon or a document. The lookups are plain
 * functions, so small hand-made maps and panes replace the React contexts.
 */
import { expect, test } from 'vitest';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { document_id_of_tab } from './document-tabs.ts';
import { icon_from_name, icon_name } from './icon-names.ts';
import { module_landing_entry } from './module-explorers.ts';
import { find_tab_to_activate } from './tab-ids.ts';
import { resolve_tab_owner } from './tab-resolution.ts';
import type { ModuleExplorer, PaneTabs, TabResolver } from './types.ts';

const entry = (tabId: string) => ({ tabId, label: tabId, content: null });
/**
 * Contains letters, so its upper-case form really is a different string.
 */
const UUID = '0b9f3c1e-7a52-4d8e-9c11-5f2a6b7c8d9e';

test.each([
  ['shared', 'first'],
  ['pinned', 'second'],
  ['leaf', 'second'],
  ['anything', 'resolver'],
  ...['nouvel-onglet-1', 'notifications:x', 'settings:x', 'chunk:1', 'search-results', 'shared:split'].map((id) => [
    id,
    undefined,
  ]),
])('the tab %s belongs to %s', (id = '', owner) => {
  // Both modules list "shared", and the first one added must win. "pinned" and "leaf" occur only
  // among the second module's favorites and tree.
  const explorers = new Map<string, ModuleExplorer>([
    ['first', { menu: [entry('shared')] }],
    [
      'second',
      { menu: [entry('shared')], favorites: [entry('pinned')], tree: { title: '', entries: [entry('leaf')] } },
    ],
  ]);
  // Accepts every id, so an undefined owner shows that special ids are turned away before any
  // resolver is asked.
  const resolvers = new Map<string, TabResolver>([['resolver', { matches: () => true, resolve: () => undefined }]]);
  expect(resolve_tab_owner(id, explorers, resolvers)?.moduleId).toBe(owner);
});

/** Tabs are written "id" or "id=key"; a leading star marks the active one. */
function pane(text: string): PaneTabs {
  const words = text.split(' ').filter(Boolean);
  const tabs = words.map((word) => {
    const [id = '', key] = word.replace('*', '').split('=');
    return { id, key, title: '', content: null };
  });
  // Without a star the index is -1, which yields no tab and hence a null active id.
  return { tabs, activeTabId: tabs[words.findIndex((word) => word.startsWith('*'))]?.id ?? null };
}

// The rows follow the order of precedence: an active tab showing t in either pane, then the tab
// whose id is t, then any other showing it. A tab t that shows something else is reset only if
// none does.
test.each([
  ['t *x=t', '', { id: 'x', action: 'activate' }],
  ['t *y', '*x=t', { id: 'x', action: 'activate' }],
  ['x=t *y', 't *z', { id: 't', action: 'activate' }],
  ['t=other *y', 'x=t *z', { id: 'x', action: 'activate' }],
  ['*t=other', '', { id: 't', action: 'reset' }],
  ['*y', '*z', undefined],
])('with %j preferred over %j, going to t gives %j', (preferred, other, expected) => {
  expect(find_tab_to_activate({ primary: pane(other), secondary: pane(preferred) }, 'secondary', 't')).toEqual(
    expected,
  );
});

test('a module lands on its declared entry, or on its first one', () => {
  const menu = [entry('a'), entry('b')];
  // "gone" names no entry of the menu, so the first one, a, is taken.
  expect(['b', 'gone'].map((landing) => module_landing_entry({ menu, landing })?.tabId)).toEqual(['b', 'a']);
});

test('every icon survives being kept as a name that the journal accepts', () => {
  for (const glyph of Object.values(Icon)) {
    expect(icon_name(glyph)).toMatch(/^[a-z0-9-]+$/);
    expect(icon_from_name(icon_name(glyph))).toBe(glyph);
  }
  // '__proto__' exists on ordinary objects by inheritance, so a plain property lookup would not
  // reach the fallback icon.
  for (const name of ['unknown', '', undefined, '__proto__']) expect(icon_from_name(name)).toBe(Icon.FileText);
});

test('only a lower-case UUID makes a document tab', () => {
  const ids = [UUID, UUID.toUpperCase(), `${UUID}:split`].map((id) => document_id_of_tab(`document:${id}`));
  expect(ids).toEqual([UUID, undefined, undefined]);
});
