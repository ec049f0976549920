import { Refusal } from '../http/refusals.ts';
import { Unreadable } from './extract/outcomes.ts';
import { open_reader_pool, type ReaderTurn } from './extract/reader-pool.ts';
import { do_text_job, type Found, type Given, type TextJob } from './text-jobs.ts';
// Every document needs it: it is loaded before the first one comes.
import './run/survey.ts';

/**
 * A text of so few characters is worked on at once, by the process that answers everybody: to start another takes a
 * second. Even work that grows with the square of the length then ends in about a fifth of one.
 */
export const SHORT_TEXT = 16_000;
/** So may the labels or names be, all together, that are looked for in it. */
const SHORT_LISTS = 30_000;

/** For tests only: gives a text up sooner. */
const TIME_MS = Number(process.env['ZELU_TEXT_MS']);

/** Texts take much less than files, and would wait behind them in the same processes. */
export const text_readers = open_reader_pool({
  reads_files: false,
  memory_mb: 768,
  ...(TIME_MS > 0 && { time_ms: TIME_MS }),
});

/** The text exceeds the limits: working on it again would change nothing. */
export class TextTooHeavy extends Refusal {
  constructor() {
    const sentence = 'Ce texte demande trop de temps ou de mémoire pour être analysé. Scindez-le.';
    super('payload_too_large', sentence, { retryable: false });
  }
}

/** Works on one text, which only its holder sees. */
export type TextReader = <Job extends TextJob>(job: Job, ...given: Given<Job>) => Promise<Found<Job>>;

/**
 * Does a job on a document's text where it can stop nobody else: in a reader process, in the firm's turn and within limits
 * of time and memory. Throws `TextTooHeavy`, or `extraction_busy` as for a file.
 */
export async function work_on_text<Job extends TextJob>(
  turn: ReaderTurn,
  job: Job,
  text: string,
  ...given: Given<Job>
): Promise<Found<Job>> {
  if (text.length <= SHORT_TEXT && length_of(given) <= SHORT_LISTS) return do_text_job(job, text, ...given);
  try {
    return await text_readers.work(turn, job, text, ...given);
  } catch (error) {
    throw error instanceof Unreadable ? new TextTooHeavy() : error;
  }
}

export const reader_of =
  (text: string, turn: ReaderTurn): TextReader =>
  (job, ...given) =>
    work_on_text(turn, job, text, ...given);

/** Of all the texts in a value, as far as it matters. */
function length_of(value: unknown): number {
  if (typeof value === 'string') return value.length;
  if (typeof value !== 'object' || value === null) return 1;
  let length = 0;
  for (const part of Object.values(value)) {
    length += length_of(part);
    if (length > SHORT_LISTS) break;
  }
  return length;
}
