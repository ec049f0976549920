import { randomUUID } from 'node:crypto';
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { StartError } from './start-error.ts';

type Holder = { port: number; token: string };

const HOLDER_ANSWER_MS = 2000;
/** How long two processes that find the same dead lock may be apart. */
const TAKEOVER_PAUSE_MS = 250;

/**
 * Takes a data folder for this process alone; the database itself would let a second one in and lose rows. The lock
 * names a local port on which its holder answers. A process that was killed answers no more, whatever its number is
 * used for since, and its lock is taken over.
 */
export async function lock_folder(folder: string): Promise<() => Promise<void>> {
  const path = join(folder, 'verrou');
  const token = randomUUID();
  const server = createServer((socket) => socket.on('error', () => {}).end(token));
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));
  server.unref();
  const address = server.address();
  const own = JSON.stringify({ port: typeof address === 'object' ? address?.port : 0, token });
  const stop_answering = () => new Promise<void>((resolve) => server.close(() => resolve()));

  if (!(await take(path, own))) {
    await stop_answering();
    throw new StartError(`zelu est déjà ouvert sur ces données (${folder}) : fermez d’abord l’autre fenêtre.`);
  }
  return async () => {
    if (read_text(path) === own) rmSync(path, { force: true });
    await stop_answering();
  };
}

async function take(path: string, own: string): Promise<boolean> {
  for (;;) {
    if (create(path, own)) return true;
    const found = read_text(path);
    if (found === undefined) continue;
    const holder = parse_holder(found);
    if (holder && (await is_held(holder))) return false;
    if (!holder) await pause(); // Another process may be writing it at this moment.
    if (read_text(path) !== found) continue;

    const draft = `${path}.${process.pid}-${randomUUID()}`;
    writeFileSync(draft, own);
    renameSync(draft, path);
    await pause();
    return read_text(path) === own;
  }
}

const pause = () => new Promise((resolve) => setTimeout(resolve, TAKEOVER_PAUSE_MS));

function create(path: string, text: string): boolean {
  try {
    writeFileSync(path, text, { flag: 'wx' });
    return true;
  } catch (error) {
    if (has_code(error, 'EEXIST')) return false;
    throw error;
  }
}

function read_text(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch (error) {
    if (has_code(error, 'ENOENT')) return undefined;
    throw error;
  }
}

function has_code(error: unknown, code: string): boolean {
  return error instanceof Error && 'code' in error && error.code === code;
}

/** A holder that is busy accepts the connection without answering in time: it counts as there. */
function is_held({ port, token }: Holder): Promise<boolean> {
  return new Promise((resolve) => {
    let answer = '';
    const socket = connect({ port, host: '127.0.0.1' });
    socket.setTimeout(HOLDER_ANSWER_MS, () => {
      socket.destroy();
      resolve(true);
    });
    socket.on('data', (chunk) => {
      answer += chunk;
    });
    socket.on('end', () => resolve(answer === token));
    socket.on('error', () => resolve(false));
  });
}

function parse_holder(text: string): Holder | undefined {
  try {
    const { port, token } = JSON.parse(text);
    return Number.isInteger(port) && typeof token === 'string' ? { port, token } : undefined;
  } catch {
    return undefined;
  }
}
