import { expect, test } from 'vitest';
import { z } from 'zod';
import { read_answer } from './model-answer.ts';

const Answer = z.object({
  date: z.iso.date().nullable().default(null),
  themes: z.array(z.string().max(10)).max(3).default([]),
  constats: z.array(z.object({ genre: z.enum(['a', 'b']), place: z.int() })).default([]),
});
const NOTHING = { date: null, themes: [], constats: [] };

test.each([
  ['a comma after the last item', '{"themes": ["bail, ]", "loyer",],}', { themes: ['bail, ]', 'loyer'] }],
  ['a line break in a text', '{"themes": ["un\nbail"]}', { themes: ['un\nbail'] }],
  ['a null list and an empty date', '{"themes": null, "constats": null, "date": ""}', {}],
  ['a text instead of a list', '{"themes": "bail"}', { themes: ['bail'] }],
  [
    'texts and lists that are too long',
    '{"themes": ["résiliation", "b", "c", "d"]}',
    { themes: ['résiliatio', 'b', 'c'] },
  ],
  [
    'single items that can’t be used',
    '{"constats": [{"genre": "z", "place": 1}, {"genre": "a", "place": "[2]"}, null, {"genre": "b"}]}',
    { constats: [{ genre: 'a', place: 2 }] },
  ],
  [
    'reasoning and fences',
    '<think>{"date": 1}</think>Voici :\n```json\n{"date": "2024-03-12"}\n```',
    { date: '2024-03-12' },
  ],
])('%s costs nothing else', (_, text, value) => {
  expect(read_answer(text, Answer)).toEqual({ value: { ...NOTHING, ...value }, fault: undefined });
});

test('what can’t be read is said', () => {
  expect(read_answer('{"date": "hier"}', Answer)).toEqual({ fault: expect.stringMatching(/^date : /) });
  expect(read_answer('Je ne sais pas.', Answer).value).toBeUndefined();
  expect(read_answer('{"constats": [{"genre": "z", "place": 1}]}', Answer)).toEqual({
    value: NOTHING,
    fault: expect.stringMatching(/^constats\.0\.genre : /),
  });
});
