import { createHash, randomBytes } from 'node:crypto';

/** The only servers a sign-in may be started on. */
const ALLOWED_AUTH_HOSTS = new Set(['accounts.google.com']);

export function generate_pkce(): { verifier: string; challenge: string } {
  const verifier = randomBytes(32).toString('base64url');
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') };
}

export function generate_state(): string {
  return randomBytes(16).toString('base64url');
}

/** The address at which the user signs in. */
export function build_auth_url(request: {
  auth_endpoint: string;
  client_id: string;
  redirect_uri: string;
  scope: string;
  state: string;
  code_challenge: string;
}): string {
  const url = new URL(request.auth_endpoint);
  if (url.protocol !== 'https:' || !ALLOWED_AUTH_HOSTS.has(url.hostname)) {
    throw new Error('oauth_untrusted_auth_endpoint');
  }
  const parameters = {
    client_id: request.client_id,
    redirect_uri: request.redirect_uri,
    response_type: 'code',
    scope: request.scope,
    state: request.state,
    code_challenge: request.code_challenge,
    code_challenge_method: 'S256',
    access_type: 'offline',
    prompt: 'consent',
  };
  for (const [name, value] of Object.entries(parameters)) url.searchParams.set(name, value);
  return url.toString();
}

export type RedirectVerdict =
  | { kind: 'ignore'; reason: 'state_absent_or_mismatch' }
  | { kind: 'error'; reason: string }
  | { kind: 'success'; code: string };

/** Classifies a request to the redirect URL, given the `expected_state` of the pending sign-in. */
export function classify_redirect(query: URLSearchParams, expected_state: string): RedirectVerdict {
  const state = query.get('state');
  if (!state || state !== expected_state) return { kind: 'ignore', reason: 'state_absent_or_mismatch' };
  const error = query.get('error');
  if (error) return { kind: 'error', reason: `oauth_denied: ${error}` };
  const code = query.get('code');
  return code ? { kind: 'success', code } : { kind: 'error', reason: 'oauth_no_code' };
}

/** The page shown in the browser afterwards. It contains only fixed texts, nothing from the request. */
export function html_page(title: string, body: string): string {
  return `<!doctype html>
<html lang="fr">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<style>body { font-family: system-ui, sans-serif; margin: 20vh 1.5rem; text-align: center; }</style>
</head>
<body><h1>${title}</h1><p>${body}</p></body>
</html>
`;
}
