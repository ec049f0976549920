import type { ModuleManifestEntry } from '../types/module-entry.ts';
import { DASHBOARD_MODULE } from './dashboard.ts';
import { DOCUMENTATION_MODULE } from './documentation/module.ts';

/** The modules of the platform. Their order is that of the activity bar, the explorers and the settings pages. */
export const MODULE_MANIFEST: readonly ModuleManifestEntry[] = [
  DASHBOARD_MODULE,
  DOCUMENTATION_MODULE,
  // Then, in this order: annuaire, seo, approvals, notebook, settings.
];
