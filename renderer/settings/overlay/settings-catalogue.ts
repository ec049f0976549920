/*
 * Builds the settings navigation from the module manifest. One pass collects module pages and
 * declared sections, a second adds the value lists of active modules, and the entries are then
 * sorted and dealt out to the tiers. Ids pass through one shared set on the way, so a clash stops
 * the build with an error. Owner pages are checked for inactive modules too, while ids are
 * reserved for active ones alone.
 */
import { is_module_active, type ModuleFlags } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import {
  CLASSIFICATION_SECTION_KINDS,
  classification_type_has_kind,
  module_has_settings_page,
  SETTINGS_CATALOG_PAGE,
  SETTINGS_OWNER_PAGES,
  type SettingsCatalogEntry,
  type SettingsCatalogGroup,
  settings_section_slug,
} from '#renderer/manifest/settings-lookups.ts';
import { SETTINGS_TIERS, type SettingsTier } from '#renderer/manifest/types/module-constants.ts';
import type { ModuleManifestEntry, SettingsSectionDeclaration } from '#renderer/manifest/types/module-entry.ts';

type Modules = readonly ModuleManifestEntry[];

/** The groups of the settings navigation for the active modules. Throws when the manifest breaks a rule. */
export function build_settings_catalogue(
  flags: ModuleFlags,
  modules: Modules = MODULE_MANIFEST,
): SettingsCatalogGroup[] {
  // Starts with the ids of the classification sections, so a section whose slug is one of them
  // throws even when no other module uses it.
  const used_ids = new Set(CLASSIFICATION_SECTION_KINDS.keys());
  function reserve(id: string, what: 'page' | 'section'): string {
    if (used_ids.has(id)) throw new Error(`Duplicate Settings ${what}: ${id}`);
    used_ids.add(id);
    return id;
  }

  const active = modules.filter(({ id }) => is_module_active(flags, id, modules));
  const entries: SettingsCatalogEntry[] = [];
  for (const module of modules) {
    for (const declaration of module.parametres) verify_owner_page(module, declaration);
    if (!active.includes(module)) continue;

    if (module.group === 'primary' && module_has_settings_page(module.id, modules)) {
      entries.push({ id: reserve(`module:${module.id}`, 'page'), kind: 'module', module });
    }
    for (const declaration of module.parametres) {
      const { section, tier, source, owner_page } = declaration;
      // Reserved even when no entry follows, as for a block drawn on its module's page. Otherwise
      // two such blocks could share an id unnoticed.
      const id = reserve(settings_section_slug(section), 'section');
      const is_on_module_page = tier === 'modules' && owner_page !== SETTINGS_CATALOG_PAGE;
      if (!is_on_module_page && is_served(declaration, active)) {
        entries.push({ id, kind: 'block', source, owner_page, declaration });
      }
    }
  }
  for (const { id: owner_page, tables = [] } of active) {
    for (const { id } of tables.filter(({ type }) => type === 'vocabulaire')) {
      entries.push({ id: reserve(`vocabulaire:${id}`, 'section'), kind: 'vocabulary', owner_page, vocabulary_id: id });
    }
  }

  // The sort is stable, so entries of equal order stay as they were pushed: module pages follow
  // the manifest, and value lists come after them.
  entries.sort((a, b) => order_of(a) - order_of(b));
  // A tier without entries still gives a group here; `visible_section_groups` drops it later.
  return SETTINGS_TIERS.map((id) => ({ id, entries: entries.filter((entry) => tier_of(entry) === id) }));
}

function verify_owner_page(module: ModuleManifestEntry, { tier, owner_page }: SettingsSectionDeclaration): void {
  // In the tier 'modules', a section may sit on the catalogue page or, for a primary module, on
  // that module's own page, but not on the page of another module.
  const allowed: readonly string[] =
    tier === 'modules'
      ? [SETTINGS_CATALOG_PAGE, ...(module.group === 'primary' ? [module.id] : [])]
      : SETTINGS_OWNER_PAGES;
  if (!allowed.includes(owner_page)) throw new Error(`Unknown Settings owner_page: ${owner_page}`);
}

/** A classification section needs an active module with a classification type of its kind. */
function is_served({ tier, classification_kind: kind }: SettingsSectionDeclaration, active: Modules): boolean {
  if (tier !== 'classification' || kind === undefined) return true;
  return active.some((module) => module.classification_types.some((type) => classification_type_has_kind(type, kind)));
}

function tier_of(entry: SettingsCatalogEntry): SettingsTier {
  return entry.kind === 'block' ? entry.declaration.tier : 'modules';
}

function order_of(entry: SettingsCatalogEntry): number {
  return entry.kind === 'block' ? entry.declaration.order : Number.MAX_SAFE_INTEGER;
}
