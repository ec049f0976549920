import { spawnSync } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

/** A real program that tests run against, taken from the packages of Debian and Ubuntu. */
export type Peer = {
  name: string;
  packages: string[];
  is_installed(): boolean;
  /** A further step of the installation, after the packages. */
  finish_installation?(): void;
};

/** Test files run side by side, and apt lets one of them in at a time. */
const APT_OPTIONS = ['-o', 'DPkg::Lock::Timeout=600', '-y', '--no-install-recommends'];

/** Prints nothing, unless it fails: then the last lines say why. */
export function apt_get(parameters: string[], cwd?: string): void {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const { status, stderr } = spawnSync('apt-get', parameters, { cwd, env, stdio: ['ignore', 'ignore', 'pipe'] });
  if (status !== 0) process.stderr.write(`${String(stderr).trim().split('\n').slice(-5).join('\n')}\n`);
}

/**
 * Says whether a peer's tests can run, after installing it if this is root on Debian or Ubuntu. Otherwise prints one
 * sentence, or throws when `CI` is "true". Use it as `describe.skipIf(!obtain_peer(PEER))`.
 */
export function obtain_peer(peer: Peer): boolean {
  if (peer.is_installed()) return true;
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get') && peer.packages.length > 0) {
    process.stderr.write(`Installation de ${peer.name}…\n`);
    apt_get(['update']);
    apt_get(['install', ...APT_OPTIONS, ...peer.packages]);
    peer.finish_installation?.();
    if (peer.is_installed()) return true;
  }
  const missing = `${peer.name} n’est pas installé (paquets : ${peer.packages.join(', ')})`;
  if (process.env['CI'] === 'true') throw new Error(`${missing} ; avec CI=true, ses tests ne sont pas ignorés.`);
  process.stderr.write(`${missing} : ses tests sont ignorés.\n`);
  return false;
}

/** Below those that the system gives out by itself, or a test beside this one could be given the port before it is used. */
const FREE_PORTS = [20_000, 32_000] as const;

/** A port of this machine on which nothing listens, for a program that can't choose one itself. */
export async function free_port(): Promise<number> {
  const port = randomInt(...FREE_PORTS);
  const server = createServer().listen(port, '127.0.0.1');
  try {
    await once(server, 'listening');
  } catch {
    return free_port();
  }
  await new Promise((resolve) => server.close(resolve));
  return port;
}

const READY_WITHIN_MS = 60_000;

/** Tries until `attempt` resolves. Throws its last error after a minute. */
export async function until_ready<T>(attempt: () => Promise<T>): Promise<T> {
  const deadline = performance.now() + READY_WITHIN_MS;
  for (;;) {
    try {
      return await attempt();
    } catch (error) {
      if (performance.now() > deadline) throw error;
      await wait(50);
    }
  }
}
