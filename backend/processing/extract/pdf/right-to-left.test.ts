import { expect, test } from 'vitest';
import { lines_of } from './lines.ts';
import { join_right_to_left } from './right-to-left.ts';

const font = { name: 'f', is_monospace: false };
/** Words of 10 points for each letter, drawn from left to right with these gaps before them. */
function draw(...words: [text: string, gap?: number][]) {
  let x = 0;
  return words.map(([text, gap = 0]) => {
    const piece = { text, x: x + gap, y: 0, width: 10 * text.length, size: 12, font };
    x = piece.x + piece.width;
    return piece;
  });
}

test.each([
  ['Hebrew, word by word', draw(['הצדדים'], ['בין', 4], ['מכר', 4]), 'מכר בין הצדדים'],
  ['Arabic, letter by letter, with a number', draw(['ﻢ'], ['ﻗ'], ['ر'], ['12', 4], ['ﻼ', 4], ['ﺑ']), 'بلا 12 رقم'],
  ['brackets', draw([',(12'], [')סעיף', 4], ['(3)', 4], ['בכל', 4]), 'בכל (3) (סעיף 12),'],
  ['beside French', draw(['Bail'], ['בין', 4], ['מכר', 4], ['signé', 4]), 'Bail מכר בין signé'],
  ['around French', draw(['מספר'], ['(', 4], ['SCI Morvan'], [')'], ['חברת', 4]), 'חברת (SCI Morvan) מספר'],
  ['in two cells', draw(['בין'], ['מכר', 40]), 'בין מכר'],
])('text that runs to the left is read in its order: %s', (_, pieces, text) => {
  expect(lines_of(join_right_to_left(pieces), 1).map((line) => line.text)).toEqual([text]);
});
