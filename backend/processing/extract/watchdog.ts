import { Worker } from 'node:worker_threads';

/** Runs in its own thread, because a parser can block the main one forever. It also ends an orphaned process. */
const WATCHDOG = `
  const { max_bytes, parent } = require('node:worker_threads').workerData;
  const die = () => process.kill(process.pid, 'SIGKILL');
  setInterval(() => {
    try {
      process.kill(parent, 0);
    } catch {
      die();
    }
    if (process.memoryUsage.rss() < max_bytes) return;
    require('node:fs').writeSync(2, 'out of memory');
    die();
  }, 50);`;

/** Ends this process once it takes more memory than `memory_mb`, or has lost its parent. */
export function start_watchdog(memory_mb: number): void {
  const workerData = { max_bytes: memory_mb * 1024 * 1024, parent: process.ppid };
  new Worker(WATCHDOG, { eval: true, execArgv: [], workerData }).unref();
}
