// Repeats one round of use on the demonstration firm, for two minutes or for `--minutes=N`.
import { once } from 'node:events';
import type { CDPSession } from 'playwright-core';
import { hash_password } from '#backend/database/secrets.ts';
import { start_demonstration } from '#backend/demo/demonstration.ts';
import { open_backend } from '#backend/open-backend.ts';
import { build_page } from '../../scripts/build-page.mjs';
import { PASSWORD } from '../firms.ts';
import { sign_in } from '../screens/sign-in.ts';
import type { Bench, BenchBackEnd } from './bench.ts';
import type { Subject } from './measure.ts';
import { options } from './options.ts';
import { ROUND_OF_USE } from './round-of-use.ts';

const ADMIN = 'camille.aubry@demo.example';
const DEFAULT_MINUTES = 2;
const MINUTE_MS = 60_000;
const MB = 2 ** 20;
/** The types of a heap snapshot's nodes that belong to the engine and the browser, not to the page's scripts. */
const ENGINE_TYPES = ['code', 'object shape', 'hidden', 'native', 'synthetic'];

const FIGURES = [
  { key: 'page_heap', name: 'heap of the page', unit: 'MB' },
  { key: 'page_data', name: 'of which objects and strings (the rest is mostly compiled code)', unit: 'kB' },
  { key: 'nodes', name: 'DOM nodes', unit: '' },
  { key: 'listeners', name: 'event listeners', unit: '' },
  { key: 'back_end_heap', name: 'heap of the back end', unit: 'MB' },
  { key: 'back_end_process', name: 'process of the back end', unit: 'MB' },
] as const;

type Memory = Record<(typeof FIGURES)[number]['key'], number>;

export async function subjects(bench: Bench): Promise<Subject[]> {
  const minutes = options.minutes ?? DEFAULT_MINUTES;
  await build_page();
  const [back_end, page] = await Promise.all([open_demonstration(bench), bench.new_page()]);
  await page.goto(`${back_end.origin}/app/`);
  await sign_in(page, { email: ADMIN, password: PASSWORD });
  const session = await page.context().newCDPSession(page);

  let rounds = 0;
  async function use_for(duration_ms: number) {
    const end = performance.now() + duration_ms;
    do {
      rounds += 1;
      for (const step of ROUND_OF_USE) await step(page, `Note de passage ${rounds}`);
    } while (performance.now() < end);
    return { round: rounds, ...(await read_memory(session, back_end)) };
  }
  // The first half warms up: code is loaded and compiled, and the query cache, which keeps for minutes, fills.
  const warm = await use_for((minutes * MINUTE_MS) / 2);
  const last = await use_for((minutes * MINUTE_MS) / 2);

  return FIGURES.map(({ key, name, unit }) => ({
    name,
    unit,
    runs: 1,
    sides: [
      { name: `after round ${last.round}`, measure: () => last[key] },
      { name: `after round ${warm.round}`, measure: () => warm[key] },
    ],
  }));
}

/** What is left after a garbage collection on both sides. */
async function read_memory(session: CDPSession, { child }: BenchBackEnd): Promise<Memory> {
  // The second collection frees what the first one's finalizers let go of.
  await session.send('HeapProfiler.collectGarbage');
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  const { nodes, jsEventListeners } = await session.send('Memory.getDOMCounters');
  child.send('memory');
  const [{ heapUsed, rss }] = await once(child, 'message');
  return {
    page_heap: usedSize / MB,
    page_data: (await data_bytes(session)) / 1024,
    nodes,
    listeners: jsEventListeners,
    back_end_heap: heapUsed / MB,
    back_end_process: rss / MB,
  };
}

/** The engine keeps optimising functions as they are used, so the whole heap creeps up even when nothing leaks. */
async function data_bytes(session: CDPSession): Promise<number> {
  const chunks: string[] = [];
  const add_chunk = ({ chunk }: { chunk: string }) => chunks.push(chunk);
  session.on('HeapProfiler.addHeapSnapshotChunk', add_chunk);
  await session.send('HeapProfiler.takeHeapSnapshot');
  session.off('HeapProfiler.addHeapSnapshotChunk', add_chunk);

  // The nodes are one flat list of numbers, a fixed count of fields for each, the type first.
  const { snapshot, nodes } = JSON.parse(chunks.join(''));
  const { node_fields, node_types } = snapshot.meta;
  const size_field = node_fields.indexOf('self_size');
  let bytes = 0;
  for (let node = 0; node < nodes.length; node += node_fields.length) {
    if (!ENGINE_TYPES.includes(node_types[0][nodes[node]])) bytes += nodes[node + size_field];
  }
  return bytes;
}

/** The complete demonstration firm, served by a process that tells its memory when asked. */
export async function open_demonstration(bench: Bench): Promise<BenchBackEnd> {
  const data_folder = bench.new_folder();
  const backend = await open_backend({ data_folder, port: 0, durable: false });
  // The demonstration prints a password, which is replaced below.
  const { log } = console;
  console.log = () => {};
  try {
    await (await start_demonstration(backend)).ended;
    await backend.worker.until_idle();
    const password_hash = await hash_password(PASSWORD);
    await backend.database.as_owner((tx) => tx.run('update auth.users set password_hash = $1', [password_hash]));
  } finally {
    console.log = log;
    await backend.close();
  }
  const probe = `--import=${new URL('memory-probe.mjs', import.meta.url)}`;
  return bench.start_back_end({ ZELU_DATA: data_folder, NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} ${probe}` });
}
