// The child process of `reader-pool.ts`: reads one file for each message. Its argument is its memory limit in MB.
import { type Fault, type ReadText, Unreadable } from './outcomes.ts';
import type { RecognisedPages } from './pdf/lines.ts';
import { load_reader, type ParsedFormat } from './readers.ts';
import { start_watchdog } from './watchdog.ts';

export type ReaderJob = { format: ParsedFormat; bytes: Uint8Array; recognised?: RecognisedPages };
type Outcome = { text: ReadText } | { fault: Fault; characters?: number };
export type ReaderAnswer = Outcome & { memory_mb: number };

const MB = 1024 * 1024;

start_watchdog(Number(process.argv[2]));

process.on('message', async (job: ReaderJob) => {
  const answer: ReaderAnswer = { ...(await read(job)), memory_mb: process.memoryUsage.rss() / MB };
  process.send?.(answer);
});
process.on('disconnect', () => process.exit());

async function read({ format, bytes, recognised }: ReaderJob): Promise<Outcome> {
  // A library that fails to load is our fault, not the file's: the process ends, and the failure is transient.
  const reader = await load_reader(format).catch((error) => {
    console.error(error);
    return process.exit(1);
  });
  try {
    return { text: await reader(bytes, recognised) };
  } catch (error) {
    return error instanceof Unreadable ? { fault: error.fault, characters: error.characters } : { fault: 'damaged' };
  }
}

// On a damaged file the PDF library rejects promises that nobody waits for, besides the one that reports the fault.
process.on('unhandledRejection', (error) => console.error(error));
