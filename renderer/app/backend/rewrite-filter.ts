/*
 * Parses filter values of the form `operator.operand` and rewrites the identifiers in them for the
 * server. A value is parsed, its brackets are removed, its items are split and unquoted, and each
 * item is translated, quoted again and joined. Whatever can't be parsed or translated comes back
 * as the same text, so callers may pass any filter. The parsing and splitting helpers also serve
 * the rewriting of whole query strings.
 */
import { translate_identifier } from './rewrite-response.ts';
import type { VocabularyMaps, VocabularyRule } from './vocabulary-rules.ts';

export const FILTER_OPERATORS: readonly string[] =
  'eq gt gte lt lte neq like ilike match imatch in is isdistinct fts plfts phfts wfts cs cd ov sl sr nxr nxl adj'.split(
    ' ',
  );

/** The brackets around the operand; none for a single value. */
const OPERAND_BRACKETS: Partial<Record<string, readonly [string, string]>> = {
  eq: ['', ''],
  neq: ['', ''],
  in: ['(', ')'],
  cs: ['{', '}'],
  cd: ['{', '}'],
  ov: ['{', '}'],
};
/**
 * Taken from the bracket table, so an operator becomes translatable by getting an entry there.
 */
export const TRANSLATABLE_OPERATORS: readonly string[] = Object.keys(OPERAND_BRACKETS);

export type FilterValue = { is_negated: boolean; operator: string; has_modifier: boolean; operand: string };

const OPERATOR_TOKEN = /^([a-z]+)(\(\w+\))?$/;
/**
 * The operator ends at the first dot, so `not.eq.a.b` gives a negated `eq` with operand `a.b`. The
 * `s` flag lets the operand contain line breaks.
 */
const FILTER_VALUE = /^(not\.)?([a-z]+)(\(\w+\))?\.(.*)$/s;
const NEEDS_QUOTES = /[,.:(){}"\\\s]/;

export function is_operator_token(text: string): boolean {
  return FILTER_OPERATORS.includes(OPERATOR_TOKEN.exec(text)?.[1] ?? '');
}

export function parse_filter_value(text: string): FilterValue | undefined {
  const [, negation, operator = '', modifier, operand = ''] = FILTER_VALUE.exec(text) ?? [];
  if (!FILTER_OPERATORS.includes(operator)) return undefined;
  return { is_negated: negation !== undefined, operator, has_modifier: modifier !== undefined, operand };
}

/** The content of the operator's brackets. */
export function bracketed_operand({ operator, operand }: FilterValue): string | undefined {
  const [open, close] = OPERAND_BRACKETS[operator] ?? ['', ''];
  // For `eq` and `neq` both brackets are empty and the whole operand passes. A list without its
  // brackets gives undefined, and the filter then stays as it is.
  const is_whole = operand.length >= open.length + close.length && operand.startsWith(open) && operand.endsWith(close);
  return is_whole ? operand.slice(open.length, operand.length - close.length) : undefined;
}

/** A filter that matches both the old and the new identifier, so that rows are found during a migration. */
export function rewrite_filter_value(
  text: string,
  { space, prefix }: Pick<VocabularyRule, 'space' | 'prefix'>,
  maps: VocabularyMaps,
): string {
  const value = parse_filter_value(text);
  if (!value || value.has_modifier || !TRANSLATABLE_OPERATORS.includes(value.operator)) return text;
  const inside = bracketed_operand(value);
  if (inside === undefined) return text;

  const { operator, is_negated } = value;
  const is_single = operator === 'eq' || operator === 'neq';
  // A comma in an `eq` operand is part of the value, so only list operands are split.
  const items = (is_single ? [inside] : split_top_level(inside, ',')).map(unquote);
  const translate = (item: string) => translate_identifier(space, maps, 'to_server', prefix, item);
  if (items.every((item) => translate(item.text) === item.text)) return text;

  // `cs` asks for all listed elements, so listing the old and the new identifier would demand both
  // at once. These two operators get the translation alone.
  const replaces = operator === 'cs' || operator === 'cd';
  const rewritten = items.flatMap((item) => {
    const translation = translate(item.text);
    if (replaces) return [quote({ ...item, text: translation })];
    return translation === item.text ? [quote(item)] : [quote(item), quote({ ...item, text: translation })];
  });
  // A single value becomes a list, so `neq` must turn into a negated `in`. If `a` translates to
  // `b`, `neq.a` becomes `not.in.(a,b)`, and `not.neq.a` becomes `in.(a,b)` because the two
  // negations cancel.
  const negation = is_negated !== (operator === 'neq') ? 'not.' : '';
  if (is_single) return `${negation}in.(${rewritten.join(',')})`;
  const [open, close] = OPERAND_BRACKETS[operator] ?? ['', ''];
  return `${negation}${operator}.${open}${rewritten.join(',')}${close}`;
}

/** Splits at separators that are outside quotes and brackets. */
export function split_top_level(text: string, separator: string): string[] {
  const pieces: string[] = [];
  let start = 0;
  let depth = 0;
  let is_quoted = false;
  for (let index = 0; index < text.length; index += 1) {
    const character = text[index] ?? '';
    // Skips an escaped quote or backslash, which would otherwise switch the quoted state.
    if (character === '\\') index += /["\\]/.test(text[index + 1] ?? '') ? 1 : 0;
    else if (character === '"') is_quoted = !is_quoted;
    else if (is_quoted) continue;
    else if (character === '(' || character === '{') depth += 1;
    else if (character === ')' || character === '}') depth = Math.max(0, depth - 1);
    else if (character === separator && depth === 0) {
      pieces.push(text.slice(start, index));
      start = index + 1;
    }
  }
  // The rest after the last separator is always a piece, so an empty text gives one empty piece.
  return [...pieces, text.slice(start)];
}

type FilterItem = { text: string; was_quoted: boolean };

/**
 * Removes only the outer quotes; escapes inside stay, and the lookup sees them.
 */
function unquote(text: string): FilterItem {
  const was_quoted = text.length >= 2 && text.startsWith('"') && text.endsWith('"');
  return { text: was_quoted ? text.slice(1, -1) : text, was_quoted };
}

function quote({ text, was_quoted }: FilterItem): string {
  // The text still has its escapes, so escaping again would double them.
  if (was_quoted) return `"${text}"`;
  return NEEDS_QUOTES.test(text) ? `"${text.replace(/["\\]/g, '\\$&')}"` : text;
}
