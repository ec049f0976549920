import { onTestFinished, vi } from 'vitest';

/** Answers the matching requests with a server error, until `mockRestore` or the end of the test. */
export function fail_requests(pattern: RegExp) {
  const real_fetch = window.fetch;
  const network = vi
    .spyOn(window, 'fetch')
    .mockImplementation(async (url, init) =>
      pattern.test(String(url)) ? Response.json({}, { status: 500 }) : real_fetch(url, init),
    );
  onTestFinished(() => network.mockRestore());
  return network;
}
