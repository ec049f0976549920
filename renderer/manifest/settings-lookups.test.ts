/*
 * Checks which catalog entry a requested section id opens, and which sections and modules get a
 * settings page. Both tests share one module whose four sections differ in tier, owner page or
 * order, and small builders fill in the rest.
 */
import { expect, test } from 'vitest';
import { sample_module } from './sample-module.ts';
import {
  find_settings_entry,
  module_has_settings_page,
  module_settings_declarations,
  process_runs_settings_declaration,
  type SettingsCatalogEntry,
  settings_section_slug,
} from './settings-lookups.ts';
import type { SettingsSectionDeclaration } from './types/module-entry.ts';

const section = (name: string, declared: Partial<SettingsSectionDeclaration> = {}): SettingsSectionDeclaration => ({
  tier: 'modules',
  section: name,
  source: `settings.${name}`,
  owner_page: 'documentation',
  label_key: '',
  icon: 'Tag',
  admin: false,
  order: 1,
  ...declared,
});

const block = (declaration: SettingsSectionDeclaration): SettingsCatalogEntry => ({
  id: settings_section_slug(declaration.section),
  kind: 'block',
  source: declaration.source,
  owner_page: declaration.owner_page,
  declaration,
});

/**
 * Only the first two qualify for the module's own page: display has another owner page, and rag
 * another tier. Orders 3 and 2 run against the declared sequence, so a missing sort would show.
 */
const MODULE = sample_module('documentation', {
  parametres: [
    section('import_batches', { order: 3 }),
    section('duplicates', { order: 2 }),
    section('display', { owner_page: 'catalog' }),
    section('rag', { tier: 'services' }),
  ],
});

// No entry has the id lots-import, so the search falls back to the module declaring
// import_batches, whose slug that is. The raw name import_batches finds nothing, because only
// slugs are compared. toString would match an inherited property if the lookup tables were plain
// objects instead of Maps.
test.each([
  ['equipe', 'equipe'],
  ['etiquettes', 'tags'],
  ['taxonomie', 'categories'],
  ['lots-import', 'module:documentation'],
  ['import_batches', undefined],
  ['toString', undefined],
])('a request for %j opens %j', (requested, found) => {
  const catalogue = [
    { id: 'firm', entries: [block(section('team'))] },
    { id: 'modules', entries: [{ id: 'module:documentation', kind: 'module', module: MODULE }] },
    {
      id: 'classification',
      entries: [
        block(section('categories', { classification_kind: 'hierarchical' })),
        block(section('tags', { classification_kind: 'free_entry' })),
      ],
    },
  ] as const;
  expect(find_settings_entry(catalogue, requested)?.id).toBe(found);
});

test("a module's page holds its own sections in order; a module that declares nothing has none", () => {
  expect(module_settings_declarations(MODULE).map(({ section: name }) => name)).toEqual([
    'duplicates',
    'import_batches',
  ]);
  const modules = [sample_module('bare'), sample_module('graph', { natures: ['acte'] })];
  expect(['bare', 'graph', 'nowhere'].map((id) => module_has_settings_page(id, modules))).toEqual([false, true, false]);
  expect(process_runs_settings_declaration()).toMatchObject({ section: 'process_runs' });
});
