import type { ModuleManifestEntry } from '../types/module-entry.ts';
import { ANNUAIRE_MODULE } from './annuaire/module.ts';
import { APPROVALS_MODULE } from './approvals.ts';
import { DASHBOARD_MODULE } from './dashboard.ts';
import { DOCUMENTATION_MODULE } from './documentation/module.ts';
import { NOTEBOOK_MODULE } from './notebook.ts';
import { SEO_MODULE } from './seo/module.ts';
import { SETTINGS_MODULE } from './settings/module.ts';

/** The modules of the platform. Their order is that of the activity bar, the explorers and the settings pages. */
export const MODULE_MANIFEST: readonly ModuleManifestEntry[] = [
  DASHBOARD_MODULE,
  DOCUMENTATION_MODULE,
  ANNUAIRE_MODULE,
  SEO_MODULE,
  APPROVALS_MODULE,
  NOTEBOOK_MODULE,
  SETTINGS_MODULE,
];
