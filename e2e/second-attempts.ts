import { beforeEach } from 'vitest';

// A test that passes only the second time stays visible: its line ends in "(retry x1)", and this says what happened.
beforeEach(({ task }) => {
  if (!task.result?.retryCount) return;
  console.warn(`Second attempt of "${task.name}". The first one failed:`, task.result.errors?.[0]?.stack);
});
