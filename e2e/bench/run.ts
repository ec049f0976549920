// Runs every `*.bench.ts` of this folder, or those that the given words name: exactly, or else by a part of the name.
// Each has a process of its own, so that neither its memory nor its failure affects the next.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { options } from './options.ts';

const all_names = readdirSync(new URL('.', import.meta.url)).flatMap((file) => /^.+(?=\.bench\.ts$)/.exec(file) ?? []);
const selects = (word: string, name: string) => (all_names.includes(word) ? name === word : name.includes(word));
const { words } = options;
const unknown = words.find((word) => !all_names.some((name) => selects(word, name)));
if (unknown !== undefined) {
  console.error(`No file of subjects matches "${unknown}". There are: ${all_names.join(', ')}.`);
  process.exit(1);
}

function duration_since(start: number): string {
  const seconds = Math.round((performance.now() - start) / 1000);
  return seconds < 60 ? `${seconds} s` : `${Math.floor(seconds / 60)} min ${seconds % 60} s`;
}

const names = all_names.filter((name) => words.length === 0 || words.some((word) => selects(word, name)));
const failed: string[] = [];
for (const name of names) {
  console.log(name);
  const start = performance.now();
  const [code] = await once(fork(new URL('run-file.ts', import.meta.url), [name, ...process.argv.slice(2)]), 'exit');
  if (code !== 0) failed.push(name);
  console.log(`${name} ${code === 0 ? 'took' : 'FAILED after'} ${duration_since(start)}\n`);
}

const outcome = failed.length > 0 ? `Failed: ${failed.join(', ')}.` : 'None failed.';
console.log(`${names.length} ${names.length === 1 ? 'file' : 'files'} in ${duration_since(0)}. ${outcome}`);
process.exitCode = failed.length > 0 ? 1 : 0;
