import { availableParallelism, totalmem } from 'node:os';
import { fileURLToPath } from 'node:url';
import { fork_parser } from '../extract/fork-parser.ts';
import type { Fault } from '../extract/outcomes.ts';
import type { RecognisedPage } from '../extract/pdf/lines.ts';
import { limit_time } from '../limit-time.ts';
import type { RecogniserAnswer, RecogniserJob } from './recogniser-process.ts';

/** What a process usually takes. Together they take an eighth of the machine's memory, and half of its processors. */
const USUAL_MB = 400;
const PROCESSES_MAX = 4;

const LIMITS = {
  processes: usual_processes(),
  /** For each page. */
  time_ms: 180_000,
  /** For each process. */
  memory_mb: 1536,
};
const PROCESS_FILE = fileURLToPath(new URL('./recogniser-process.ts', import.meta.url));

type Limits = typeof LIMITS;
export type PageOutcome = { recognised: RecognisedPage } | { fault: Fault };

export type RecognitionOptions = {
  /** Called once for each page, as soon as it is read, in any order. If it fails, so does the recognition. */
  on_page(page: number, outcome: PageOutcome): void | Promise<void>;
  /** Ends the recognition at once, which then fails with the signal's reason. */
  signal?: AbortSignal;
  /** No other page is begun after this time. */
  turn_ms?: number;
  limits?: Partial<Limits>;
};

/**
 * Reads pages of a PDF from their pictures, in child processes that end with the call. A page that can't be read has a
 * fault and holds up no other. Throws when the processes don't start.
 */
export async function recognise_pages(bytes: Uint8Array, pages: number[], options: RecognitionOptions): Promise<void> {
  const { on_page, signal, turn_ms = Number.POSITIVE_INFINITY } = options;
  const limits = { ...LIMITS, ...options.limits };
  const waiting = [...pages];
  const begun_at = performance.now();
  const next_page = () => (performance.now() - begun_at < turn_ms ? waiting.shift() : undefined);
  const readers = new Set<PageReader>();
  const stop = (reason: unknown) => {
    waiting.length = 0;
    for (const reader of readers) reader.stop(reason);
  };
  const abort = () => stop(signal?.reason);
  const read_in_turn = async () => {
    let reader: PageReader | undefined;
    for (let page = next_page(); page !== undefined; page = next_page()) {
      if (!reader?.is_usable()) {
        reader = start_reader(bytes, limits);
        readers.add(reader);
      }
      await on_page(page, await reader.read(page));
    }
  };
  signal?.throwIfAborted();
  signal?.addEventListener('abort', abort);
  try {
    await Promise.all(Array.from({ length: Math.min(limits.processes, pages.length) }, read_in_turn));
    signal?.throwIfAborted();
  } finally {
    signal?.removeEventListener('abort', abort);
    stop(new Error('The recognition has ended.'));
  }
}

type PageReader = {
  read(page: number): Promise<PageOutcome>;
  is_usable(): boolean;
  /** Ends the process. The page that it is reading fails with the reason. */
  stop(reason: unknown): void;
};

function start_reader(bytes: Uint8Array, limits: Limits): PageReader {
  const child = fork_parser(PROCESS_FILE, { memory_mb: limits.memory_mb, heap_mb: 0.5 * limits.memory_mb });
  let current: { resolve(outcome: PageOutcome): void; reject(reason: unknown): void } | undefined;
  let stop_limit = () => {};
  let is_ready = false;
  let has_file = false;
  let has_ended = false;
  let last_output = '';

  function end(): void {
    has_ended = true;
    stop_limit();
    child.kill('SIGKILL');
  }

  function end_with(fault: Fault): void {
    end();
    current?.resolve({ fault });
  }

  function ended(cause: string): void {
    if (has_ended) return;
    const is_out_of_memory = last_output.includes('out of memory');
    const error = new Error(`The process that recognises text ended (${cause}). ${last_output}`);
    if (is_ready && !is_out_of_memory) console.error(error.message);
    if (!is_ready) current?.reject(error);
    end_with(is_out_of_memory ? 'inflating' : 'damaged');
  }

  child.stderr?.on('data', (output) => {
    last_output = (last_output + output).slice(-4000);
  });
  child.on('error', (error) => ended(error.message));
  child.on('close', (code, signal) => ended(String(signal ?? code)));
  child.on('message', (answer: RecogniserAnswer) => {
    if (answer === 'ready') {
      is_ready = true;
      return;
    }
    stop_limit();
    current?.resolve(answer);
  });

  return {
    is_usable: () => !has_ended && child.connected,
    stop(reason) {
      end();
      current?.reject(reason);
    },
    read: (page) =>
      new Promise((resolve, reject) => {
        current = { resolve, reject };
        last_output = '';
        stop_limit = limit_time(limits.time_ms, () => end_with('too_slow'));
        const job: RecogniserJob = has_file ? { page } : { page, bytes };
        has_file = true;
        child.send(job);
      }),
  };
}

function usual_processes(): number {
  const memory_mb = Math.min(totalmem(), process.constrainedMemory() || Number.POSITIVE_INFINITY) / 1024 / 1024;
  const wanted = Math.min(PROCESSES_MAX, availableParallelism() / 2, memory_mb / 8 / USUAL_MB);
  return Math.max(1, Math.floor(wanted));
}
