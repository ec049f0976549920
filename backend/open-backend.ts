import { createServer, type Server } from 'node:http';
import { fileURLToPath } from 'node:url';
import { getRequestListener } from '@hono/node-server';
import { Hono } from 'hono';
import { auth_route } from './auth/auth-route.ts';
import { mailbox_page } from './auth/mailbox-page.ts';
import { CHORES, LANES } from './background-work.ts';
import { open_data_folder } from './database/data-folder.ts';
import { error_code } from './database/engine.ts';
import { StartError } from './database/start-error.ts';
import { FUNCTIONS } from './functions/all-operations.ts';
import { PROCEDURES } from './functions/procedures/operations.ts';
import type { Backend, Network } from './http/backend.ts';
import { allow_desktop_page, only_for_hosts } from './http/cross-origin.ts';
import { functions_route } from './http/functions-route.ts';
import { remember_received } from './http/json-body.ts';
import { open_read_journal } from './http/read-journal.ts';
import { make_access_reader } from './http/request-identity.ts';
import { manifest_declarations } from './manifest-declarations.ts';
import { mcp_route } from './mcp/mcp-route.ts';
import { page_route } from './page-route.ts';
import { start_worker, type Worker } from './processing/worker.ts';
import { type ReadableTable, read_readable_tables } from './rest/readable-tables.ts';
import { rest_route } from './rest/rest-route.ts';
import { storage_route } from './storage/storage-route.ts';

const BUILT_PAGE = fileURLToPath(new URL('../dist/page/', import.meta.url));
/** Longer than the pauses between the page's own polls, so that they need no new connection. */
const KEEP_ALIVE_MS = 75_000;
const LAST_REQUESTS_MS = 3000;

export type BackendOptions = {
  data_folder: string;
  /** A PostgreSQL server. Without it the database is embedded, in the data folder. */
  database_url?: string;
  /** 0 picks a free port. */
  port: number;
  /** False for disposable data: faster, but a power cut may lose it. */
  durable?: boolean;
  network?: Network;
};

export type RunningBackend = Backend & { worker: Worker; close(): Promise<void> };

/** The whole back end on one data folder. It listens on the loopback address, also when it serves a network. */
export async function open_backend(options: BackendOptions): Promise<RunningBackend> {
  const { data_folder, database_url, port, durable, network } = options;
  const data = await open_data_folder(data_folder, { database_url, durable, declarations: manifest_declarations() });
  const server = createServer({ keepAliveTimeout: KEEP_ALIVE_MS });
  try {
    const readable_tables = await read_readable_tables(data.database);
    const own_port = await listen(server, port);
    // No `await` from here on: a request that arrived before the listener is attached would never be answered.
    const reads = open_read_journal(data.database);
    const read_access = make_access_reader(data.secrets);
    const backend: Backend = { ...data, reads, read_access, network, origin: `http://127.0.0.1:${own_port}` };
    const app = make_app(backend, own_port, readable_tables);
    // Otherwise the library replaces the global Request and Response.
    const answer: Parameters<typeof getRequestListener>[0] = (request, env) => {
      remember_received(request, env.incoming);
      return app.fetch(request, env);
    };
    server.on('request', getRequestListener(answer, { overrideGlobalObjects: false }));
    const worker = start_worker(backend, { lanes: LANES, chores: CHORES, is_alone: !database_url });
    return {
      ...backend,
      worker,
      async close() {
        await Promise.all([stop(server), worker.stop()]);
        await reads.close().catch((error: unknown) => console.error(`journal of reads: ${error}`));
        await data.close();
      },
    };
  } catch (error) {
    server.close();
    await data.close();
    throw error;
  }
}

function make_app(backend: Backend, port: number, readable_tables: Map<string, ReadableTable>): Hono {
  const app = new Hono();
  const { network } = backend;
  const origins = network ? [network.public_origin] : [`http://127.0.0.1:${port}`, `http://localhost:${port}`];
  app.use(only_for_hosts(origins.map((origin) => new URL(origin).host)));
  for (const service of ['auth', 'rest', 'functions', 'storage']) app.use(`/${service}/v1/*`, allow_desktop_page);
  app.route('/auth/v1', auth_route(backend));
  app.route('/rest/v1', rest_route(backend, PROCEDURES, readable_tables));
  app.route('/functions/v1', functions_route(backend, FUNCTIONS));
  app.route('/storage/v1', storage_route(backend));
  app.route('/mcp', mcp_route(backend, origins));
  // The settings page quotes this text, for an assistant that was given the address without its path.
  app.post('/', (context) => context.text("Point d'entrée MCP : /mcp", 404));
  // The mail box shows every code to anybody.
  if (!network) app.route('/courrier', mailbox_page(backend));
  app.route('/app', page_route(BUILT_PAGE));
  app.get('/', (context) => context.redirect('/app/'));
  // A blank page that a window shows while it connects to the main process.
  app.get('/vide', (context) => context.html('<!doctype html><title>zelu</title>'));
  return app;
}

const PORT_PROBLEMS: Readonly<Record<string, string>> = {
  EADDRINUSE: 'est déjà pris par un autre programme',
  EACCES: 'est réservé au système, comme tous ceux d’avant 1024',
};

function listen(server: Server, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once('error', (error) => {
      const reason = PORT_PROBLEMS[error_code(error)];
      reject(reason ? new StartError(`Le port ${port} ${reason} : choisissez-en un autre avec ZELU_PORT.`) : error);
    });
    server.listen(port, '127.0.0.1', () => {
      const address = server.address();
      resolve(typeof address === 'object' && address ? address.port : port);
    });
  });
}

/** Waits for running requests to end, up to a time limit. */
function stop(server: Server): Promise<void> {
  return new Promise((resolve) => {
    const deadline = setTimeout(() => server.closeAllConnections(), LAST_REQUESTS_MS);
    server.close(() => {
      clearTimeout(deadline);
      resolve();
    });
    server.closeIdleConnections();
  });
}
