/*
 * Bundles the declaration and contract modules into one entry, then reports how long that entry
 * takes to import in a new Node process and in a page. The bundle is built once, before the
 * subjects are returned, so both sides load the same files. The entry keeps its own clock and
 * leaves the result in `globalThis.loaded_in`, from where each side fetches it.
 */
import { spawnSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { Page } from 'playwright-core';
import { rolldown } from 'rolldown';
import type { Subject } from './measure.ts';

const ROOT = fileURLToPath(new URL('../../', import.meta.url));

/** The schema library comes first and isn't counted: both sides have loaded it by then. */
const TIMED_ENTRY = `
  await import('zod');
  const start = performance.now();
  await import('./declarations.ts');
  globalThis.loaded_in = performance.now() - start;`;

/** Everything that the modules declare and every contract, built as the page is. */
async function build_declarations(folder: string): Promise<void> {
  // Names are relative to each folder, so `runtime` is left out at its top level only.
  const files = ['contract', 'renderer/manifest'].flatMap((room) =>
    readdirSync(join(ROOT, room), { recursive: true, encoding: 'utf8' })
      .filter((name) => /(?<!\.test)\.ts$/.test(name) && !name.startsWith('runtime'))
      .map((name) => join(ROOT, room, name)),
  );
  writeFileSync(join(folder, 'declarations.ts'), files.map((file) => `import ${JSON.stringify(file)};`).join('\n'));
  writeFileSync(join(folder, 'entry.ts'), TIMED_ENTRY);
  // The entry uses nothing of what it imports; with tree shaking on, declarations could be dropped
  // and the figure would shrink.
  const build = await rolldown({
    input: join(folder, 'entry.ts'),
    resolve: { modules: [join(ROOT, 'node_modules')] },
    treeshake: false,
  });
  // Fixed names without a hash let `loading_subjects` find the entry.
  await build.write({ dir: folder, entryFileNames: 'entry.mjs', chunkFileNames: '[name].mjs', minify: true });
}

export async function loading_subjects(page: Page, folder: string): Promise<Subject[]> {
  await build_declarations(folder);
  const entry = pathToFileURL(join(folder, 'entry.mjs')).href;
  return [
    {
      name: 'declarations and contracts loaded in the back end',
      unit: 'ms',
      measure: () => {
        const script = `await import(${JSON.stringify(entry)}); console.log(globalThis.loaded_in)`;
        const options = ['--input-type=module', '-e', script];
        // A new process has an empty module cache. Its own start isn't counted, as the clock runs
        // inside the script.
        const { stdout, stderr } = spawnSync(process.execPath, options, { encoding: 'utf8' });
        if (stderr) throw new Error(stderr);
        return Number(stdout);
      },
    },
    {
      name: 'declarations and contracts loaded in the page',
      unit: 'ms',
      measure: async () => {
        // Chunks import one another by relative path, so the last segment of the URL is enough to
        // find each in `folder`.
        await page.route('**/declarations/*', (route) => {
          const name = new URL(route.request().url()).pathname.split('/').at(-1) ?? '';
          return route.fulfill({ body: readFileSync(join(folder, name)), contentType: 'text/javascript' });
        });
        return page.evaluate(async () => {
          await import(new URL('/declarations/entry.mjs', location.href).href);
          return Number(Reflect.get(globalThis, 'loaded_in'));
        });
      },
    },
  ];
}
