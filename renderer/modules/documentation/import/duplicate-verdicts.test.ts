import { expect, test } from 'vitest';
import { duplicate_description } from './duplicate-verdicts.ts';

const NEIGHBOUR = {
  ...{ document_id: crypto.randomUUID(), titre: 'Lettre', statut: 'processed', en_corbeille: false },
  ...{ cree_le: '2024-03-01T10:00:00Z', document_date: '2024-02-12' },
};
const MEASURE = { disponible: true, motif: null, candidats_examines: 1, scan_plafonne: false };

test.each([
  [{ similarite: 0.874 }, 'Le contenu que vous ajoutez est similaire à 87 % avec « Lettre » (12/02/2024).'],
  [{ similarite: 0.999 }, 'Le contenu que vous ajoutez est similaire à 99 % avec « Lettre » (12/02/2024).'],
  [
    { similarite: 1, debut_seul: true },
    'Le début du texte que vous ajoutez est similaire à 99 % avec celui de « Lettre » (12/02/2024). La suite n’a pas été comparée.',
  ],
  [
    { similarite: 1 },
    'Le texte que vous ajoutez est le même que celui de « Lettre » (12/02/2024). Une signature, des annotations ou des images peuvent distinguer les deux documents.',
  ],
  [
    { similarite: null, document_date: '2024-02' },
    'Le contenu que vous ajoutez ressemble à « Lettre » (février 2024).',
  ],
])('%j is never said to be the same paper', (found, sentence) => {
  const details = { verdict: 'quasi', seuil: 0.9, mesure: MEASURE, voisins: [{ ...NEIGHBOUR, ...found }] } as const;
  expect(duplicate_description({ ...details, voisins: [...details.voisins], fichier_origine: 'non_applicable' })).toBe(
    sentence,
  );
});
