import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { find_field, has_enum_values, has_several_values, visible_fields } from './field-descriptor.ts';
import { FIELD_TYPES } from './field-types.ts';
import type { FieldDescriptor, ViewConfig, ViewTemplate } from './types.ts';

export type ChartKeys = Pick<ViewConfig, 'chartXKey' | 'chartCategoryKey' | 'chartMeasureKeys'>;

type Descriptors = readonly FieldDescriptor[];
type TypesByTemplate = Partial<Record<ViewTemplate, readonly FieldType[]>>;

/** In the order of every template menu. */
export const VIEW_TEMPLATES: readonly ViewTemplate[] = [
  'table',
  'kanban',
  'gallery',
  'calendar',
  'timeline',
  'line',
  'bars',
  'stat',
];

/** The others leave the rows together, whatever groups the view keeps. */
export const GROUPED_TEMPLATES: readonly ViewTemplate[] = ['table', 'gallery', 'timeline'];

export const GROUPING_TYPES: readonly FieldType[] = [
  'enum',
  'boolean',
  'date',
  'timestamp',
  'number',
  'text',
  'text_array',
  'relation',
  'role',
  'provenance',
  'statut',
];

const DATES = ['date', 'timestamp'] as const;
const PIVOT_TYPES: TypesByTemplate = { kanban: ['enum', 'text'], calendar: DATES, timeline: DATES };
const AXIS_TYPES: TypesByTemplate = { line: DATES, bars: ['enum', 'text_array'] };
const MEASURE_TYPES: TypesByTemplate = { line: ['number'], bars: ['number'], stat: ['number'] };
const SPLIT_TYPES: TypesByTemplate = { line: ['enum'] };

/** How well a field divides rows; lower is better. */
const PIVOT_LEVELS = { closed_list: 0, open_list: 1, free_value: 2 };
const OPEN_LIST_TYPES: readonly FieldType[] = [
  'enum',
  'role',
  'provenance',
  'statut',
  'text_array',
  'relation',
  ...DATES,
];

export function available_templates(descriptors: Descriptors): ViewTemplate[] {
  const fields = visible_fields(descriptors);
  const unlocked = new Set(fields.flatMap(({ type }) => FIELD_TYPES[type].unlockedViews)).add('table');
  if (!fields.some(({ type }) => type === 'number')) unlocked.delete('line');
  return VIEW_TEMPLATES.filter((template) => unlocked.has(template));
}

const is_groupable = ({ groupable }: FieldDescriptor) => groupable !== false;

export function template_needs_pivot(template: ViewTemplate): boolean {
  return PIVOT_TYPES[template] !== undefined;
}

export function pivot_candidates(descriptors: Descriptors, template: ViewTemplate): FieldDescriptor[] {
  return visible_of_types(descriptors, PIVOT_TYPES[template]);
}

export function grouping_candidates(descriptors: Descriptors, template: ViewTemplate): FieldDescriptor[] {
  if (template === 'timeline') return visible_of_types(descriptors, ['enum']).filter(is_groupable);
  return visible_fields(descriptors).filter((field) => GROUPING_TYPES.includes(field.type) && is_groupable(field));
}

/** The first of the fields that divide rows best. */
export function pick_pivot_field(
  descriptors: Descriptors,
  skipped_keys: Iterable<string> = [],
): FieldDescriptor | undefined {
  const skipped = new Set(skipped_keys);
  return descriptors.filter(({ key }) => !skipped.has(key)).sort((a, b) => pivot_level(a) - pivot_level(b))[0];
}

export function pick_pivot_key(descriptors: Descriptors, skipped_keys?: Iterable<string>): string | null {
  return pick_pivot_field(descriptors, skipped_keys)?.key ?? null;
}

/** A board never starts on free text: it would get one lane per row. */
export function default_pivot_key(descriptors: Descriptors, template: ViewTemplate): string | null {
  const best = pick_pivot_field(pivot_candidates(descriptors, template));
  if (!best || (template === 'kanban' && pivot_level(best) === PIVOT_LEVELS.free_value)) return null;
  return best.key;
}

export function chart_axis_candidates(descriptors: Descriptors, template: ViewTemplate): FieldDescriptor[] {
  return visible_of_types(descriptors, AXIS_TYPES[template]);
}

export function chart_measure_candidates(descriptors: Descriptors, template: ViewTemplate): FieldDescriptor[] {
  return visible_of_types(descriptors, MEASURE_TYPES[template]);
}

export function chart_split_candidates(descriptors: Descriptors, template: ViewTemplate): FieldDescriptor[] {
  return visible_of_types(descriptors, SPLIT_TYPES[template]);
}

/** A line starts with the first number as its measure; bars start by counting rows. */
export function default_chart_keys(descriptors: Descriptors, template: ViewTemplate): ChartKeys {
  const axis = pick_pivot_key(chart_axis_candidates(descriptors, template));
  if (template !== 'line') return { chartXKey: null, chartCategoryKey: axis, chartMeasureKeys: [] };
  const measure = pick_pivot_key(chart_measure_candidates(descriptors, template));
  return { chartXKey: axis, chartCategoryKey: null, chartMeasureKeys: measure === null ? [] : [measure] };
}

/** The view's own keys, or the template's defaults. */
export function shown_chart_keys(config: ViewConfig, defaults: ChartKeys): ChartKeys {
  return {
    chartXKey: config.chartXKey ?? defaults.chartXKey,
    chartCategoryKey: config.chartCategoryKey ?? defaults.chartCategoryKey,
    chartMeasureKeys: config.chartMeasureKeys.length > 0 ? config.chartMeasureKeys : defaults.chartMeasureKeys,
  };
}

/** The view with the fields that its template has chosen by itself: elsewhere the choice may be another. */
export function with_shown_keys(config: ViewConfig, descriptors: Descriptors): ViewConfig {
  const { template, pivotKey } = config;
  const has_pivot = find_field(pivot_candidates(descriptors, template), pivotKey) !== undefined;
  return {
    ...config,
    pivotKey: has_pivot ? pivotKey : (default_pivot_key(descriptors, template) ?? pivotKey),
    ...shown_chart_keys(config, default_chart_keys(descriptors, template)),
  };
}

/** A place, an axis or a measure takes one value of each row. */
function visible_of_types(descriptors: Descriptors, types: readonly FieldType[] = []): FieldDescriptor[] {
  return visible_fields(descriptors).filter((field) => types.includes(field.type) && !has_several_values(field));
}

function pivot_level(descriptor: FieldDescriptor): number {
  const { type, dynamicOptions } = descriptor;
  if (type === 'boolean' || has_enum_values(descriptor) || (type === 'text_array' && dynamicOptions?.length)) {
    return PIVOT_LEVELS.closed_list;
  }
  return OPEN_LIST_TYPES.includes(type) ? PIVOT_LEVELS.open_list : PIVOT_LEVELS.free_value;
}
