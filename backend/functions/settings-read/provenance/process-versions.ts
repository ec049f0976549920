import type { ProcessExecutionState } from '#contract/workspace/process-runs.ts';
import { PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';

/** Null for a process without a version of its own. */
export const CURRENT_VERSIONS = new Map(PROCESS_REGISTRY.map(({ id, current_version }) => [id, current_version]));

/** Whether a run used the current version of its process. */
export function freshness_of(process_code: string, version: string | null): ProcessExecutionState['freshness'] {
  const current = CURRENT_VERSIONS.get(process_code);
  if (!current || !version) return 'unknown';
  return version === current ? 'current' : 'outdated';
}
