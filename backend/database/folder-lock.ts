import { randomUUID } from 'node:crypto';
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { StartError } from './start-error.ts';

type Holder = { port: number; token: string; machine: string; pid: number };

/** Without the domain, which changes with the network. */
const MACHINE = hostname().split('.')[0]?.toLowerCase() ?? '';

const HOLDER_ANSWER_MS = 2000;
/** The longest delay allowed for between two processes that find the same stale lock. */
const TAKEOVER_PAUSE_MS = 250;

/**
 * Locks a data folder for this process: the database itself would let a second process in, and lose rows. The lock file
 * names a local port on which its holder responds. A killed process no longer responds, even if its pid was reused, so
 * its lock is taken over. A holder on another machine that shares the folder cannot be checked.
 */
export async function lock_folder(folder: string): Promise<() => Promise<void>> {
  const path = join(folder, 'verrou');
  const token = randomUUID();
  const server = createServer((socket) => socket.on('error', () => {}).end(token));
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));
  server.unref();
  const address = server.address();
  const port = typeof address === 'object' && address ? address.port : 0;
  const own = JSON.stringify({ port, token, machine: MACHINE, pid: process.pid } satisfies Holder);
  const stop_answering = () => new Promise<void>((resolve) => server.close(() => resolve()));

  const other = await take(path, own).catch(async (error: unknown) => {
    await stop_answering();
    throw error;
  });
  if (other) {
    await stop_answering();
    throw new StartError(
      other.machine === MACHINE
        ? `zelu est déjà ouvert sur ces données (${folder}) : fermez d’abord l’autre fenêtre.`
        : `zelu est déjà ouvert sur ces données (${folder}) depuis l’ordinateur « ${other.machine} » : fermez-le là-bas, ou supprimez ${path} s’il n’y tourne plus.`,
    );
  }
  return async () => {
    if (read_text(path) === own) rmSync(path, { force: true });
    await stop_answering();
  };
}

/** Tries to take the lock. Returns its current holder if it is already taken. */
async function take(path: string, own: string): Promise<Holder | undefined> {
  for (;;) {
    if (create(path, own)) return undefined;
    const found = read_text(path);
    if (found === undefined) continue;
    const holder = parse_holder(found);
    if (holder && (holder.machine !== MACHINE || (await is_held(holder)))) return holder;
    if (!holder) await pause(); // Another process may be writing it at this moment.
    if (!replace(path, found, own)) continue;

    await pause();
    if (read_text(path) === own) return undefined;
  }
}

/** Does nothing if the lock has changed since it was `found`. The disk may hold up the draft, so the look comes after it. */
function replace(path: string, found: string, text: string): boolean {
  const draft = `${path}.${randomUUID()}`;
  try {
    writeFileSync(draft, text);
    if (read_text(path) !== found) return false;
    renameSync(draft, path);
    return true;
  } finally {
    rmSync(draft, { force: true });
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

/**
 * A connection that is accepted but not answered in time means a busy holder, or another program that reused the port.
 * The pid tells which.
 */
function is_held({ port, token, pid }: Holder): Promise<boolean> {
  return new Promise((resolve) => {
    let answer = '';
    const socket = connect({ port, host: '127.0.0.1' });
    socket.setTimeout(HOLDER_ANSWER_MS, () => {
      socket.destroy();
      resolve(is_running(pid));
    });
    socket.on('data', (chunk) => {
      answer += chunk;
    });
    socket.on('end', () => resolve(answer === token));
    socket.on('error', () => resolve(false));
  });
}

function is_running(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return !has_code(error, 'ESRCH');
  }
}

function parse_holder(text: string): Holder | undefined {
  try {
    const { port, token, machine = MACHINE, pid } = JSON.parse(text);
    return Number.isInteger(port) && typeof token === 'string' ? { port, token, machine, pid } : undefined;
  } catch {
    return undefined;
  }
}
