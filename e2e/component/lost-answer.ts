import { onTestFinished, vi } from 'vitest';

/** The next call of this path is carried out by the back end, but its answer never reaches the page. */
export function lose_next_answer(path: string): void {
  const send = globalThis.fetch;
  let is_lost = false;
  const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, options) => {
    const answer = await send(url, options);
    if (is_lost || !String(url).endsWith(path)) return answer;
    is_lost = true;
    throw new TypeError('Failed to fetch');
  });
  onTestFinished(() => network.mockRestore());
}
