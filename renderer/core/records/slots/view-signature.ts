import type { ViewConfig, ViewTemplate } from '#renderer/core/views/model/types.ts';
import { is_list, is_record } from '#renderer/core/views/model/unknown-values.ts';

/** What a view shows: the id of the table that it reads, and its configuration. */
export type ViewSignature = { source: string; config: ViewConfig };

type ConfigKeys = ReadonlySet<string>;
const config_keys = (...keys: (keyof ViewConfig)[]): ConfigKeys => new Set(keys);

const SEMANTIC_CONFIG_KEYS = config_keys(
  'template',
  'globalFilter',
  'filterTree',
  'pivotKey',
  'calendarGrain',
  'groupKeys',
  'chartXKey',
  'chartCategoryKey',
  'chartMeasureKeys',
  'chartSplitKey',
  'statMeasureKey',
  'statAggregate',
  'colorRules',
  'sorts',
  'relation_mode',
);
const PRESENTATION_CONFIG_KEYS = config_keys(
  'columnVisibility',
  'columnSizing',
  'expandedFieldFamilies',
  'unmergedFieldKeys',
  'hiddenIconFieldKeys',
  'familyColumnSizing',
  'columnOrder',
  'column_layout',
  'stickyColumnCount',
  'dateDisplay',
  'dateFormat',
  'density',
  'tableDisplay',
);
const TEMPLATE_IGNORED_KEYS: Partial<Record<ViewTemplate, ConfigKeys>> = { stat: config_keys('sorts') };

/** True when two views differ at most in presentation. An unknown configuration key makes them different. */
export function same_view_signature(a: ViewSignature, b: ViewSignature): boolean {
  if (a.source !== b.source || a.config.template !== b.config.template) return false;
  const ignored = TEMPLATE_IGNORED_KEYS[a.config.template];
  const text = ({ config }: ViewSignature, key: string) =>
    JSON.stringify(canonical_signature_value(Reflect.get(config, key)));

  return Object.keys({ ...a.config, ...b.config })
    .filter((key) => !PRESENTATION_CONFIG_KEYS.has(key) && !ignored?.has(key))
    .every((key) => SEMANTIC_CONFIG_KEYS.has(key) && text(a, key) === text(b, key));
}

/** A deep copy with sorted keys and without the generated `id` of filters and rules. */
export function canonical_signature_value(value: unknown): unknown {
  if (is_list(value)) return value.map(canonical_signature_value);
  if (!is_record(value)) return value;
  const keys = Object.keys(value).filter((key) => key !== 'id');
  return Object.fromEntries(keys.sort().map((key) => [key, canonical_signature_value(value[key])]));
}
