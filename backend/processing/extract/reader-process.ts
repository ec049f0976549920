// The child process of `reader-pool.ts`: does one job for each message. Its argument is its memory limit in MB.
import { do_text_job, type Given, type TextJob } from '../text-jobs.ts';
import { type Fault, Unreadable } from './outcomes.ts';
import type { RecognisedPages } from './pdf/lines.ts';
import { load_reader, type ReaderFormat } from './readers.ts';
import { start_watchdog } from './watchdog.ts';

export type FileToRead = {
  format: ReaderFormat;
  bytes: Uint8Array;
  recognised?: RecognisedPages;
  is_hurried?: boolean;
};
type TextToWorkOn = { [Job in TextJob]: { job: Job; text: string; given: Given<Job> } }[TextJob];
type Outcome<T> = { value: T } | { fault: Fault; characters?: number };
export type ReaderAnswer<T> = Outcome<T> & { memory_mb: number };

const MB = 1024 * 1024;

start_watchdog(Number(process.argv[2]));

process.on('message', async (job: FileToRead | TextToWorkOn) => {
  const answer: ReaderAnswer<unknown> = { ...(await outcome_of(job)), memory_mb: process.memoryUsage.rss() / MB };
  process.send?.(answer);
});
process.on('disconnect', () => process.exit());

async function outcome_of(job: FileToRead | TextToWorkOn): Promise<Outcome<unknown>> {
  try {
    return { value: await ('job' in job ? do_text_job(job.job, job.text, ...job.given) : read_file(job)) };
  } catch (error) {
    if (error instanceof Unreadable) return { fault: error.fault, characters: error.characters };
    // A library that fails to load, say, is our fault, not the file's: the process ends, and the failure is transient.
    console.error(error);
    return process.exit(1);
  }
}

async function read_file({ format, bytes, recognised, is_hurried }: FileToRead) {
  const reader = await load_reader(format);
  return reader(bytes, recognised, is_hurried);
}

// On a damaged file the PDF library rejects promises that nobody waits for, besides the one that reports the fault.
process.on('unhandledRejection', (error) => console.error(error));
