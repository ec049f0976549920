/*
 * Checks how the site calls turn server answers into results, with `fetch` replaced so that no
 * request leaves the test. Each test sets the shared `answer` before it calls a function, and the
 * stub runs it at every request. The expected messages are French text, so the cases also cover
 * the wording the user sees.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import * as sites from './seo-sites.ts';

const SITE_ID = '11111111-1111-1111-1111-111111111111';

/** What the back end answers to each call. */
let answer: () => Response;

beforeEach(async () => {
  // The stub calls `answer` anew for each request, so a test can swap it between calls, and every
  // call gets a fresh `Response`, whose body can be read only once.
  vi.stubGlobal('fetch', async () => answer());
});
afterEach(() => vi.unstubAllGlobals());

test('an article has the title and status of its document; no answer means no articles', async () => {
  answer = () =>
    Response.json([{ document_id: 'd', source: 'wordpress', documents: { title: 'Le bail', status: 'processed' } }]);
  expect(await sites.seo_site_articles_read(SITE_ID)).toMatchObject({
    ok: true,
    value: [{ document_id: 'd', title: 'Le bail', status: 'processed' }],
  });
  // A null answer must become an empty list, not a failure.
  answer = () => Response.json(null);
  expect(await sites.seo_site_articles_read(SITE_ID)).toEqual({ ok: true, value: [] });
});

// Each row gives a name, the answer, the expected code and the start or whole of the message. The
// third shows that a body with an `error` is a failure even when its status is 200.
test.each([
  ['nothing readable', () => new Response('', { status: 503 }), 'provider_unavailable', /^Service d'extraction occupé/],
  [
    'a refusal in words',
    () => Response.json({ error: { code: 'refus_metier', message: 'Ce site est clos.' } }, { status: 422 }),
    'invalid_input',
    /^Ce site est clos\.$/,
  ],
  [
    'a refusal with status 200',
    () => Response.json({ error: { code: 'forbidden', message: 'Réservé.' } }),
    'no_tenant',
    /^Réservé\.$/,
  ],
  ['something else', () => Response.json({ queued: 'oui' }), 'internal_error', /^La réponse du serveur est illisible/],
])('a refresh answered with %s is a failure', async (_name, given, code, message) => {
  answer = given;
  // `Object` loosens the type, so `error` can be read without first narrowing the result to a
  // failure.
  const { error } = Object(await sites.refresh_seo_site(SITE_ID));
  expect([error.code, error.message]).toEqual([code, expect.stringMatching(message)]);
});

test('the end of a sign-in is checked in its site; a read that breaks its contract fails in its own words', async () => {
  // An empty object breaks both contracts used below, yet the messages differ: the exchange names
  // its malformed answer, while the read gives its general message.
  answer = () => Response.json({});
  const exchange = {
    site_id: SITE_ID,
    code: 'c',
    code_verifier: 'v'.repeat(43),
    redirect_uri: 'http://127.0.0.1:1/gsc-callback',
  };
  expect(await sites.exchange_gsc_oauth_code(exchange)).toMatchObject({
    ok: false,
    error: { code: 'internal_error', message: "Réponse d'échange OAuth GSC non conforme au schéma." },
  });
  expect(await sites.seo_sites_read()).toMatchObject({ error: { message: 'Erreur lors de la lecture des sites.' } });
});
