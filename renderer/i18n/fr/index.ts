/*
 * Builds the French tree of texts with the same shape as the English one. Modules are merged into
 * their family, and the families are gathered in a single object whose nested names form the text
 * keys. The catalog test fails when a key or placeholder exists in one language only, or when a
 * text is empty, so both trees have to change together.
 */
import { CATALOG_FR_APP } from './app.ts';
import { CATALOG_FR_APPROVALS } from './approvals.ts';
import { CATALOG_FR_CONVERSATION } from './conversation.ts';
import { CATALOG_FR_CORE_DATA_VIEWS } from './core/data-views.ts';
import { CATALOG_FR_CORE_FRAME } from './core/frame.ts';
import { CATALOG_FR_CORE_RECORD_PROCESSES } from './core/record-processes.ts';
import { CATALOG_FR_CORE_RECORDS } from './core/records.ts';
import { CATALOG_FR_CORE_VIEW_TOOLS } from './core/view-tools.ts';
import { CATALOG_FR_DIRECTORY } from './directory.ts';
import { CATALOG_FR_DOCUMENTATION_IMPORT } from './documentation/import.ts';
import { CATALOG_FR_DOCUMENTATION_LIBRARY } from './documentation/library.ts';
import { CATALOG_FR_GENERATED } from './generated.ts';
import { CATALOG_FR_NOTEBOOK } from './notebook.ts';
import { CATALOG_FR_SEARCH } from './search.ts';
import { CATALOG_FR_SEO_GATE_TO_PUBLICATION } from './seo/gate-to-publication.ts';
import { CATALOG_FR_SEO_SITES_AND_MAPS } from './seo/sites-and-maps.ts';
import { CATALOG_FR_SETTINGS_CLASSIFICATION } from './settings/classification.ts';
import { CATALOG_FR_SETTINGS_FIRM } from './settings/firm.ts';
import { CATALOG_FR_SETTINGS_MODELS_LIBRARY_MCP } from './settings/models-library-mcp.ts';
import { CATALOG_FR_SETTINGS_PROCESSES_AND_PROVIDERS } from './settings/processes-and-providers.ts';
import { CATALOG_FR_SETTINGS_STORAGE_AND_IMPORTS } from './settings/storage-and-imports.ts';
import { CATALOG_FR_SETTINGS_TAGS } from './settings/tags.ts';
import { CATALOG_FR_UI } from './ui.ts';

/**
 * Contributes no text, like its English counterpart; a first key here has to be added there too.
 */
export const CATALOG_FR_AUTH = {};
/**
 * A shallow merge: two parts that both define the same top-level key are not combined, and the
 * texts of the earlier one are lost.
 */
export const CATALOG_FR_CORE = {
  ...CATALOG_FR_CORE_DATA_VIEWS,
  ...CATALOG_FR_CORE_FRAME,
  ...CATALOG_FR_CORE_RECORD_PROCESSES,
  ...CATALOG_FR_CORE_RECORDS,
  ...CATALOG_FR_CORE_VIEW_TOOLS,
};
export const CATALOG_FR_DASHBOARD = {};
/**
 * The names of the two parts are not in the keys, so moving a text between them leaves its key
 * unchanged.
 */
export const CATALOG_FR_DOCUMENTATION = { ...CATALOG_FR_DOCUMENTATION_IMPORT, ...CATALOG_FR_DOCUMENTATION_LIBRARY };
export const CATALOG_FR_SEO = { ...CATALOG_FR_SEO_GATE_TO_PUBLICATION, ...CATALOG_FR_SEO_SITES_AND_MAPS };
/**
 * The parts share one level of keys under `settings`, so a new top-level key must be unused in the
 * other parts.
 */
export const CATALOG_FR_SETTINGS = {
  ...CATALOG_FR_SETTINGS_CLASSIFICATION,
  ...CATALOG_FR_SETTINGS_TAGS,
  ...CATALOG_FR_SETTINGS_FIRM,
  ...CATALOG_FR_SETTINGS_MODELS_LIBRARY_MCP,
  ...CATALOG_FR_SETTINGS_PROCESSES_AND_PROVIDERS,
  ...CATALOG_FR_SETTINGS_STORAGE_AND_IMPORTS,
};

/** Every French text of the interface, by family. */
export const CATALOG_FR = {
  classification: {
    categories: {
      label: 'Catégories',
    },
    tags: {
      label: 'Étiquettes',
    },
  },
  app: CATALOG_FR_APP,
  approvals: CATALOG_FR_APPROVALS,
  auth: CATALOG_FR_AUTH,
  conversation: CATALOG_FR_CONVERSATION,
  core: CATALOG_FR_CORE,
  dashboard: CATALOG_FR_DASHBOARD,
  directory: CATALOG_FR_DIRECTORY,
  documentation: CATALOG_FR_DOCUMENTATION,
  generated: CATALOG_FR_GENERATED,
  notebook: CATALOG_FR_NOTEBOOK,
  search: CATALOG_FR_SEARCH,
  seo: CATALOG_FR_SEO,
  settings: CATALOG_FR_SETTINGS,
  ui: CATALOG_FR_UI,
};
