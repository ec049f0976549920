/*
 * Holds the block sizes, the fixed tile entries and the lookups that tie a block id to a generated
 * table. The id builders and `find_block_table` must agree, because a block is found again only
 * through the id it was offered under. Labels are getters, so they are translated when read rather
 * than when the module loads.
 */
import type { ViewSignature } from '#renderer/core/records/slots/view-signature.ts';
import { type WidgetCatalogEntry, widget_id } from '#renderer/core/records/slots/widget-contribution.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { type GeneratedModule, type GeneratedTable, generated_modules } from '#renderer/manifest/declared-modules.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import { table_id_from_tab } from '#renderer/modules/tables/generated/table-view-blocks.ts';
import { default_generated_view } from '#renderer/modules/tables/generated/use-generated-table.ts';

export const DIRECTORY_MODULE_ID = 'annuaire';

/**
 * Two tiles side by side, 2 × 3 columns, are as wide as one list of 6.
 */
export const TILE_SIZE = { span: 3, rows: 5 } as const;
export const LIST_SIZE = { span: 6, rows: 13 } as const;

/**
 * Matches `view:` followed by a whole UUID in either letter case, with nothing before or after it.
 */
const SAVED_VIEW_BLOCK_PATTERN = /^view:[0-9a-fA-F]{8}(?:-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12}$/;

/**
 * `former_ids` keeps the tile's earlier id with the entry, for layouts that were stored under it.
 */
function tile(id: string, former_id: string, label_key: TextKey): WidgetCatalogEntry {
  return {
    id,
    former_ids: [former_id],
    ...TILE_SIZE,
    // Copying an entry with a spread runs this getter and fixes the text in the copy, so copies
    // have to be made anew after a language change.
    get label() {
      return translate(label_key);
    },
  };
}

export const DIRECTORY_TILES = [
  tile('natural_person_count', 'annuaire:tile:personnes-physiques', 'directory.dashboard.natural_person_count'),
  tile('legal_person_count', 'annuaire:tile:personnes-morales', 'directory.dashboard.legal_person_count'),
  tile('place_count', 'annuaire:tile:lieux', 'directory.dashboard.place_count'),
];

export const SETTINGS_WIDGETS = [
  tile('passage_count', 'documentation:tile:chunks', 'settings.dashboard_widgets.passage_count.catalog_label'),
];

/**
 * Computed once on load and regardless of which modules are active; callers filter by activity.
 */
export const GENERATED_MODULES = generated_modules(MODULE_MANIFEST);

export const is_saved_view_block_id = (id: string) => SAVED_VIEW_BLOCK_PATTERN.test(id);

export function directory_tile_label(id: string): string {
  return DIRECTORY_TILES.find((entry) => entry.id === id)?.label ?? translate('directory.dashboard.unknown');
}

/**
 * Goes from the tile to the `source` of the manifest's widget, then to the table: a source
 * `annuaire.x` leads to the table with id `x`. An unknown tile or a widget without a source gives
 * undefined.
 */
export function directory_tile_table(id: string): GeneratedTable | undefined {
  if (!DIRECTORY_TILES.some((entry) => entry.id === id)) return undefined;
  const is_directory = (module: { id: string }) => module.id === DIRECTORY_MODULE_ID;
  const source = MODULE_MANIFEST.find(is_directory)?.widgets?.find((widget) => widget.id === id)?.source;
  return GENERATED_MODULES.find(is_directory)?.tables.find((table) => source === `${DIRECTORY_MODULE_ID}.${table.id}`);
}

/**
 * Changes only the display to a plain count; the rest of the view's configuration, which decides
 * what is counted, is kept.
 */
export function stat_count_config(config: ViewConfig): ViewConfig {
  return { ...config, template: 'stat', statMeasureKey: null, statAggregate: 'count' };
}

/** A tile counts the approved rows of its table. */
export function directory_tile_signature(id: string): ViewSignature | undefined {
  const table = directory_tile_table(id);
  return table && { source: table.id, config: stat_count_config(default_generated_view(table)) };
}

/**
 * This id is local to the module; where no owner is set, the module's prefix is added in front of
 * it.
 */
const recent_table_block_id = (table: GeneratedTable) => widget_id('table', table.id);

/** The block that lists a table's most recently changed rows. */
export function recent_table_entry(table: GeneratedTable) {
  return {
    id: recent_table_block_id(table),
    ...LIST_SIZE,
    get label() {
      return translate('app.module_blocks.recent_table', { table: localized(table.labels) });
    },
  };
}

export function recent_table_entries({ tables }: GeneratedModule) {
  return tables.map(recent_table_entry);
}

/** The table that a block shows, and its view; `view_id` is null for the block of the recent rows. */
export function find_block_table({ tables }: GeneratedModule, local_id: string) {
  for (const table of tables) {
    // The first table that recognises the id wins, either through a view or through its recent
    // rows block.
    const view_id = table_id_from_tab(local_id, table.id);
    if (view_id || local_id === recent_table_block_id(table)) return { table, view_id };
  }
  return undefined;
}
