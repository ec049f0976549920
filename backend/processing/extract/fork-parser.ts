import { type ChildProcess, fork } from 'node:child_process';
import { createRequire } from 'node:module';
import { pathToFileURL } from 'node:url';

const { resolve } = createRequire(import.meta.url);
/** The TypeScript loader takes seconds, and much memory, to go through the PDF library unless that is there first. */
const PDF_LIBRARY = './load-pdf-library.mjs';

/** Without `reads_files` it starts in two thirds of the time. */
type Limits = { memory_mb: number; heap_mb: number; reads_files?: boolean };

/** Starts a child process that parses files. Its argument is its memory limit in MB. */
export function fork_parser(file: string, { memory_mb, heap_mb, reads_files = true }: Limits): ChildProcess {
  const runs_typescript = 'typescript' in process.features && process.features.typescript;
  const loaded_first = [...(reads_files ? [PDF_LIBRARY] : []), 'tsx'];
  const libraries = runs_typescript ? [] : loaded_first.map((library) => pathToFileURL(resolve(library)).href);
  // It parses files from anywhere, so it gets none of the back end's keys.
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('ZELU_')));
  return fork(file, [String(memory_mb)], {
    execArgv: [...libraries.flatMap((address) => ['--import', address]), `--max-old-space-size=${Math.round(heap_mb)}`],
    env,
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
  });
}
