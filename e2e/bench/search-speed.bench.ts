// The time of a search as the library grows, on both engines: `npm run bench -- search-speed <folder>`.
import { open_backend } from '#backend/open-backend.ts';
import { SEARCH_LIMIT_DEFAULT } from '#contract/documents/search.ts';
import { open_firm } from '../firms.ts';
import { identity_of } from '../sample-library.ts';
import type { Bench } from './bench.ts';
import { median_time, type Side, type Subject } from './measure.ts';
import { type Engine, open_engines, read_search_set, type SearchSet, search } from './search-set.ts';

const SMALL = 20_000;
const LARGE = 100_000;
const PASSAGE_CHARACTERS = 1000;
const PASSAGES_A_WRITE = 1000;
const ANALYSE_EVERY = 10;
const QUESTIONS_A_ROUND = 100;

type Made = { title: string; passages: string[] };

export async function subjects(bench: Bench): Promise<Subject[]> {
  const set = read_search_set();
  if (!set) return [];
  const measure_engine = async (engine: Engine): Promise<Subject> => ({
    name: `${engine.name}: a search, median of ${QUESTIONS_A_ROUND} questions`,
    unit: 'ms',
    sides: [await open_library(bench, engine, set, LARGE), await open_library(bench, engine, set, SMALL)],
  });
  const measured: Subject[] = [];
  for (const engine of await open_engines(bench)) measured.push(await measure_engine(engine));
  return measured;
}

/** Passages are written straight into the database, without vectors: the word search reads none. */
async function open_library(bench: Bench, engine: Engine, set: SearchSet, size: number): Promise<Side> {
  const data_folder = bench.new_folder();
  const database_url = await engine.new_database();
  const backend = await open_backend({ data_folder, database_url, port: 0, durable: false });
  bench.at_the_end(backend.close);
  const client = await open_firm({ origin: backend.origin, data_folder }, 'Cabinet de mesure', 'mesure@cabinet.fr');
  const firm = await identity_of(client);
  let writes = 0;
  for (const batch of batches_of(set, size)) {
    await backend.database.as_system(firm, (tx) =>
      tx.run(
        `with made as materialized (
           select gen_random_uuid() as id, * from jsonb_to_recordset($1) as made (title text, passages text[])
         ), document as (
           insert into documents (id, company_id, title, status) select id, auth.company(), title, 'processed' from made
           returning id
         )
         insert into documents_chunks (company_id, document_id, index_chunk, content, tokens)
         select auth.company(), id, rank - 1, content, length(content) / 4
         from document join made using (id), unnest(passages) with ordinality as passage (content, rank)`,
        [batch],
      ),
    );
    // Plans made for empty tables would make each further write slower.
    if (writes++ % ANALYSE_EVERY === 0) await backend.database.as_owner((tx) => tx.run('analyze documents'));
  }
  await backend.database.as_owner((tx) => tx.run('analyze'));

  let asked = 0;
  // A step that is prime spreads each round over the whole list of questions.
  const next_question = () => set.questions[(asked++ * 7) % set.questions.length]?.question ?? '';
  return {
    name: `${size} passages`,
    measure: () => median_time(QUESTIONS_A_ROUND, () => search(client, next_question(), SEARCH_LIMIT_DEFAULT)),
  };
}

/** Goes through the set as often as it takes. Each passage ends with its own number, so that no two are the same. */
function* batches_of({ documents }: SearchSet, size: number): Generator<Made[]> {
  const cut = new RegExp(`\\S[^]{0,${PASSAGE_CHARACTERS}}(?!\\S)`, 'g');
  let batch: Made[] = [];
  let count = 0;
  let written = 0;
  for (let turn = 0; count < size; turn += 1) {
    const { title = '', markdown = '' } = documents[(turn * 7919) % documents.length] ?? {};
    const passages = (markdown.match(cut) ?? []).slice(0, size - count).map((text) => `${text} n${count++}`);
    batch.push({ title, passages });
    if (count - written < PASSAGES_A_WRITE && count < size) continue;
    yield batch;
    batch = [];
    written = count;
  }
}
