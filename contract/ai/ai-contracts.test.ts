import { describe, expect, test } from 'vitest';
import type { z } from 'zod';
import { MetricsRequest, MetricsResponse } from './ai-metrics.ts';
import { estimate_tokens, find_model_price } from './benchmarks-and-costs.ts';
import {
  DatingLine,
  PipelinePlan,
  PROCESS_USAGE_LINES,
  ProcessModelChoice,
  ProcessModelResetRequest,
  ProcessModelSetRequest,
  ProcessModelsRequest,
} from './process-models.ts';
import { ProviderCredentialInput } from './provider-credentials.ts';
import { S3StorageInput } from './storage-backends.ts';

/** The path of each issue, with its code if it has one, else its message. */
function refusals(schema: z.ZodType, value: unknown): string[] {
  const issues = schema.safeParse(value).error?.issues ?? [];
  return issues.map((issue) => {
    const said = issue.code === 'custom' ? (issue.params?.['code'] ?? issue.message) : issue.code;
    return `${issue.path.join('.')}: ${said}`;
  });
}

describe('a provider key', () => {
  test('is sent without the spaces around its address, its model and its name', () => {
    const input = { provider: 'mistral', model: ' mistral-small ', endpoint_url: '  https://api.mistral.ai/v1 ' };
    expect(ProviderCredentialInput.parse({ ...input, libelle: ' ', api_key: '😀'.repeat(8000) })).toEqual({
      provider: 'mistral',
      model: 'mistral-small',
      endpoint_url: 'https://api.mistral.ai/v1',
      libelle: '',
      api_key: '😀'.repeat(8000),
    });
    expect(ProviderCredentialInput.safeParse({ provider: 'openai', endpoint_url: null, api_key: null }).success).toBe(
      true,
    );
  });

  test.each([
    [{ endpoint_url: '\thttps://api.mistral.ai/v1' }, /^endpoint_url: endpoint_url invalide : URL http/],
    [{ endpoint_url: 'https://clé.fr/v1' }, /^endpoint_url: ENDPOINT_HOTE_NON_ASCII$/],
    [{ endpoint_url: `https://a.fr/${'a'.repeat(2000)}` }, /^endpoint_url: .* 2 000 caractères Unicode$/],
    [{ api_key: 'k'.repeat(8001) }, /^api_key: .* 8 000 caractères Unicode$/],
    [{ libelle: 'aB3'.repeat(14) }, /^libelle: libelle ressemble à une clé/],
    [{ libelle: 'Clé\u202e' }, /^libelle: .* marque bidi$/],
    [{ model: 'Bearer abc' }, /^model: model ressemble à une clé/],
    [{ model: 'aB3'.repeat(14) }, /^model: Le modèle contient un texte interdit/],
    [{ endpoint_url: 'https://api.openai.com/v1' }, /^provider: ORIGINE_D_UN_AUTRE_FOURNISSEUR$/],
    [{ endpoint_url: 'https://10.0.0.1/v1' }, /^endpoint_url: Adresse refusée/],
    [{ provider: 'eurouter', endpoint_url: 'https://exemple.fr' }, /^endpoint_url: .* routeur CANTONNÉ/],
    [{ provider: 'inconnu' }, /^provider: invalid_value$/],
    [{ category: 'ia' }, /^: unrecognized_keys$/],
  ])('is refused once with %j', (change, refusal) => {
    expect(refusals(ProviderCredentialInput, { provider: 'mistral', ...change })).toEqual([
      expect.stringMatching(refusal),
    ]);
  });
});

test.each([
  [{}, []],
  [{ endpoint_url: ' HTTPS://s3.exemple.fr ', region: null }, []],
  [
    { endpoint_url: 'http://s3.exemple.fr' },
    [expect.stringContaining('endpoint_url doit être une URL https:// valide')],
  ],
  [{ endpoint_url: 'https://moi:secret@s3.exemple.fr' }, [expect.stringContaining('valide SANS identifiants')]],
  [{ bucket: '   ' }, ['bucket: too_small']],
  [{ region: 'r'.repeat(101) }, ['region: too_big']],
])('a storage with %j gives the refusals %j', (change, expected) => {
  const storage = { endpoint_url: 'https://s3.exemple.fr', bucket: 'documents', ...change };
  expect(refusals(S3StorageInput, storage)).toEqual(expected);
});

describe('the model of a process', () => {
  test('is chosen on these lines', () => {
    const marks = PROCESS_USAGE_LINES.map(
      ({ process_id, usage, reglable, optionnel }) =>
        `${process_id}/${usage}${reglable ? '' : ' locked'}${optionnel ? ' optional' : ''}`,
    );
    expect(marks).toEqual([
      'structure/llm',
      'date_par_modele/llm',
      'classement_categories_etiquettes/llm',
      'themes_resume/llm',
      'embeddings/embeddings',
      'recherche/embeddings locked',
      'recherche/reranker optional',
      'converse/llm',
      'seo_documents/llm',
      'seo_gate/embeddings locked',
      'seo_intentions/llm',
      'seo_rin/llm',
    ]);
  });

  const CHOICE = { process_id: 'converse', usage: 'llm', provider: 'mistral', model: 'mistral-small' };
  const LOCKED =
    'process_id: la ligne recherche/embeddings est verrouillée : suit le modèle de vectorisation du fonds — un seul espace vectoriel';
  const NOT_CALLED = "process_id: le processus « converse » n'appelle pas l'usage « reranker »";
  const NOT_SERVED = "provider: le fournisseur « anthropic » ne déclare pas l'usage « embeddings »";
  const MUTE =
    "provider: le fournisseur « eurouter » ne sait pas produire une réponse au fil de l'eau, et « converse » streame la sienne — la choisir rendrait l'assistant muet";

  test.each([
    [{}, [], []],
    [{ provider: 'eurouter' }, [], [MUTE]],
    [{ process_id: 'recherche', usage: 'embeddings' }, [LOCKED], [LOCKED]],
    [{ usage: 'reranker', provider: 'bge_selfhost' }, [NOT_CALLED], [NOT_CALLED]],
    [
      { process_id: 'embeddings', usage: 'embeddings', provider: 'anthropic' },
      [NOT_SERVED],
      [`${NOT_SERVED} (registre : llm)`],
    ],
    [{ process_id: 'hash' }, ['process_id: invalid_value'], ['process_id: invalid_value']],
    [{ revectoriser: false }, ['revectoriser: invalid_value'], ['revectoriser: invalid_value']],
  ])('set with %j is refused as an action and as an operation', (change, as_action, as_operation) => {
    expect(refusals(ProcessModelsRequest, { action: 'set', ...CHOICE, ...change })).toEqual(as_action);
    expect(refusals(ProcessModelSetRequest, { ...CHOICE, ...change })).toEqual(as_operation);
  });

  test('an optional line can be reset, a locked one can not', () => {
    expect(refusals(ProcessModelResetRequest, { process_id: 'recherche', usage: 'reranker' })).toEqual([]);
    expect(refusals(ProcessModelResetRequest, { process_id: 'recherche', usage: 'embeddings' })).toEqual([LOCKED]);
  });
});

describe('the plan of the models', () => {
  const model = { provider: 'mistral', model: '😀'.repeat(200) };
  const choice = {
    process_id: 'converse',
    usage: 'llm',
    choix: null,
    cle: 'plateforme',
    surcharge_plateforme: null,
    defaut: model,
    effective: model,
    verdict: 'defaut',
    reason: 'Modèle par défaut',
    verrou: null,
    fournisseurs_disponibles: [{ id: 'mistral', cle: 'plateforme' }],
    dernier_passage: null,
  };
  const dating = { process_id: 'datation_auteurs', parent: 'semantic', usage: null, reason: 'Sans modèle' };
  const stage = {
    stage: 'hash',
    calls_provider: false,
    category: null,
    wired: true,
    default: null,
    override: null,
    effective: null,
    verdict: 'sans_modele',
    reason: 'Sans modèle',
  };

  test('has one line for each stage, for each model and for the dating', () => {
    const plan = (stages: number, choices: number) => ({
      stages: Array.from({ length: stages }, () => stage),
      processus: [...Array.from({ length: choices }, () => choice), dating],
      warnings: [],
    });
    expect(PipelinePlan.parse(plan(6, 12)).processus.slice(-2)).toEqual([{ ...choice, parent: null }, dating]);
    expect(refusals(PipelinePlan, plan(5, 12))).toEqual(['stages: too_small']);
    expect(refusals(PipelinePlan, plan(6, 13))).toEqual(['processus: too_big']);
  });

  test.each([
    [ProcessModelChoice, { effective: { ...model, model: '😀'.repeat(201) } }, 'effective.model: too_big'],
    [
      ProcessModelChoice,
      { fournisseurs_disponibles: Array.from({ length: 8 }, () => ({ id: 'mistral', cle: 'propre' })) },
      'fournisseurs_disponibles: too_big',
    ],
    [ProcessModelChoice, dating, 'process_id: invalid_value'],
    [DatingLine, { ...dating, usage: 'llm' }, 'usage: invalid_type'],
  ])('refuses a line, case %#', (schema, change, refusal) => {
    expect(refusals(schema, { ...choice, ...change })).toContain(refusal);
  });
});

test('the metrics answer a list, or the accounts with their two marks', () => {
  expect(refusals(MetricsRequest, { projection: 'benchmark_usage', since: new Date().toISOString() })).toEqual([]);
  expect(refusals(MetricsRequest, { projection: 'benchmark_usage', since: 'hier' })).toEqual(['since: invalid_format']);
  expect(MetricsResponse.safeParse([{ provider: 'mistral' }]).success).toBe(true);
  expect(MetricsResponse.safeParse({ rows: [{}], rattachement: true, attribution: false }).success).toBe(true);
  expect(MetricsResponse.safeParse({ rows: [[]], rattachement: true, attribution: false }).success).toBe(false);
});

test('a text of so many characters takes about a quarter as many tokens', () => {
  expect([0, 1, 8, 9, -1, Number.POSITIVE_INFINITY, null].map(estimate_tokens)).toEqual([0, 1, 2, 3, null, null, null]);
});

test.each([
  ['mistral', 'a', 0],
  [null, 'a', null],
  ['', 'b', 2],
  ['mistral', 'b', null],
  ['mistral', '', null],
])('the price of %j and %j is that of row %j', (provider, model, row) => {
  const prices = [
    { provider: 'mistral', model: 'a' },
    { provider: 'eurouter', model: 'a' },
    { provider: 'eurouter', model: 'b' },
  ];
  expect(find_model_price(prices, provider, model)).toBe(row === null ? null : prices[row]);
});
