import { expect, test } from 'vitest';
import { best_sentence, checked_quote, open_marker_filter } from './citations.ts';

test.each([
  ['Six mois [1], ou trois [7].', 'Six mois [1], ou trois.', [1]],
  ['Oui [2, 9, 1][0] et [2].', 'Oui [2][1] et [2].', [2, 1]],
  ['Oui [1-3], non [4–6].', 'Oui [1][2], non.', [1, 2]],
  ['Oui [[99]7], non [[[9]9]1].', 'Oui, non [1].', [1]],
  ['Oui [passage 1], non 【2】, [Passages 1 et 2].', 'Oui [1], non [2], [1][2].', [1, 2]],
  ['Oui (passage 1), non [^2].', 'Oui [1], non [2].', [1, 2]],
  ['Arrêt [2024], note (1), (passé) et [', 'Arrêt [2024], note (1), (passé) et [', []],
])('%j is shown as %j, however it is cut into pieces', (written, shown, cited) => {
  for (const size of [1, 2, 5, 100]) {
    const filter = open_marker_filter(2);
    const pieces = written.match(new RegExp(`.{1,${size}}`, 'g')) ?? [];
    expect(pieces.map(filter.push).join('') + filter.rest()).toBe(shown);
    expect([...filter.cited]).toEqual(cited);
  }
});

const PASSAGE =
  '## Congé\n\n10\\. Le loyer est dû. M. Durand donne **congé** selon l’[art. L. 145-9](https://x.fr).[^1]';

test('a quote is made of whole sentences of the passage, without Markdown', () => {
  const sentence = 'M. Durand donne congé selon l’art. L. 145-9.';
  expect(best_sentence({ content: PASSAGE }, 'qui donne conge ?')).toBe(sentence);
  expect(checked_quote(PASSAGE, "donne congé selon l'art.")).toBe(sentence);
  expect(checked_quote(PASSAGE, '« M. Durand donne congé [...] »')).toBe(sentence);
  expect([checked_quote(PASSAGE, 'Le loyer est gratuit.'), checked_quote(PASSAGE, 'loyer')]).toEqual([null, null]);
  const denied = 'La cour écarte ces griefs :\n- une injure ;\n- le salarié a quitté son poste ;\n- un vol.';
  expect(checked_quote(denied, 'le salarié a quitté son poste')).toBe(
    'La cour écarte ces griefs : […] le salarié a quitté son poste ;',
  );
  expect(best_sentence({ content: `Il n’est pas établi ${'que le bail est nul, '.repeat(50)}.` }, 'bail nul')).toMatch(
    /^Il n’est pas .{500,}[^…]{20} \[…\]$/,
  );
});
