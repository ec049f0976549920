/*
 * Checks which sentence of a passage `sentence_finder` picks for a French question, and what
 * context it puts in front. One table covers the choice between sentences, another the opening
 * that a sentence needs to keep its meaning; the remaining tests cover headings and column names.
 * Every case prepares its own finder, so the tests share only constant passages and can run in any
 * order.
 */
import { expect, test } from 'vitest';
import { sentence_finder } from './answering-sentence.ts';

/**
 * The address line holds only the name, which weighs little: 0.2 + 0.2, plus 0.5 + 0.5 for the two
 * words known from the title, makes 1.4. The notice has one word in its text and one from the
 * title, 1 + 0.5 = 1.5, and wins narrowly.
 */
const NOTICE = {
  title: 'Lettre de licenciement pour motif économique',
  content:
    'À Monsieur Bastien Roquevert, 4 impasse des Bateliers.\n\nNous vous notifions votre licenciement économique.',
};
/**
 * The first sentence has the rent and the name, 1 + 0.2 + 0.2 = 1.4. The second has the rent and
 * an amount in euros, 1 + 0.5 = 1.5.
 */
const CLAIM = {
  title: 'Mémoire sur le loyer',
  content: 'Devant le juge des loyers, pour la librairie Tournebise.\n\nLe loyer proposé est de 26 400 € par an.',
};

// In the case about the appeal, "trois mois" looks like a date's answer, but a figure adds to a
// score only when it is above 0, and that sentence shares no stem with the question. In the debt
// case the address line gets 0.2 + 0.5 = 0.7, the balance 0.1 + 0.5 + 0.5 = 1.1.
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
  ['28931,22', { content: 'Il demande 28 500 € et 22 €.\n\nIl obtient 28 931,22 €.' }, /obtient/],
  [
    'Combien doit M. Lebreton ?',
    { title: 'Décompte Lebreton', content: 'M. Lebreton, 7 rue Vasselot.\n\nSolde débiteur : 1 933,08 €.' },
    /^Solde/,
  ],
  ['Combien doit durer l’essai ?', { content: 'L’essai est de deux mois.\n\nLe solde est de 300 €.' }, /^L’essai/],
  ['Quand finit le bail ?', { content: 'Le bail est écrit. Le bail finit après neuf ans.' }, /neuf ans/],
])('%s', (question, passage, answer) => {
  expect(sentence_finder(question)(passage)?.text).toMatch(answer);
});

test('a letterhead in a document with the right title says nothing of the question, a text under the right heading does', () => {
  const find = sentence_finder('indemnité d’éviction');
  // The title alone gives this line a score of 1, so `score` can't stand in for `is_about`.
  expect(find({ title: 'L’indemnité d’éviction', content: 'Rédigé par Camille Aubry' })?.is_about).toBe(false);
  expect(find({ heading_path: ['L’indemnité'], content: 'Elle couvre la valeur du fonds.' })?.is_about).toBe(true);
});

test.each([
  ['Il n’est pas établi par le Dr. Quéré que l’accident est dû à la chute.', /^Il n’est pas/],
  ['La cour relève que ce renvoi pour accident n’est pas\nfondé sur une chute.', /^La cour relève .* chute\.$/],
  [
    'Sont exclus :\n\n1° les vols ;\n\n2° l’accident dû à une chute.\n\nLe reste est dû.',
    /^Sont exclus : \[…\] 2° l’acc/,
  ],
  ['Ne sont pas dus :\n\nUn accident après chute\n\nLe gel', /^Ne sont pas dus : Un accident/],
  [
    'Le jugement est infirmé en ce qu’il a :\n- dit que :\n  - l’accident vient de la chute ;\n- puni M. Riou.',
    /^Le jugement est infirmé en ce qu’il a : dit que : l’acc/,
  ],
  ['Il rejette :\n- le vol.\n\nL’accident est dû à la chute.', /^L’accident/],
  [
    'Ne sont pas couverts :\n\n| Fait | Prix |\n| - | - |\n| Accident par chute | 3 |',
    /^Ne sont pas couverts : Fait \| Prix \/ Acc/,
  ],
  [
    '| Fait | Débit | Crédit |\n| - | - | - |\n| […] |\n| Accident. Chute | | 3 |',
    /^Fait \| Débit \| Crédit \[…\] Accident\. Chute \| \| 3$/,
  ],
  ['| Vol | 2,50 |\n| - | - |\n| Accident par chute | 3,00 |', /^Accident par chute/],
  ['Il n’est pas jugé que\n[…]\nl’accident est dû à la chute.', /^Il n’est pas jugé que \[…\] l’accident/],
])('a sentence keeps what it can’t be understood without: %j', (content, quote) => {
  const answer = sentence_finder('L’accident est-il dû à la chute ?')({ content });
  // Context goes to `opening`, so both parts are joined before matching. A null answer would give
  // "undefinedundefined", which matches none of the patterns.
  expect(`${answer?.opening}${answer?.text}`).toMatch(quote);
});

test('column names say what a row is about, but answer nothing themselves', () => {
  const content = '| Fait | Solde |\n| - | - |\n| Vol | 3 |\n| Tempête | 4 |\n\nLe solde est nul.';
  expect(sentence_finder('Quel solde ?')({ content })?.text).toBe('Le solde est nul.');
  // The row has one word itself and one from its column names, 1 + 0.5 = 1.5, against 1 for the
  // last sentence. The names go to `opening`, not `text`.
  expect(sentence_finder('Quel solde pour la tempête ?')({ content: content })?.text).toBe('Tempête | 4');
});

test('an item without an opening is quoted with its heading', () => {
  const find = (heading_path: string[], content: string) => {
    const answer = sentence_finder('peut-il vendre un immeuble ?')({ title: 'Statuts', heading_path, content });
    return `${answer?.opening}${answer?.text}`;
  };
  const items = '– emprunter ;\n– vendre un immeuble.';
  // The heading's own colon is cut before " : " is added, so it isn't doubled.
  expect(find(['Le gérant ne peut :'], items)).toBe('Le gérant ne peut : […] – vendre un immeuble.');
  // A heading equal to the title isn't repeated.
  expect(find(['Statuts'], items)).toBe('– vendre un immeuble.');
  // This heading differs from the title; it is left out because a full sentence doesn't need it.
  expect(find(['Ventes'], 'Il ne peut vendre un immeuble.')).toBe('Il ne peut vendre un immeuble.');
});
