import { onTestFinished, vi } from 'vitest';

/**
 * Answers the matching requests with a server error, until `mockRestore` or the end of the test. With `is_served` the back
 * end does what they ask, and only its answer is lost.
 */
export function fail_requests(pattern: RegExp, { is_served = false } = {}) {
  const real_fetch = window.fetch;
  const network = vi.spyOn(window, 'fetch').mockImplementation(async (url, init) => {
    const is_failing = pattern.test(String(url));
    const response = is_failing && !is_served ? undefined : await real_fetch(url, init);
    return response && !is_failing ? response : Response.json({}, { status: 500 });
  });
  onTestFinished(() => network.mockRestore());
  return network;
}
