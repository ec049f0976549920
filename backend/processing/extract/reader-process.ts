// The child process of `reader-pool.ts`: reads one file for each message. Its argument is its memory limit in MB.
import { Worker } from 'node:worker_threads';
import { type Fault, type ReadText, Unreadable } from './outcomes.ts';
import { load_reader, type ParsedFormat } from './readers.ts';

export type ReaderJob = { format: ParsedFormat; bytes: Uint8Array };
type Outcome = { text: ReadText } | { fault: Fault; characters?: number };
export type ReaderAnswer = Outcome & { memory_mb: number };

const MB = 1024 * 1024;

/** Runs in its own thread, because a parser can block the main one forever. It also ends an orphaned process. */
const WATCHDOG = `
  const { max_bytes, parent } = require('node:worker_threads').workerData;
  const die = () => process.kill(process.pid, 'SIGKILL');
  setInterval(() => {
    try {
      process.kill(parent, 0);
    } catch {
      die();
    }
    if (process.memoryUsage.rss() < max_bytes) return;
    require('node:fs').writeSync(2, 'out of memory');
    die();
  }, 50);`;

const workerData = { max_bytes: Number(process.argv[2]) * MB, parent: process.ppid };
new Worker(WATCHDOG, { eval: true, execArgv: [], workerData }).unref();

process.on('message', async (job: ReaderJob) => {
  const answer: ReaderAnswer = { ...(await read(job)), memory_mb: process.memoryUsage.rss() / MB };
  process.send?.(answer);
});
process.on('disconnect', () => process.exit());

async function read({ format, bytes }: ReaderJob): Promise<Outcome> {
  // A library that fails to load is our fault, not the file's: the process ends, and the failure is transient.
  const reader = await load_reader(format).catch((error) => {
    console.error(error);
    return process.exit(1);
  });
  try {
    return { text: await reader(bytes) };
  } catch (error) {
    return error instanceof Unreadable ? { fault: error.fault, characters: error.characters } : { fault: 'damaged' };
  }
}

// On a damaged file the PDF library rejects promises that nobody waits for, besides the one that reports the fault.
process.on('unhandledRejection', (error) => console.error(error));
