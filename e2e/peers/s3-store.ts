import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { type S3Store, s3_fetch } from '#backend/storage/s3.ts';
import { serve_as_https } from './https-names.ts';
import { free_port, type Peer, until_ready } from './peer.ts';

const STORES = ['account', 'container', 'object'] as const;
const HOST = 's3.cabinet-essai.fr';
const SECRET = 'secret-essai';
const REGION = 'gra';

/** OpenStack Swift with its S3 layer, which checks signatures as the hosted stores do. */
export const S3_SERVER: Peer = {
  name: 'OpenStack Swift',
  packages: ['swift-proxy', 'swift-account', 'swift-container', 'swift-object', 'memcached'],
  is_installed: () =>
    [...['proxy', ...STORES].map((kind) => `swift-${kind}-server`), 'memcached'].every((name) =>
      existsSync(`/usr/bin/${name}`),
    ),
};

/** Starts a store with one empty bucket, which the back end of this process reaches under a public https name. */
export async function open_s3_store(): Promise<{ store: S3Store; close(): Promise<void> }> {
  const folder = mkdtempSync(join(tmpdir(), 'zelu-s3-'));
  mkdirSync(join(folder, 'devices', 'd1'), { recursive: true });
  const { username } = userInfo();
  const children: ChildProcess[] = [];
  const start = (command: string, ...parameters: string[]) =>
    children.push(spawn(command, parameters, { stdio: 'ignore' }));
  function start_server(kind: string, port: number, lines: string[]) {
    const file = join(folder, `${kind}.conf`);
    const common = ['[DEFAULT]', 'bind_ip=127.0.0.1', `bind_port=${port}`, 'workers=0', `user=${username}`];
    writeFileSync(file, [...common, `swift_dir=${folder}`, ...lines].join('\n'));
    start(`swift-${kind}-server`, file);
  }

  const [proxy_port, cache_port] = [await free_port(), await free_port()];
  const https = await serve_as_https([HOST], proxy_port);
  async function close() {
    await https.close();
    const running = children.filter(({ exitCode, signalCode }) => exitCode === null && signalCode === null);
    await Promise.all(running.map((child) => child.kill('SIGKILL') && once(child, 'exit')));
    rmSync(folder, { recursive: true, force: true });
  }
  const store = {
    endpoint_url: `https://${HOST}`,
    bucket: 'dossiers',
    region: REGION,
    access_key_id: 'essai:cle',
    secret_access_key: SECRET,
  };
  try {
    start('memcached', '-l', '127.0.0.1', '-p', String(cache_port), '-u', username);
    await Promise.all(
      STORES.map(async (kind) => {
        const port = await free_port();
        start_server(kind, port, store_settings(kind, folder));
        await build_ring(join(folder, `${kind}.builder`), port);
      }),
    );
    start_server('proxy', proxy_port, proxy_settings(cache_port));
    await until_ready(async () => {
      const answer = await s3_fetch(store, { method: 'PUT', key: '' });
      if (!answer.ok) throw new Error(`no bucket: ${await answer.text()}`);
    });
    return { store, close };
  } catch (error) {
    await close();
    throw error;
  }
}

async function build_ring(builder: string, port: number): Promise<void> {
  for (const step of ['create 1 1 1', `add r1z1-127.0.0.1:${port}/d1 1`, 'rebalance']) {
    await promisify(execFile)('swift-ring-builder', [builder, ...step.split(' ')]);
  }
}

const store_settings = (kind: string, folder: string) => [
  ...[`devices=${join(folder, 'devices')}`, 'mount_check=false', 'fallocate_reserve=0'],
  ...['[pipeline:main]', `pipeline=${kind}-server`, `[app:${kind}-server]`, `use=egg:swift#${kind}`],
];

const proxy_settings = (cache_port: number) => [
  ...['[pipeline:main]', 'pipeline=catch_errors cache s3api tempauth slo proxy-server'],
  ...['[app:proxy-server]', 'use=egg:swift#proxy', 'account_autocreate=true', 'conn_timeout=10', 'node_timeout=60'],
  ...['[filter:catch_errors]', 'use=egg:swift#catch_errors', '[filter:slo]', 'use=egg:swift#slo'],
  ...['[filter:cache]', 'use=egg:swift#memcache', `memcache_servers=127.0.0.1:${cache_port}`],
  ...['[filter:s3api]', 'use=egg:swift#s3api', `location=${REGION}`],
  ...['[filter:tempauth]', 'use=egg:swift#tempauth', `user_essai_cle=${SECRET} .admin`],
];
