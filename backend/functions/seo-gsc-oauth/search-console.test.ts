import { createHash, randomBytes } from 'node:crypto';
import type { SupabaseClient } from '@supabase/supabase-js';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { at_the_end } from '#e2e/at-the-end.ts';
import { call_as } from '#e2e/call-as.ts';
import { type Google, open_google } from '#e2e/peers/google.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { daily_search_console_fetch } from '../../processing/seo/search-console-fetch.ts';

const PROPERTY = 'sc-domain:cabinet.fr';
const redirect_uri = 'http://127.0.0.1:50123/gsc-callback';

let backend: TestBackend;
let google: Google;
let anne: SupabaseClient;
let site_id: string;

const call = (path: string, body?: object) => call_as(anne, path, body);
const exchange = (grant: object) => call('seo-gsc-oauth', { action: 'exchange', site_id, ...grant });
const sql = (text: string) => backend.database.as_owner((tx) => tx.rows(text));
const site = async () => (await call('seo-read/seo-sites'))[0];
/** The test may run across midnight. */
const NOW = Date.now();
const days_ago = (days: number) => new Date(NOW - days * 86_400_000).toISOString().slice(0, 10);
const row = (days: number, query: string, clicks = 1) => ({
  ...{ date: days_ago(days), page: 'https://www.cabinet.fr/bail', query },
  ...{ clicks, impressions: 40, position: 3.456 },
});

async function authorise() {
  const { client_id, scope, auth_endpoint } = await call('seo-gsc-oauth', { action: 'config' });
  const code_verifier = randomBytes(32).toString('base64url');
  const code_challenge = createHash('sha256').update(code_verifier).digest('base64url');
  const query = {
    client_id,
    scope,
    redirect_uri,
    response_type: 'code',
    code_challenge,
    code_challenge_method: 'S256',
  };
  const arrival = new URL(await google.consent(`${auth_endpoint}?${new URLSearchParams(query)}`));
  return { code: arrival.searchParams.get('code'), code_verifier, redirect_uri };
}

async function run_daily_job({ a_day_later }: { a_day_later: boolean }) {
  if (a_day_later) await sql(`update seo_sites set gsc_requested_at = gsc_requested_at - interval '25 hours'`);
  await daily_search_console_fetch.run(backend, new AbortController().signal);
  await backend.worker.until_idle();
}

beforeAll(async () => {
  [backend, google] = await Promise.all([open_test_backend(), open_google()]);
  at_the_end(google.close);
  anne = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
  site_id = (await call('seo-site-connect', { url: 'https://www.cabinet.fr', name: 'Site' })).site.site_id;
});
afterEach(() => vi.unstubAllEnvs());

test('a wrong verifier, an account without the site, or a missing client connects nothing', async () => {
  google.properties.set('sc-domain:autre.fr', []);
  const grant = await authorise();
  expect((await exchange({ ...grant, code_verifier: 'x'.repeat(43) })).message).toMatch(/refusé cette autorisation/);
  expect((await exchange(await authorise())).message).toMatch(/n’a pas accès à la propriété/);
  vi.stubEnv('ZELU_GSC_CLIENT_SECRET', 'faux');
  expect((await exchange(grant)).message).toMatch(/refuse l’identifiant client/);
  vi.stubEnv('ZELU_GSC_CLIENT_ID', '');
  expect((await call('seo-gsc-oauth', { action: 'config' })).message).toMatch(/il manque l’identifiant client/);
  expect((await site()).has_gsc_credential).toBe(false);
});

test('the first fetch freezes the baseline, and each day adds to it until the consent is withdrawn', async () => {
  const older = Array.from({ length: 5000 }, (_, index) => row(30, `requête ${index}`));
  google.properties.set(PROPERTY, [row(200, 'trop ancien'), ...older, row(5, 'bail')]);
  expect((await exchange(await authorise())).site).toMatchObject({ has_gsc_credential: true, gsc_property: PROPERTY });
  await backend.worker.until_idle();
  const { gsc_baseline_frozen_at } = await site();
  const counts = () => sql('select baseline, count(*)::integer from seo_observations group by 1 order by 1');
  expect([gsc_baseline_frozen_at, await counts()]).toEqual([expect.any(String), [{ baseline: true, count: 5001 }]]);

  google.properties.set(PROPERTY, [row(5, 'bail', 9), row(3, 'congé')]);
  await run_daily_job({ a_day_later: false });
  expect(await counts()).toHaveLength(1);
  // Nothing is fetched while the module is switched off.
  await anne.rpc('set_module_active', { p_module: 'seo', p_active: false });
  await run_daily_job({ a_day_later: true });
  expect(await counts()).toHaveLength(1);
  await anne.rpc('set_module_active', { p_module: 'seo', p_active: true });
  await run_daily_job({ a_day_later: false });
  expect(await counts()).toHaveLength(2);
  google.properties.set(PROPERTY, [row(3, 'congé', 7)]);
  await run_daily_job({ a_day_later: true });
  const observations = await call('seo-read/seo-site-observations', { site_id });
  expect(observations).toHaveLength(1000);
  expect(observations.slice(0, 2)).toMatchObject([
    { date: days_ago(3), query: 'congé', clicks: 7, position: 3.46, source: 'gsc' },
    { query: 'bail', clicks: 1 },
  ]);
  expect((await counts())[0]).toEqual({ baseline: false, count: 1 });
  expect(await site()).toMatchObject({ gsc_baseline_frozen_at, gsc_error: null });

  await google.revoke();
  await run_daily_job({ a_day_later: true });
  expect((await site()).gsc_error).toMatch(/Reconnectez la Search Console/);
});
