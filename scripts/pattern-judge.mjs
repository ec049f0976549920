// A thread of `slow-patterns.ts`: answers each regular expression with what makes it slow, or with an empty text.
import { parentPort } from 'node:worker_threads';
import { checkSync } from 'recheck';

/** Limits in steps, not in time, so that a busy machine gives the same answers. `timeout` ends what would never end. */
const LIMITS = {
  attackLimit: 20_000_000,
  attackTimeout: null,
  incubationTimeout: null,
  maxIteration: 3,
  maxNFASize: 5000,
  seedingTimeout: null,
  timeout: 120_000,
};

parentPort.on('message', ({ source, flags }) => {
  const { status, complexity, attack, error } = checkSync(source, flags, LIMITS);
  if (status === 'safe') parentPort.postMessage('');
  else if (status === 'vulnerable') parentPort.postMessage(`${complexity.summary}, as on ${attack.pattern}`);
  else parentPort.postMessage(`can’t be judged: ${error.message ?? error.kind}`);
});
