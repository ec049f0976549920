import { beforeAll, expect, test } from 'vitest';
import { at_the_end } from '#e2e/at-the-end.ts';
import { call_as } from '#e2e/call-as.ts';
import { type AiProvider, open_ai_provider } from '#e2e/peers/ai-provider.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { provider_required_fields } from '#renderer/manifest/registries/ai-models.ts';
import { AI_PROVIDER_REGISTRY } from '#renderer/manifest/registries/ai-providers.ts';

let backend: TestBackend;
let peer: AiProvider;

beforeAll(async () => {
  [backend, peer] = await Promise.all([open_test_backend(), open_ai_provider()]);
  at_the_end(peer.close);
  const resume = { texte: 'Un bail.', extrait: 'Le preneur loue un local' };
  const answers = {
    ...{ 'AAAA-MM-JJ': { date: null }, equivalences: { categories: [], etiquettes: [] } },
    'Tu lis': { themes: [], resume },
  };
  for (const [words, answer] of Object.entries(answers)) {
    peer.mock.addFixture({
      match: { predicate: ({ messages }) => String(messages[0]?.content).includes(words) },
      response: { content: JSON.stringify(answer) },
    });
  }
  peer.mock.onMessage('Question : Que loue le preneur ?', { content: 'Un local [1].' });
});

const WRITERS = AI_PROVIDER_REGISTRY.filter(({ usages }) => usages.includes('llm')).map(({ id }) => id);

test.each(WRITERS)('a key of %s is enough for summaries, the conversation and the search', async (provider) => {
  const client = await open_firm(backend, provider, `anne@${provider}.fr`);
  const model = provider_required_fields(provider).model ? 'modele-essai' : undefined;
  await call_as(client, 'configure-provider', { provider, model, api_key: 'cle' });
  const text = { title: 'Bail', content_markdown: 'Le preneur loue un local pour neuf ans.' };
  const { document_id } = await call_as(client, 'ingest-document', text);
  await backend.worker.until_idle({ skip_pauses: true });
  expect(await call_as(client, 'documents-read/document-metadata', { document_id })).toMatchObject({
    status: 'processed',
    metadata: {
      ...{ summary: 'Un bail.', provider },
      // Another provider's vectors need an explicit choice: until then the words are searched.
      embeddings_version: provider === 'mistral' ? 'mistral-embed-v1024' : 'lexical-fr-v1024',
    },
  });

  const { session } = (await client.auth.getSession()).data;
  const response = await fetch(`${backend.origin}/functions/v1/converse`, {
    method: 'POST',
    headers: { authorization: `Bearer ${session?.access_token}` },
    body: JSON.stringify({ query: 'Que loue le preneur ?' }),
  });
  // The router can't stream, so the conversation quotes the passages.
  expect(await response.text()).toContain(provider === 'eurouter' ? 'Aucun modèle' : 'Un local [1].');
});
