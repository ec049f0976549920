import { execFileSync } from 'node:child_process';
import dns from 'node:dns/promises';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { globalAgent } from 'node:https';
import { syncBuiltinESMExports } from 'node:module';
import { connect, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createServer, connect as tls_connect } from 'node:tls';

/** Where some host names lead, and the certificate that they show there. Plain data, to pass to another process. */
export type HttpsRoute = { hosts: string[]; port: number; certificate: string };

/**
 * Makes a plain HTTP server of this machine answer at `https://<host>` for the back end in this process. Contracts and
 * checks stay as they are: they see a public name and https. For a back end in another process, see `route_environment`.
 */
export async function serve_as_https(hosts: string[], http_port: number) {
  const { key, cert } = make_certificate(hosts);
  const sockets = new Set<Socket>();
  const pipe = createServer({ key, cert }, (outer) => {
    const inner = connect(http_port, '127.0.0.1');
    sockets.add(outer);
    outer.pipe(inner).pipe(outer);
    outer.on('error', () => inner.destroy());
    inner.on('error', () => outer.destroy());
    outer.on('close', () => sockets.delete(outer) && inner.destroy());
  }).listen(0, '127.0.0.1');
  await once(pipe, 'listening');
  const route: HttpsRoute = { hosts, port: Object(pipe.address()).port, certificate: cert };
  const forget = follow_route(route);
  return {
    route,
    async close() {
      forget();
      for (const socket of sockets) socket.destroy();
      await new Promise((resolve) => pipe.close(resolve));
    },
  };
}

/** What another Node process needs, in its environment and after its TypeScript loader, to follow the same routes. */
export const route_environment = (...routes: HttpsRoute[]) => ({
  env: { ZELU_ROUTES_ESSAI: JSON.stringify(routes) },
  execArgv: ['--import', import.meta.url],
});

const inherited_routes: HttpsRoute[] = JSON.parse(process.env['ZELU_ROUTES_ESSAI'] ?? '[]');
for (const route of inherited_routes) follow_route(route);

/** Returns the function that undoes it. Several routes are undone in the reverse order. */
function follow_route({ hosts, port, certificate }: HttpsRoute): () => void {
  const { lookup } = dns;
  const { createConnection } = Object(globalAgent);
  const was_local = process.env['ZELU_SORTANT_LOCAL'];
  const local = { address: '127.0.0.1', family: 4 };
  const set = (own_lookup: unknown, own_connection: unknown) => {
    Object.assign(dns, { lookup: own_lookup });
    Object.assign(globalAgent, { createConnection: own_connection });
    syncBuiltinESMExports();
  };
  process.env['ZELU_SORTANT_LOCAL'] = '1';
  set(
    async (host: string, options: { all?: boolean } = {}) => {
      if (!hosts.includes(host)) return lookup(host, options);
      return options.all ? [local] : local;
    },
    (options: { host: string }, ...others: unknown[]) =>
      hosts.includes(options.host)
        ? tls_connect({ host: local.address, port, servername: options.host, ca: certificate })
        : createConnection.call(globalAgent, options, ...others),
  );
  return () => {
    set(lookup, createConnection);
    process.env['ZELU_SORTANT_LOCAL'] = was_local ?? '';
  };
}

function make_certificate(hosts: string[]): { key: string; cert: string } {
  const folder = mkdtempSync(join(tmpdir(), 'zelu-tls-'));
  const [key, cert] = [join(folder, 'key.pem'), join(folder, 'cert.pem')];
  const names = `subjectAltName=${hosts.map((host) => `DNS:${host}`).join()}`;
  const request = 'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 2 -subj /CN=essai';
  try {
    execFileSync('openssl', [...request.split(' '), '-addext', names, '-keyout', key, '-out', cert], { stdio: 'pipe' });
    return { key: readFileSync(key, 'utf8'), cert: readFileSync(cert, 'utf8') };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
