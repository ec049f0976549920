import type { RecordPanelDeclaration } from '../../../types/table.ts';

/** A panel that the settings draw themselves, named after its component. */
export function settings_panel(component: string, icon: string, label_key: string): RecordPanelDeclaration {
  return { id: component, slot: 'shell.record_panel@1', label_key, icon, component };
}

/** The names that the firm gives to a concept, by language and legal system. */
export const LABEL_VARIANTS_PANEL = settings_panel('concept_label_variants', 'Text', 'settings.concept_labels.title');

/** The rows of another projection whose `filter_key` holds the record's id. A record can have one such panel. */
export function linked_panel(projection: string, filter_key: string): RecordPanelDeclaration {
  return {
    ...settings_panel('linked_projection', 'Link', `settings.graph.${projection}_view`),
    projection,
    filter_key,
  };
}
