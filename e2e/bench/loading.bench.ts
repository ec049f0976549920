/*
 * Measures how long the declarations and contracts take to load, once in Node and once in a
 * browser page. They are first bundled into a temporary folder, with an entry script that times
 * its own import and leaves the result in a global. Both sides load that same entry and read the
 * global back. The build must therefore be finished before either is measured.
 */
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { rolldown } from 'rolldown';
import type { Bench } from './bench.ts';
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
  // Names are relative to each of the two folders, so the check for “runtime” concerns their top
  // level: runtime.ts and runtime/a.ts are left out, but views/runtime.ts is kept. Tests are left
  // out at any depth.
  const files = ['contract', 'renderer/manifest'].flatMap((folder) =>
    readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' })
      .filter((name) => /(?<!\.test)\.ts$/.test(name) && !name.startsWith('runtime'))
      .map((name) => join(ROOT, folder, name)),
  );
  // Imports without names are enough, since loading a module is what is measured.
  writeFileSync(join(folder, 'declarations.ts'), files.map((file) => `import ${JSON.stringify(file)};`).join('\n'));
  writeFileSync(join(folder, 'entry.ts'), TIMED_ENTRY);
  // The entry lies outside the project, so packages must be looked up in the project's own folder.
  // Without tree shaking, declarations that nothing uses stay in the bundle and are counted.
  const build = await rolldown({
    input: join(folder, 'entry.ts'),
    resolve: { modules: [join(ROOT, 'node_modules')] },
    treeshake: false,
  });
  // The fixed entry name is what both measurements load; the .mjs ending makes Node treat the
  // scripts as modules.
  await build.write({ dir: folder, entryFileNames: 'entry.mjs', chunkFileNames: '[name].mjs', minify: true });
}

export async function subjects(bench: Bench): Promise<Subject[]> {
  const page = await bench.new_page();
  const folder = bench.new_folder();
  await build_declarations(folder);
  const entry = pathToFileURL(join(folder, 'entry.mjs')).href;
  return [
    {
      name: 'declarations and contracts loaded in the back end',
      unit: 'ms',
      // A new process for each run starts with no module loaded. Its own startup isn't counted, as
      // the script prints the time taken inside.
      measure: () => {
        const script = `await import(${JSON.stringify(entry)}); console.log(globalThis.loaded_in)`;
        const options = ['--input-type=module', '-e', script];
        const { stdout, stderr } = spawnSync(process.execPath, options, { encoding: 'utf8' });
        // Anything written to the error output fails the measurement, even a mere warning.
        if (stderr) throw new Error(stderr);
        return Number(stdout);
      },
    },
    {
      name: 'declarations and contracts loaded in the page',
      unit: 'ms',
      measure: async () => {
        // A new server and a new document for each run, so that the page has none of the modules
        // loaded yet.
        const { server, origin } = await serve(folder);
        await page.goto(origin);
        // The address is made absolute in the page, because the function is sent there as text and
        // has no module of its own to resolve from.
        const loaded_in = await page.evaluate(async () => {
          await import(new URL('/entry.mjs', location.href).href);
          return Number(Reflect.get(globalThis, 'loaded_in'));
        });
        server.close();
        return loaded_in;
      },
    },
  ];
}

/** An empty page and the built scripts beside it. */
async function serve(folder: string): Promise<{ server: Server; origin: string }> {
  // A path ending in .mjs is read from the folder; any other gets the empty document. The content
  // type matters: browsers refuse a module script that isn't served as JavaScript.
  const server = createServer((request, response) => {
    const script = /^\/(.+\.mjs)$/.exec(request.url ?? '')?.[1];
    response.setHeader('Content-Type', script ? 'text/javascript' : 'text/html');
    response.end(script ? readFileSync(join(folder, script)) : '<!doctype html>');
  });
  // Port 0 lets the system choose a free port, which is known once the server listens; hence the
  // wait before the address is read.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = server.address();
  return { server, origin: `http://127.0.0.1:${typeof address === 'object' ? address?.port : ''}/` };
}
