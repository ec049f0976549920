import { MODULE_MANIFEST } from './modules/index.ts';
import type { SettingsTier } from './types/module-constants.ts';
import type {
  ClassificationTypeDeclaration,
  ModuleManifestEntry,
  SettingsSectionDeclaration,
} from './types/module-entry.ts';

type Modules = readonly ModuleManifestEntry[];

/** The pages that can hold a section. A section of the "modules" tier is in the catalog or on its module's page. */
export const SETTINGS_OWNER_PAGES = [
  'display',
  'catalog',
  'firm',
  'classification',
  'search',
  'processes',
  'ai',
  'storage',
  'external_access',
  'graph',
] as const;
export const SETTINGS_CATALOG_PAGE = 'catalog';

/** The ids of sections that aren't opened under their own name. */
export const SETTINGS_SECTION_SLUGS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    appearance: 'apparence',
    whats_new: 'nouveautes',
    modules: 'modules',
    team: 'equipe',
    firm_profile: 'profil-cabinet',
    journal: 'journal',
    rag: 'rag',
    rag_database: 'rag-base',
    processes: 'processus',
    providers: 'providers',
    benchmarks: 'benchmarks',
    usage: 'consommation',
    storage: 'storage',
    mcp: 'mcp',
    extraction: 'extraction',
    duplicates: 'duplicatas',
    import_batches: 'lots-import',
  }),
);

export function settings_section_slug(section: string): string {
  return SETTINGS_SECTION_SLUGS.get(section) ?? section;
}

export type SettingsClassificationKind = NonNullable<SettingsSectionDeclaration['classification_kind']>;

/** Ids that open the section of a kind of classification, whatever that section is called. */
export const CLASSIFICATION_SECTION_KINDS: ReadonlyMap<string, SettingsClassificationKind> = new Map([
  ['classification', 'hierarchical'],
  ['taxonomie', 'hierarchical'],
  ['etiquettes', 'free_entry'],
]);

export function settings_classification_kind(
  declaration: Pick<SettingsSectionDeclaration, 'classification_kind'> | undefined,
): SettingsClassificationKind | undefined {
  return declaration?.classification_kind;
}

export function classification_type_has_kind(
  { is_hierarchical, allows_free_entry }: Pick<ClassificationTypeDeclaration, 'is_hierarchical' | 'allows_free_entry'>,
  kind: SettingsClassificationKind,
): boolean {
  return kind === 'hierarchical' ? is_hierarchical : allows_free_entry;
}

/** The sections that a module shows on its own settings page. */
export function module_settings_declarations({
  id,
  parametres,
}: Pick<ModuleManifestEntry, 'id' | 'parametres'>): SettingsSectionDeclaration[] {
  return parametres
    .filter(({ tier, owner_page }) => tier === 'modules' && owner_page === id)
    .sort((a, b) => a.order - b.order);
}

export function module_has_settings_page(module_id: string, modules: Modules = MODULE_MANIFEST): boolean {
  const module = modules.find(({ id }) => id === module_id);
  if (!module) return false;
  const { parametres, tables, processus, actions, natures } = module;
  return [parametres, tables, processus.declares, processus.consomme, processus.lance, actions, natures].some(
    (declared) => declared !== undefined && declared.length > 0,
  );
}

/** One row of the settings navigation: a section, the page of a module, or a value list that the firm edits. */
export type SettingsCatalogEntry =
  | { id: string; kind: 'block'; source: string; owner_page: string; declaration: SettingsSectionDeclaration }
  | { id: string; kind: 'module'; module: ModuleManifestEntry }
  | { id: string; kind: 'vocabulary'; owner_page: string; vocabulary_id: string };

export type SettingsCatalogGroup = { id: SettingsTier; entries: readonly SettingsCatalogEntry[] };

/** What a request for a section opens; a section on a module's page opens that page. */
export function find_settings_entry(
  catalogue: readonly SettingsCatalogGroup[],
  requested: string,
): SettingsCatalogEntry | undefined {
  const entries = catalogue.flatMap((group) => group.entries);
  const kind = CLASSIFICATION_SECTION_KINDS.get(requested);
  const named = entries.find((entry) =>
    kind ? entry.kind === 'block' && entry.declaration.classification_kind === kind : entry.id === requested,
  );
  return named ?? entries.find((entry) => entry.kind === 'module' && declares_slug(entry.module, requested));
}

function declares_slug({ parametres }: ModuleManifestEntry, slug: string): boolean {
  return parametres.some(({ section }) => settings_section_slug(section) === slug);
}

export function processes_settings_declaration(): SettingsSectionDeclaration | undefined {
  return declaration_of_source('settings.processes');
}

export function process_runs_settings_declaration(): SettingsSectionDeclaration | undefined {
  return declaration_of_source('settings.process_runs');
}

export function benchmarks_settings_declaration(): SettingsSectionDeclaration | undefined {
  return declaration_of_source('settings.benchmarks');
}

function declaration_of_source(source: string): SettingsSectionDeclaration | undefined {
  return MODULE_MANIFEST.flatMap(({ parametres }) => parametres).find((declaration) => declaration.source === source);
}
