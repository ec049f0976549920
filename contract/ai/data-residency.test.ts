import { expect, test } from 'vitest';
import { DataLocationsRequest, DataLocationsResponse } from './data-residency.ts';

const LOCATION = {
  country: 'fr',
  subdivision: null,
  city: null,
  zone: 'eu_eea',
  source: 'Documentation',
  verified_at: '2026-01-31',
  scope: 'provider_inference',
  status: 'established',
};
const DESTINATION = {
  category: 'inference',
  destination: 'Mistral',
  process_id: 'recherche',
  usage: 'embeddings',
  provider: 'mistral',
  model: null,
  origin: null,
  state: 'active',
  reason: null,
  file_count: 12,
  locations: [LOCATION],
};

test.each([
  ['a whole destination', {}, true],
  ['another category', { category: 'backup' }, false],
  ['an empty state', { state: '' }, false],
  ['no locations', { locations: undefined }, false],
  ['a location that names a city', { locations: [{ ...LOCATION, city: 'Paris' }] }, false],
  ['half a document', { file_count: 0.5 }, false],
  ['an undeclared key', { document_id: 'x' }, false],
])('%s', (_, change, accepted) => {
  const answer = {
    destinations: [{ ...DESTINATION, ...change }],
    stored_in: [],
    inference_in: [LOCATION],
    eu_eea: 'yes',
  };
  expect(DataLocationsResponse.safeParse(answer).success).toBe(accepted);
});

test('the request takes no key', () => {
  expect(DataLocationsRequest.safeParse({}).success).toBe(true);
  expect(DataLocationsRequest.safeParse({ company_id: 'x' }).success).toBe(false);
});
