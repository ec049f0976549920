// Imports a set and asks its questions, on both engines: `npm run bench -- search-quality <folder>`.
import { setTimeout as wait } from 'node:timers/promises';
import type { SupabaseClient } from '@supabase/supabase-js';
import { DOCUMENT_TITLE_MAX } from '#contract/documents/document-fields.ts';
import { SEARCH_LIMIT_MAX } from '#contract/documents/search.ts';
import { open_firm } from '../firms.ts';
import type { Bench } from './bench.ts';
import { deposit } from './ingestion.bench.ts';
import type { Subject } from './measure.ts';
import { type Engine, open_engines, read_search_set, type SearchSet, search } from './search-set.ts';

const FIRST = 10;

export async function subjects(bench: Bench): Promise<Subject[]> {
  const set = read_search_set();
  if (!set) return [];
  const engines = await open_engines(bench);
  return (await Promise.all(engines.map((engine) => measure_engine(bench, engine, set)))).flat();
}

async function measure_engine(bench: Bench, engine: Engine, { documents, questions }: SearchSet): Promise<Subject[]> {
  const back_end = await bench.start_back_end({ ZELU_DATABASE_URL: (await engine.new_database()) ?? '' });
  const client = await open_firm(back_end, 'Cabinet de mesure', 'mesure@cabinet.fr');
  // A document that is refused as an exact duplicate can't be found: it counts against the search.
  const set_ids = new Map<string, string>();
  for (const { id, title, markdown } of documents) {
    const body = { title: title.slice(0, DOCUMENT_TITLE_MAX), content_markdown: markdown };
    const document_id = await deposit(client, body);
    if (document_id) set_ids.set(document_id, id);
  }
  const passages = await until_processed(client, [...set_ids.keys()].at(-1));
  console.log(`${engine.name}: ${set_ids.size} of ${documents.length} documents, ${passages} passages`);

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
    { name: `${engine.name}: recall of the first ${FIRST} documents`, unit: '%', measure: mean(recall) },
    { name: `${engine.name}: mean reciprocal rank`, unit: '%', measure: mean(reciprocal_ranks) },
  ];
}

/** The queue keeps the order, so the last deposit ends last. Returns how many passages the library then has. */
async function until_processed(client: SupabaseClient, document_id: string | undefined): Promise<number> {
  const read = async (path: string, body: object) => {
    const { data, error } = await client.functions.invoke(`documents-read/${path}`, { body });
    if (error) throw error;
    return data;
  };
  const status = async () => (await read('document-record', { document_id, projection: 'status' })).status;
  while (['pending', 'processing'].includes(await status())) await wait(1000);
  return (await read('rag-collection-read', { projection: 'state' })).passages;
}
