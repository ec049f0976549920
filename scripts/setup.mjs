// Set-up shared by all scripts. Plain JavaScript without dependencies, since none may be installed yet.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { find_chromium } from './chromium.mjs';

export const ROOT = fileURLToPath(new URL('..', import.meta.url));

/** A failure that the user can fix; shown as one sentence, without a stack trace. */
export class PlainError extends Error {}

/** Runs a command; its output is shown only when it fails, or as it comes with `visible`. */
export function run(command, options, { visible = false, limit_ms = 0, environment = {} } = {}) {
  return new Promise((resolve, reject) => {
    const child = spawn(command, options, {
      cwd: ROOT,
      env: { ...process.env, ...environment },
      shell: process.platform === 'win32',
      stdio: visible ? 'inherit' : ['ignore', 'pipe', 'pipe'],
      timeout: limit_ms || undefined,
    });
    let output = '';
    child.stdout?.on('data', (text) => (output += text));
    child.stderr?.on('data', (text) => (output += text));
    child.on('error', reject);
    child.on('close', (code) => resolve({ ok: code === 0, code: code ?? 1, output }));
  });
}

/** With an older version, npm leaves out a part of the build tools without a word. */
export function require_node() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  const is_supported = major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19);
  if (!is_supported)
    throw new PlainError(`zelu demande Node 20.19, 22.12 ou plus récent ; cette machine a ${process.version}.`);
}

export function read_port(default_port) {
  const text = process.env.ZELU_PORT || default_port;
  const port = Number(text);
  if (Number.isInteger(port) && port > 0 && port < 65536) return port;
  throw new PlainError(`ZELU_PORT doit être un numéro de port ; « ${text} » n’en est pas un.`);
}

/** Installs the packages of the lock file, unless they already are. */
export async function install_packages() {
  const stamp = join(ROOT, 'node_modules', '.installed-lock');
  const wanted = createHash('sha256')
    .update(readFileSync(join(ROOT, 'package-lock.json')))
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;

  console.log('Installation des bibliothèques…');
  // `npm ci` would first empty the folder, even while the application is running.
  const command = existsSync(join(ROOT, 'node_modules')) ? 'install' : 'ci';
  const { ok, output } = await run('npm', [command, '--no-audit', '--no-fund', '--loglevel=error']);
  if (!ok) throw new PlainError(`Les bibliothèques n’ont pas pu être installées.\n${output.trim()}`);
  writeFileSync(stamp, wanted);
}

/** Tests need a browser: the system's own one when there is one, else that of the system's packages. */
export async function require_chromium() {
  if (find_chromium()) return;
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('Installation de Chromium…');
    await run('apt-get', ['update']);
    const { output } = await run('apt-get', ['install', '-y', '--no-install-recommends', 'chromium'], {
      environment: { DEBIAN_FRONTEND: 'noninteractive' },
    });
    if (find_chromium()) return;
    console.error(output.trim().split('\n').slice(-5).join('\n'));
  }
  throw new PlainError('Les tests demandent Chromium : installez-le, ou donnez son chemin dans CHROMIUM_PATH.');
}

/** Runs a script's work and turns what goes wrong into one sentence and the exit code 1. */
export async function main(work) {
  try {
    process.exitCode = (await work()) ?? 0;
  } catch (error) {
    console.error(error instanceof PlainError ? error.message : error);
    process.exitCode = 1;
  }
}
