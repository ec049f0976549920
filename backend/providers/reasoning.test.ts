import { expect, test } from 'vitest';
import { open_reasoning_filter } from './reasoning.ts';

test.each([
  ['<think>Le bail dit six [1].</think>Six mois [2].', 'Six mois [2].'],
  ['\n<think></think>Oui.', 'Oui.'],
  ['<think>Six mois, ou trois <b', ''],
  ['<thé> est servi', '<thé> est servi'],
  ['<th', '<th'],
  ['Six mois. <think>Non.</think>', 'Six mois. <think>Non.</think>'],
])('of %j, however it is cut into pieces, %j is the answer', (written, answer) => {
  for (const size of [1, 2, 5, 100]) {
    const filter = open_reasoning_filter();
    const pieces = written.match(new RegExp(`[^]{1,${size}}`, 'g')) ?? [];
    expect(pieces.map(filter.push).join('') + filter.rest()).toBe(answer);
  }
});
