import { expect, test } from 'vitest';
import { sentence_finder } from './answering-sentence.ts';

const NOTICE = {
  title: 'Lettre de licenciement pour motif économique',
  content:
    'À Monsieur Bastien Roquevert, 4 impasse des Bateliers.\n\nNous vous notifions votre licenciement économique.',
};
const CLAIM = {
  title: 'Mémoire sur le loyer',
  content: 'Devant le juge des loyers, pour la librairie Tournebise.\n\nLe loyer proposé est de 26 400 € par an.',
};

test.each([
  ['Quel est le motif du licenciement de Bastien Roquevert ?', NOTICE, /^Nous vous notifions/],
  ['Quel est le montant du loyer de la librairie Tournebise ?', CLAIM, /26 400 €/],
  ['loyer', { content: 'Client : SCI Martin.\nLe loyer est dû.' }, /^Le loyer/],
  [
    'À quelle date l’appel a-t-il été interjeté ?',
    { content: 'Les intérêts courent depuis trois mois. L’appel est du 12 juin.' },
    /12 juin/,
  ],
  [
    'Quelle convention s’applique ?',
    { content: 'Les parties approuvent. L’application de l’accord est exclue.' },
    /accord/,
  ],
  ['À qui faut-il verser ?', { content: 'Le verger est clos. Le versement va au notaire.' }, /notaire/],
  ['Quand finit le bail ?', { content: 'Le bail est écrit. Le bail finit après neuf ans.' }, /neuf ans/],
])('%s', (question, passage, answer) => {
  expect(sentence_finder(question)(passage)?.text).toMatch(answer);
});

test('a letterhead in a document with the right title says nothing of the question, a text under the right heading does', () => {
  const find = sentence_finder('indemnité d’éviction');
  expect(find({ title: 'L’indemnité d’éviction', content: 'Rédigé par Camille Aubry' })?.is_about).toBe(false);
  expect(find({ heading_path: ['L’indemnité'], content: 'Elle couvre la valeur du fonds.' })?.is_about).toBe(true);
});
