import { Socket } from 'node:net';
import { fileURLToPath } from 'node:url';
import { refuse } from '../../http/refusals.ts';
import { limit_time } from '../limit-time.ts';
import type { Found, Given, TextJob } from '../text-jobs.ts';
import { fork_parser } from './fork-parser.ts';
import { type ReadText, Unreadable } from './outcomes.ts';
import type { FileToRead, ReaderAnswer } from './reader-process.ts';

const LIMITS = {
  processes: 2,
  /** A firm that has no file in a reader gets one beyond `processes`, up to this number. */
  processes_max: 4,
  /** For each firm. */
  waiting: 8,
  time_ms: 60_000,
  /** A file or text that takes longer is a slow one. */
  quick_ms: 10_000,
  memory_mb: 1024,
  /** An unused process ends after this time, and gives its memory back. */
  idle_ms: 60_000,
  /** False for processes that only work on texts. */
  reads_files: true,
};
const RETRY_AFTER_MS = 3000;
const READER_FILE = fileURLToPath(new URL('./reader-process.ts', import.meta.url));

type Limits = typeof LIMITS;

export type ReaderTurn = {
  /** The id of the firm whose file it is. */
  firm?: string;
  /** Waits for its turn however long the queue is, instead of being refused with `extraction_busy`. */
  patient?: boolean;
};

/** What a reader process is sent. */
type Message = FileToRead | { job: TextJob; text: string; given: unknown[] };

/**
 * Reads files, or works on texts, in child processes, so that a hostile one can exhaust neither the back end's memory nor
 * its time. A worker thread wouldn't do: buffers don't count towards its memory limit. Idle processes keep nothing alive.
 * Firms take turns, and one whose files are slow to read holds up no other.
 */
export function open_reader_pool(changed_limits: Partial<Limits> = {}) {
  const limits = { ...LIMITS, ...changed_limits };
  const idle: Reader[] = [];
  /** The files under way, by firm. */
  const running = new Map<string, number>();
  /** The firms whose files wait, the one served longest ago first. */
  const waiting = new Map<string, (() => void)[]>();
  /** The firms whose last file was slow. They leave one process to the others. */
  const slow_firms = new Set<string>();

  const running_for = (firm: string) => running.get(firm) ?? 0;
  const sum_for = (firms: Iterable<string>) => [...firms].reduce((sum, firm) => sum + running_for(firm), 0);
  function has_room(firm: string): boolean {
    if (slow_firms.has(firm) && sum_for(slow_firms) >= limits.processes_max - 1) return false;
    return sum_for(running.keys()) < (running_for(firm) === 0 ? limits.processes_max : limits.processes);
  }

  async function take_turn(firm: string, patient: boolean): Promise<void> {
    const queue = waiting.get(firm) ?? [];
    if (queue.length === 0 && has_room(firm)) {
      running.set(firm, running_for(firm) + 1);
      return;
    }
    if (!patient && queue.length >= limits.waiting) {
      const sentence = 'D’autres fichiers sont en cours de lecture. Réessayez dans un instant.';
      throw refuse('extraction_busy', sentence, { retry_after_ms: RETRY_AFTER_MS });
    }
    waiting.set(firm, queue);
    await new Promise<void>((resolve) => queue.push(resolve));
  }

  function end_turn(firm: string): void {
    running.set(firm, running_for(firm) - 1);
    if (running_for(firm) === 0) running.delete(firm);
    const [next, queue] = [...waiting].find(([waiting_firm]) => has_room(waiting_firm)) ?? [];
    if (next === undefined || !queue) return;
    waiting.delete(next);
    const go_on = queue.shift();
    if (queue.length > 0) waiting.set(next, queue);
    running.set(next, running_for(next) + 1);
    go_on?.();
  }

  function take_reader(): Reader {
    const reader = idle.pop();
    if (!reader) return start_reader(limits);
    return reader.is_usable() ? reader : take_reader();
  }

  /** Returns undefined if the job turned out to be slow while there was no room for another slow one. */
  async function do_in_turn<T>(job: Message, firm: string): Promise<Done<T> | undefined> {
    let reader: Reader | undefined;
    let is_quick = true;
    const timer = setTimeout(() => {
      is_quick = false;
      slow_firms.add(firm);
      if (sum_for(slow_firms) >= limits.processes_max) reader?.interrupt();
    }, limits.quick_ms);
    try {
      reader = take_reader();
      return await reader.do<T>(job);
    } finally {
      clearTimeout(timer);
      if (is_quick) slow_firms.delete(firm);
      if (reader?.is_usable()) idle.push(reader);
      end_turn(firm);
    }
  }

  async function do_job<T>(job: Message, { firm = '', patient = false }: ReaderTurn): Promise<T> {
    await take_turn(firm, patient);
    let done = await do_in_turn<T>(job, firm);
    while (!done) {
      await take_turn(firm, true);
      done = await do_in_turn<T>(job, firm);
    }
    return done.value;
  }

  /** A PDF can have too many pages or tags to be looked at closely, though its text is soon read. */
  async function read(file: FileToRead, turn: ReaderTurn = {}): Promise<ReadText> {
    try {
      return await do_job<ReadText>(file, turn);
    } catch (error) {
      const is_endless = error instanceof Unreadable && ['too_slow', 'inflating'].includes(error.fault);
      if (!is_endless || file.format !== 'pdf') throw error;
      return do_job<ReadText>({ ...file, is_hurried: true }, turn);
    }
  }

  return {
    read,
    work: <Job extends TextJob>(turn: ReaderTurn, job: Job, text: string, ...given: Given<Job>) =>
      do_job<Found<Job>>({ job, text, given }, turn),
  };
}

type Done<T> = { value: T };

type Reader = {
  /** Returns undefined if it is interrupted, which ends the process. */
  do<T>(job: Message): Promise<Done<T> | undefined>;
  interrupt(): void;
  is_usable(): boolean;
};

function start_reader(limits: Limits): Reader {
  const { memory_mb, reads_files } = limits;
  const child = fork_parser(READER_FILE, { memory_mb, heap_mb: 0.75 * memory_mb, reads_files });
  let current: { give_up(): void; reject(error: Error): void } | undefined;
  let idle_timer: NodeJS.Timeout | undefined;
  let stop_limit = () => {};
  let has_ended = false;
  let last_output = '';

  function end(error?: Error): void {
    has_ended = true;
    clearTimeout(idle_timer);
    stop_limit();
    child.kill('SIGKILL');
    if (error) current?.reject(error);
    current = undefined;
  }

  function crashed(cause: string): void {
    const is_out_of_memory = last_output.includes('out of memory');
    if (current && !is_out_of_memory) console.error(`The process that reads files ended (${cause}). ${last_output}`);
    const sentence = 'La lecture du fichier s’est interrompue. Réessayez dans un instant.';
    end(is_out_of_memory ? new Unreadable('inflating') : refuse('extraction_transient', sentence));
  }

  child.stderr?.on('data', (output) => {
    last_output = (last_output + output).slice(-4000);
  });
  child.on('error', (error) => crashed(error.message));
  child.on('close', (code, signal) => crashed(String(signal ?? code)));
  function rest(used_mb: number): void {
    current = undefined;
    stop_limit();
    // The next file must not be blamed for the memory that this one left behind.
    if (used_mb > memory_mb / 2) end();
    else idle_timer = setTimeout(end, limits.idle_ms).unref();
  }
  // From here on only the time limit of a running job keeps the back end alive.
  child.unref();
  child.channel?.unref();
  if (child.stderr instanceof Socket) child.stderr.unref();

  return {
    is_usable: () => !has_ended && child.connected,
    interrupt() {
      current?.give_up();
      end();
    },
    do: <T>(job: Message) =>
      new Promise<Done<T> | undefined>((resolve, reject) => {
        current = { give_up: () => resolve(undefined), reject };
        child.once('message', (answer: ReaderAnswer<T>) => {
          if ('value' in answer) resolve(answer);
          else reject(new Unreadable(answer.fault, answer.characters));
          rest(answer.memory_mb);
        });
        last_output = '';
        clearTimeout(idle_timer);
        stop_limit = limit_time(limits.time_ms, () => end(new Unreadable('too_slow')));
        child.send(job);
      }),
  };
}
