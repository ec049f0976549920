import { fsyncSync } from 'node:fs';
import { PGlite } from '@electric-sql/pglite';
import { NodeFS } from '@electric-sql/pglite/nodefs';

type Stream = { nfd?: number };

/**
 * A database folder whose commits are flushed to disk. By default PGlite leaves them in the system's cache, so a power
 * cut could lose them or corrupt the database.
 */
export class DurableFolder extends NodeFS {
  override async init(...parameters: Parameters<NodeFS['init']>) {
    const { emscriptenOpts } = await super.init(...parameters);
    const preRun = [...(emscriptenOpts.preRun ?? [])];
    preRun.push((module) => {
      const operations: { fsync?: (stream: Stream) => number } = Reflect.get(module.NODEFS, 'stream_ops');
      operations.fsync = ({ nfd }) => {
        if (nfd !== undefined) fsyncSync(nfd);
        return 0;
      };
    });
    return { emscriptenOpts: { ...emscriptenOpts, preRun } };
  }
}

/** The buffer cache is allocated whole at start, and the system caches the files anyway: a larger one is no faster. */
const SMALL_CACHE = ['-c', 'shared_buffers=32MB'];

export const FAST_START = [...PGlite.defaultStartParams, ...SMALL_CACHE];
/** `FAST_START` without the setting that skips flushing to disk. */
export const DURABLE_START = [...FAST_START.filter((parameter) => parameter !== '-F'), '-c', 'wal_sync_method=fsync'];
