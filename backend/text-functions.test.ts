/*
 * Reads the back end's own source text to check where document texts are handled, without running
 * those modules. The first test follows imports from the on-demand readers and from `start.ts`,
 * and compares the functions imported across that border with a list in the README. The second
 * searches the sources for signs of held text and compares the matches with `HOLDERS`. Both work
 * in two directions, so an outdated entry fails just as a missing one does.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const BACKEND = fileURLToPath(new URL('.', import.meta.url));
const source_of = (module: string) => readFileSync(join(BACKEND, module), 'utf8');

/** The functions and values that a module imports from others of the back end. */
function imports_of(module: string): { module: string; names: string[] }[] {
  // Matches named imports with a relative path, even over several lines, since `[^}]*` accepts
  // line breaks. `import type`, packages and on-demand `import()` don't match and so aren't
  // followed.
  const statements = source_of(module).matchAll(/^import (?!type)\{([^}]*)\} from '(\.[^']+)';$/gm);
  // In `storage/storage-route.ts`, the path `../database/sha256.ts` becomes `database/sha256.ts`;
  // the extra `..` takes away the importer's file name. Names marked `type` are skipped, and an
  // import left without names is dropped.
  return Array.from(statements, ([, names = '', path = '']) => ({
    module: relative(BACKEND, join(BACKEND, module, '..', path)).replaceAll('\\', '/'),
    names: names.split(',').flatMap((name) => /^\s*(?!type )(\w+)/.exec(name)?.[1] ?? []),
  })).filter(({ names }) => names.length > 0);
}

/**
 * The result includes the starting modules. `found` is shared by the whole recursion and filled
 * before a module's imports are followed, so modules that import each other don't make it loop
 * forever.
 */
function reachable_from(modules: string[], found = new Set<string>()): Set<string> {
  for (const module of modules) {
    if (found.has(module)) continue;
    found.add(module);
    const imported = imports_of(module).map((one) => one.module);
    reachable_from(imported, found);
  }
  return found;
}

/** The modules that a table loads on demand. */
const loaded_by = (folder: string, table: string) =>
  Array.from(source_of(folder + table).matchAll(/import\('\.\/(.+?)'\)/g), ([, path]) => folder + path);

const README = source_of('README.md');
/**
 * Takes the names between backticks in the first cell of README table rows that begin with a
 * backtick; a header in plain words adds nothing.
 */
const ALLOWED = new Set(
  Array.from(README.matchAll(/^\| (`.+?) \|/gm)).flatMap(([, cell = '']) => cell.match(/(?<=`)\w+(?=`)/g) ?? []),
);

test('the process that answers calls no function of the reader processes but those that the README allows', () => {
  const on_texts = reachable_from([
    ...loaded_by('processing/', 'text-jobs.ts'),
    ...loaded_by('processing/extract/', 'readers.ts'),
    'processing/near-text.ts',
  ]);
  // A module that both sides reach counts as the readers' own, so it isn't checked as an importer
  // here.
  const here = [...reachable_from(['start.ts'])].filter(
    (module) => !on_texts.has(module) && !module.startsWith('processing/extract/'),
  );
  // An import counts as a call. Names that start with a capital, such as constants and classes,
  // are left out, as are imports from outside `processing/`.
  const called = here.flatMap((importer) =>
    imports_of(importer)
      .filter(({ module }) => on_texts.has(module) && module.startsWith('processing/'))
      .flatMap(({ names }) => names.filter((name) => /^[a-z]/.test(name)).map((name) => ({ name, importer }))),
  );
  expect(called.filter(({ name }) => !ALLOWED.has(name))).toEqual([]);
  expect([...ALLOWED].filter((name) => !called.some((call) => call.name === name))).toEqual([]);
});

/**
 * Where the answering process holds a document's text or an answer from outside, and what for. Whatever is computed on them
 * there goes through `work_on_text`, or through so little at a time that nobody waits.
 */
const HOLDERS: Record<string, string> = {
  'functions/documents-read/comparison.ts': 'shows the first 2,000 characters',
  'functions/documents-read/document-record.ts': 'passes it on',
  'functions/documents-read/document-view.ts': 'passes it on',
  'functions/entites-opendata/public-source.ts': 'takes 2 MB at most',
  'functions/ingest-document/duplicates.ts': 'compares the beginning',
  'functions/ingest-document/new-version.ts': 'stores and hashes it',
  'functions/ingest-document/redetect-date.ts': 'has its date found',
  'functions/ingest-document/source.ts': 'stores and hashes it',
  'functions/seo-intentions/coverage.ts': 'has its opening read',
  'functions/seo-publish/posts.ts': 'looks for a marker, and passes it on',
  'functions/seo-site-refresh/site-articles.ts': 'stores it, and tells its language by the beginning',
  'processing/document-text.ts': 'stores and hashes it',
  'processing/run/hash.ts': 'stores it',
  'processing/run/run-ends.ts': 'gives it to the run, which keeps it from its processes',
  'processing/seo/briefs.ts': 'copies it',
  'processing/seo/intentions.ts': 'gives it to the publication, which has it rendered and reviewed',
  'processing/seo/published-posts.ts': 'passes lists and texts on',
  'processing/seo/rin-audit.ts': 'has its claims found',
  'processing/seo/search-console.ts': 'passes rows on, a few hundred at a time',
  'processing/seo/wordpress.ts': 'checks its form',
  'providers/provider-request.ts': 'passes it on; `chat.ts` cuts a text that is too long',
  'storage/s3.ts': 'passes a file on',
};

test('every module that holds a document’s text or an answer from outside is known', () => {
  const modules = readdirSync(BACKEND, { recursive: true, encoding: 'utf8' })
    .map((module) => module.replaceAll('\\', '/'))
    .filter((module) => /(?<!\.test)\.ts$/.test(module) && !/^(?:demo|isolation)\//.test(module));
  // A column name followed by ` is ` or ` ~` doesn't count as holding the text, nor does the
  // declaration of a fetching function, only its calls.
  const holders = modules.filter((module) =>
    /\bcontent_(?:markdown|raw)\b(?! is | ~)|await extract_text\(|(?<!function )\b(?:outgoing_fetch|call_wordpress)\(/.test(
      source_of(module),
    ),
  );
  expect(holders.sort()).toEqual(Object.keys(HOLDERS).sort());
});
