import type { WidgetDeclaration } from '../../types/module-entry.ts';

/** A tile with a table's record count. Stored dashboards may still use its `former_id`. */
function count_tile(id: string, table: string, former_id: string): WidgetDeclaration {
  return {
    id,
    type: 'stat_tile',
    source: `annuaire.${table}`,
    label_key: `directory.dashboard.${id}`,
    span: 3,
    rows: 5,
    former_ids: [`annuaire:tile:${former_id}`],
  };
}

/** A panel of a record's sheet. */
function record_panel(id: string, table: string, label: string): WidgetDeclaration {
  return {
    id,
    type: 'custom_block',
    source: `annuaire.${table}`,
    label_key: `directory.panel.${label}`,
    span: 12,
    rows: 9,
  };
}

/** The sheet lists the panels in this order. */
export const DIRECTORY_WIDGETS: readonly WidgetDeclaration[] = [
  count_tile('natural_person_count', 'natural_persons', 'personnes-physiques'),
  count_tile('legal_person_count', 'legal_persons', 'personnes-morales'),
  count_tile('place_count', 'places', 'lieux'),
  record_panel('entity_history', 'natural_persons', 'history'),
  record_panel('entity_lifecycle', 'natural_persons', 'lifecycle'),
  record_panel('public_notices', 'legal_persons', 'public_notices'),
];
