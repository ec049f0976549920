/*
 * Derives the ready-made dashboard views of a table from its declaration and its fields. One entry
 * point serves entity tables and limits each view to approved rows; the other serves SQL tables
 * and starts from the default configuration without a filter. Both first drop the fields that must
 * not be shown, then share count_view and field_views, and pass the result to
 * system_view_descriptors under the table's id.
 */
import { FIELD_FAMILIES } from '#renderer/core/views/model/field-families.ts';
import { group_from_legacy_key } from '#renderer/core/views/model/group-paths.ts';
import type { FieldDescriptor, ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import {
  type DeclaredView,
  type SavedViewDescriptor,
  system_view_descriptors,
} from '#renderer/core/views/saved/saved-views.ts';
import { DEFAULT_LOCALE, normalise_locale } from '#renderer/i18n/locale.ts';
import { declared_key, describe_message, format_message } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import { approved_rows_filter } from './table-view-blocks.ts';

type Field = Pick<FieldDescriptor, 'key' | 'label' | 'type'>;

/** The dashboard views of an entity table, over its approved rows: counts, then splits, then timelines. */
export function module_auto_widgets(
  table: Pick<TableDeclaration, 'id' | 'natures' | 'labels'>,
  fields: readonly FieldDescriptor[],
  t: Translate,
  nature_labels: ReadonlyMap<string, string> = new Map(),
): SavedViewDescriptor[] {
  const label = localized(table.labels);
  const approved = { ...DEFAULT_VIEW_CONFIG, filterTree: approved_rows_filter() };
  const counts = table.natures.map((nature) => {
    const slug = `widget-count-${nature}`;
    // With a single nature the count needs no filter on it and bears the table's own label. With
    // two or more, each nature gets its own filter and slug, and its raw code stands in for a
    // label that the map lacks.
    if (table.natures.length === 1) return count_view(slug, label, approved, t);
    const filterTree = approved_rows_filter([
      { id: `widget-nature-${nature}`, field: 'nature', operator: 'is', value: nature },
    ]);
    return count_view(slug, nature_labels.get(nature) ?? nature, { ...approved, filterTree }, t);
  });
  // A field without the flag counts as readable; only an explicit true removes it.
  const readable = fields.filter(({ sensible }) => sensible !== true);
  return system_view_descriptors(table.id, [...counts, ...field_views(label, readable, approved, t)]);
}

/** The automatic widgets of a SQL table. `empty_keys` are the fields that its reader never fills. */
export function table_auto_widgets(
  { id, labels, champs_sql = [] }: Pick<TableDeclaration, 'id' | 'labels' | 'champs_sql'>,
  empty_keys: readonly string[],
  t: Translate,
  locale: string,
): SavedViewDescriptor[] {
  const text = (key: string) => format_message(describe_message(declared_key(key)), locale);
  // The pairs feed a Map further down, so a key declared twice gives one field: it keeps its first
  // position and takes the last label. Without that, two views would share a slug, since slugs are
  // built from the key.
  const kept = champs_sql
    .filter(({ key, sensitive }) => !sensitive && !empty_keys.includes(key))
    .filter(({ group_key }) => !group_key || group_from_legacy_key(group_key) !== FIELD_FAMILIES.classification.groupe)
    .map(({ key, type, label_key: field_label }): [string, Field] => [key, { key, type, label: text(field_label) }]);
  // A locale that normalise_locale doesn't recognise falls back to the default one.
  const label = labels[normalise_locale(locale) ?? DEFAULT_LOCALE];
  return system_view_descriptors(id, [
    count_view('widget-count', label, DEFAULT_VIEW_CONFIG, t),
    ...field_views(label, [...new Map(kept).values()], DEFAULT_VIEW_CONFIG, t),
  ]);
}

function count_view(slug: string, nature: string, base: ViewConfig, t: Translate): DeclaredView {
  // Rows are counted, so no measure column is named.
  const config: ViewConfig = { ...base, template: 'stat', statMeasureKey: null, statAggregate: 'count' };
  return { slug, name: t('app.module_blocks.count_nature', { nature }), config };
}

function field_views(table: string, fields: readonly Field[], base: ViewConfig, t: Translate): DeclaredView[] {
  const split = ({ key, label }: Field): DeclaredView => ({
    slug: `widget-split-${key}`,
    name: t('app.module_blocks.split', { table, field: label }),
    config: { ...base, template: 'bars', chartCategoryKey: key, chartMeasureKeys: [] },
  });
  const timeline = ({ key, label }: Field): DeclaredView => ({
    slug: `widget-timeline-${key}`,
    name: t('app.module_blocks.timeline', { table, field: label }),
    config: { ...base, template: 'timeline', pivotKey: key },
  });
  // Only these types give a view: an enum called status becomes widget-split-status, a date called
  // signed becomes widget-timeline-signed, and a text field is passed over.
  return [
    ...fields.filter(({ type }) => type === 'enum').map(split),
    ...fields.filter(({ type }) => type === 'date' || type === 'timestamp').map(timeline),
  ];
}
