// Measures one file of subjects, named by the first word of the command line. `run.ts` starts it for each file.
import '../this-machine-only.mjs';
import { type Bench, open_bench } from './bench.ts';
import { report_line, type Subject } from './measure.ts';
import { options } from './options.ts';

type SubjectFile = { subjects(bench: Bench): Subject[] | Promise<Subject[]> };

const bench = open_bench();
let has_failed = false;

function report_failure(what: string, error: unknown): void {
  has_failed = true;
  console.error(`  FAILED     ${what}:`, error instanceof Error ? error.stack : error);
}

async function measure_file(): Promise<void> {
  const file: SubjectFile = await import(`./${options.words[0]}.bench.ts`);
  for (const subject of await file.subjects(bench)) {
    await report_line(subject).then(console.log, (error) => report_failure(subject.name, error));
  }
}

/** What would end the process before it has stopped the back ends and peers that it started. */
const interruption = new Promise((_, reject) => {
  for (const event of ['uncaughtException', 'SIGINT', 'SIGTERM']) process.on(event, reject);
});

await Promise.race([measure_file(), interruption]).catch((error) => report_failure(`${options.words[0]}`, error));
await bench.close().catch((error) => report_failure('closing', error));
// After a failure, work that was under way would keep the process alive.
process.exit(has_failed ? 1 : 0);
