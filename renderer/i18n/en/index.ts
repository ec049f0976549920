/*
 * Assembles the English texts into one tree, in which a key such as `core.timeline_view.all` is a
 * path. Large families are first merged from several modules, then each family is placed under its
 * own name. The catalog test compares the result with the French tree, so a key added here needs
 * its French counterpart.
 */
import { CATALOG_EN_APP } from './app.ts';
import { CATALOG_EN_APPROVALS } from './approvals.ts';
import { CATALOG_EN_CONVERSATION } from './conversation.ts';
import { CATALOG_EN_CORE_DATA_VIEWS } from './core/data-views.ts';
import { CATALOG_EN_CORE_FRAME } from './core/frame.ts';
import { CATALOG_EN_CORE_RECORD_PROCESSES } from './core/record-processes.ts';
import { CATALOG_EN_CORE_RECORDS } from './core/records.ts';
import { CATALOG_EN_CORE_VIEW_TOOLS } from './core/view-tools.ts';
import { CATALOG_EN_DIRECTORY } from './directory.ts';
import { CATALOG_EN_DOCUMENTATION_IMPORT } from './documentation/import.ts';
import { CATALOG_EN_DOCUMENTATION_LIBRARY } from './documentation/library.ts';
import { CATALOG_EN_GENERATED } from './generated.ts';
import { CATALOG_EN_NOTEBOOK } from './notebook.ts';
import { CATALOG_EN_SEARCH } from './search.ts';
import { CATALOG_EN_SEO_GATE_TO_PUBLICATION } from './seo/gate-to-publication.ts';
import { CATALOG_EN_SEO_SITES_AND_MAPS } from './seo/sites-and-maps.ts';
import { CATALOG_EN_SETTINGS_CLASSIFICATION } from './settings/classification.ts';
import { CATALOG_EN_SETTINGS_FIRM } from './settings/firm.ts';
import { CATALOG_EN_SETTINGS_MODELS_LIBRARY_MCP } from './settings/models-library-mcp.ts';
import { CATALOG_EN_SETTINGS_PROCESSES_AND_PROVIDERS } from './settings/processes-and-providers.ts';
import { CATALOG_EN_SETTINGS_STORAGE_AND_IMPORTS } from './settings/storage-and-imports.ts';
import { CATALOG_EN_SETTINGS_TAGS } from './settings/tags.ts';
import { CATALOG_EN_UI } from './ui.ts';

/**
 * An empty family adds no key to the comparison between languages.
 */
export const CATALOG_EN_AUTH = {};
/**
 * The spreads merge only the top level: if two parts share a key, the later one replaces the whole
 * subtree of the earlier one. Each part therefore needs top-level keys of its own.
 */
export const CATALOG_EN_CORE = {
  ...CATALOG_EN_CORE_DATA_VIEWS,
  ...CATALOG_EN_CORE_FRAME,
  ...CATALOG_EN_CORE_RECORD_PROCESSES,
  ...CATALOG_EN_CORE_RECORDS,
  ...CATALOG_EN_CORE_VIEW_TOOLS,
};
export const CATALOG_EN_DASHBOARD = {};
export const CATALOG_EN_DOCUMENTATION = { ...CATALOG_EN_DOCUMENTATION_IMPORT, ...CATALOG_EN_DOCUMENTATION_LIBRARY };
/**
 * Both parts land directly under `seo`; the module a text comes from does not show in its key.
 */
export const CATALOG_EN_SEO = { ...CATALOG_EN_SEO_GATE_TO_PUBLICATION, ...CATALOG_EN_SEO_SITES_AND_MAPS };
/**
 * The order matters only if two parts share a top-level key, in which case the lower one wins.
 */
export const CATALOG_EN_SETTINGS = {
  ...CATALOG_EN_SETTINGS_CLASSIFICATION,
  ...CATALOG_EN_SETTINGS_TAGS,
  ...CATALOG_EN_SETTINGS_FIRM,
  ...CATALOG_EN_SETTINGS_MODELS_LIBRARY_MCP,
  ...CATALOG_EN_SETTINGS_PROCESSES_AND_PROVIDERS,
  ...CATALOG_EN_SETTINGS_STORAGE_AND_IMPORTS,
};

/** Every English text of the interface, by family. */
export const CATALOG_EN = {
  classification: {
    categories: {
      label: 'Categories',
    },
    tags: {
      label: 'Tags',
    },
  },
  app: CATALOG_EN_APP,
  approvals: CATALOG_EN_APPROVALS,
  auth: CATALOG_EN_AUTH,
  conversation: CATALOG_EN_CONVERSATION,
  core: CATALOG_EN_CORE,
  dashboard: CATALOG_EN_DASHBOARD,
  directory: CATALOG_EN_DIRECTORY,
  documentation: CATALOG_EN_DOCUMENTATION,
  generated: CATALOG_EN_GENERATED,
  notebook: CATALOG_EN_NOTEBOOK,
  search: CATALOG_EN_SEARCH,
  seo: CATALOG_EN_SEO,
  settings: CATALOG_EN_SETTINGS,
  ui: CATALOG_EN_UI,
};
