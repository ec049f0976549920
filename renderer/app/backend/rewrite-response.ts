import {
  rules_for_surface,
  type VocabularyMaps,
  type VocabularyRule,
  type VocabularySpace,
} from './vocabulary-rules.ts';

export type MapName = 'to_server' | 'to_build';

/** What one rule needs to translate the identifiers that it reaches. */
export type RewriteContext = Pick<VocabularyRule, 'space' | 'prefix' | 'when'> & {
  maps: VocabularyMaps;
  map_name: MapName;
};

type JsonObject = Record<string, unknown>;

/** Deepest nesting of children and of logic groups that is rewritten. */
export const LOGIC_GROUP_MAX_DEPTH = 16;

/** Translates a response to this build's identifiers. Returns the same value if nothing changes. */
export function rewrite_response(surface: string, answer: unknown, maps: VocabularyMaps): unknown {
  return rewrite_body(surface, answer, rules_for_surface(surface, 'response', maps), maps, 'to_build');
}

export function rewrite_body(
  surface: string,
  body: unknown,
  rules: readonly VocabularyRule[],
  maps: VocabularyMaps,
  map_name: MapName,
): unknown {
  const is_table = surface.startsWith('rest:');
  return rules.reduce(
    (value, { path, ...rule }) => (path ? rewrite_path(value, path, { ...rule, maps, map_name }, is_table) : value),
    body,
  );
}

/** With `per_row`, a list is a list of rows and the path starts at each of them. */
export function rewrite_path(
  value: unknown,
  path: readonly string[],
  context: RewriteContext,
  per_row = false,
): unknown {
  if (per_row && Array.isArray(value)) return map_kept(value, (row) => walk(row, path, 0, context));
  return walk(value, path, 0, context);
}

/** The translation of a text, or the text itself. */
export function translate_identifier(
  space: VocabularySpace,
  maps: VocabularyMaps,
  map_name: MapName,
  prefix: string | undefined,
  text: string,
): string {
  const map = maps[space]?.[map_name];
  if (!map || (prefix && !text.startsWith(prefix))) return text;
  const translation = map.get(prefix ? text.slice(prefix.length) : text);
  return translation === undefined ? text : (prefix ?? '') + translation;
}

/** The object with its keys translated; a key whose translation is there already keeps its name. */
export function rename_object_keys({ space, maps, map_name, prefix }: RewriteContext, object: JsonObject): JsonObject {
  let is_changed = false;
  const entries = Object.entries(object).map(([key, value]): [string, unknown] => {
    const translation = translate_identifier(space, maps, map_name, prefix, key);
    if (translation === key) return [key, value];
    if (Object.hasOwn(object, translation)) {
      console.error(
        `vocabulary: collision de clé « ${key} » → « ${translation} » dans l'espace ${space} — la clé existante est conservée.`,
      );
      return [key, value];
    }
    is_changed = true;
    return [translation, value];
  });
  return is_changed ? Object.fromEntries(entries) : object;
}

function walk(value: unknown, path: readonly string[], index: number, context: RewriteContext, depth = 0): unknown {
  const segment = path[index];
  if (segment === undefined) return value;
  if (segment === '{}') return is_object(value) ? rename_object_keys(context, value) : value;

  const is_last = index === path.length - 1;
  const step = (item: unknown, holder: unknown) =>
    is_last ? translate_leaf(item, holder, context) : walk(item, path, index + 1, context);
  if (segment === '[]') return Array.isArray(value) ? map_kept(value, (item) => step(item, item)) : value;

  if (!is_object(value)) return value;
  const name = segment.replace(/(?:\[\]|\*)$/, '');
  if (!Object.hasOwn(value, name)) return value;
  const member = value[name];
  if (segment === name) return with_member(value, name, step(member, value));
  if (!Array.isArray(member)) return value;
  if (segment.endsWith('[]')) {
    return with_member(
      value,
      name,
      map_kept(member, (item) => step(item, item)),
    );
  }
  if (depth >= LOGIC_GROUP_MAX_DEPTH) return value;
  const rewrite_child = (item: unknown) => walk(walk(item, path, index + 1, context), path, index, context, depth + 1);
  return with_member(value, name, map_kept(member, rewrite_child));
}

function translate_leaf(value: unknown, holder: unknown, context: RewriteContext): unknown {
  if (typeof value !== 'string') return value;
  const { space, maps, map_name, prefix, when } = context;
  if (when) {
    const condition = is_object(holder) ? holder[when.field] : undefined;
    if (typeof condition !== 'string' || !when.equals_any.includes(condition)) return value;
  }
  return translate_identifier(space, maps, map_name, prefix, value);
}

/** A copy with one member replaced. `fromEntries` keeps a member named like a built-in property an ordinary one. */
function with_member(object: JsonObject, name: string, value: unknown): JsonObject {
  if (object[name] === value) return object;
  return Object.fromEntries(Object.entries(object).map(([key, kept]) => [key, key === name ? value : kept]));
}

/** The same list when no element changed. */
function map_kept(list: readonly unknown[], rewrite: (item: unknown) => unknown): readonly unknown[] {
  let copy: unknown[] | undefined;
  for (const [index, item] of list.entries()) {
    const rewritten = rewrite(item);
    if (rewritten === item) continue;
    copy ??= [...list];
    copy[index] = rewritten;
  }
  return copy ?? list;
}

function is_object(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
