/*
 * Keeps the matters under short keys and turns each into a creation step made by its author. The
 * key names the step and so finds the new id, while the label is the text sent.
 */
import type { Author, Step } from './step.ts';

type Matter = { label: string; author: Author };

export const MATTERS = {
  bail: { label: 'Librairie Tournebise c/ SCI Les Trois Tilleuls – renouvellement du bail', author: 'camille' },
  succession: { label: 'Succession de Marthe Delorme – partage', author: 'hugo' },
  licenciement: { label: 'Roquevert c/ Transports Galvarin – licenciement', author: 'hugo' },
  divorce: { label: 'Divorce Maréchal / Quintin', author: 'ines' },
  cession: { label: 'Cession des titres de Voltarille au groupe Orsinvel', author: 'camille' },
  redressement: { label: 'Boulangerie Miechaude – redressement judiciaire', author: 'camille' },
  chantier: { label: 'Résidence Les Gentianes – désordres de construction', author: 'hugo' },
  permis: { label: 'Coteaux Vivants – recours contre un permis de construire', author: 'ines' },
} as const satisfies Record<string, Matter>;

/**
 * The path '0.dossier_id' takes the first row of the answer, then its id; an answer without a row
 * is refused.
 */
export const MATTER_STEPS: Step[] = Object.entries(MATTERS).map(([name, { label, author }]) => ({
  ...{ name, path: 'creer_dossier', author, made: '0.dossier_id' },
  body: () => ({ p_label: label }),
}));
