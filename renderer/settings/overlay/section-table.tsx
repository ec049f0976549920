import type { ComponentType, ReactNode } from 'react';
import type { ModuleFlags } from '#renderer/manifest/module-lookups.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';

const AppearanceSettings = lazy_component(
  async () => (await import('../application/appearance-page.tsx')).AppearanceSettings,
);
const ModulesSettings = lazy_component(async () => (await import('../application/modules-page.tsx')).ModulesSettings);
const JournalSettings = lazy_component(
  async () => (await import('../firm/operations-journal-page.tsx')).JournalSettings,
);
const ProcessusSettings = lazy_component(
  async () => (await import('#renderer/modules/processes/runs/processes-settings.tsx')).ProcessusSettings,
);
const ProcessRunsHistory = lazy_component(
  async () => (await import('#renderer/modules/processes/runs/runs-history.tsx')).ProcessRunsHistory,
);

export type SettingsPageTable = Readonly<Record<string, { content: ReactNode }>>;

/**
 * The page of each `source` that the manifest declares, fetched when it is first shown. A source that is missing here
 * is shown as an unavailable destination.
 */
export function settings_page_table(_flags: ModuleFlags): SettingsPageTable {
  return {
    'settings.appearance': { content: <AppearanceSettings /> },
    'settings.modules': { content: <ModulesSettings /> },
    'settings.journal': { content: <JournalSettings /> },
    'settings.processes': { content: <ProcessusSettings /> },
    'settings.process_runs': { content: <ProcessRunsHistory resource_kind="settings:process-runs" /> },
  };
}

type SharedPages = {
  /** One projection of a section that declares `projections`. */
  Projection?: ComponentType<{ module_id: string; projection_id: string }>;
  /** The page of every source that begins with "settings.module_columns_". */
  ModuleColumns?: ComponentType<{ module: ModuleManifestEntry; is_admin: boolean }>;
};

/** Pages that serve several sections. The sections of a page that is missing here are unavailable too. */
export const SHARED_SETTINGS_PAGES: SharedPages = {};
