/**
 * The kinds that a slot can accept. "extension_surface" is declared but never drawn; a slot that accepts "record_panel"
 * also shows the record panels of its context.
 */
export const ACCEPTED_WIDGET_KINDS = [
  'view',
  'custom_block',
  'stat_tile',
  'extension_surface',
  'record_panel',
] as const;
export type WidgetKind = (typeof ACCEPTED_WIDGET_KINDS)[number];
