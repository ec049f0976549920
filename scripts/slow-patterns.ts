// Finds the regular expressions whose time grows with a power of the text's length: one long text would hold up the back
// end for every firm, or freeze the page. A comment above its line accepts one, and says what keeps the time short:
// `// bounded: the name of a file, 255 characters at most`.
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { Worker } from 'node:worker_threads';
import { parseSync, Visitor } from 'rolldown/utils';
import metadata from '../package.json' with { type: 'json' };

const ROOT = fileURLToPath(new URL('..', import.meta.url));
const JUDGE = new URL('./pattern-judge.mjs', import.meta.url);
const CACHE = join(ROOT, 'node_modules', '.cache', 'patterns.json');
const FOLDERS = ['backend', 'contract', 'renderer', 'main', 'bridge'];
/** The platform's vocabulary has patterns for the values of fields. */
const IN_VOCABULARY = /"regex": ("(?:[^"\\]|\\.)*")/g;
const COMMENT = /^[ \t]*\/\/ bounded: \S.*\n(?:[ \t]*\/\/.*\n)*/gm;
/** An escape, a class, a count, or any other sign of a pattern. */
const SIGNS = /\\(?:[pPuk][{<][^}>]*[}>]|[\s\S])|\[(?:\\[\s\S]|[^\]\\])*\]|\{(\d+)(,?)(\d*)\}|[\s\S]/g;
/** Each takes seconds to get up to speed. */
const THREADS_MAX = 4;

export type Source = { path: string; text: string };
type Pattern = { source: string; flags: string };
type Place = { path: string; line: number; pattern?: Pattern };

/** The sources of the application, without tests. */
function application_sources(): Source[] {
  return FOLDERS.flatMap((folder) =>
    readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' })
      .map((name) => `${folder}/${name.replaceAll('\\', '/')}`)
      .filter((path) => /(?<!\.test|\.d)\.tsx?$|\/seed\/[^/]+\.json$/.test(path))
      .map((path) => ({ path, text: readFileSync(join(ROOT, path), 'utf8') })),
  );
}

/**
 * One line for each pattern that is slow or can't be read, and for each comment that accepts none. `known` holds what has
 * been judged before.
 */
export async function slow_patterns(sources: Source[], known = new Map<string, string>()): Promise<string[]> {
  const places = await find_patterns(sources);
  await judge(
    places.flatMap(({ pattern }) => (pattern ? slow_parts(pattern).parts : [])),
    known,
  );
  const faults = places.flatMap(({ path, line, pattern }) => {
    if (!pattern) return [{ path, line, text: 'builds its pattern only when it is used, so that it can’t be judged' }];
    const { parts, looks_far_back } = slow_parts(pattern);
    const verdict = parts.map((part) => known.get(key_of(part))).find(Boolean);
    const fault = verdict ?? (looks_far_back && 'looks back without limit, from every place');
    return fault ? [{ path, line, text: `${key_of(pattern)} ${fault}` }] : [];
  });
  const accepted = sources.flatMap(({ path, text }) =>
    Array.from(text.matchAll(COMMENT), ({ index, 0: comment }) => ({
      path,
      line: line_at(text, index + comment.length),
    })),
  );
  const is_at = (one: Place) => (other: Place) => one.path === other.path && one.line === other.line;
  return [
    ...faults.filter((fault) => !accepted.some(is_at(fault))),
    ...accepted
      .filter((comment) => !faults.some(is_at(comment)))
      .map((comment) => ({ ...comment, text: 'The comment “bounded” above accepts no slow pattern' })),
  ].map(({ path, line, text }) => `${path}:${line} ${text}`);
}

const key_of = ({ source, flags }: Pattern) => `/${source}/${flags}`;
const line_at = (text: string, index: number) => text.slice(0, index).split('\n').length;

async function find_patterns(sources: Source[]): Promise<Place[]> {
  const found: Place[] = [];
  const calls: Place[] = [];
  for (const { path, text } of sources) {
    const place = ({ start }: { start: number }) => ({ path, line: line_at(text, start) });
    if (path.endsWith('.json')) {
      for (const { index, 1: value = '' } of text.matchAll(IN_VOCABULARY))
        found.push({ ...place({ start: index }), pattern: { source: JSON.parse(value), flags: '' } });
      continue;
    }
    const note_call = (node: { callee: unknown; start: number }) => {
      if (Object(node.callee).name === 'RegExp') calls.push(place(node));
    };
    new Visitor({
      Literal: (node) => {
        if ('regex' in node)
          found.push({ ...place(node), pattern: { source: node.regex.pattern, flags: node.regex.flags } });
      },
      NewExpression: note_call,
      CallExpression: note_call,
    }).visit(parseSync(path, text).program);
  }
  const built = await built_patterns([...new Set(calls.map(({ path }) => path))]);
  for (const call of calls) {
    const patterns = built.filter(({ caller }) => caller.includes(`/${call.path}:${call.line}:`));
    found.push(...(patterns.length > 0 ? patterns.map((pattern) => ({ ...call, pattern })) : [call]));
  }
  return found;
}

/** The patterns that files build from texts while they are loaded, each with the line of the stack that called for it. */
async function built_patterns(paths: string[]): Promise<(Pattern & { caller: string })[]> {
  const built: (Pattern & { caller: string })[] = [];
  const original = globalThis.RegExp;
  globalThis.RegExp = new Proxy(original, {
    construct(target, values, caller) {
      const pattern: RegExp = Reflect.construct(target, values, caller);
      const { source, flags } = pattern;
      built.push({ source, flags, caller: new Error().stack?.split('\n')[2] ?? '' });
      return pattern;
    },
  });
  // What doesn't load here, for want of the page's settings, stays unread.
  for (const path of paths) await import(pathToFileURL(join(ROOT, path)).href).catch(() => undefined);
  globalThis.RegExp = original;
  return built;
}

/**
 * The parts of a pattern that can be slow. What it chooses from is searched for one after the other, and is therefore
 * judged one by one. A count is cut to two, which only multiplies the time: the judge is then quick, and exact.
 */
function slow_parts({ source, flags }: Pattern): { parts: Pattern[]; looks_far_back: boolean } {
  const parts = [{ source: '', flags, repeats: false }];
  let looks_far_back = false;
  let depth = 0;
  let looking_from = 0;
  for (const { index, 0: sign, 1: least, 2: comma, 3: most } of source.matchAll(SIGNS)) {
    if (sign === '(') {
      depth += 1;
      if (looking_from === 0 && /^\(\?<[=!]/.test(source.slice(index, index + 4))) looking_from = depth;
    } else if (sign === ')') {
      if (depth === looking_from) looking_from = 0;
      depth -= 1;
    }
    const last = parts.at(-1);
    if (!last || (sign === '|' && depth === 0)) {
      parts.push({ source: '', flags, repeats: false });
      continue;
    }
    last.source += least === undefined ? sign : short_count(Number(least), comma, most);
    if (sign === '*' || sign === '+' || (comma && !most)) {
      last.repeats = true;
      looks_far_back ||= looking_from > 0;
    }
  }
  // A reference to a group counts the groups of the whole pattern.
  const has_reference = /\\[1-9]/.test(source);
  return { parts: has_reference ? [{ source, flags }] : parts.filter(({ repeats }) => repeats), looks_far_back };
}

function short_count(least: number, comma = '', most = ''): string {
  if (!most) return `{${Math.min(least, 2)}${comma}}`;
  return `{${Math.min(least, Number(most) > least ? 1 : 2)},${Math.min(Number(most), 2)}}`;
}

/** Adds to `known` what makes each pattern slow, or an empty text. */
async function judge(patterns: Pattern[], known: Map<string, string>): Promise<void> {
  const waiting = [...new Map(patterns.map((pattern) => [key_of(pattern), pattern]))]
    .filter(([key]) => !known.has(key))
    // The longest take the most time, and come first.
    .sort(([one], [other]) => one.length - other.length);
  async function work(): Promise<void> {
    const thread = new Worker(JUDGE, { env: { ...process.env, RECHECK_SYNC_BACKEND: 'pure' } });
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      const [key, pattern] = next;
      thread.postMessage(pattern);
      const [verdict] = await once(thread, 'message').catch((cause) => {
        throw new Error(`${key} can’t be judged`, { cause });
      });
      known.set(key, verdict);
    }
    await thread.terminate();
  }
  await Promise.all(Array.from({ length: Math.min(availableParallelism(), THREADS_MAX, waiting.length) }, work));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const judged_by = `${metadata.devDependencies.recheck} ${readFileSync(JUDGE, 'utf8')}`;
  const known = read_cache(judged_by);
  const faults = await slow_patterns(application_sources(), known);
  mkdirSync(dirname(CACHE), { recursive: true });
  // What took too long is tried again: the machine may have been busy.
  const judged = [...known].filter(([, verdict]) => !verdict.startsWith('can’t be judged'));
  writeFileSync(CACHE, JSON.stringify({ judged_by, known: judged }));
  for (const fault of faults) console.log(fault);
  process.exitCode = faults.length === 0 ? 0 : 1;
}

function read_cache(judged_by: string): Map<string, string> {
  try {
    const cache = JSON.parse(readFileSync(CACHE, 'utf8'));
    return new Map(cache.judged_by === judged_by ? cache.known : []);
  } catch {
    return new Map(); // The first time, or written to at this moment.
  }
}
