/*
 * Maps the `source` strings of settings declarations to React elements, and exports two more pages
 * that need props from their caller. Each page component is wrapped by `lazy_component` around a
 * dynamic import, so building the table creates elements without loading the pages behind them.
 * The flags given to the table reach only the two classification entries; the other entries are
 * the same at each call.
 */
import type { ReactNode } from 'react';
import type { ModuleFlags } from '#renderer/manifest/module-lookups.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';

/**
 * The wrappers stand at module level so that each keeps one identity. Created inside
 * `settings_page_table`, they would be new component types at each call, and React would unmount
 * the open page and lose its state, such as text being typed.
 */
const AppearanceSettings = lazy_component(
  async () => (await import('../application/appearance-page.tsx')).AppearanceSettings,
);
const NouveautesSettings = lazy_component(
  async () => (await import('../application/release-notes.tsx')).NouveautesSettings,
);
/**
 * The callback returns the component itself, picked by name from the loaded module, so the name
 * here must match the export.
 */
const ModulesSettings = lazy_component(async () => (await import('../application/modules-page.tsx')).ModulesSettings);
const JournalSettings = lazy_component(
  async () => (await import('../firm/operations-journal-page.tsx')).JournalSettings,
);
/**
 * Serves both categories and tags, which differ only in `kind`. Since the component type is the
 * same, React would carry state from one to the other if both were drawn at the same place without
 * a key.
 */
const ClassificationSettings = lazy_component(
  async () => (await import('#renderer/modules/classification/classification-settings.tsx')).ClassificationSettings,
);
const TeamSettings = lazy_component(async () => (await import('../firm/team-page.tsx')).TeamSettings);
const ProfilCabinetSettings = lazy_component(
  async () => (await import('../firm/firm-profile-page.tsx')).ProfilCabinetSettings,
);
const ReadJournalInformationSettings = lazy_component(
  async () => (await import('../firm/read-journal-page.tsx')).ReadJournalInformationSettings,
);
const StorageBackendSettings = lazy_component(
  async () => (await import('../firm/storage-page.tsx')).StorageBackendSettings,
);
const LotsImportSettings = lazy_component(
  async () => (await import('../firm/import-batches-page.tsx')).LotsImportSettings,
);
const DuplicatasSettings = lazy_component(
  async () => (await import('../firm/duplicate-threshold-page.tsx')).DuplicatasSettings,
);
const StructureRegexSettings = lazy_component(
  async () => (await import('../firm/structure-runs-page.tsx')).StructureRegexSettings,
);
/**
 * Has no key in the table, because its sources share a prefix and are not one fixed string. It is
 * reached through `SHARED_SETTINGS_PAGES`.
 */
const ModuleColumnsSettings = lazy_component(
  async () => (await import('../firm/module-columns-page.tsx')).ModuleColumnsSettings,
);
const ProvidersSettings = lazy_component(async () => (await import('../ai/providers-page.tsx')).ProvidersSettings);
const BenchmarksSettings = lazy_component(async () => (await import('../ai/models-page.tsx')).BenchmarksSettings);
const AiUsageSettings = lazy_component(async () => (await import('../ai/usage-page.tsx')).AiUsageSettings);
const RagSettings = lazy_component(async () => (await import('../ai/library-page.tsx')).RagSettings);
const RagBaseSettings = lazy_component(async () => (await import('../ai/passages-page.tsx')).RagBaseSettings);
const ProcessusSettings = lazy_component(
  async () => (await import('#renderer/modules/processes/runs/processes-settings.tsx')).ProcessusSettings,
);
const ProcessRunsHistory = lazy_component(
  async () => (await import('#renderer/modules/processes/runs/runs-history.tsx')).ProcessRunsHistory,
);
const McpSettings = lazy_component(async () => (await import('../mcp/mcp-page.tsx')).McpSettings);
/**
 * Kept out of the table as well: table entries are finished elements, while this component is
 * drawn once for each projection, with props that only the caller knows.
 */
const ProjectionSettingsTable = lazy_component(
  async () => (await import('#renderer/modules/classification/projection-table.tsx')).ProjectionSettingsTable,
);

/**
 * Keys are plain strings, so the compiler does not notice a source that is spelt differently here
 * and in the manifest. The mismatch shows only at run time, when the lookup finds nothing.
 */
export type SettingsPageTable = Readonly<Record<string, { content: ReactNode }>>;

/**
 * The page of each `source` that the manifest declares, fetched when it is first shown. A source that is missing here
 * is shown as an unavailable destination.
 */
export function settings_page_table(flags: ModuleFlags): SettingsPageTable {
  // Each call makes new elements of the same component types, so drawing the page again after a
  // change of flags updates it in place.
  return {
    'settings.appearance': { content: <AppearanceSettings /> },
    'settings.whats_new': { content: <NouveautesSettings /> },
    'settings.modules': { content: <ModulesSettings /> },
    'settings.mcp': { content: <McpSettings /> },
    'settings.journal': { content: <JournalSettings /> },
    'settings.categories': { content: <ClassificationSettings flags={flags} kind="hierarchical" /> },
    'settings.tags': { content: <ClassificationSettings flags={flags} kind="free_entry" /> },
    'settings.team': { content: <TeamSettings /> },
    'settings.firm_profile': { content: <ProfilCabinetSettings /> },
    'settings.read_journal_information': { content: <ReadJournalInformationSettings /> },
    'settings.storage': { content: <StorageBackendSettings /> },
    'settings.import_batches': { content: <LotsImportSettings /> },
    'settings.duplicates': { content: <DuplicatasSettings /> },
    'settings.extraction': { content: <StructureRegexSettings /> },
    'settings.providers': { content: <ProvidersSettings /> },
    'settings.benchmarks': { content: <BenchmarksSettings /> },
    'settings.usage': { content: <AiUsageSettings /> },
    'settings.rag': { content: <RagSettings /> },
    'settings.rag_database': { content: <RagBaseSettings /> },
    'settings.processes': { content: <ProcessusSettings /> },
    'settings.process_runs': { content: <ProcessRunsHistory resource_kind="settings:process-runs" /> },
  };
}

/** Pages that serve several sections. */
export const SHARED_SETTINGS_PAGES = {
  /** One projection of a section that declares `projections`. */
  Projection: ProjectionSettingsTable,
  /** The page of every source that begins with "settings.module_columns_". */
  ModuleColumns: ModuleColumnsSettings,
};
