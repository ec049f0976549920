import { process_label } from '#renderer/core/processes/process-labels.ts';
import { declared_key, type TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { classification_types_of_modules } from '#renderer/manifest/module-lookups.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import { MODULE_ENTRIES } from '#renderer/manifest/runtime/module-entries.ts';
import { NO_MODULE_FLAGS } from '#renderer/manifest/runtime/module-flags.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';

/** The label of each column, by the key of its value in a row. */
export type ListColumns = Readonly<Record<string, TextKey>>;

/** One read-only table of a module's page. */
export type ModuleList = {
  resource_kind: string;
  title: string;
  columns: ListColumns;
  rows: readonly Readonly<Record<string, string>>[];
};

const ITEM_COLUMNS: ListColumns = { id: 'settings.module_page.item_identifier', label: 'settings.module_page.item' };
const CAP_COLUMNS: ListColumns = {
  table: 'settings.module_page.table',
  classification_type: 'settings.module_page.classification_type',
  default_limit: 'settings.module_page.default_limit',
  maximum_limit: 'settings.module_page.maximum_limit',
};

/** Such actions are only counted on the page, never listed. */
export const is_table_action = ({ table }: ModuleManifestEntry['actions'][number]) => table !== undefined;

/** What a module declares, as the tables of its settings page. `nature_labels` is by nature code. */
export function module_page_lists(
  module: ModuleManifestEntry,
  nature_labels: ReadonlyMap<string, string>,
  t: Translate,
) {
  const { tables = [], processus } = module;
  const list = (rubric: string, title: TextKey, rows: ModuleList['rows'], columns = ITEM_COLUMNS): ModuleList => ({
    resource_kind: `settings:module-${rubric}:${module.id}`,
    title: t(title),
    columns,
    rows,
  });
  const process_item = (id: string) => {
    const label = process_label(id);
    return { id, label: label === id ? t('settings.module_page.process_unavailable') : label };
  };

  const table_items = tables.map(({ id, labels }) => ({ id, label: localized(labels) }));
  const nature_items = tables.flatMap(({ id, natures }) =>
    natures.map((nature) => ({ id: `${id}:${nature}`, label: nature_labels.get(nature) ?? nature })),
  );
  const dependency_items = module.dependencies.map(({ module: id }) => ({
    id,
    label: MODULE_ENTRIES.find((entry) => entry.id === id)?.label ?? t('settings.module_page.dependency_unavailable'),
  }));
  const action_items = module.actions
    .filter((action) => !is_table_action(action))
    .flatMap(({ code, labels }) => (labels ? { id: code, title: code, label: localized(labels) } : []));

  return {
    tables: list('tables', 'settings.module_page.item_tables', table_items),
    natures: list('contract', 'settings.module_page.item_natures', nature_items),
    dependencies: list('dependencies', 'settings.module_page.dependencies', dependency_items),
    slots: [
      list(
        'slots-opened',
        'settings.module_page.slots_opened',
        distinct_items(module.slots_opened.map(({ id }) => id)),
      ),
      list('slots-used', 'settings.module_page.slots_used', distinct_items(module.slots_used.map(({ slot }) => slot))),
    ],
    processes: [
      list('processes-declared', 'settings.module_page.processes_declared', processus.declares.map(process_item)),
      list('processes-used', 'settings.module_page.processes_used', processus.consomme.map(process_item)),
      list('processes-run', 'settings.module_page.processes_run', processus.lance.map(process_item)),
    ],
    caps: list('classification', 'settings.module_page.classification_limit', cap_rows(module.id, t), CAP_COLUMNS),
    api: list('api', 'settings.module_page.api_capabilities', action_items),
  };
}

const string_option = (text: string) => ({ id: text, label: text });

function distinct_items(texts: readonly string[]) {
  return [...new Set(texts)].map(string_option);
}

function cap_rows(module_id: string, t: Translate) {
  return classification_types_of_modules(NO_MODULE_FLAGS).flatMap((type) =>
    type.tables
      .filter((table) => table.module_id === module_id)
      .map((table) => ({
        id: `${table.id}:${type.code}`,
        table: table.label,
        classification_type: t(declared_key(type.label_key)),
        default_limit: String(table.cap_default),
        maximum_limit: String(table.cap_max),
      })),
  );
}
