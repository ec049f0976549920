import type { LocalizedText } from './localized-text.ts';
import type { SettingsTier } from './module-constants.ts';
import type { ProjectionDeclaration } from './projection.ts';
import type { SlotReference } from './slot-reference.ts';
import type { TableDeclaration } from './table.ts';
import type { WidgetKind } from './widget-kinds.ts';

/** All that a module of the platform declares; screens, settings and the back end are derived from it. */
export type ModuleManifestEntry = {
  id: string;
  label: string;
  icone: string;
  /** One sentence, also searched by the command palette. */
  resume: string;
  resume_en?: string;
  path: string;
  /** Only "primary" modules appear in the activity bar and have a settings page. */
  group: 'primary' | 'utility';
  /** Always active. */
  core: boolean;
  label_key: string;
  labels: LocalizedText;
  search_terms_keys?: readonly string[];
  search_terms?: { readonly en: readonly string[]; readonly fr: readonly string[] };
  /** Set on one module only: unknown pages fall back to it. */
  is_fallback?: boolean;
  /** One module only: the host of the graph. */
  has_graph_view?: boolean;
  version: string;
  is_enabled_by_default: boolean;
  data_origin: 'own' | 'both';
  dependencies: readonly ModuleDependency[];
  /** Ids and paths that the module had before; they still lead to it. */
  anciens_ids?: readonly string[];
  anciens_paths?: readonly string[];
  server_routes?: readonly ServerRouteDeclaration[];
  slots_opened: readonly OpenedSlotDeclaration[];
  slots_used: readonly SlotUse[];
  contextual_actions?: readonly ContextualActionDeclaration[];
  projections?: readonly ProjectionDeclaration[];
  cell_provenance?: readonly CellProvenanceDeclaration[];
  declared_value_lists: readonly string[];
  declared_natures: readonly DeclaredNature[];
  declared_relationship_types: readonly string[];
  natures?: readonly string[];
  processus: ProcessDeclarations;
  actions: readonly ManifestAction[];
  read_actions: readonly ReadAction[];
  object_menus: readonly ObjectMenuDeclaration[];
  object_menu_actions: readonly ObjectMenuActionRef[];
  mcp_tools: readonly string[];
  widgets: readonly WidgetDeclaration[];
  parametres: readonly SettingsSectionDeclaration[];
  consomme: readonly string[];
  classification_types: readonly ClassificationTypeDeclaration[];
  tables?: readonly TableDeclaration[];
};

/** `version` is "^" and a major number. */
export type ModuleDependency = { module: string; version: string };

/** An edge function of the module: called by a signed-in member, or run by the back end itself. */
export type ServerRouteDeclaration = { edge: string; module: string; methods: readonly string[] } & (
  | { kind: 'user'; capabilities: readonly string[] }
  | { kind: 'system'; invocation: 'cron'; work_source: 'queue'; identity: 'service_role' }
);

export type OpenedSlotDeclaration = {
  /** Starts with the module's id and a dot. */
  id: string;
  version: number;
  accepts: readonly WidgetKind[];
  /** The firm may rearrange the slot and add to it. */
  accepts_firm_layout: boolean;
  /** The fields passed to the slot's widgets. */
  context: readonly string[];
  description_key: string;
  /** The version of the same slot that this one takes over from. */
  replaces?: { readonly version: number };
};

/** `widget` is the module's id, ":" and the id of one of its widgets. */
export type SlotUse = { slot: SlotReference; widget: string };

export type ContextualActionDeclaration = { id: string; surface: string; gestures: readonly string[] };

export type DeclaredNature = {
  code: string;
  /** Records of this nature may be completed from public registers. */
  open_data_allowed: boolean;
  is_graph_pivot?: boolean;
  /** The nature takes part in the search for duplicates. */
  deduplication_allowed?: boolean;
};

/** Ids of the process registry. */
export type ProcessDeclarations = {
  declares: readonly string[];
  consomme: readonly string[];
  lance: readonly string[];
};

export type ManifestAction = { code: string; nature: 'action'; description: string } & (
  | {
      /** The capability that performs it. */
      capacite: string;
      table?: undefined;
      label_key?: string;
      labels?: LocalizedText;
      read_audit?: ReadAuditDeclaration;
    }
  /** A change to the table that the back end writes to the audit log. */
  | { table: string; capacite?: undefined; label_key?: undefined; labels?: undefined; read_audit?: undefined }
);

export type ReadAction = { code: string; capability: string; read_audit: ReadAuditDeclaration };

export type ReadAuditDeclaration = {
  target_kind:
    | 'alert'
    | 'thread'
    | 'document'
    | 'document_chunk'
    | 'file'
    | 'import_batch'
    | 'firm_setting'
    | 'classification'
    | 'mcp_credential'
    | 'saved_view'
    | 'label';
  resource: ReadAuditResource;
  /** The log entry is written in the read's own transaction. */
  journaled_in_transaction?: boolean;
};

/**
 * Which ids of a read are logged: none, those at `path` of the response, or the one at `path` of the request if the
 * response's `served_path` shows that it was served.
 */
export type ReadAuditResource =
  | { mode: 'request_only'; reason: string }
  | { mode: 'ids'; path: string }
  | { mode: 'input'; path: string; served_path?: string };

/** The action menu of one kind of object. */
export type ObjectMenuDeclaration = {
  kind: string;
  slot: SlotReference;
  system_view_ids?: readonly string[];
  menu_actions: readonly ObjectMenuItem[];
};

export type ObjectMenuItem = {
  id: string;
  capability: string;
  action_code: string;
  write: boolean;
  destructive: boolean;
  agent_invocable: boolean;
};

export type ObjectMenuActionRef = { code: string; capability: string };

export type WidgetDeclaration = {
  id: string;
  type: WidgetKind;
  /** "<module id>.<table id>" */
  source: string;
  emplacements?: readonly 'dashboard'[];
  /** The slug of a system view of that table. */
  view?: string;
  label_key: string;
  /** Defaults to the name of its view. */
  title_key?: string;
  /** Columns and rows of the grid. */
  span: number;
  rows: number;
  /** Former full ids that stored layouts may still hold. */
  former_ids?: readonly string[];
  /** The only columns shown in the block, with their width in pixels. */
  embedded?: { readonly columns: readonly { readonly field: string; readonly width: number }[] };
  empty_state?: { readonly title_key: string; readonly description_key?: string };
};

export type SettingsSectionDeclaration = {
  tier: SettingsTier;
  section: string;
  /** The code of the page that is shown. */
  source: string;
  owner_page: string;
  label_key: string;
  title_key?: string;
  description_key?: string;
  /** By parameter of the description: the message that fills it, in bold. */
  description_params?: Readonly<Record<string, string>>;
  icon: string;
  /** Shown to administrators only. */
  admin: boolean;
  order: number;
  /** Projections of the module that make up the section. */
  projections?: readonly string[];
  classification_kind?: 'hierarchical' | 'free_entry';
};

export type ClassificationTypeDeclaration = {
  code: string;
  /** The code under which the back end stores it. */
  persisted_code: string;
  owner: 'universal';
  label_key: string;
  description: string;
  is_hierarchical: boolean;
  allows_free_entry: boolean;
  value_scope: 'firm';
  cap_hard_max: number;
  allows_merge: boolean;
  allows_equivalences: boolean;
  tables: readonly ClassifiedTable[];
};

export type ClassifiedTable = { id: string; cap_default: number; cap_max: number; is_required: boolean };

/** A table that records the provenance of its cells. Its ids are shared with the back end. */
export type CellProvenanceDeclaration = {
  module: string;
  table: string;
  id: string;
  read?: {
    readonly resolver: string;
    /** Whether the process runs of one record can be read. */
    readonly record_runs: 'document' | 'unsupported';
    readonly label_column?: string;
  };
  fields: readonly CellProvenanceField[];
};

export type CellProvenanceField = {
  code: string;
  /** The path of the value in the stored record. */
  path: readonly string[];
  /** The processes that compute it; empty if people set it. */
  processes: readonly string[];
  /** The field of which this value is a copy. */
  source_field?: string;
  read?: {
    readonly type: 'text' | 'number' | 'collection' | 'none';
    readonly exposure: 'preview' | 'excluded';
  };
  id: string;
};
