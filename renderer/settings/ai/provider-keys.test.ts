/*
 * Checks the functions behind the provider keys settings without rendering anything: rows and
 * their states, cell edits, coverage of usages, and the form's endpoint rules. `key` makes a
 * stored credential and `firm_row` turns it into its table row. The expected names, texts and row
 * order come from the real registry and the French translations, so a change there can break these
 * tests.
 */
import { expect, test } from 'vitest';
import type { ProviderCredential } from '#renderer/app/clients/ai-providers.ts';
import { already_served, uncovered_usages } from './key-coverage.ts';
import { edited_key_form } from './provider-actions.ts';
import { empty_key_form, endpoint_refusal, is_form_complete, warns_of_destination } from './provider-key-state.ts';
import { provider_model_lock, provider_rows } from './provider-rows.ts';

/**
 * A credential with a secret and no other details. `changes` is spread last, so it wins over each
 * default.
 */
const key = (provider: string, changes: Partial<ProviderCredential> = {}): ProviderCredential => ({
  ...{ id: provider, provider, category: 'ia', usages: [], model: null, endpoint_url: null, has_secret: true },
  ...{ updated_at: '2026-03-01T10:00:00Z', libelle: null, created_at: null, ...changes },
});
const firm_row = (credential: ProviderCredential) => {
  // Firm rows come after the platform's, so the last row is the one made from this credential.
  const row = provider_rows([credential], true).at(-1);
  if (!row) throw new Error('no row');
  return row;
};

// The third platform row runs on the instance and needs no key, so the switch doesn't affect it.
test.each([
  [true, ['plateforme', 'plateforme', 'instance', 'plateforme']],
  [false, ['plateforme_off', 'plateforme_off', 'instance', 'plateforme_off']],
  [null, [null, null, 'instance', null]],
])('with the platform key %s, its rows are %j', (active, states) => {
  expect(provider_rows([], active).map(({ etat }) => etat)).toEqual(states);
});

// The served list outranks the switch: even the instance row becomes `indisponible` when it isn't
// named. An unread list leaves every state null.
test.each([
  [['eurouter'], ['indisponible', 'plateforme', 'indisponible', 'indisponible']],
  [null, [null, null, null, null]],
])('when the server offers %j, the platform’s rows are %j', (served, states) => {
  expect(provider_rows([], true, served).map(({ etat }) => etat)).toEqual(states);
});

/**
 * An address without a key. It is enough for the reranker and for storage, but not for `mistral`.
 */
const PRIVATE = { has_secret: false, endpoint_url: 'http://10.0.0.2' };
// The last two providers aren't in the registry, so neither can be edited, whatever its state.
// `acme` has a secret and is still `sans_cle`, because it has no known usage.
test.each([
  [key('openai', { has_secret: false }), 'OpenAI', 'sans_cle', true],
  [key('mistral', PRIVATE), 'Mistral AI', 'sans_cle', true],
  [key('bge_selfhost', PRIVATE), 'bge-reranker (auto-hébergé)', 'propre', true],
  [key('object_store', { ...PRIVATE, category: 'object_store' }), 'Stockage (déclaratif)', 'propre', false],
  [key('acme'), 'Fournisseur inconnu du registre (acme)', 'sans_cle', false],
])('the firm row %# has its name and state, and is edited only for a known provider', (stored, name, state, edits) => {
  const row = firm_row(stored);
  expect([row.fournisseur, row.etat, provider_model_lock(row) === null]).toEqual([name, state, edits]);
  expect(edited_key_form(row, 'libelle', 'Essai')?.provider).toBe(edits ? stored.provider : undefined);
});

test('a cell edit writes only a change, and never a key', () => {
  const row = firm_row(key('openai', { libelle: 'Prod', model: 'gpt', endpoint_url: 'https://ia.cabinet.fr' }));
  expect(edited_key_form(row, 'libelle', ' Prod ')).toBeNull();
  expect(edited_key_form(row, 'cle', 'x')).toBeNull();
  // Emptying a cell commits null, which the form holds as ''. The other texts are copied from the
  // row, and the empty `api_key` keeps the stored key.
  expect(edited_key_form(row, 'endpoint_url', null)).toMatchObject({ endpoint_url: '', model: 'gpt', api_key: '' });
});

// A key without its secret covers nothing. `openai` alone covers text, but its vectors count only
// once chosen; adding `mistral` leaves no usage open.
test.each([
  [[key('mistral', { has_secret: false })], ['llm', 'embeddings'], []],
  [[key('openai')], ['embeddings'], ['embeddings']],
  [[key('openai'), key('mistral')], [], []],
])('without the platform key, the keys %# leave %j unserved', (keys, usagesSansCle, usagesParChoixSeulement) => {
  expect(uncovered_usages(keys)).toEqual({ usagesSansCle, usagesParChoixSeulement });
});

test('the older key wins for text, and only a choice decides for vectors', () => {
  expect(already_served([key('mistral'), key('anthropic'), key('openai')], 'openai')).toEqual({
    regle_anciennete: { usages: ['llm'], fournisseurs: ['Mistral AI', 'Anthropic'] },
    sur_choix: { usages: ['embeddings'], fournisseurs: ['Mistral AI'] },
  });
});

// The key is always filled in, so a form without a refusal is incomplete only because another
// required field is empty. `bge_selfhost` lacks its address in one case and is complete with it in
// the next. That private address still brings a warning, because the provider is a reranker.
test.each([
  ['mistral', '', null, true, true],
  ['mistral', 'https://', /adresse complète/, false, false],
  ['mistral', 'https://api.openai.com/v1', /openai/i, false, false],
  ['mistral', 'http://10.0.0.2/v1', /./, false, false],
  ['eurouter', 'https://ia.cabinet.fr', /adresse déclarée/, false, false],
  ['openai', '', null, true, false],
  ['bge_selfhost', '', null, false, false],
  ['bge_selfhost', ' http://10.0.0.2/v2 ', null, true, true],
])('a key for %s at %j: refusal %s, warning %s, complete %s', (provider, endpoint_url, refusal, warns, complete) => {
  const form = { ...empty_key_form(), provider, endpoint_url, api_key: 'k' };
  // `refusal &&` lets null through, so those cases expect exactly null and not a matching text.
  expect(endpoint_refusal(form)).toEqual(refusal && expect.stringMatching(refusal));
  expect([warns_of_destination(form), is_form_complete(form)]).toEqual([warns, complete]);
});
