/*
 * Feeds small sources to the slow pattern finder and checks which lines it reports, for the
 * patterns themselves and for the comments that accept them.
 */
import { expect, test } from 'vitest';
import { slow_patterns } from './slow-patterns.ts';

/** Each held up the back end or the page on some long text. */
const SLOW = [
  String.raw`/«\s*|\s*»|[“”„]/g`,
  '/^(?:[-+*] +)?(`{3,}(?!.*`)|~{3,})/',
  String.raw`/^\s*(?:~~~|[-|: ]*$)/`,
  String.raw`/\ufdd2(\s*)([^\ufdd3]*?)(\s*)\ufdd3/g`,
  String.raw`/\s*\n\s*/g`,
  String.raw`/(?<=(?:^|[\n.]|please)[ *_#>|-]*)(?:ignore|oublie)\b[^.\n]{0,30}\bconsignes\b/giu`,
  String.raw`/(?:[^\p{L}\n]|(?<=\]\()(?=[^()\n]*[a-z])[^()\n]+(?=\)))*$/gmu`,
];
/** These took their place. */
const QUICK = [
  '/« ?| ?»|[“”„]/g',
  '/^(?:[-+*] +)?(`{3,}(?=[^`]*$)|~{3,})/',
  String.raw`/^\s*(?:~~~|[-|:][-|: ]*$|$)/`,
  String.raw`/\ufdd2([^\ufdd2\ufdd3]*)\ufdd3/g`,
  String.raw`/(?<!\s)\s*\n\s*/g`,
  String.raw`/ ?(?:\[[\d,; –[-]{0,60})?$/`,
  String.raw`/(?<=\])\([^()]*\)|\[\^\w+\]/g`,
];

test('patterns that once held up the application are named, and those that took their place are not', async () => {
  const text = [...SLOW, ...QUICK].map((pattern) => `read(${pattern});`).join('\n');
  const faults = await slow_patterns([{ path: 'a.ts', text }]);
  expect(faults.map((fault) => fault.split(' ')[0])).toEqual(SLOW.map((_, index) => `a.ts:${index + 1}`));
});

test('a comment accepts a slow pattern if it gives a reason, and only as long as there is one', async () => {
  const text = `
    // bounded: a name, sixty characters
    read(/ +$/);
    // bounded:
    read(/ +$/);
    // bounded: a name, sixty characters
    read(/a+/);
    read(new RegExp(given));
    // bounded: a name, sixty characters
    read(new RegExp(given));`;
  // The second pattern lacks the `^`, so a search can start again at each digit of a long run.
  const vocabulary = String.raw`[{ "code": "siren", "regex": "^\\d+$" }, { "code": "rna", "regex": "\\d+$" }]`;
  const faults = await slow_patterns([
    { path: 'a.ts', text },
    { path: 'a.json', text: vocabulary },
  ]);
  expect(faults).toEqual([
    expect.stringMatching(/^a\.ts:5 .* 2nd degree polynomial/),
    expect.stringMatching(/^a\.json:1 \/\\d\+\$/),
    expect.stringMatching(/^a\.ts:8 builds its pattern only when it is used/),
    expect.stringMatching(/^a\.ts:7 .* accepts no slow pattern/),
  ]);
});
