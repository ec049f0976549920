import type { Row } from '#renderer/core/views/model/types.ts';
import { is_list, is_record, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { DEFAULT_LOCALE, normalise_locale } from '#renderer/i18n/locale.ts';
import { describe_message, format_message, type TextKey } from '#renderer/i18n/translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';

export type ProjectionRow = Row & { id: string; label: string };

/** `total` counts the rows of the whole collection, of which `rows` may be only the first. */
export type ProjectionRows = { rows: ProjectionRow[]; total: number; truncated: boolean };

/** One collection of the graph's description as table rows: ids become labels, and values become text. */
export function graph_projection_rows(description: unknown, selector: string, language: string): ProjectionRows {
  const collections = is_record(description) ? description : {};
  const collection = own_entry(collections, selector);
  const { items, total, truncated } = is_record(collection) ? collection : NOTHING;
  if (!is_list(items) || typeof total !== 'number' || typeof truncated !== 'boolean') {
    throw new Error(`GRAPH_PROJECTION_UNKNOWN: ${selector}`);
  }

  const categories = index_by(collections.relationship_categories, 'id');
  const natures = index_by(collections.entity_types, 'id');
  const lists = index_by(collections.value_lists, 'id');
  const attributes = index_by(collections.attribute_applicability, 'attribute_id');
  const label_of = (record: Row | undefined) => text_of_value(record?.label);

  const rows = items.map((item, position): ProjectionRow => {
    if (!is_record(item)) throw new Error(`GRAPH_PROJECTION_ROW_INVALID: ${selector}`);
    const category = categories.get(item.category_id);
    const references = is_list(item.used_by) ? item.used_by : [];
    return {
      ...item,
      id:
        typeof item.id === 'string'
          ? item.id
          : [text_of_value(item.attribute_id), text_of_value(item.legal_system), position].join(':'),
      label: item_label(item, language),
      origin: text(item.origin === 'firm' ? 'settings.graph.firm' : 'settings.graph.system', language),
      declared_by: declarer_label(item.declared_by, language),
      used_by: join_filled(references.map((reference) => graph_reference_label(reference, attributes, language))),
      condition_value: display_value(item.condition_value, language),
      format: display_value(item.format, language),
      value_list: label_of(lists.get(item.value_list_id)),
      parent_label: label_of(categories.get(item.parent_id)),
      category_root: label_of(category?.parent_id ? categories.get(category.parent_id) : category),
      category_label: label_of(category),
      source_entity_type: label_of(natures.get(item.source_entity_type_id)),
      target_entity_type: label_of(natures.get(item.target_entity_type_id)),
    };
  });
  return { rows, total, truncated };
}

const NOTHING: Row = {};

/** The first item wins where several share a key. */
function index_by(collection: unknown, key: string): Map<unknown, Row> {
  const items = is_record(collection) && is_list(collection.items) ? collection.items.filter(is_record) : [];
  return new Map(items.map((item) => [item[key], item] as const).reverse());
}

function item_label(item: Row, language: string): string {
  const [label, code] = [text_of_value(item.label), text_of_value(item.code ?? item.attribute_code)];
  // A real label can equal its code, as "cite" does: the back end then says that it is no fallback.
  const repeats_code = label === item.code && item.label_fallback !== 'none';
  const is_missing = item.label_fallback === 'missing_generic' || label === '' || repeats_code;
  return is_missing ? text('settings.projection.label_fallback', language, code) : label;
}

function declarer_label(reference: unknown, language: string): string {
  const { kind, module_id } = is_record(reference) ? reference : NOTHING;
  if (kind === 'base_contract') return text('settings.classification_page.platform', language);
  if (kind === 'firm') return text('app.vocabulary.origin_firm', language);
  return projection_module_label(text_of_value(module_id), language);
}

/** Names a module, table or attribute that relies on a declaration. `attributes` holds the attributes by their id. */
export function graph_reference_label(
  reference: unknown,
  attributes: ReadonlyMap<unknown, Row>,
  language: string,
): string {
  const { kind, module_id, table_code, table_label, attribute_id } = is_record(reference) ? reference : NOTHING;
  if (kind === 'module' && module_id) return projection_module_label(text_of_value(module_id), language);
  if (kind === 'table' && table_code) {
    const code = text_of_value(table_code);
    return (
      manifest_table_label(text_of_value(module_id), code, language) ??
      (text_of_value(table_label).trim() || text('settings.projection.table_missing', language, code))
    );
  }
  if (kind !== 'attribute') return '';
  const label = text_of_value(attributes.get(attribute_id)?.label);
  return label || text('settings.projection.unknown_reference', language, text_of_value(attribute_id));
}

export function projection_module_label(module_id: string, language: string): string {
  const label = find_module(module_id)?.labels[locale_of(language)];
  return label || text('settings.projection.unknown_reference', language, module_id);
}

/** Undefined for a table that the manifest does not declare. */
function manifest_table_label(module_id: string, code: string, language: string): string | undefined {
  const table = find_module(module_id)?.tables?.find(({ id }) => id === code || `${module_id}.${id}` === code);
  if (!table) return undefined;
  const label = table.labels[locale_of(language)];
  return label || text('settings.projection.label_fallback', language, table.label_key || table.id);
}

/** For ids and labels. */
export function text_of_value(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (is_list(value)) return join_filled(value.map(text_of_value));
  if (!is_record(value)) return String(value);
  return Object.entries(value)
    .map(([key, member]) => `${key}: ${text_of_value(member)}`)
    .join(' · ');
}

/** For conditions and formats, which may hold any JSON value. */
export function display_value(value: unknown, language: string): string {
  if (typeof value === 'boolean') return text(value ? 'settings.projection.yes' : 'settings.projection.no', language);
  if (is_list(value)) return join_filled(value.map((item) => display_value(item, language)));
  if (!is_record(value)) return text_of_value(value);
  return Object.entries(value)
    .map(([key, member]) => `${key} : ${display_value(member, language)}`)
    .join(' · ');
}

const find_module = (module_id: string) => MODULE_MANIFEST.find(({ id }) => id === module_id);
const locale_of = (language: string) => normalise_locale(language) ?? DEFAULT_LOCALE;
const join_filled = (texts: readonly string[]) => texts.filter(Boolean).join(', ');

/** In the language of the rows, which may not be the current one any more. */
function text(key: TextKey, language: string, code?: string): string {
  return format_message(describe_message(key, { code }), language);
}
