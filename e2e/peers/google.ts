import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import { json } from 'node:stream/consumers';
import Provider from 'oidc-provider';
import { serve_as_https } from './https-names.ts';

const SEARCH_CONSOLE_HOST = 'searchconsole.googleapis.com';
const HOSTS = ['accounts.google.com', 'oauth2.googleapis.com', SEARCH_CONSOLE_HOST];
const SCOPE = 'https://www.googleapis.com/auth/webmasters.readonly';
const CLIENT = { client_id: 'zelu-essai', client_secret: 'secret-du-client' };
const ROW_LIMIT = { default: 1000, max: 25_000 };
const HOUR_S = 3600;

export type SearchRow = {
  date: string;
  page: string;
  query: string;
  clicks: number;
  impressions: number;
  position: number;
};

export type Google = Awaited<ReturnType<typeof open_google>>;

/**
 * Puts oidc-provider, a real OAuth server, at Google's addresses. No Search Console can be run here: behind it stands a
 * small imitation, written from Google's documentation, which accepts that server's tokens only. Call `close` at the end.
 */
export async function open_google() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = Object(server.address());
  const origin = `http://127.0.0.1:${port}`;
  const provider = make_provider(origin);
  const grant_ids = new Set<string>();
  provider.on('grant.saved', (grant) => grant_ids.add(grant.jti));
  /** The properties of the account that consents, with their search data. */
  const properties = new Map<string, SearchRow[]>();

  const serve_oauth = provider.callback();
  server.on('request', async (request, response) => {
    if (request.headers.host !== SEARCH_CONSOLE_HOST) return serve_oauth(request, response);
    const token = await provider.AccessToken.find(request.headers.authorization?.replace(/^Bearer /, '') ?? '');
    const [status, body] = token?.scopes.has(SCOPE) ? await search_console(request, properties) : failure(401);
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
  });

  const https = await serve_as_https(HOSTS, port);
  const env = { ZELU_GSC_CLIENT_ID: CLIENT.client_id, ZELU_GSC_CLIENT_SECRET: CLIENT.client_secret };
  Object.assign(process.env, env);
  return {
    /** For `route_environment`, when the back end runs in another process. It also needs `env`. */
    route: https.route,
    env,
    properties,
    consent: (authorisation_url: string) => consent(origin, authorisation_url),
    /** Withdraws every consent, as a user does in their account. */
    async revoke() {
      for (const id of grant_ids) await (await provider.Grant.find(id))?.destroy();
    },
    async close() {
      for (const name of Object.keys(env)) delete process.env[name];
      await https.close();
      server.closeAllConnections();
      server.close();
    },
  };
}

const make_provider = (origin: string) =>
  new Provider(origin, {
    clients: [
      {
        ...CLIENT,
        // A native client may choose any port of its loopback address.
        application_type: 'native',
        redirect_uris: ['http://127.0.0.1/gsc-callback'],
        grant_types: ['authorization_code', 'refresh_token'],
        token_endpoint_auth_method: 'client_secret_post',
      },
    ],
    routes: { authorization: '/o/oauth2/v2/auth', token: '/token' },
    scopes: ['openid', 'offline_access', SCOPE],
    pkce: { required: () => true },
    issueRefreshToken: () => true,
    expiresWithSession: () => false,
    findAccount: (_context, accountId) => ({ accountId, claims: () => ({ sub: accountId }) }),
    cookies: { keys: ['essai'] },
    ttl: { AccessToken: HOUR_S, RefreshToken: HOUR_S, Grant: HOUR_S, Session: HOUR_S, Interaction: HOUR_S },
  });

/** Signs in and agrees, as a person does in their browser. Returns the address that the browser is then sent to. */
async function consent(origin: string, authorisation_url: string): Promise<string> {
  const { pathname, search } = new URL(authorisation_url);
  const cookies = new Map<string, string>();
  let address = origin + pathname + search;
  let form: URLSearchParams | undefined;
  while (new URL(address).origin === origin) {
    const headers = { cookie: [...cookies.values()].join('; ') };
    const response = await fetch(address, { method: form ? 'POST' : 'GET', headers, body: form, redirect: 'manual' });
    for (const line of response.headers.getSetCookie()) cookies.set(line.replace(/=.*/, ''), line.replace(/;.*/, ''));
    const page = await response.text();
    const location = response.headers.get('location');
    const prompt = /name="prompt" value="(\w+)"/.exec(page)?.[1];
    if (!location && !prompt) throw new Error(`The OAuth server answered ${response.status}: ${page}`);
    address = new URL(location ?? address, origin).href;
    form = prompt ? new URLSearchParams({ prompt, login: 'anne', password: 'essai' }) : undefined;
  }
  return address;
}

type Answer = [status: number, body: object];
type SearchQuery = {
  startDate: string;
  endDate: string;
  dimensions: ('date' | 'page' | 'query')[];
  rowLimit?: number;
  startRow?: number;
};

const failure = (code: number): Answer => [code, { error: { code } }];

async function search_console(request: IncomingMessage, properties: Map<string, SearchRow[]>): Promise<Answer> {
  const call = `${request.method} ${request.url}`;
  if (call === 'GET /webmasters/v3/sites') {
    const siteEntry = [...properties.keys()].map((siteUrl) => ({ siteUrl, permissionLevel: 'siteOwner' }));
    return [200, siteEntry.length > 0 ? { siteEntry } : {}];
  }
  const property = /^POST \/webmasters\/v3\/sites\/([^/]+)\/searchAnalytics\/query$/.exec(call)?.[1];
  if (!property) return failure(404);
  const all = properties.get(decodeURIComponent(property));
  if (!all) return failure(403);
  const asked: SearchQuery = Object(await json(request));
  const { startDate, endDate, dimensions, rowLimit = ROW_LIMIT.default, startRow = 0 } = asked;
  if (![startDate, endDate].every((day) => /^\d{4}-\d\d-\d\d$/.test(day)) || rowLimit > ROW_LIMIT.max) {
    return failure(400);
  }
  const rows = all
    .filter(({ date }) => date >= startDate && date <= endDate)
    .slice(startRow, startRow + rowLimit)
    .map(({ clicks, impressions, position, ...keys }) => ({
      keys: dimensions.map((name) => keys[name]),
      ...{ clicks, impressions, position, ctr: clicks / impressions },
    }));
  return [200, rows.length > 0 ? { rows } : {}];
}
