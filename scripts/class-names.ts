// Finds the class names of the page that produce no style: Tailwind ignores a mistyped name or token without a word.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { __unstable__loadDesignSystem } from '@tailwindcss/node';
import { parseSync, Visitor } from 'rolldown/utils';

const PAGE = fileURLToPath(new URL('../renderer/', import.meta.url));
/** Names of props, variables and functions whose values are class lists. */
const HOLDS_CLASSES = /^(className|classes|clsx)$|ClassName$|_(classes|CLASSES)$/;
/** Markers for variants, which have no style of their own. */
const MARKER = /^(group|peer)(\/[\w-]+)?$/;
/** Custom properties that libraries set. */
const FOREIGN_PROPERTY = /^--(radix|cmdk|tw)-/;

export type Source = { path: string; text: string };
type ClassList = { text: string; start: number };

/** The stylesheets and scripts of the page, without tests and catalogs. */
export function page_sources(): Source[] {
  return readdirSync(PAGE, { recursive: true, encoding: 'utf8' })
    .map((name) => name.replaceAll('\\', '/'))
    .filter((name) => /(?<!\.test)\.(tsx?|css)$/.test(name) && !/^i18n\/(fr|en)\//.test(name))
    .map((name) => ({ path: `renderer/${name}`, text: readFileSync(join(PAGE, name), 'utf8') }));
}

/** One line for each class name that neither a utility nor a stylesheet defines, or that reads an undefined token. */
export async function unknown_class_names(sources: Source[]): Promise<string[]> {
  const base = join(PAGE, 'ui');
  const design = await __unstable__loadDesignSystem(readFileSync(join(base, 'tokens.css'), 'utf8'), { base });
  const stylesheets = sources.filter(({ path }) => path.endsWith('.css'));
  const own_classes = matches(stylesheets, /\.([a-zA-Z][\w-]*)/g);
  // Declared in a stylesheet or a class (`--name:`), or set from a script (`'--name'`).
  const properties = matches(sources, /(--[\w-]+)(?=[:'])/g);

  const is_token = (name: string) =>
    properties.has(name) || FOREIGN_PROPERTY.test(name) || design.theme.get([name as never]) !== null;
  function fault_of(name: string): string | undefined {
    if (MARKER.test(name) || own_classes.has(name)) return undefined;
    if (design.candidatesToCss([name])[0] === null) return `unknown class "${name}"`;
    const token = name.match(/(?<=\()--[\w-]+(?=\))/g)?.find((property) => !is_token(property));
    return token && `unknown token ${token} in "${name}"`;
  }

  return sources
    .filter((source) => !stylesheets.includes(source))
    .flatMap((source) =>
      class_lists(source).flatMap(({ text, start }) =>
        (text.match(/\S+/g) ?? []).flatMap((name) => {
          const fault = fault_of(name);
          return fault ? [`${source.path}:${source.text.slice(0, start).split('\n').length} ${fault}`] : [];
        }),
      ),
    );
}

function matches(sources: Source[], pattern: RegExp): Set<string | undefined> {
  return new Set(sources.flatMap(({ text }) => [...text.matchAll(pattern)].map((match) => match[1])));
}

function class_lists({ path, text }: Source): ClassList[] {
  if (!/class|clsx/i.test(text)) return [];
  const found = new Map<number, ClassList>();
  const collect = (name: unknown, value: unknown) => {
    if (HOLDS_CLASSES.test(Object(name).name ?? '')) for (const list of strings_of(value)) found.set(list.start, list);
  };
  new Visitor({
    JSXAttribute: (node) => collect(node.name, node.value),
    Property: (node) => collect(node.key, node.value),
    VariableDeclarator: (node) => collect(node.id, node.init),
    AssignmentPattern: (node) => collect(node.left, node.right),
    FunctionDeclaration: (node) => collect(node.id, node.body),
    CallExpression: (node) => {
      // Other builders take options, such as `sticky_header_classes('menu')`.
      if (/^(merge_classes|clsx)$/.test(Object(node.callee).name)) collect(node.callee, node.arguments);
    },
  }).visit(parseSync(path, text).program);
  return [...found.values()];
}

/** By kind of syntax node, the children that can become its value. Conditions and keys are no class names. */
const VALUE_CHILDREN: Record<string, string[]> = {
  JSXExpressionContainer: ['expression'],
  ParenthesizedExpression: ['expression'],
  TSAsExpression: ['expression'],
  TSSatisfiesExpression: ['expression'],
  ConditionalExpression: ['consequent', 'alternate'],
  LogicalExpression: ['right'],
  ArrayExpression: ['elements'],
  ObjectExpression: ['properties'],
  Property: ['value'],
  ArrowFunctionExpression: ['body'],
  BlockStatement: ['body'],
  IfStatement: ['consequent', 'alternate'],
  ReturnStatement: ['argument'],
};

function strings_of(value: unknown): ClassList[] {
  if (Array.isArray(value)) return value.flatMap(strings_of);
  const node = Object(value);
  if (node.type === 'Literal') return typeof node.value === 'string' ? [{ text: node.value, start: node.start }] : [];
  if (node.type === 'TemplateLiteral') {
    // A name that is partly computed can't be judged.
    const text = node.quasis.map((quasi: { value: { raw: string } }) => quasi.value.raw).join('\0');
    return [{ text: text.replace(/\S*\0\S*/g, ''), start: node.start }, ...strings_of(node.expressions)];
  }
  return (VALUE_CHILDREN[node.type] ?? []).flatMap((child) => strings_of(node[child]));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const faults = await unknown_class_names(page_sources());
  for (const fault of faults) console.log(fault);
  process.exitCode = faults.length === 0 ? 0 : 1;
}
