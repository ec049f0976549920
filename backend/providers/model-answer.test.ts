import { expect, test } from 'vitest';
import { z } from 'zod';
import {
  ConverseCondenseOutput,
  ConverseQuotesOutput,
  QueryExpansionOutput,
} from '#contract/documents/model-outputs.ts';
import { IntentionKeywordsOutput } from '#contract/seo/briefs-and-publication.ts';
import { FanoutThemesOutput } from '#contract/seo/coverage-and-findings.ts';
import { read_answer } from './model-answer.ts';

const Answer = z.object({
  date: z.iso.date().nullable().default(null),
  themes: z.array(z.string().max(10)).max(3).default([]),
  resume: z.object({ texte: z.string(), extrait: z.string() }).nullable().default(null),
  constats: z.array(z.object({ genre: z.enum(['a', 'b']), place: z.int() })).default([]),
});
const NOTHING = { date: null, themes: [], resume: null, constats: [] };

test.each([
  ['a comma after the last item', '{"themes": ["bail, ]", "loyer",],}', { themes: ['bail, ]', 'loyer'] }],
  ['plain quotation marks', '{"themes": ["la "SCI"", "un "b", oui"]}', { themes: ['la "SCI"', 'un "b", ou'] }],
  ['accents on keys', '{"thèmes": ["bail"]}', { themes: ['bail'] }],
  ['a line break in a text', '{"themes": ["un\nbail"]}', { themes: ['un\nbail'] }],
  ['a null list and an empty date', '{"themes": null, "constats": null, "date": ""}', {}],
  ['an object of nulls', '{"resume": {"texte": null, "extrait": null}}', {}],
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
  ['a sentence and fences', 'Voici :\n```json\n{"date": "2024-03-12"}\n```', { date: '2024-03-12' }],
])('%s costs nothing else', (_, text, value) => {
  expect(read_answer(text, Answer)).toEqual({ value: { ...NOTHING, ...value }, fault: undefined });
});

test('what can’t be read is said', () => {
  expect(read_answer('{"date": "hier"}', Answer)).toEqual({ fault: expect.stringMatching(/^date : /) });
  expect(read_answer('Je ne sais pas.', Answer).value).toBeUndefined();
  for (const resume of ['"Un bail."', '{"texte": "Un bail."}']) {
    expect(read_answer(`{"themes": ["bail"], "resume": ${resume}}`, Answer)).toEqual({
      value: { ...NOTHING, themes: ['bail'] },
      fault: expect.stringMatching(/^resume/),
    });
  }
  expect(read_answer('{"constats": [{"genre": "z", "place": 1}]}', Answer)).toEqual({
    value: NOTHING,
    fault: expect.stringMatching(/^constats\.0\.genre : /),
  });
});

test.each<[string, z.ZodType, string, object]>([
  [
    'other words for a search',
    QueryExpansionOutput,
    '{"synonyms": "préavis", "hypothetical_document": null,}',
    { synonyms: ['préavis'], hypothetical_document: '' },
  ],
  [
    'a question that stands alone',
    ConverseCondenseOutput,
    'La voici :\n{"query": "Que vaut le "pas-de-porte" ?"}',
    { query: 'Que vaut le "pas-de-porte" ?' },
  ],
  [
    'quoted sentences',
    ConverseQuotesOutput,
    '{"quotes": [{"marker": "[2]", "quote": "Six mois."}, {"marker": "annexe"}, {"marker": 3, "quote": null}]}',
    {
      quotes: [
        { marker: 2, quote: 'Six mois.' },
        { marker: 3, quote: '' },
      ],
    },
  ],
  [
    'subjects of articles',
    FanoutThemesOutput,
    `{"thèmes": ["${'a'.repeat(200)}", "Le congé"]}`,
    { themes: ['a'.repeat(160), 'Le congé'] },
  ],
  [
    'keywords',
    IntentionKeywordsOutput,
    '```json\n{"mots-clés": ["congé bail", null]}\n```',
    { mots_cles: ['congé bail'] },
  ],
])('%s are read as models write them', (_, contract, text, value) => {
  expect(read_answer(text, contract)).toEqual({ value, fault: undefined });
});
