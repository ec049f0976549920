/*
 * Connects a site to its search data through OAuth, in two calls that follow each other. The first
 * returns what is needed to open the authorisation page; the second sends the code obtained there,
 * with its verifier and redirect address, and returns the updated site.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, stripping } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/** What the application needs to open the authorisation page. */
export const GscOauthConfig = stripping(() => ({
  client_id: text({ min: 1 }),
  scope: text({ min: 1 }),
  auth_endpoint: z.url(),
}));
export type GscOauthConfig = z.infer<typeof GscOauthConfig>;

export const GSC_OAUTH_CONFIG_CALL = define_call({
  path: 'seo-gsc-oauth',
  body_action: 'config',
  request: closed(() => ({})),
  response: GscOauthConfig,
});

/** The OAuth redirect address; its port is chosen for each sign-in. */
const LOOPBACK_ADDRESS = /^http:\/\/127\.0\.0\.1:\d{1,5}\/gsc-callback$/;

/**
 * The verifier's 43 to 128 characters are the lengths that PKCE allows. `gsc_property` may be
 * empty, null or absent.
 */
export const GscOauthExchangeRequest = closed(() => ({
  site_id: UUID,
  code: text({ min: 1, max: 8000 }),
  code_verifier: text({ min: 43, max: 128 }),
  redirect_uri: text({
    max: 100,
    rules: [
      {
        // The pattern is anchored at both ends: port 8123 passes, but `localhost`, `https`, a
        // missing port or an added query string fails.
        holds: (address) => LOOPBACK_ADDRESS.test(address),
        message: 'redirect_uri doit être le loopback exact http://127.0.0.1:<port>/gsc-callback',
      },
    ],
  }),
  gsc_property: trimmed_text(0, 500).nullish(),
}));
export type GscOauthExchangeRequest = z.infer<typeof GscOauthExchangeRequest>;

/** The site in the answer of an exchange. */
export const GscOauthExchangeSite = stripping(() => ({
  site_id: UUID,
  has_gsc_credential: z.boolean(),
  gsc_property: z.string().nullable(),
  updated_at: z.string(),
}));
export type GscOauthExchangeSite = z.infer<typeof GscOauthExchangeSite>;

/**
 * The site is wrapped in a `site` key, so callers read `response.site`.
 */
export const GSC_OAUTH_EXCHANGE_CALL = define_call({
  path: 'seo-gsc-oauth',
  body_action: 'exchange',
  request: GscOauthExchangeRequest,
  response: stripping(() => ({ site: GscOauthExchangeSite })),
});
