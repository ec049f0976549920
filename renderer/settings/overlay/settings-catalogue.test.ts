/*
 * Checks the catalogue and the owner headings without rendering anything, partly on the real
 * manifest and partly on small invented modules. `module_with` gives a module one section on its
 * own page, and each test overrides the fields that it is about. Catalogues are compared as flat
 * lists of entry ids, which show order and absence together.
 */
import { expect, test } from 'vitest';
import { sample_module } from '#renderer/manifest/sample-module.ts';
import { find_settings_entry } from '#renderer/manifest/settings-lookups.ts';
import type { ModuleManifestEntry, SettingsSectionDeclaration } from '#renderer/manifest/types/module-entry.ts';
import { owner_headings } from './owner-headings.ts';
import { build_settings_catalogue } from './settings-catalogue.ts';

function module_with(id: string, section: Partial<SettingsSectionDeclaration>, more?: Partial<ModuleManifestEntry>) {
  const declaration = { section: id, source: '', label_key: '', icon: '', admin: false, order: 1 };
  return sample_module(id, { parametres: [{ tier: 'modules', owner_page: id, ...declaration, ...section }], ...more });
}
const ids = (...given: Parameters<typeof build_settings_catalogue>) =>
  build_settings_catalogue(...given).flatMap(({ entries }) => entries.map(({ id }) => id));

test('the manifest gives a catalogue from which an inactive module is absent', () => {
  expect(ids({}).slice(0, 4)).toEqual(['apparence', 'nouveautes', 'profil-cabinet', 'equipe']);
  expect(ids({}).filter((id) => !ids({ seo: false }).includes(id))).toEqual(['module:seo']);
  // 'duplicatas' is drawn on a module page, so it has no entry of its own, yet looking it up leads
  // to that page.
  expect(ids({})).not.toContain('duplicatas');
  expect(find_settings_entry(build_settings_catalogue({}), 'duplicatas')?.id).toBe('module:documentation');
  expect(find_settings_entry(build_settings_catalogue({}), 'taxonomie')?.id).toBe('categories');
});

test('catalogue blocks precede module pages, and a classification section needs a type of its kind', () => {
  const modules = [
    module_with('a', {}),
    module_with('b', { owner_page: 'catalog', order: 99 }, { group: 'utility' }),
    module_with('c', { tier: 'classification', owner_page: 'classification', classification_kind: 'free_entry' }),
  ];
  // 'b' comes first despite its order of 99, because module pages sort at the largest safe
  // integer. The section 'c' is left out, as no module here has a free-entry type, but the page of
  // its module stays.
  expect(ids({}, modules)).toEqual(['b', 'module:a', 'module:c']);
});

// The first row concerns a module that is switched off, whose owner page is checked all the same.
// 'etiquettes' is taken before any module is read, and 'team' clashes with 'equipe' because its
// slug is 'equipe'.
test.each([
  ['Unknown Settings owner_page: off', [module_with('off', { tier: 'firm' })]],
  ['Unknown Settings owner_page: a', [module_with('a', {}, { group: 'utility' })]],
  ['Duplicate Settings page: module:a', [module_with('a', {}), module_with('a', { section: 'b' })]],
  ['Duplicate Settings section: etiquettes', [module_with('a', { section: 'etiquettes' })]],
  ['Duplicate Settings section: equipe', [module_with('a', { section: 'team' }), module_with('equipe', {})]],
])('%s', (message, modules) => {
  expect(() => build_settings_catalogue({ off: false }, modules)).toThrow(message);
});

test('an inactive module reserves no id', () => {
  // Both modules declare section 'a', which would throw if the inactive one were counted.
  expect(ids({ off: false }, [module_with('off', { section: 'a' }), module_with('a', {})])).toEqual(['module:a']);
});

test('runs of sections are headed by their owner when a group has several', () => {
  const section = (owner_page: string | undefined, label = '') => ({ owner_page, label });
  expect(owner_headings([section('ai'), section('ai')])).toEqual([undefined, undefined]);
  expect(
    owner_headings([
      section('search'),
      section('search'),
      section('storage', 'Stockage'),
      section(undefined),
      section('annuaire'),
    ]),
  ).toEqual(['Recherche', undefined, undefined, undefined, 'Annuaire']);
});
