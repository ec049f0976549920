import { type ChildProcess, fork } from 'node:child_process';
import { createRequire } from 'node:module';
import { pathToFileURL } from 'node:url';

const { resolve } = createRequire(import.meta.url);
/** The TypeScript loader takes seconds, and much memory, to go through the PDF library unless that is there first. */
const LOADED_FIRST = ['pdfjs-dist/legacy/build/pdf.mjs', 'pdfjs-dist/legacy/build/pdf.worker.mjs', 'tsx'];

type Limits = { memory_mb: number; heap_mb: number };

/** Starts a child process that parses files. Its argument is its memory limit in MB. */
export function fork_parser(file: string, { memory_mb, heap_mb }: Limits): ChildProcess {
  const runs_typescript = 'typescript' in process.features && process.features.typescript;
  const libraries = runs_typescript ? [] : LOADED_FIRST.map((library) => pathToFileURL(resolve(library)).href);
  // It parses files from anywhere, so it gets none of the back end's keys.
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('ZELU_')));
  return fork(file, [String(memory_mb)], {
    execArgv: [...libraries.flatMap((address) => ['--import', address]), `--max-old-space-size=${Math.round(heap_mb)}`],
    env,
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
  });
}
