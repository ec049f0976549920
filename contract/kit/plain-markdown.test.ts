import { expect, test } from 'vitest';
import { markdown_of_plain_text } from './plain-markdown.ts';

test('a plain text keeps its lines and its signs as Markdown', () => {
  const letter =
    'Maître Dupont\r\n12 rue des Lilas\r\n\r\nDate : __/__/____\r\n- Conseil : 400 € *\r\nTotal : 400 €\r\n2. Suite *\r\nStylos\t2\t150,00\r\n______';
  expect(markdown_of_plain_text(letter).split('\n')).toEqual([
    'Maître Dupont  ',
    '12 rue des Lilas',
    '',
    'Date : \\_\\_/\\_\\_/____  ',
    '\\- Conseil : 400 € \\*  ',
    'Total : 400 €  ',
    '2\\. Suite \\*  ',
    'Stylos\t2 ; 150,00  ',
    '\\______',
  ]);
});

test('Markdown in a file of another name, or pasted, stays as it is', () => {
  const notes = '# Faits\n\n- **Bail** signé\n- Loyer dû';
  expect(markdown_of_plain_text(notes)).toBe(notes);
});
