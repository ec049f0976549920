import { expect, test } from 'vitest';
import { page_of } from './ranking.ts';

test('a long document may give half of a page, but not in place of another one', () => {
  // Each letter is a passage of that document, the best first.
  const page = (passages: string, limit: number) => {
    const hits = [...passages].map((document_id, index) => ({ document_id, chunk_id: String(index) }));
    const chosen = page_of(hits as Parameters<typeof page_of>[0], limit, limit / 2);
    return chosen.map(({ document_id }) => document_id).join('');
  };
  expect(page('LLLLLLLLabcdefg', 12)).toBe('LLLLLabcdefg');
  expect(page('LLLLLLaaabbbN', 12)).toBe('LLLLLLaaabbN');
  expect(page('LLLLLLLLLLLLLLa', 12)).toBe('LLLLLLLLLLLa');
});
