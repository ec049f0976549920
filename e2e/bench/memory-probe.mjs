// Preloaded into a back end under measurement. Answers each message of the parent with its memory after a collection.
import { Session } from 'node:inspector/promises';
import { isMainThread } from 'node:worker_threads';

if (isMainThread && process.send) {
  process.on('message', async () => {
    const session = new Session();
    session.connect();
    await session.post('HeapProfiler.collectGarbage');
    session.disconnect();
    process.send(process.memoryUsage());
  });
}
