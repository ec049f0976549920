/*
 * Feeds written answers to the reasoning filter piece by piece and compares what a reader would
 * finally see with the expected answer.
 */
import { expect, test } from 'vitest';
import { open_reasoning_filter } from './reasoning.ts';

test.each([
  ['<think>Le bail dit six [1].</think>Six mois [2].', 'Six mois [2].'],
  ['\n<think></think>Oui.', 'Oui.'],
  ['<think>Six mois, ou trois <b', ''],
  ['<thé> est servi', '<thé> est servi'],
  ['<th', '<th'],
  ['Six mois. <think>Non.</think>', 'Six mois. <think>Non.</think>'],
  ['The lease [1] says six.\n</think>\n\nSix mois [2].', '\n\nSix mois [2].'],
  ['</think>Oui.', 'Oui.'],
  ['La balise « </think> » termine le raisonnement.', 'La balise « </think> » termine le raisonnement.'],
  ['{"extrait": "fin </think> du texte"}', '{"extrait": "fin </think> du texte"}'],
])('of %j, however it is cut into pieces, %j is the answer', (written, answer) => {
  // Sizes 1, 2 and 5 split the eight-character closing mark, while 100 exceeds every sample and
  // passes it whole. Each size needs a fresh filter, since a filter keeps state between pieces.
  for (const size of [1, 2, 5, 100]) {
    const filter = open_reasoning_filter();
    const pieces = written.match(new RegExp(`[^]{1,${size}}`, 'g')) ?? [];
    let shown = '';
    for (const { text, starts_over } of pieces.map(filter.push)) shown = starts_over ? text : shown + text;
    expect(shown + filter.rest()).toBe(answer);
  }
});
