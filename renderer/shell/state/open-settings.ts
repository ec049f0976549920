import { useContext, useMemo } from 'react';
import { process_runs_settings_declaration, settings_section_slug } from '#renderer/manifest/settings-lookups.ts';
import { useSettingsOverlay } from './shell-accessors.ts';
import { ShellActionsContext } from './shell-contexts.ts';
import type { SettingsTarget } from './types.ts';

/** Which runs the history shows: those of one record, optionally with one of them opened. */
export type ProcessRunsFilter = {
  record: { table_id: string; row_id: string };
  process_run_id?: string;
  record_label?: string;
};
export type ProcessRunsTarget = ProcessRunsFilter & { kind: 'process_runs' };

/** Undefined outside the frame, or when no module declares the history of process runs. */
export function useOpenProcessRunsSettings(): ((filter: ProcessRunsFilter) => void) | undefined {
  const actions = useContext(ShellActionsContext);
  return useMemo(() => {
    const declaration = process_runs_settings_declaration();
    if (!actions || !declaration) return undefined;
    return (filter) =>
      actions.openSettings(settings_section_slug(declaration.section), { kind: 'process_runs', ...filter });
  }, [actions]);
}

export function useProcessRunsSettingsTarget(): ProcessRunsTarget | null {
  const { settingsTarget } = useSettingsOverlay();
  return is_process_runs_target(settingsTarget) ? settingsTarget : null;
}

function is_process_runs_target(target: SettingsTarget | null): target is ProcessRunsTarget {
  return target?.kind === 'process_runs';
}
