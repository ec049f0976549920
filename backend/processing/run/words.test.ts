import { expect, test } from 'vitest';
import { excerpt_checker } from './words.ts';

/** As a scan is read: "tombe sur mon mur". */
const READ = `L’eau de la gouttière rombe sur mor mur. La reprise coûte 1 200 euros, et le voisin n’est pas assuré. Le demandeur
  paiera les frais. Le demandeur a produit un devis. L’appel de Yann Lefevre est recevable. L’assureur du voisin accepte de payer. Le preneur garde les clés du local.
  Son salaire est dû au premier du mois.`;

test.each([
  ['la reprise coûte 1 200 euros', 'any text'],
  ['La reprise coûte 1200 €', 'any text'],
  ['la reprise […] et le voisin', 'any text'],
  ['l’eau de la gouttière tombe sur mon mur', 'a scan'],
  ['et le voisin […] la reprise', 'none'],
  ['La reprise coûte 1 900 euros, et le voisin', 'none'],
  ['et le voisin n’est plus assuré', 'none'],
  ['L’assuré du voisin accepte de payer', 'none'],
  ['Le prêteur garde les clés du local', 'none'],
  ['Son salarié est dû au premier du mois', 'none'],
  ['Le défendeur paiera les frais', 'none'],
  ['L’eau de la terrasse tombe sur mon mur', 'none'],
  ['L’appel de Yann Lefevre est irrecevable', 'none'],
  ['L’appel de Yann Lefebvre est recevable', 'none'],
  ['mur', 'none'],
])('%j counts as an excerpt of %s', (excerpt, kind) => {
  const found = [excerpt_checker(READ)(excerpt), excerpt_checker(READ, true)(excerpt)];
  expect(found).toEqual([kind === 'any text', kind !== 'none']);
});
