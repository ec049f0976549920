import type { RequestListener } from 'node:http';
import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { at_the_end } from '#e2e/at-the-end.ts';
import { type AiProvider, open_ai_provider } from '#e2e/peers/ai-provider.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';

let backend: TestBackend;
let peer: AiProvider;
let client: SupabaseClient;
let firms = 0;

beforeAll(async () => {
  [backend, peer] = await Promise.all([open_test_backend(), open_ai_provider()]);
  at_the_end(peer.close);
});

beforeEach(async () => {
  firms += 1;
  client = await open_firm(backend, `Cabinet ${firms}`, `anne${firms}@cabinet.fr`);
  peer.mock.reset();
  peer.sent.length = 0;
});

async function call(path: string, body: object) {
  const { data, error } = await client.functions.invoke(path, { body });
  if (error) throw new Error(await error.context.text());
  return data;
}

async function ingest(body: object): Promise<string> {
  const { document_id } = await call('ingest-document', body);
  await backend.worker.until_idle({ skip_pauses: true });
  return document_id;
}

const add_key = () =>
  call('configure-provider', { provider: 'mistral', model: 'mistral-small-latest', api_key: 'cle' });
const found = async (query: string) =>
  new Set((await call('search-rag', { query })).map((hit: { document_id: string }) => hit.document_id));
const status =
  (code: number, body = '{}'): RequestListener =>
  (_, response) =>
    response.writeHead(code).end(body);

test('re-vectorising goes page by page, stops without credit, and resumes where it was', async () => {
  const ids: string[] = [];
  for (const word of ['un', 'deux', 'trois', 'quatre', 'cinq']) {
    ids.push(await ingest({ title: word, content_markdown: `Le congé ${word}.` }));
  }
  await add_key();
  const revectorise = () => call('process-models', { action: 'revectoriser', page_size: 2 });
  const remaining = async () => (await call('pipeline-plan', {})).fonds.documents_restants;
  const vector = JSON.stringify({ data: [{ embedding: Array(1024).fill(1) }] });
  for (const listener of [status(200, vector), status(200, vector), status(402), status(402)])
    peer.answer_next(listener);
  expect(await revectorise()).toEqual({ enfiles: 2, restants: 3, echecs: 0, version_cible: 'mistral-embed-v1024' });
  await backend.worker.until_idle();
  expect([peer.sent.length, await remaining()]).toEqual([4, 3]);
  expect(await found('congé')).toEqual(new Set(ids));

  peer.sent.length = 0;
  await revectorise();
  await backend.worker.until_idle();
  expect([peer.sent.length, await remaining()]).toEqual([3, 0]);
  const states = await backend.database.as_owner((tx) =>
    tx.rows('select distinct status from documents where id = any ($1)', [ids]),
  );
  expect(states).toEqual([{ status: 'processed' }]);
});

test('a key that is deleted while re-vectorising stops it, and the search goes on by words', async () => {
  const ids: string[] = [];
  for (const word of ['un', 'deux', 'trois']) {
    ids.push(await ingest({ title: word, content_markdown: `Le congé ${word}.` }));
  }
  await add_key();
  expect((await call('pipeline-plan', {})).warnings).toEqual([expect.stringMatching(/^3 document.*mistral-embed/)]);

  const choice = { process_id: 'embeddings', usage: 'embeddings', provider: 'mistral', model: 'mistral-embed' };
  await call('process-models', { action: 'set', ...choice });
  peer.answer_next(async (request, response) => {
    await client.rpc('delete_tenant_provider_credential', { p_provider: 'mistral' });
    status(200, JSON.stringify({ data: [{ embedding: Array(1024).fill(1) }] }))(request, response);
  });
  await call('process-models', { action: 'revectoriser', page_size: 1 });
  await backend.worker.until_idle({ skip_pauses: true });
  const { fonds } = await call('pipeline-plan', {});
  expect(fonds).toMatchObject({ version_cible: 'mistral-embed-v1024', documents_restants: 2 });
  expect(await found('congé')).toEqual(new Set(ids));
  expect(peer.sent).toHaveLength(1);
});
