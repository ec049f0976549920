/*
 * Measures how long documents take from upload until they are processed, and how long small reads
 * by another firm wait in the meantime. `open_deposits` starts one back end and returns a maker of
 * firms, a timer for a batch of deposits and a subject on the waits. Each timed batch adds to the
 * same `waits`, so that subject has a figure only after a batch has run.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { SupabaseClient } from '@supabase/supabase-js';
import { open_firm } from '../firms.ts';
import type { Bench } from './bench.ts';
import { type Subject, time_of } from './measure.ts';
import type { Engine } from './search-set.ts';

/** As many uploads at once as there are processes that read files. */
const SENDERS = 2;
const READ_EVERY_MS = 50;

/** `document_id` is filled in once the back end has taken it. */
export type Deposit = { client: SupabaseClient; body: object; document_id?: string };

/** A back end to deposit documents in, while another firm makes small reads. */
export async function open_deposits(bench: Bench, engine: Engine) {
  const back_end = await bench.start_back_end({ ZELU_DATABASE_URL: (await engine.new_database()) ?? '' });
  let firms = 0;
  const new_firm = () => open_firm(back_end, 'Cabinet de mesure', `mesure${++firms}@cabinet.fr`);
  const reader = await new_firm();
  const waits: number[] = [];

  /** The time until all are processed. */
  async function time_to_searchable(deposits: Deposit[]): Promise<number> {
    let is_done = false;
    const reading = (async () => {
      for (; !is_done; await wait(READ_EVERY_MS))
        waits.push(await time_of(() => reader.from('companies').select('id')));
    })();
    // Ends the reading loop even when a deposit fails, since that loop runs until the flag is set.
    const time = await time_of(() => deposit_all(deposits)).finally(() => {
      is_done = true;
    });
    await reading;
    return time;
  }
  const reads_meanwhile: Subject = {
    name: `${engine.name}: a small read meanwhile, 95th percentile`,
    unit: 'ms',
    // With 10 waits this takes index 9, the longest; without any it is not a number.
    measure: () => waits.toSorted((a, b) => a - b)[Math.floor(0.95 * waits.length)] ?? Number.NaN,
  };
  return { new_firm, time_to_searchable, reads_meanwhile };
}

/** Near duplicates are acknowledged, exact ones left out. The last deposit of a firm ends last. */
async function deposit_all(deposits: Deposit[]): Promise<void> {
  // One iterator for both senders, so each deposit is taken by one of them, whichever is free
  // first.
  const waiting = deposits.values();
  async function send() {
    const last_of = new Map<SupabaseClient, string>();
    for (const next of waiting) {
      const { client, body } = next;
      const document_id = await deposit(client, body);
      next.document_id = document_id;
      if (document_id) last_of.set(client, document_id);
    }
    for (const [client, document_id] of last_of) await until_processed(client, document_id);
  }
  await Promise.all(Array.from({ length: SENDERS }, send));
}

async function until_processed(client: SupabaseClient, document_id: string): Promise<void> {
  while (true) {
    const body = { document_id, projection: 'status' };
    const { data } = await client.functions.invoke('documents-read/document-record', { body });
    if (['processed', 'degraded'].includes(data?.status)) return;
    // A failed read has no status and ends up here too, so the loop does not go on in silence.
    if (!['pending', 'processing'].includes(data?.status)) throw new Error(`A document is ${data?.status}.`);
    await wait(100);
  }
}

async function deposit(client: SupabaseClient, body: object): Promise<string | undefined> {
  const { data, error } = await client.functions.invoke('ingest-document', { body });
  if (!error) return data.document_id;
  const { code, message, details } = (await error.context.json()).error;
  if (code !== 'document_doublon') throw new Error(message);
  // An exact duplicate, or a near one refused again after its acknowledgement, is left without an
  // id. So the call below happens at most once for a deposit.
  if (details.verdict !== 'quasi' || 'doublon_acquitte' in body) return undefined;
  const documents_ecartes = details.voisins.map(({ document_id }: { document_id: string }) => document_id);
  return deposit(client, { ...body, doublon_acquitte: { documents_ecartes } });
}
