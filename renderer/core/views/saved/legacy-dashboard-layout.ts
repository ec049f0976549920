import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { type DashboardLayout, parse_dashboard_layout, stored_block_count } from './dashboard-layout.ts';

// Earlier versions kept a dashboard's layout in local storage instead of on the server.

/** `blocsSource` counts the stored blocks, including those that could not be read. */
export type LegacyDashboardLayout = { layout: DashboardLayout; blocsSource: number };

export type DashboardLayoutStore = {
  lire(): LegacyDashboardLayout | null;
  /** True when nothing is left. */
  purger(): boolean;
  /** The local layout was dropped in favour of the account's. */
  onConflit?(): void;
};

export function legacy_dashboard_key(dashboard_id: string): string {
  return `zelu.dashboard.${dashboard_id}`;
}

/** The dashboard's own key, then those of its module's former ids. */
export function legacy_dashboard_keys(dashboard_id: string): string[] {
  const former_ids = MODULE_MANIFEST.find(({ id }) => id === dashboard_id)?.anciens_ids ?? [];
  return [dashboard_id, ...former_ids].map(legacy_dashboard_key);
}

export function read_legacy_dashboard_layout(dashboard_id: string): LegacyDashboardLayout | null {
  try {
    for (const key of legacy_dashboard_keys(dashboard_id)) {
      const stored = parse_json(window.localStorage.getItem(key));
      const layout = parse_dashboard_layout(stored);
      if (layout) return { layout, blocsSource: stored_block_count(stored) };
    }
  } catch {
    // A storage that cannot be read holds nothing to take over.
  }
  return null;
}

export function purge_legacy_dashboard_layout(dashboard_id: string): boolean {
  const keys = legacy_dashboard_keys(dashboard_id);
  try {
    for (const key of keys) window.localStorage.removeItem(key);
    return keys.every((key) => window.localStorage.getItem(key) === null);
  } catch {
    return false;
  }
}

function parse_json(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}
