import { MODULE_MANIFEST } from './modules/index.ts';
import type { ContextualActionDeclaration, ModuleManifestEntry } from './types/module-entry.ts';
import type { RecordPanelDeclaration } from './types/table.ts';

type Modules = readonly ModuleManifestEntry[];

export const RECORD_PANEL_SLOT = 'shell.record_panel@1';

/** The record for which panels are shown. */
export type RecordPanelContext = {
  entity_id: string;
  /** The nature of the record, or the id of the projection that it is a row of. */
  entity_type?: string;
  table: string;
};

/** A declared panel, the module that declares it, and the table or projection that it was declared on. */
export type OwnedRecordPanel = RecordPanelDeclaration & {
  module_id: string;
  owner_table?: string;
  owner_projection?: string;
};

/** Who may show the panels of another module, by their role. */
const PANEL_CONSUMPTIONS = [
  { consumer_id: 'search', provider_id: 'documentation', panel_role: 'record_metadata' },
  { consumer_id: 'search', provider_id: 'documentation', panel_role: 'record_structure' },
];

/** The panels that the consumer may show for a record. */
export function record_panels_for_context(
  { table, entity_type }: Partial<Pick<RecordPanelContext, 'table' | 'entity_type'>>,
  consumer_id: string | undefined,
  modules: Modules = MODULE_MANIFEST,
): OwnedRecordPanel[] {
  return modules
    .flatMap((module) => [...table_panels(module, table), ...projection_panels(module, entity_type)])
    .filter(is_offered)
    .filter((panel) => {
      if (may_show(consumer_id, panel)) return true;
      const name = `${panel.module_id}:${panel.id}`;
      console.warn(`Panneau ${name} refusé : consommation non déclarée pour ${consumer_id ?? 'inconnu'}`);
      return false;
    });
}

function table_panels({ id: module_id, tables = [] }: ModuleManifestEntry, table_id?: string): OwnedRecordPanel[] {
  return tables
    .filter(({ id }) => id === table_id)
    .flatMap(({ id, record_panels = [] }) => record_panels.map((panel) => ({ ...panel, module_id, owner_table: id })));
}

function projection_panels(module: ModuleManifestEntry, projection_id?: string): OwnedRecordPanel[] {
  return (module.projections ?? [])
    .filter(({ id }) => id === projection_id)
    .flatMap(({ id, record_panels = [] }) =>
      record_panels.map((panel) => ({ ...panel, module_id: module.id, owner_projection: id })),
    );
}

function is_offered({ slot, component, view }: RecordPanelDeclaration): boolean {
  return slot === RECORD_PANEL_SLOT && (component === undefined) !== (view === undefined);
}

function may_show(consumer_id: string | undefined, { module_id, panel_role }: OwnedRecordPanel): boolean {
  if (consumer_id === module_id) return true;
  return PANEL_CONSUMPTIONS.some(
    (row) => row.consumer_id === consumer_id && row.provider_id === module_id && row.panel_role === panel_role,
  );
}

/** What is needed to show one panel that another module provides. */
export type RecordPanelMount = {
  module_id: string;
  panel_id: string;
  consumer_id: string;
  context: RecordPanelContext;
};

/** The panel that has this role, for its single consumer. */
export function record_panel_for_role(
  panel_role: string,
  entity_id: string,
  modules: Modules = MODULE_MANIFEST,
): RecordPanelMount | undefined {
  const consumption = PANEL_CONSUMPTIONS.find((row) => row.panel_role === panel_role);
  const candidates = modules
    .filter(({ id }) => id === consumption?.provider_id)
    .flatMap(({ tables = [] }) => tables)
    .flatMap((table) => (table.record_panels ?? []).map((panel) => ({ table, panel })))
    .filter(({ panel }) => panel.panel_role === panel_role && panel.slot === RECORD_PANEL_SLOT && panel.component);
  const [found, ...others] = candidates;
  if (!consumption || !found || others.length > 0) {
    console.warn(`Panneau de rôle ${panel_role} absent ou ambigu`);
    return undefined;
  }

  const { table, panel } = found;
  const [entity_type, ...other_natures] = table.natures;
  return {
    module_id: consumption.provider_id,
    panel_id: panel.id,
    consumer_id: consumption.consumer_id,
    context: { entity_id, table: table.id, ...(other_natures.length === 0 && entity_type && { entity_type }) },
  };
}

/** The action that a module offers on a named surface; none if several modules do. */
export function contextual_action_for_surface(
  surface: string,
  modules: Modules = MODULE_MANIFEST,
): { module_id: string; action: ContextualActionDeclaration } | undefined {
  const [found, ...others] = modules.flatMap(({ id, contextual_actions = [] }) => {
    const action = contextual_actions.find((candidate) => candidate.surface === surface);
    return action ? { module_id: id, action } : [];
  });
  return others.length === 0 ? found : undefined;
}
