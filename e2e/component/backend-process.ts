// The one back end that all component tests share, each test in a firm of its own. Started by `backend-plugin.ts`.
import '../this-machine-only.mjs';
import { once } from 'node:events';
import { constants, cpSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { open_backend } from '#backend/open-backend.ts';
import { make_data_template } from '../database-template.ts';
import { make_fixtures } from './fixtures.ts';

/**
 * Every start gets a folder of its own, so parallel runs never share a database.
 */
const data_folder = mkdtempSync(join(tmpdir(), 'zelu-test-'));
process.on('exit', () => rmSync(data_folder, { recursive: true, force: true }));
// A signal's default action ends Node without running `exit` handlers, which would leave the
// folder behind. `disconnect` covers the parent's channel closing.
for (const event of ['disconnect', 'SIGINT', 'SIGTERM']) process.on(event, () => process.exit(0));

// FICLONE shares blocks where the file system can, and otherwise makes an ordinary copy. The copy
// must be complete before `open_backend` opens the folder.
cpSync(await make_data_template(), data_folder, { recursive: true, mode: constants.COPYFILE_FICLONE });
const backend = await open_backend({ data_folder, port: 0, durable: false });
const fixtures = await make_fixtures({ ...backend, data_folder });

/** `POST /fixtures/<name>` with the arguments as a JSON list. */
const server = createServer(async (request, response) => {
  try {
    const fixture = Reflect.get(fixtures, request.url?.split('/').at(-1) ?? '');
    // An unknown name makes `fixture` undefined, so this call throws and the caller gets a 500
    // carrying the error's text.
    const value = await Reflect.apply(fixture, undefined, Object(await json(request)));
    // `JSON.stringify(undefined)` gives no text, which the caller could not parse; hence `null`.
    response.end(JSON.stringify(value ?? null));
  } catch (error) {
    response.writeHead(500).end(String(error));
  }
});
await once(server.listen(0, '127.0.0.1'), 'listening');
process.send?.({ backend: backend.origin, fixtures: `http://127.0.0.1:${Object(server.address()).port}` });
