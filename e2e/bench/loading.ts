import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { Page } from 'playwright-core';
import { rolldown } from 'rolldown';
import type { Subject } from './measure.ts';

const ROOT = fileURLToPath(new URL('../../', import.meta.url));
/** The schema library apart, which both sides have loaded by then. */
const ENTRY = (files: string[]) => `
  const zod = await import('zod');
  zod.config({ jitless: true });
  const start = performance.now();
  await import(${JSON.stringify(files[0])});
  globalThis.loaded_in = performance.now() - start;`;

/** Everything that the modules declare and every contract, as one script and the time that running it takes. */
async function bundle_declarations(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'zelu-bench-'));
  const all = join(folder, 'declarations.ts');
  const files = ['contract', 'renderer/manifest'].flatMap((room) =>
    readdirSync(join(ROOT, room), { recursive: true, encoding: 'utf8' })
      .filter((name) => /(?<!\.test)\.ts$/.test(name) && !name.startsWith('runtime'))
      .map((name) => join(ROOT, room, name)),
  );
  writeFileSync(all, files.map((file) => `import ${JSON.stringify(file)};`).join('\n'));
  const entry = join(folder, 'entry.ts');
  writeFileSync(entry, ENTRY([all]));
  const build = await rolldown({ input: entry, resolve: { modules: [join(ROOT, 'node_modules')] }, treeshake: false });
  await build.write({ dir: join(folder, 'built'), entryFileNames: 'entry.mjs', chunkFileNames: '[name].mjs' });
  return join(folder, 'built');
}

export async function loading_subjects(page: Page): Promise<Subject[]> {
  const folder = await bundle_declarations();
  return [
    {
      name: 'declarations and contracts loaded in the back end',
      unit: 'ms',
      measure: () => {
        const script = `await import(${JSON.stringify(pathToFileURL(join(folder, 'entry.mjs')).href)});
          console.log(globalThis.loaded_in)`;
        const { stdout, stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', script], {
          encoding: 'utf8',
        });
        if (stderr) throw new Error(stderr);
        return Number(stdout);
      },
    },
    {
      name: 'declarations and contracts loaded in the page',
      unit: 'ms',
      measure: async () => {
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
