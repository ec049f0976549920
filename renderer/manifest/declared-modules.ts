import { table_has_natures } from './module-lookups.ts';
import type { VerbEntry } from './registries/verbs/verb-entry.ts';
import type { LocalizedText } from './types/localized-text.ts';
import type { ManifestAction, ModuleManifestEntry } from './types/module-entry.ts';
import type { AttributeTableDeclaration } from './types/table.ts';

type Modules = readonly ModuleManifestEntry[];

export function module_dashboard_tab_id(module_id: string): string {
  return `${module_id}:tableau-de-bord`;
}

/** A table whose columns come from the firm's vocabulary, with the id of its tab. */
export type GeneratedTable = AttributeTableDeclaration & { onglet_id: string };

export type GeneratedModule = Pick<ModuleManifestEntry, 'id' | 'label' | 'label_key' | 'labels'> & {
  dashboard_tab_id: string;
  tables: GeneratedTable[];
};

/** The modules that own such tables: their explorer and dashboard are made from them. */
export function generated_modules(modules: Modules): GeneratedModule[] {
  return modules.flatMap(({ id, label, label_key, labels, tables = [] }) => {
    const generated = tables
      .filter((table) => table.colonnes === 'attributs')
      .filter((table) => table.type === 'entites' && table_has_natures(table))
      .map((table) => ({ ...table, onglet_id: `${id}:${table.id}` }));
    if (generated.length === 0) return [];
    return { id, label, label_key, labels, dashboard_tab_id: module_dashboard_tab_id(id), tables: generated };
  });
}

export type ModulePageAction = {
  code: string;
  capability: string;
  description: string;
  label_key?: string;
  labels?: LocalizedText;
  /** The application has a screen for it. */
  available: boolean;
};

export type ModulePage = {
  id: string;
  label: string;
  summary: string;
  dashboard_tab_id: string;
  actions: ModulePageAction[];
  /** The action that creates a firm's own table; a module where it is available hosts these tables. */
  create_table: ModulePageAction | null;
};

/** The modules whose page lists their actions, since they have no table to show. */
export function primary_modules_without_tables(modules: Modules, capabilities: ReadonlySet<string>): ModulePage[] {
  return modules
    .filter(({ group, tables = [] }) => group === 'primary' && tables.length === 0)
    .map(({ id, label, resume, actions: declared }) => {
      const actions = declared.flatMap((action) => page_action(action, capabilities));
      return {
        id,
        label,
        summary: resume,
        dashboard_tab_id: module_dashboard_tab_id(id),
        actions,
        create_table: actions.find(({ capability }) => capability === `${id}.create_table`) ?? null,
      };
    });
}

function page_action(action: ManifestAction, capabilities: ReadonlySet<string>): ModulePageAction[] {
  if (action.capacite === undefined) return [];
  const { code, capacite, description, label_key, labels } = action;
  return [{ code, capability: capacite, description, label_key, labels, available: capabilities.has(capacite) }];
}

/** Capabilities that screens use for the rows of a table, not as actions of a page. */
const ROW_MAINTENANCE_CAPABILITIES = [
  'notebook.rename_table',
  'notebook.restore_table',
  'notebook.rename_column',
  'notebook.deprecate_column',
  'table_rows.update',
  'table_rows.list',
  'table_rows.get',
  'table_rows.trash',
  'table_rows.restore',
];

/** The capabilities that a module's page can offer. */
export function ui_action_capabilities(verbs: readonly Pick<VerbEntry, 'capacite' | 'ui'>[]): Set<string> {
  const capabilities = new Set(verbs.filter(({ ui }) => ui !== null).map(({ capacite }) => capacite));
  for (const capability of ROW_MAINTENANCE_CAPABILITIES) capabilities.delete(capability);
  return capabilities;
}
