import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import type { SupabaseClient } from '@supabase/supabase-js';
import { SearchResponse } from '#contract/documents/search.ts';
import { obtain_peer } from '../peers/peer.ts';
import { create_database, open_cluster, POSTGRES } from '../peers/postgres.ts';
import type { Bench } from './bench.ts';
import { options } from './options.ts';

const DOCUMENTS = 'documents.jsonl.gz';
const QUESTIONS = 'questions.jsonl';

export type SearchSet = {
  documents: { id: string; title: string; markdown: string }[];
  /** `relevant` lists the ids of the documents that answer the question. */
  questions: { question: string; relevant: string[] }[];
};

/** The set in the folder of `--questions`. Says what is missing when there is none. */
export function read_search_set(): SearchSet | undefined {
  const folder = options.questions;
  if (!folder) {
    console.log(
      `Needs --questions=<folder>, with ${DOCUMENTS} (id, title, markdown) and ${QUESTIONS} (question, relevant).`,
    );
    return undefined;
  }
  const lines_of = (bytes: Buffer) => JSON.parse(`[${bytes.toString().trim().replaceAll('\n', ',')}]`);
  return {
    documents: lines_of(gunzipSync(readFileSync(join(folder, DOCUMENTS)))),
    questions: lines_of(readFileSync(join(folder, QUESTIONS))),
  };
}

/** `new_database` gives the address of an empty database, or nothing for the embedded engine. */
export type Engine = { name: string; new_database(): Promise<string | undefined> };

/** Both engines, unless `--engine` names one. */
export async function open_engines(bench: Bench, { durable = false } = {}): Promise<Engine[]> {
  const embedded: Engine = { name: 'embedded', new_database: async () => undefined };
  if (options.engine === embedded.name || !obtain_peer(POSTGRES)) return [embedded];
  const server: Engine = {
    name: 'server',
    // Each in a cluster of its own: two that are migrated at once would both create the cluster's roles.
    async new_database() {
      const cluster = await open_cluster({ durable });
      bench.at_the_end(cluster.close);
      return create_database(cluster.url);
    },
  };
  return options.engine === server.name ? [server] : [embedded, server];
}

export async function search(client: SupabaseClient, query: string, limit: number): Promise<SearchResponse> {
  const { data, error } = await client.functions.invoke('search-rag', { body: { query, limit } });
  if (error) throw error;
  return SearchResponse.parse(data);
}
