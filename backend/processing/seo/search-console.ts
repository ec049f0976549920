/*
 * Signs in to Google for a site and reads its Search Console figures. An authorization code is
 * exchanged once for a lasting refresh token; each later fetch turns that into an access token,
 * picks the property to read, then walks through its rows in portions. Every request goes through
 * one function, which checks the response against a schema and turns failures into refusals with a
 * sentence for the user.
 */
import { z } from 'zod';
import { runs_of } from '#contract/kit/lists.ts';
import { outgoing_fetch } from '../../http/outgoing-guard.ts';
import { refuse } from '../../http/refusals.ts';

export const AUTH_ENDPOINT = 'https://accounts.google.com/o/oauth2/v2/auth';
export const READ_ONLY_SCOPE = 'https://www.googleapis.com/auth/webmasters.readonly';
const TOKEN_ENDPOINT = 'https://oauth2.googleapis.com/token';
/**
 * The queries for figures are sent below this address too, after the encoded name of the property.
 */
const PROPERTIES_ENDPOINT = 'https://searchconsole.googleapis.com/webmasters/v3/sites';
/** Google allows 25,000; fewer keep each response small. */
const ROWS_PER_REQUEST = 5000;
/** Each portion is saved in a transaction of its own, for which everybody may have to wait. */
const ROWS_AT_ONCE = 500;

/** The OAuth client of this installation, if whoever runs it has set one. */
export function oauth_client() {
  // Read at each call. An empty value counts as missing, and one without the other is no client.
  const { ZELU_GSC_CLIENT_ID: client_id, ZELU_GSC_CLIENT_SECRET: client_secret } = process.env;
  return client_id && client_secret ? { client_id, client_secret } : undefined;
}

export function require_oauth_client() {
  const client = oauth_client();
  if (client) return client;
  const sentence = 'La Search Console n’est pas reliée à cette installation : il manque l’identifiant client OAuth.';
  throw refuse('provider_unavailable', sentence, { retryable: false });
}

const unavailable = () => refuse('provider_unavailable', 'Google ne répond pas. Réessayez dans quelques minutes.');

type GoogleRequest<T> = {
  headers: Record<string, string>;
  body?: string;
  response: z.ZodType<T>;
  /** The sentence for a request that Google refuses, given the error code of its response. */
  refusal(code: unknown): string;
  signal?: AbortSignal;
};

/**
 * Two kinds of failure come out of here. A 400, 401, 403 or 404 becomes `refus_metier` with the
 * caller's sentence; a failed or aborted request, another error status or an unexpected body
 * becomes `provider_unavailable`.
 */
async function call_google<T>(address: string, { headers, body, response, refusal, signal }: GoogleRequest<T>) {
  const answer = await outgoing_fetch(address, { method: body ? 'POST' : 'GET', headers, body, signal }).catch(() => {
    throw unavailable();
  });
  const json: unknown = await answer.json().catch(() => undefined);
  // Comes before the schema, which an error body needn't match. `Object` turns a body that wasn't
  // JSON into an empty object, so that `refusal` receives undefined instead of this line throwing.
  if ([400, 401, 403, 404].includes(answer.status)) throw refuse('refus_metier', refusal(Object(json).error));
  const parsed = response.safeParse(json);
  // The status counts even when the body parses: `Properties` and `SearchRows` have defaults, so
  // an error body would pass for an empty list.
  if (!answer.ok || !parsed.success) throw unavailable();
  return parsed.data;
}

/**
 * Visible ASCII without spaces, since the access token goes into a header as it stands.
 */
const TOKEN = z.string().regex(/^[\x21-\x7e]+$/);
const Tokens = z.object({ access_token: TOKEN, refresh_token: TOKEN.optional() });

/**
 * `invalid_grant` is the sentence for a code or refresh token that Google no longer accepts. Other
 * refusals are put down to the OAuth client.
 */
function request_tokens(grant: Record<string, string>, invalid_grant: string, signal?: AbortSignal) {
  return call_google(TOKEN_ENDPOINT, {
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({ ...grant, ...require_oauth_client() }).toString(),
    response: Tokens,
    refusal: (code) =>
      code === 'invalid_grant' ? invalid_grant : 'Google refuse l’identifiant client OAuth de cette installation.',
    signal,
  });
}

/**
 * The keys of `grant` are sent as form fields under these very names.
 */
export async function exchange_code(grant: { code: string; code_verifier: string; redirect_uri: string }) {
  const { access_token, refresh_token } = await request_tokens(
    { grant_type: 'authorization_code', ...grant },
    'Google a refusé cette autorisation : elle a expiré ou a déjà servi. Recommencez la connexion.',
  );
  // Google can answer with an access token alone, which soon expires and leaves nothing for
  // `renew_access` to use.
  if (!refresh_token) throw refuse('refus_metier', 'Google n’a pas accordé d’accès durable. Recommencez la connexion.');
  return { access_token, refresh_token };
}

export async function renew_access(refresh_token: string, signal: AbortSignal): Promise<string> {
  const revoked = 'L’autorisation Google de ce site a été retirée ou a expiré. Reconnectez la Search Console.';
  return (await request_tokens({ grant_type: 'refresh_token', refresh_token }, revoked, signal)).access_token;
}

const NO_PROPERTY =
  'Ce compte Google n’a pas accès à la propriété Search Console de ce site. Vérifiez le compte, et la propriété indiquée dans la fiche du site.';

const Properties = z.object({
  siteEntry: z.array(z.object({ siteUrl: z.string(), permissionLevel: z.string() })).default([]),
});

/** The property that the site names, or else the one that covers its address. Refuses if the account can't read it. */
export async function find_property(access_token: string, site: { url: string; gsc_property: string | null }) {
  const { siteEntry } = await call_google(PROPERTIES_ENDPOINT, {
    headers: { authorization: `Bearer ${access_token}` },
    response: Properties,
    refusal: () => NO_PROPERTY,
  });
  // Google also lists properties that the account has added but never verified, whose figures it
  // can't read.
  const readable = siteEntry.filter((entry) => entry.permissionLevel !== 'siteUnverifiedUser');
  const { origin, hostname } = new URL(site.url);
  const domains = [hostname, hostname.replace(/^www\./, '')].map((domain) => `sc-domain:${domain}`);
  const wanted = site.gsc_property
    ? [site.gsc_property, `${site.gsc_property}/`]
    : [`${site.url}/`, `${origin}/`, ...domains];
  const property = wanted.find((name) => readable.some(({ siteUrl }) => siteUrl === name));
  if (!property) throw refuse('refus_metier', NO_PROPERTY);
  return property;
}

/**
 * `save_observations` reads these figures into integer columns. A negative one fails the whole
 * response.
 */
const COUNT = z.number().min(0).transform(Math.round);
const SearchRows = z.object({
  rows: z
    .array(
      z.object({
        keys: z.tuple([z.iso.date(), z.string(), z.string()]),
        clicks: COUNT,
        impressions: COUNT,
        position: z.number(),
      }),
    )
    .default([]),
});

/**
 * The names must stay those of the record set in `save_observations`, which is filled from this
 * object by key.
 */
export type Observation = {
  date: string;
  page: string;
  query: string;
  clicks: number;
  impressions: number;
  position: number;
};

type Period = { property: string; from: string; to: string };

/** The figures of each day, page and query, a few hundred at a time. Both days of the period are included. */
export async function* read_observations(access_token: string, { property, from, to }: Period, signal: AbortSignal) {
  // The order of the dimensions is the order of `keys` in each row.
  const period = { startDate: from, endDate: to, dimensions: ['date', 'page', 'query'] };
  // 12,000 rows take three requests, from 0, 5000 and 10,000, and the 2,000 rows of the last one
  // end the loop. Exactly 5,000 rows take a second request, which comes back empty.
  for (let start = 0; ; start += ROWS_PER_REQUEST) {
    const { rows } = await call_google(`${PROPERTIES_ENDPOINT}/${encodeURIComponent(property)}/searchAnalytics/query`, {
      headers: { authorization: `Bearer ${access_token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ ...period, rowLimit: ROWS_PER_REQUEST, startRow: start }),
      response: SearchRows,
      refusal: () => NO_PROPERTY,
      signal,
    });
    // The next request waits until the caller has taken every portion of this one.
    yield* runs_of(
      rows.map(({ keys: [date, page, query], ...figures }): Observation => ({ date, page, query, ...figures })),
      ROWS_AT_ONCE,
    );
    if (rows.length < ROWS_PER_REQUEST) return;
  }
}
