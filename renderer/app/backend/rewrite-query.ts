/*
 * Rewrites the query string of a table request so that filters, JSON keys and logic groups use the
 * server's identifiers. Each parameter is decoded, passed through the rules, and encoded again
 * only if it changed. Column filters go to the filter rewriter, while `select`, `order` and JSON
 * references have their first key translated. Logic groups are walked recursively down to single
 * conditions, which use the same two translations. A set of logged messages is passed along the
 * groups of one query, so a repeated problem is logged once.
 */
import {
  bracketed_operand,
  is_operator_token,
  parse_filter_value,
  rewrite_filter_value,
  split_top_level,
  TRANSLATABLE_OPERATORS,
} from './rewrite-filter.ts';
import { LOGIC_GROUP_MAX_DEPTH, translate_identifier } from './rewrite-response.ts';
import type { VocabularyMaps, VocabularyRule, VocabularySpace } from './vocabulary-rules.ts';

/**
 * The lookahead keeps a cast such as `name::text` from being taken for an alias.
 */
const ALIAS = /^(\w+):(?!:)/;
/**
 * Captures the column, the arrow, the first key and the rest. The rest holds deeper keys and a
 * cast, which are copied unchanged.
 */
const SELECTED_KEY = /^(\w+)(->>?)(\w+)((?:->>?\w+)*(?:::\w+)?)$/;
/**
 * Also accepts a dotted ending, such as `.desc`, after the key.
 */
const ORDERED_KEY = /^(\w+)(->>?)(\w+)((?:->>?\w+)*(?:::\w+)?(?:\..*)?)$/;
const NESTED_GROUP = /^((?:not\.)?(?:or|and)=?)(\(.*\))$/s;
const LOGIC_PARAMETERS = ['or', 'and', 'not.or', 'not.and'];

type Parameter = { name: string; value: string };

/** A table's address with the filters, keys and groups of its rules rewritten. Other parameters keep their text. */
export function rewrite_query_string(url: string, rules: readonly VocabularyRule[], maps: VocabularyMaps): string {
  // A missing question mark gives -1 + 1 = 0, so 0 means that there is no query.
  const start = url.indexOf('?') + 1;
  if (start === 0) return url;
  const reported = new Set<string>();
  const parameters = url.slice(start).split('&');
  const rewritten = parameters.map((text) => {
    const [, name = '', value = ''] = /^([^=]*)=?(.*)$/s.exec(text) ?? [];
    const decoded = { name: decode_form(name), value: decode_form(value) };
    const changed = rewrite_parameter(decoded, rules, maps, reported);
    // Returning the original text keeps its encoding; encoding it again could spell the same value
    // differently.
    if (changed.name === decoded.name && changed.value === decoded.value) return text;
    return new URLSearchParams([[changed.name, changed.value]]).toString();
  });
  const is_same = rewritten.every((text, index) => text === parameters[index]);
  return is_same ? url : url.slice(0, start) + rewritten.join('&');
}

function rewrite_parameter(
  parameter: Parameter,
  rules: readonly VocabularyRule[],
  maps: VocabularyMaps,
  reported: Set<string>,
): Parameter {
  let { name, value } = parameter;
  for (const rule of rules) {
    if (rule.filter !== undefined && rule.filter === name) value = rewrite_filter_value(value, rule, maps);
    if (rule.json_keys === undefined) continue;
    if (name === 'select') value = rewrite_select(value, rule.json_keys, rule.space, maps);
    else if (name === 'order') value = rewrite_order(value, rule.json_keys, rule.space, maps);
    else name = rewrite_json_path(name, rule.json_keys, rule.space, maps);
  }
  // Groups get all rules in one pass, after the loop, because each of their conditions selects its
  // own rules.
  if (LOGIC_PARAMETERS.includes(parameter.name)) value = rewrite_logic_group(value, rules, maps, reported);
  return { name, value };
}

/** A translated key is aliased to its former name, so that the response has the name that was asked for. */
export function rewrite_select(list: string, column: string, space: VocabularySpace, maps: VocabularyMaps): string {
  // Commas inside the parentheses of an embedded selection must not split the list.
  return split_top_level(list, ',')
    .map((item) => {
      const alias = ALIAS.exec(item)?.[0] ?? '';
      const selected = item.slice(alias.length);
      const open = selected.indexOf('(');
      // An embedded selection: its inner list is rewritten by the same rules, and its alias and
      // name are kept.
      if (open !== -1 && selected.endsWith(')')) {
        const inner = rewrite_select(selected.slice(open + 1, -1), column, space, maps);
        return `${alias}${selected.slice(0, open)}(${inner})`;
      }
      const [, name, arrow, key = '', rest] = SELECTED_KEY.exec(selected) ?? [];
      if (name !== column) return item;
      const translation = translate_json_key(space, maps, key);
      // If `a` translates to `b`, `payload->>a` becomes `a:payload->>b`. An alias given by the
      // caller wins: `x:payload->>a` becomes `x:payload->>b`.
      return translation === key ? item : `${alias || `${key}:`}${name}${arrow}${translation}${rest}`;
    })
    .join(',');
}

export function rewrite_order(list: string, column: string, space: VocabularySpace, maps: VocabularyMaps): string {
  return list
    .split(',')
    .map((item) => {
      const [, name, arrow, key = '', rest] = ORDERED_KEY.exec(item) ?? [];
      // No alias is needed, since ordering adds no name to the response. `payload->>a.desc`
      // becomes `payload->>b.desc`.
      return name === column ? `${name}${arrow}${translate_json_key(space, maps, key)}${rest}` : item;
    })
    .join(',');
}

/** The first key of a reference such as `payload->>key`. */
export function rewrite_json_path(
  reference: string,
  column: string,
  space: VocabularySpace,
  maps: VocabularyMaps,
): string {
  // The longer arrow is tried first; with `->` first, the key of `payload->>a` would be read as
  // `>a`.
  const start = [`${column}->>`, `${column}->`].find((candidate) => reference.startsWith(candidate));
  if (!start) return reference;
  // In `payload->a->>b` the pieces are `a` and `>b`, so joining them with `->` restores the second
  // arrow exactly.
  const [key = '', ...rest] = reference.slice(start.length).split('->');
  return start + [translate_json_key(space, maps, key), ...rest].join('->');
}

export function translate_json_key(space: VocabularySpace, maps: VocabularyMaps, key: string): string {
  const translation = translate_identifier(space, maps, 'to_server', undefined, key);
  // Only word characters can stand unquoted in the paths matched here. Any other translation is
  // logged and the former key kept.
  if (translation === key || /^\w+$/.test(translation)) return translation;
  console.error(`vocabulary: clé jsonb non traduisible dans un chemin d'URL (espace ${space}).`);
  return key;
}

/** A group of conditions, `(a.eq.1,and(…))`. `reported` holds the messages already logged for this query. */
export function rewrite_logic_group(
  group: string,
  rules: readonly VocabularyRule[],
  maps: VocabularyMaps,
  reported: Set<string>,
  depth = 0,
): string {
  if (!group.startsWith('(') || !group.endsWith(')')) return group;
  // The outermost group has depth 0, so depths 0 to 15 are translated and a group at depth 16
  // keeps its text.
  if (depth >= LOGIC_GROUP_MAX_DEPTH) {
    report_once(reported, `groupe logique imbriqué au-delà de ${LOGIC_GROUP_MAX_DEPTH} niveaux, non traduit.`);
    return group;
  }
  const elements = split_top_level(group.slice(1, -1), ',').map((element) => {
    // For `not.and(a.eq.1,b.eq.2)` the head is `not.and` and the nested part is the parenthesised
    // list, which goes through this function again.
    const [, head, nested] = NESTED_GROUP.exec(element) ?? [];
    return nested === undefined
      ? rewrite_condition(element, rules, maps, reported)
      : head + rewrite_logic_group(nested, rules, maps, reported, depth + 1);
  });
  return `(${elements.join(',')})`;
}

/** One condition of a group: column, operator and operand joined by dots. */
function rewrite_condition(
  element: string,
  rules: readonly VocabularyRule[],
  maps: VocabularyMaps,
  reported: Set<string>,
): string {
  const condition = split_condition(element);
  // Matches on the raw text, because an element that can't be split must still find its rules in
  // order to be reported.
  const applicable = rules.filter(({ filter, json_keys }) =>
    json_keys === undefined
      ? element === filter || element.startsWith(`${filter}.`)
      : element.startsWith(`${json_keys}->`) || condition?.name === json_keys,
  );
  const report = ({ surface, filter, json_keys }: VocabularyRule, reason: string) =>
    report_once(reported, `${reason} sur ${surface}, colonne ${filter ?? json_keys}.`);

  // Without an operator there is nothing to translate; each matching rule logs the column, and the
  // element stays unchanged.
  if (!condition) {
    for (const rule of applicable) report(rule, 'élément de groupe non analysable');
    return element;
  }
  let { name, value } = condition;
  for (const rule of applicable) {
    if (rule.json_keys !== undefined) {
      name = rewrite_json_path(name, rule.json_keys, rule.space, maps);
      continue;
    }
    // The prefix test above also lets `status.x.eq.1` through for a rule on `status`. Its name is
    // `status.x`, so it is reported and not rewritten.
    const obstacle = rule.filter === name ? condition_obstacle(value) : 'élément de groupe non analysable';
    if (obstacle) report(rule, obstacle);
    else value = rewrite_filter_value(value, rule, maps);
  }
  return applicable.length === 0 ? element : `${name}.${value}`;
}

/** The column may itself contain dots; the value starts at the first operator after it. */
function split_condition(element: string): Parameter | undefined {
  const parts = element.split('.');
  // The first part is always taken as the column, even if it is spelled like an operator:
  // `eq.eq.1` gives column `eq` and value `eq.1`. A `not` starts the value only if an operator
  // follows it.
  const start = parts.findIndex((part, index) => {
    const operator = part === 'not' ? (parts[index + 1] ?? '') : part;
    return index > 0 && is_operator_token(operator);
  });
  return start === -1 ? undefined : { name: parts.slice(0, start).join('.'), value: parts.slice(start).join('.') };
}

/** Why a condition can't be translated; `is` compares with no identifier, so it needs nothing. */
function condition_obstacle(text: string): string | undefined {
  const value = parse_filter_value(text);
  if (!value) return 'élément de groupe non analysable';
  if (value.operator === 'is' && !value.has_modifier) return undefined;
  if (value.has_modifier || !TRANSLATABLE_OPERATORS.includes(value.operator)) return 'opérateur non traduit';
  return bracketed_operand(value) === undefined ? 'opérande mal formée' : undefined;
}

/**
 * The whole message is the key, so the same problem on another column is still logged.
 */
function report_once(reported: Set<string>, message: string): void {
  if (reported.has(message)) return;
  reported.add(message);
  console.error(`vocabulary: ${message}`);
}

function decode_form(text: string): string {
  try {
    // Plus signs become spaces before decoding; afterwards, an encoded `%2B` would be lost as a
    // space too.
    return decodeURIComponent(text.replaceAll('+', ' '));
  } catch {
    // A malformed percent sequence makes the decoder throw; the raw text is then used.
    return text;
  }
}
