import { fork } from 'node:child_process';
import { request as send } from 'node:http';
import type { Plugin } from 'vite';

type Origins = { backend: string; fixtures: string };

/** The headers that a hosted back end usually lets a page of another origin send to its functions. */
const PERMITTED_HEADERS = ['authorization', 'apikey', 'content-type', 'x-client-info'];
/** Part of the contract of one call. */
const READ_GROUP_HEADER = 'x-read-group-id';
/** What a browser sends by itself, which needs no permission. */
const BROWSER_HEADER =
  /^(?:accept|accept-(?:encoding|language)|cache-control|connection|content-length|cookie|host|origin|pragma|priority|referer|sec-.+|user-agent)$/;

const FORWARDED = /^\/(?:(fixtures)|(?:auth|rest|functions|storage)\/v1)\//;

/** Serves the real back end at the test page's own origin. It starts at the first call: tests of controls never wait. */
export function backend_for_components(): Plugin {
  let started: Promise<Origins> | undefined;
  return {
    name: 'backend-for-components',
    // Before Vitest's own middleware, which would answer some of these paths.
    enforce: 'pre',
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const match = FORWARDED.exec(request.url ?? '');
        if (!match) return next();
        const refused = match.input.startsWith('/functions/') && Object.keys(request.headers).find(needs_permission);
        if (refused) return response.writeHead(500).end(`A hosted back end would refuse the header ${refused}.`);
        started ??= start_backend();
        started
          .then((origins) => {
            const url = new URL(match.input, match[1] ? origins.fixtures : origins.backend);
            const headers = { ...request.headers, host: url.host };
            const forwarded = send(url, { method: request.method, headers, agent: false }, (answer) => {
              answer.pipe(response.writeHead(answer.statusCode ?? 502, answer.headers));
            });
            forwarded.on('error', () => response.destroy());
            response.on('close', () => forwarded.destroy());
            request.pipe(forwarded);
          })
          .catch((error: unknown) => response.writeHead(502).end(String(error)));
      });
    },
  };
}

const needs_permission = (header: string) =>
  !PERMITTED_HEADERS.includes(header) && header !== READ_GROUP_HEADER && !BROWSER_HEADER.test(header);

/** The child process exits when this one does. */
function start_backend(): Promise<Origins> {
  const child = fork('e2e/component/backend-process.ts', {
    execArgv: ['--import', 'tsx'],
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  return new Promise((resolve, reject) => {
    child.once('exit', () => reject(new Error('The back end of the component tests did not start; see above.')));
    child.once('message', (origins: Origins) => {
      child.unref();
      child.channel?.unref();
      resolve(origins);
    });
  });
}
