import { expect, test } from 'vitest';
import { keywords_by_rules, themes_of_headings } from './phrases.ts';

test.each([
  ['Expliquer la rupture du bail commercial après un incendie', ['rupture du bail commercial', 'incendie']],
  ['Un salarié peut-il obtenir l’indemnité d’éviction ?', ['indemnité d’éviction', 'salarié']],
  ['Et pourquoi ?', []],
])('the keywords of %j', (idea, keywords) => expect(keywords_by_rules(idea)).toEqual(keywords));

test('headings about the client’s own case, or that only structure the text, give no theme', () => {
  const headings = [
    ...['Article 4 – Révision du loyer', 'II. Sur la clause résolutoire', 'A titre subsidiaire'.toUpperCase()],
    ...['Faute de Mme Vernaison', 'Courrier du 3 mars', 'Par ces motifs', 'Rappel des faits', 'Durée'],
  ];
  expect(themes_of_headings(headings)).toEqual(['Révision du loyer', 'la clause résolutoire']);
});
