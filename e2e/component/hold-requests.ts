import { onTestFinished, vi } from 'vitest';

/** The requests whose address or body matches wait until the returned function is called. */
export function hold_requests(pattern: RegExp): () => void {
  const real_fetch = window.fetch;
  const { promise: released, resolve: release } = Promise.withResolvers<void>();
  const network = vi.spyOn(window, 'fetch').mockImplementation(async (url, init) => {
    if (pattern.test(`${url} ${init?.body}`)) await released;
    return real_fetch(url, init);
  });
  onTestFinished(() => {
    release();
    network.mockRestore();
  });
  return release;
}
