// Runs every `*.bench.ts` of this folder, or those that the given words name: exactly, or else by a part of the name.
import '../this-machine-only.mjs';
import { readdirSync } from 'node:fs';
import { type Bench, open_bench } from './bench.ts';
import { report_line, type Subject } from './measure.ts';

type SubjectFile = { subjects(bench: Bench): Subject[] | Promise<Subject[]> };

const words = process.argv.slice(2);
const all_names = readdirSync(new URL('.', import.meta.url)).flatMap((file) => /^.+(?=\.bench\.ts$)/.exec(file) ?? []);
const selects = (word: string, name: string) => (all_names.includes(word) ? name === word : name.includes(word));
const names = all_names.filter((name) => words.length === 0 || words.some((word) => selects(word, name)));
if (names.length === 0) {
  console.error(`No file of subjects matches. There are: ${all_names.join(', ')}.`);
  process.exitCode = 1;
}

for (const name of names) {
  const file: SubjectFile = await import(`./${name}.bench.ts`);
  const bench = open_bench();
  try {
    console.log(name);
    for (const subject of await file.subjects(bench)) console.log(await report_line(subject));
  } finally {
    await bench.close();
  }
}
