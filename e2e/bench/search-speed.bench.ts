// The time of a search as the library grows, on both engines: `npm run bench -- search-speed --questions=<folder>`.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { open_backend } from '#backend/open-backend.ts';
import { SEARCH_LIMIT_DEFAULT } from '#contract/documents/search.ts';
import { make_client, PASSWORD } from '../firms.ts';
import type { Bench } from './bench.ts';
import { median_time, type Side, type Subject } from './measure.ts';
import { options } from './options.ts';
import { type Engine, open_engines, read_search_set, type SearchSet, search } from './search-set.ts';
import type { PassagesToWrite } from './write-passages.ts';

const LARGE = options.small ? 5000 : 100_000;
/**
 * A fifth of the large library: 20,000 passages against 100,000, or 1,000 against 5,000 with the
 * small option.
 */
const SMALL = LARGE / 5;
const QUESTIONS_A_ROUND = 100;
const EMAIL = 'mesure@cabinet.fr';

export async function subjects(bench: Bench): Promise<Subject[]> {
  const set = read_search_set();
  if (!set) return [];
  const measure_engine = async (engine: Engine): Promise<Subject> => ({
    name: `${engine.name}: a search, median of ${QUESTIONS_A_ROUND} questions`,
    unit: 'ms',
    sides: await Promise.all([open_library(bench, engine, set, LARGE), open_library(bench, engine, set, SMALL)]),
  });
  // Both engines and both sizes are prepared side by side; the searches themselves are timed
  // later, when the returned measures are called.
  return Promise.all((await open_engines(bench)).map(measure_engine));
}

async function open_library(bench: Bench, engine: Engine, set: SearchSet, size: number): Promise<Side> {
  const database_url = await engine.new_database();
  const data_folder = await bench.new_data_folder(database_url);
  // The child gets the same command-line arguments, so its own reading of the search set starts
  // from the same options.
  const writer = fork(new URL('write-passages.ts', import.meta.url), process.argv.slice(2));
  // Listening starts before the order is sent, so that an early exit cannot be missed.
  const exit = once(writer, 'exit');
  // When the child has already ended, kill returns false and there is nothing to wait for;
  // otherwise the cleanup waits for its exit.
  bench.at_the_end(() => writer.kill('SIGKILL') && exit);
  writer.send({ data_folder, database_url, email: EMAIL, size } satisfies PassagesToWrite);
  const [code] = await exit;
  if (code !== 0) throw new Error('The passages were not written; see above.');

  // Opened only after the writer has exited, since the writer opens a back end of its own on the
  // same folder and database.
  const backend = await open_backend({ data_folder, database_url, port: 0, durable: false });
  bench.at_the_end(backend.close);
  const client = make_client(backend.origin);
  await client.auth.signInWithPassword({ email: EMAIL, password: PASSWORD });

  // Counts on from one round to the next. With 300 questions the first calls take positions 0, 7,
  // 14 and so on, and the 44th wraps round to position 1. An empty list gives an empty question.
  let asked = 0;
  // A step that is prime spreads each round over the whole list of questions.
  const next_question = () => set.questions[(asked++ * 7) % set.questions.length]?.question ?? '';
  return {
    name: `${size} passages`,
    measure: () => median_time(QUESTIONS_A_ROUND, () => search(client, next_question(), SEARCH_LIMIT_DEFAULT)),
  };
}
