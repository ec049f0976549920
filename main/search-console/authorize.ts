/*
 * Runs an OAuth sign-in with PKCE through a temporary HTTP server on the loopback interface. Once
 * the server listens, its port goes into the redirect URL, the browser is opened and `answer`
 * waits for a request with the right path and state. Success, refusal, timeout and failure all end
 * in `settle`, which closes the server. The code isn't exchanged here: the caller receives it with
 * the verifier and redirect URL that the exchange needs.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { GscAuthorizeRequest, GscAuthorizeResult } from '#bridge/protocol/payloads.ts';
import { build_auth_url, classify_redirect, generate_pkce, generate_state, html_page } from './loopback.ts';

export const CALLBACK_PATH = '/gsc-callback';
export const TIMEOUT_MS = 5 * 60 * 1000;

const HTML = { 'Content-Type': 'text/html; charset=utf-8' };

/** Lets the user sign in with the system's browser and waits for its redirect to this machine. */
export function authorize_gsc(
  request: GscAuthorizeRequest,
  open_browser: (address: string) => Promise<void>,
): Promise<GscAuthorizeResult> {
  const { verifier, challenge } = generate_pkce();
  const state = generate_state();
  // Set once the port is known, before the browser opens. The result carries the same string,
  // because OAuth compares the two when the code is exchanged.
  let redirect_uri = '';

  return new Promise((resolve, reject) => {
    const server = createServer(answer);
    const timer = setTimeout(() => settle(() => reject(new Error('oauth_timeout'))), TIMEOUT_MS);
    let is_settled = false;

    function settle(outcome: () => void): void {
      // The first outcome wins; a browser error that arrives after the timeout, for example,
      // changes nothing.
      if (is_settled) return;
      is_settled = true;
      clearTimeout(timer);
      server.close();
      // A browser's keep-alive connections would keep the port open.
      server.closeAllConnections();
      outcome();
    }
    const fail = (error: unknown) => settle(() => reject(error));

    function answer(message: IncomingMessage, response: ServerResponse): void {
      const url = read_target(message.url);
      if (url?.pathname !== CALLBACK_PATH) {
        response.writeHead(404).end('Not found');
        return;
      }
      const verdict = classify_redirect(url.searchParams, state);
      if (verdict.kind === 'ignore') {
        response.writeHead(400).end('Bad request');
        return;
      }
      // Respond before settling, which closes the connection.
      if (verdict.kind === 'success') {
        const result = { code: verdict.code, code_verifier: verifier, redirect_uri };
        // `close` comes once the response is finished or its connection breaks, so the sign-in
        // also ends if the browser leaves early.
        response.once('close', () => settle(() => resolve(result)));
        response
          .writeHead(200, HTML)
          .end(html_page('Search Console connecté ✓', 'Vous pouvez fermer cet onglet et revenir dans zelu.'));
        return;
      }
      response.once('close', () => fail(new Error(verdict.reason)));
      response
        .writeHead(400, HTML)
        .end(html_page('Connexion non aboutie', 'Vous pouvez fermer cet onglet et réessayer depuis zelu.'));
    }

    server.on('error', fail);
    // Port 0 lets the system choose a free port.
    server.listen(0, '127.0.0.1', () => {
      const address = server.address();
      if (!address || typeof address === 'string') {
        fail(new Error('oauth_no_port'));
        return;
      }
      redirect_uri = `http://127.0.0.1:${address.port}${CALLBACK_PATH}`;
      // `build_auth_url` throws for a refused endpoint. In this callback the error would not
      // reject the promise by itself.
      try {
        open_browser(build_auth_url({ ...request, redirect_uri, state, code_challenge: challenge })).catch(fail);
      } catch (error) {
        fail(error);
      }
    });
  });
}

/** Any local process can send anything here, including an invalid URL. */
function read_target(target: string | undefined): URL | undefined {
  const base = 'http://127.0.0.1';
  // A missing target counts as `/`. That and an unparseable one both end in the 404 answer.
  return URL.canParse(target || '/', base) ? new URL(target || '/', base) : undefined;
}
