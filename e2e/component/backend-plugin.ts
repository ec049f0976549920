import { fork } from 'node:child_process';
import { request as send } from 'node:http';
import type { Plugin } from 'vite';

type Origins = { backend: string; fixtures: string };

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
