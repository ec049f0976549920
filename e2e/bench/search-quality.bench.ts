// Imports a library and asks its questions, on each engine: `npm run bench -- search-quality --questions=<folder>`.
// The import takes many minutes, so it also serves to measure whether it slows down as the library grows.
import { DOCUMENT_TITLE_MAX } from '#contract/documents/document-fields.ts';
import { SEARCH_LIMIT_MAX } from '#contract/documents/search.ts';
import type { Bench } from './bench.ts';
import { type Deposit, open_deposits } from './deposits.ts';
import type { Subject } from './measure.ts';
import { options } from './options.ts';
import { type Engine, open_engines, read_search_set, type SearchSet, search } from './search-set.ts';

const FIRST = 10;
const SLICE = options.small ? 100 : 1000;

export async function subjects(bench: Bench): Promise<Subject[]> {
  const set = read_search_set();
  if (!set) return [];
  const documents = evenly_mixed(set.documents).slice(0, options.small ? 3 * SLICE : undefined);
  if (documents.length < 2 * SLICE) throw new Error(`The library needs at least ${2 * SLICE} documents.`);
  const engines = await open_engines(bench, { durable: true });
  const libraries = await Promise.all(engines.map((engine) => open_library(bench, engine, { ...set, documents })));

  // An engine has the machine to itself while it is timed. For the rest, both work side by side.
  for (const library of libraries) await library.import_first();
  await Promise.all(libraries.map((library) => library.import_middle()));
  for (const library of libraries) await library.import_last();
  return (await Promise.all(libraries.map((library) => library.ask_and_report()))).flat();
}

async function open_library(bench: Bench, engine: Engine, { documents, questions }: SearchSet) {
  const { new_firm, time_to_searchable, reads_meanwhile } = await open_deposits(bench, engine);
  const client = await new_firm();
  const texts = documents.map(({ id, title, markdown }): Deposit & { id: string } => ({
    id,
    client,
    body: { title: title.slice(0, DOCUMENT_TITLE_MAX), content_markdown: markdown },
  }));
  let [first_ms, last_ms] = [0, 0];

  async function ask_and_report(): Promise<Subject[]> {
    // A document that is refused as an exact duplicate can't be found: it counts against the search.
    const set_ids = new Map(texts.flatMap(({ id, document_id }) => (document_id ? [[document_id, id]] : [])));
    const body = { projection: 'state' };
    const { data, error } = await client.functions.invoke('documents-read/rag-collection-read', { body });
    if (error) throw error;
    console.log(`${engine.name}: ${set_ids.size} of ${texts.length} documents, ${data.passages} passages`);

    let recall = 0;
    let reciprocal_ranks = 0;
    for (const { question, relevant } of questions) {
      const hits = await search(client, question, SEARCH_LIMIT_MAX);
      const first = [...new Set(hits.map(({ document_id }) => set_ids.get(document_id) ?? ''))].slice(0, FIRST);
      const ranks = first.flatMap((id, index) => (relevant.includes(id) ? index + 1 : []));
      recall += ranks.length / Math.min(relevant.length, FIRST);
      reciprocal_ranks += 1 / (ranks[0] ?? Infinity);
    }
    const mean = (sum: number) => () => (100 * sum) / questions.length;
    return [
      {
        ...{ name: `${engine.name}: ${SLICE} of ${texts.length} texts until searchable`, unit: 'ms', runs: 1 },
        sides: [
          { name: 'the last', measure: () => last_ms },
          { name: 'the first', measure: () => first_ms },
        ],
      },
      reads_meanwhile,
      { name: `${engine.name}: recall of the first ${FIRST} documents`, unit: '%', measure: mean(recall) },
      { name: `${engine.name}: mean reciprocal rank`, unit: '%', measure: mean(reciprocal_ranks) },
    ];
  }

  return {
    async import_first() {
      first_ms = await time_to_searchable(texts.slice(0, SLICE));
    },
    import_middle: () => time_to_searchable(texts.slice(SLICE, -SLICE)),
    async import_last() {
      last_ms = await time_to_searchable(texts.slice(-SLICE));
    },
    ask_and_report,
  };
}

/** So that the first and the last texts are of the same kinds and lengths. */
function evenly_mixed<T>(texts: T[]): T[] {
  const golden_ratio = (Math.sqrt(5) - 1) / 2;
  return texts
    .map((text, index) => ({ text, place: (index * golden_ratio) % 1 }))
    .sort((one, other) => one.place - other.place)
    .map(({ text }) => text);
}
