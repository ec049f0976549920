/*
 * Runs the clients for provider keys, process models and usage figures against a real back end,
 * and reads the effect of each change from the pipeline-plan function. The tests share one firm
 * and build on each other, so their order matters: the keys, choices and calls left by one are
 * what later ones expect. A small local server plays the embeddings provider and notes what it was
 * sent. The last test takes the firm's rights away, so anything that changes settings must come
 * before it.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { PipelinePlan } from '#contract/ai/process-models.ts';
import { anne, backend, set_up_page_firm } from '#e2e/page-firm.ts';
import * as providers from './ai-providers.ts';
import * as prices from './model-prices.ts';
import * as models from './process-models.ts';

set_up_page_firm();
// Otherwise the platform key or the permission for local addresses set in one test would change
// the verdicts of the next.
afterEach(() => vi.unstubAllEnvs());

/** A local embeddings provider that records its requests. */
const asked: { authorization?: string; body: { model: string; dimensions?: number } }[] = [];
const vectors = createServer(async (request, answer) => {
  const body = JSON.parse(Buffer.concat(await request.toArray()).toString());
  asked.push({ authorization: request.headers.authorization, body });
  // Only the model named long answers with 1536 numbers. Any other gives 1024, the size that is
  // accepted below.
  const places = body.model === 'long' ? 1536 : 1024;
  answer.setHeader('content-type', 'application/json');
  // The 2 tokens reported here come back as prompt_tokens in the usage test.
  answer.end(JSON.stringify({ data: [{ embedding: Array(places).fill(0.1) }], usage: { prompt_tokens: 2 } }));
});
// Port 0 lets the system pick a free port, which the test later reads from address().
beforeAll(() => new Promise<void>((done) => vectors.listen(0, '127.0.0.1', done)));
afterAll(() => vectors.close());

/** The effective model of a line of the plan, why, and with whose key. */
async function line(process_id: string, usage: string) {
  const { data, error } = await anne.functions.invoke('pipeline-plan', { body: {} });
  if (error) throw error;
  // Parsing also checks the answer against the contract. Process and usage are both compared
  // because a process can have several lines, as recherche has for embeddings and reranker.
  const found = PipelinePlan.parse(data).processus.find(
    (item) => item.process_id === process_id && item.usage === usage,
  );
  // A missing line fails with its name instead of as a puzzling difference between lists.
  if (!found || found.usage === null) throw new Error(`${process_id}/${usage}`);
  return [found.effective?.model ?? null, found.verdict, found.cle];
}

/**
 * Runs SQL directly on the tables, past the checks of the clients, to look at what is stored or to
 * set up a state.
 */
const as_owner = (sql: string, values: unknown[] = []) => backend.database.as_owner((tx) => tx.rows(sql, values));

test('a key is stored encrypted, is used automatically, and is kept when only its other fields change', async () => {
  expect(await line('structure', 'llm')).toEqual([null, 'sans_cle', null]);
  // The page shows the warnings as they are, so they may hold no code.
  const { data: plan } = await anne.functions.invoke('pipeline-plan', { body: {} });
  expect(plan.warnings).toEqual([expect.not.stringContaining('_')]);
  const api_key = 'cle-secrete-du-cabinet';
  expect(await providers.configure_provider({ provider: 'mistral', api_key, libelle: 'Production' })).toMatchObject({
    ok: true,
    value: { credential: { provider: 'mistral', has_secret: true } },
  });
  // The whole rows are searched as text, so the key would be found in whichever column it was
  // left.
  expect(JSON.stringify(await as_owner('select * from tenant_provider_credentials'))).not.toContain(api_key);
  // It never goes to another address than the one it was given for.
  const address = (endpoint_url: string) => providers.configure_provider({ provider: 'mistral', endpoint_url });
  expect(await address('https://ailleurs.exemple.fr/v1')).toMatchObject({
    ok: false,
    error: { message: expect.stringContaining('donnez aussi la clé') },
  });
  // Capitals in the host and a slash at the end do not make another address, so no new key is
  // asked for.
  expect(await address('https://API.mistral.ai/v1/')).toMatchObject({ ok: true });
  await providers.configure_provider({ provider: 'mistral', model: 'mistral-small-latest' });
  // The label is null because the later calls did not repeat it: a label left out is cleared,
  // whereas a key left out stays.
  expect(await providers.list_provider_credentials()).toMatchObject({
    value: [{ provider: 'mistral', usages: ['llm', 'embeddings'], has_secret: true, libelle: null }],
  });
  expect(await line('structure', 'llm')).toEqual(['mistral-small-latest', 'byok', 'propre']);
  // The model saved with the key is a chat model, so embeddings use another one of the same
  // provider. Mistral offers no reranker here, which gives 'aucun' in the next line.
  expect(await line('recherche', 'embeddings')).toEqual(['mistral-embed', 'byok', 'propre']);
  expect(await line('recherche', 'reranker')).toEqual([null, 'aucun', null]);
});

test('a chosen model takes precedence, fails without its key, and can be reset to the platform’s', async () => {
  const structure = { process_id: 'structure', usage: 'llm' };
  await providers.configure_provider({ provider: 'anthropic', api_key: 'autre-cle', model: 'claude' });
  // This edits the older key last, yet it stays first in the list, which follows creation and not
  // change.
  await providers.configure_provider({ provider: 'mistral', model: 'mistral-small-latest' });
  expect(await providers.list_provider_credentials()).toMatchObject({
    value: [{ provider: 'mistral' }, { provider: 'anthropic' }],
  });
  const chosen = await models.set_process_model({ ...structure, provider: 'anthropic', model: 'claude-grand' });
  expect(chosen).toMatchObject({ ok: true, value: { verdict: 'choisi', effective: { model: 'claude-grand' } } });

  expect(await providers.delete_provider_credential('anthropic')).toEqual({ ok: true, value: true });
  // Deleting again is no error, but answers false.
  expect(await providers.delete_provider_credential('anthropic')).toEqual({ ok: true, value: false });
  // The choice outlives its key. The line reports the missing key and does not quietly turn to
  // Mistral, whose key is still there, until the choice is reset.
  expect(await line('structure', 'llm')).toEqual([null, 'sans_cle', null]);
  expect(await models.reset_process_model(structure)).toMatchObject({ value: { choix: null, verdict: 'byok' } });
});

test('the platform’s key serves firms without their own, unless they refuse it', async () => {
  expect(await providers.read_platform_providers()).toEqual([]);
  vi.stubEnv('ZELU_CLE_EUROUTER', 'cle-de-la-plateforme');
  // The same call gave an empty list before the variable was set, so the variable is read at each
  // call.
  expect(await providers.read_platform_providers()).toEqual(['eurouter']);
  // The firm's own key would win over the platform's, so it has to go first.
  await providers.delete_provider_credential('mistral');
  expect(await line('structure', 'llm')).toEqual(['gemma-4', 'defaut', 'plateforme']);
  // The platform's key does not serve every process: this one still needs a key of the firm.
  expect(await line('converse', 'llm')).toEqual([null, 'sans_cle', null]);

  expect(await providers.set_cle_plateforme_ia(false)).toEqual({ ok: true, value: false });
  expect(await providers.get_cle_plateforme_ia()).toEqual({ ok: true, value: false });
  expect(await line('structure', 'llm')).toEqual([null, 'sans_cle', null]);
  // The firm is shared, so the refusal is taken back for the tests that follow.
  await providers.set_cle_plateforme_ia(true);
});

test.each([
  ['converse', 'llm', 'eurouter', 'gemma-4', /rendrait l'assistant muet$/],
  ['recherche', 'embeddings', 'mistral', 'mistral-embed', /est verrouillée/],
  ['structure', 'llm', 'bge_selfhost', 'bge', /ne déclare pas l'usage « llm »/],
  ['structure', 'llm', 'openai', 'k'.repeat(40), /ressemble à une clé/],
])('%s/%s does not take %s', async (process_id, usage, provider, model, reason) => {
  const refused = await models.set_process_model({ process_id, usage, provider, model });
  // The code is the same for the four refusals, so only the message shows that the intended rule
  // was the one that refused.
  expect(refused).toMatchObject({
    ok: false,
    error: { code: 'invalid_input', message: expect.stringMatching(reason) },
  });
});

test.each([
  [{ provider: 'openai', endpoint_url: 'https://192.168.1.4/v1' }, /réseau privé/],
  [{ provider: 'openai', endpoint_url: 'https://api.mistral.ai/v1' }, /^L'adresse .* est celle de Mistral/],
  [{ provider: 'eurouter', endpoint_url: 'https://exemple.fr/v1' }, /CANTONNÉ/],
  [{ provider: 'openai', libelle: 'k'.repeat(40) }, /ressemble à une clé/],
] as const)('the back end itself refuses %j', async (input, reason) => {
  // A key is sent each time because a new address without one is refused for that reason alone,
  // which would hide the rule under test.
  const refused = await providers.configure_provider({ api_key: 'cle', ...input });
  expect(refused).toMatchObject({ ok: false, error: { message: expect.stringMatching(reason) } });
});

test('an unknown embedding model is tested first, and its address is checked when it is called', async () => {
  await providers.configure_provider({ provider: 'openai', api_key: 'cle-openai', model: 'gpt' });
  const { port } = vectors.address() as AddressInfo;
  const address = `http://127.0.0.1:${port}/v1/`;
  // The address goes straight into the table, past the checks made when a key is configured, so
  // that only the check at the time of the call is left to stop it.
  await as_owner(`update tenant_provider_credentials set endpoint_url = $1 where provider = 'openai'`, [address]);
  const choose = (model: string) =>
    models.set_process_model({ process_id: 'embeddings', usage: 'embeddings', provider: 'openai', model });

  expect(await choose('court')).toMatchObject({ ok: false, error: { code: 'provider_blocked' } });
  // The refusal came before any connection: the local server has seen no request.
  expect(asked).toEqual([]);
  vi.stubEnv('ZELU_SORTANT_LOCAL', '1');
  // The trial call goes through now, but its 1536 numbers do not fit and the model is not taken.
  expect(await choose('long')).toMatchObject({ ok: false, error: { message: expect.stringContaining('1536') } });
  expect(await choose('court')).toMatchObject({
    ok: true,
    value: { effective: { model: 'court' }, dernier_passage: { provider: 'openai', model: 'court' } },
  });
  // The key stored for the provider was sent, and 1024 dimensions were asked for.
  expect(asked.at(-1)).toMatchObject({ authorization: 'Bearer cle-openai', body: { dimensions: 1024 } });
  expect(await models.revectoriser_fonds()).toMatchObject({ value: { restants: 0, version_cible: 'court-v1024' } });
});

test('the firm’s two other switches are kept, the notice to members once', async () => {
  expect(await models.set_chat_model_editable(true)).toEqual({ ok: true, value: { actif: true } });
  expect(await models.read_member_notice()).toEqual({ ok: true, value: { read_journal_information_at: null } });
  const first = await models.confirm_member_notice();
  expect(first).toMatchObject({ ok: true, value: { read_journal_information_at: expect.any(String) } });
  // The second confirmation returns the first date, so the moment of the first notice is not
  // overwritten.
  expect(await models.confirm_member_notice()).toEqual(first);
});

test('the firm can ask where its data goes', async () => {
  const { data } = await anne.functions.invoke('settings-read/data-locations', { body: {} });
  // The array must have exactly this length of twelve. An empty object accepts whatever stands in
  // its place. The models and the http: origin come from the choices and the address stored by the
  // tests above.
  expect(data).toMatchObject({
    destinations: [
      { category: 'storage', state: 'active', file_count: 0 },
      { category: 'inference', process_id: 'structure', provider: 'openai', model: 'gpt' },
      {},
      {},
      {},
      { process_id: 'embeddings', model: 'court', state: 'choisi', origin: expect.stringMatching(/^http:/) },
      ...Array(6).fill({ provider: 'openai' }),
    ],
    eu_eea: 'unknown',
  });
});

test('usage is read as calls, and summed for the costs of a month; prices come from the grid', async () => {
  const ledger = await prices.read_metrics({ projection: 'ledger' });
  // Two rows, for the trials of long and court. The blocked attempt left none, while the model
  // that was turned down counts because its provider had answered.
  expect(ledger).toMatchObject({ rows: [{ source: 'ingest_embeddings' }, {}], rattachement: true, attribution: true });
  // 86,400,000 milliseconds are one day, enough to include the calls of this run.
  const since = new Date(Date.now() - 86_400_000).toISOString();
  expect(await prices.read_metrics({ projection: 'benchmark_usage', since })).toEqual([
    { source: 'ingest_embeddings', provider: 'openai', model: 'court', prompt_tokens: 2, completion_tokens: 0 },
    { source: 'ingest_embeddings', provider: 'openai', model: 'long', prompt_tokens: 2, completion_tokens: 0 },
  ]);
  expect(await prices.load_pricing_grid()).toContainEqual(
    expect.objectContaining({ model: 'mistral-embed', prompt_per_1m: 0.1, verifie_le: '2026-08-21' }),
  );
});

test('members read the plan and the keys, and change nothing', async () => {
  // Every role in the table is changed, so the signed-in user is now a plain member.
  await as_owner(`update companies_roles set role = 'membre'`);
  expect(await line('embeddings', 'embeddings')).toEqual(['court', 'choisi', 'propre']);
  expect(await providers.list_provider_credentials()).toMatchObject({ value: [{ provider: 'openai' }] });
  const forbidden = { ok: false, error: { code: 'no_tenant' } };
  expect(await providers.configure_provider({ provider: 'openai', api_key: 'x' })).toMatchObject(forbidden);
  expect(await providers.delete_provider_credential('openai')).toMatchObject(forbidden);
  expect(await providers.set_cle_plateforme_ia(false)).toMatchObject(forbidden);
  expect(await models.reset_process_model({ process_id: 'structure', usage: 'llm' })).toMatchObject(forbidden);
  // This client throws on a refusal, whereas those above return it as a result.
  await expect(prices.read_metrics({ projection: 'ledger' })).rejects.toThrow();
});
