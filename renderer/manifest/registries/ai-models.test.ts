/*
 * Checks the lookups of the AI registries with literal values: required fields, model facts,
 * credential usages and inference locations.
 */
import { expect, test } from 'vitest';
import { embedding_dimension, model_publisher_country, provider_required_fields } from './ai-models.ts';
import { credential_usage_allowed, credential_usages, provider_inference_locations } from './ai-providers.ts';

test.each([
  ['mistral', ['api_key']],
  ['eurouter', ['api_key']],
  ['tensorx', ['api_key']],
  ['openai', ['api_key', 'model']],
  ['anthropic', ['api_key', 'model']],
  ['google', ['api_key', 'model']],
  ['bge_selfhost', ['endpoint_url']],
  ['acme', ['api_key', 'endpoint_url', 'model']],
])('to use %s, a firm gives %j', (provider_id, fields) => {
  // Keeps the names of the fields marked as required. Since `toEqual` compares arrays in order,
  // the order of the returned keys matters too.
  const required = Object.entries(provider_required_fields(provider_id)).filter(([, is_required]) => is_required);
  expect(required.map(([field]) => field)).toEqual(fields);
});

test('models are found by name, their country also by provider', () => {
  expect(embedding_dimension('mistral-embed')).toBe(1024);
  // The same model under another provider gives null, so a provider that is passed narrows the
  // search.
  expect(embedding_dimension('mistral-embed', 'openai')).toBeNull();
  expect(embedding_dimension('gemma-4')).toBeNull();
  expect(model_publisher_country('gpt-oss-120b', 'eurouter')).toEqual({ code: 'US', deduit: false });
  // `deduit` tells the two answers apart: here the country is inferred, while the call above has
  // it as false.
  expect(model_publisher_country('gpt-9', 'openai')).toEqual({ code: 'US', deduit: true });
  expect(model_publisher_country(null, '')).toBeNull();
});

test('a credential serves what its provider or its category says', () => {
  expect(credential_usages('mistral')).toEqual(['llm', 'embeddings']);
  expect(credential_usages('acme')).toEqual([]);
  expect(credential_usages('acme', 'seo_data')).toEqual(['seo_data']);
  // The provider's own usages win over the category; for `acme`, which has none, the category
  // decides.
  expect(credential_usages('object_store', 'ia')).toEqual(['object_store']);
  expect(credential_usage_allowed('openai', 'llm', 'mistral')).toBe(true);
  expect(credential_usage_allowed('openai', 'embeddings', 'mistral')).toBe(false);
});

test('"EU" is not a country, so its inference location is unknown', () => {
  // `toMatchObject` ignores extra properties, but the array must hold exactly one location.
  expect(provider_inference_locations('EU', '2026-09-06')).toMatchObject([{ status: 'unknown', verified_at: null }]);
  expect(provider_inference_locations('GR', '2026-09-06')).toMatchObject([{ country: 'gr', zone: 'eu_eea' }]);
});
