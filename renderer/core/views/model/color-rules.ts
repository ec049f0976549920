import type { TextKey } from '#renderer/i18n/translate.ts';
import type { BadgeTone } from '#renderer/manifest/types/badge-tone.ts';
import { find_field } from './field-descriptor.ts';
import { is_condition_valid } from './filter-apply.ts';
import { evaluate_condition } from './filter-conditions.ts';
import { empty_operand_for, filterable_fields, OPERATORS_BY_TYPE } from './filter-operators.ts';
import type {
  ColorRule,
  ColorRuleScope,
  ColorRuleTone,
  FieldDescriptor,
  FilterCondition,
  FilterOperator,
  Row,
} from './types.ts';
import { is_one_of, own_entry } from './unknown-values.ts';

export type { ColorRule };

/** A cell takes either the background class of a tone or a custom fill. */
export type ColorRuleCellStyle = { tone: ColorRuleTone | null; fill: string | null };

export const COLOR_RULE_TONES: readonly ColorRuleTone[] = ['success', 'warning', 'error', 'info', 'neutral'];
export const COLOR_RULE_SCOPES: readonly ColorRuleScope[] = ['cell', 'row'];
export const HEX_COLOR_PATTERN = /^#[0-9a-f]{6}$/i;

export const COLOR_RULE_SERIES = [
  'serie-1',
  'serie-2',
  'serie-3',
  'serie-4',
  'serie-5',
  'serie-6',
  'serie-7',
  'serie-8',
] as const;
export type ColorRuleSeries = (typeof COLOR_RULE_SERIES)[number];

export const TONE_LABELS = {
  success: 'core.conditional_format.success',
  warning: 'core.conditional_format.warning',
  error: 'core.conditional_format.error',
  info: 'core.conditional_format.info',
  neutral: 'core.conditional_format.neutral',
  confidential: 'core.conditional_format.confidential',
  candidate: 'core.conditional_format.candidate',
} as const satisfies Record<BadgeTone, TextKey>;

export const SERIES_COLOR_LABELS = {
  'serie-1': 'core.conditional_format.blue',
  'serie-2': 'core.conditional_format.amber',
  'serie-3': 'core.conditional_format.turquoise',
  'serie-4': 'core.conditional_format.violet',
  'serie-5': 'core.conditional_format.green',
  'serie-6': 'core.conditional_format.raspberry',
  'serie-7': 'core.conditional_format.sky',
  'serie-8': 'core.conditional_format.olive',
} as const satisfies Record<ColorRuleSeries, TextKey>;

// Colours and classes are written out whole, so that Tailwind finds them in this file.
const TOKEN_COLORS: Readonly<Record<BadgeTone | ColorRuleSeries, string>> = {
  success: 'var(--color-success)',
  warning: 'var(--color-warning)',
  error: 'var(--color-error)',
  info: 'var(--color-info)',
  confidential: 'var(--color-confidential)',
  candidate: 'var(--color-candidate)',
  neutral: 'var(--color-text-secondary)',
  'serie-1': 'var(--color-dataviz-serie-1)',
  'serie-2': 'var(--color-dataviz-serie-2)',
  'serie-3': 'var(--color-dataviz-serie-3)',
  'serie-4': 'var(--color-dataviz-serie-4)',
  'serie-5': 'var(--color-dataviz-serie-5)',
  'serie-6': 'var(--color-dataviz-serie-6)',
  'serie-7': 'var(--color-dataviz-serie-7)',
  'serie-8': 'var(--color-dataviz-serie-8)',
};

export const TONE_BACKGROUND_CLASSES: Readonly<Record<BadgeTone, string>> = {
  success: 'bg-[color-mix(in_srgb,var(--color-success)_12%,transparent)]',
  warning: 'bg-[color-mix(in_srgb,var(--color-warning)_12%,transparent)]',
  error: 'bg-[color-mix(in_srgb,var(--color-error)_12%,transparent)]',
  info: 'bg-[color-mix(in_srgb,var(--color-info)_12%,transparent)]',
  confidential: 'bg-[color-mix(in_srgb,var(--color-confidential)_12%,transparent)]',
  candidate: 'bg-[color-mix(in_srgb,var(--color-candidate)_12%,transparent)]',
  neutral: 'bg-[color-mix(in_srgb,var(--color-text-secondary)_12%,transparent)]',
};

/** A row is opaque, because its sticky cells cover the columns that scroll beneath them. */
const FILL_BASES: Record<ColorRuleScope, string> = { row: 'var(--color-surface-core)', cell: 'transparent' };

const EQUIVALENT_OPERATORS: Partial<Record<FilterOperator, FilterOperator>> = { eq: 'is', is: 'eq' };

export function rule_fields(descriptors: readonly FieldDescriptor[]): FieldDescriptor[] {
  return filterable_fields(descriptors).filter((descriptor) => !descriptor.lectureGlobale);
}

export function operators_for_field(descriptor: FieldDescriptor): readonly FilterOperator[] {
  return OPERATORS_BY_TYPE[descriptor.type];
}

/** "is" and "eq" stand in for each other where the type offers only one of them. */
export function adapt_operator_to_field(descriptor: FieldDescriptor, operator: FilterOperator): FilterOperator {
  const allowed = operators_for_field(descriptor);
  const equivalent = EQUIVALENT_OPERATORS[operator];
  return !allowed.includes(operator) && equivalent && allowed.includes(equivalent) ? equivalent : operator;
}

export function color_rule_condition({ fieldKey, op, value }: ColorRule, descriptor: FieldDescriptor): FilterCondition {
  return { id: fieldKey, field: fieldKey, operator: adapt_operator_to_field(descriptor, op), value };
}

export function rule_matches(rule: ColorRule, descriptor: FieldDescriptor, row: Row): boolean {
  const condition = color_rule_condition(rule, descriptor);
  return is_condition_valid([descriptor], condition) && evaluate_condition(row, descriptor, condition);
}

export function color_rule_scope(rule: ColorRule): ColorRuleScope {
  return rule.scope === 'row' ? 'row' : 'cell';
}

/** The first matching rule wins. */
export function match_cell_color_rule(
  rules: readonly ColorRule[] | undefined,
  descriptor: FieldDescriptor,
  row: Row,
): ColorRule | null {
  const matches = (rule: ColorRule) =>
    rule.fieldKey === descriptor.key && color_rule_scope(rule) === 'cell' && rule_matches(rule, descriptor, row);
  return rules?.find(matches) ?? null;
}

export function match_row_color_rule(
  rules: readonly ColorRule[] | undefined,
  descriptors: readonly FieldDescriptor[],
  row: Row,
): ColorRule | null {
  const matches = (rule: ColorRule) => {
    const descriptor = color_rule_scope(rule) === 'row' && find_field(descriptors, rule.fieldKey);
    return descriptor && rule_matches(rule, descriptor, row);
  };
  return rules?.find(matches) ?? null;
}

export function is_custom_color(value: unknown): value is string {
  return is_one_of(COLOR_RULE_SERIES, value) || (typeof value === 'string' && HEX_COLOR_PATTERN.test(value));
}

/** Null for anything but a tone, a series or a hexadecimal colour, so that stored text never reaches a style. */
export function color_token_css(token: string): string | null {
  return HEX_COLOR_PATTERN.test(token) ? token : (own_entry(TOKEN_COLORS, token) ?? null);
}

export function color_rule_token(rule: ColorRule): string {
  return rule.color ?? rule.tone;
}

export function color_rule_css_color(rule: ColorRule): string | null {
  return color_token_css(color_rule_token(rule)) ?? color_token_css(rule.tone);
}

export function color_rule_fill(rule: ColorRule, scope: ColorRuleScope): string | null {
  const color = color_rule_css_color(rule);
  return color && `color-mix(in srgb, ${color} 12%, ${FILL_BASES[scope]})`;
}

export function color_rule_cell_style(rule: ColorRule | null | undefined): ColorRuleCellStyle {
  if (rule?.color) return { tone: null, fill: color_rule_fill(rule, 'cell') };
  return { tone: rule?.tone ?? null, fill: null };
}

export function tone_background_class(tone: string | null | undefined): string | undefined {
  return own_entry(TONE_BACKGROUND_CLASSES, tone ?? '');
}

/** The rule that a user starts from; null for a type that cannot be filtered. */
export function default_color_rule(descriptor: FieldDescriptor): ColorRule | null {
  const [op] = operators_for_field(descriptor);
  if (!op) return null;
  const empty = empty_operand_for(descriptor, op);
  const first = descriptor.enumValues?.[0]?.value;
  const rule = { fieldKey: descriptor.key, op, tone: 'warning', scope: 'cell' } as const;
  if (first !== undefined) return { ...rule, value: Array.isArray(empty) ? [first] : first };
  return { ...rule, value: descriptor.type === 'number' ? 0 : empty };
}
