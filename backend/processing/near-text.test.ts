/*
 * Checks the likeness scale and the bands against generated texts. A seeded generator builds pairs
 * that differ by a chosen share of words, and each pair goes through the fingerprint and the
 * likeness as stored texts would. The expected figures are tied to the scale, the band count and
 * the seed, so changing one of these can move them.
 */
import { expect, test } from 'vitest';
import { make_likeness, text_fingerprint } from './near-text.ts';

const WORDS =
  `le la les de du des et à en un une au par pour dans que qui est sur ne pas ou sans son ses bailleur preneur
  loyer contrat salarié employeur délai congé tribunal demande article charges locaux mois jours travaux paiement lettre
  partie société indemnité préavis durée accord décision juge créance somme garantie clause usage terme effet droit cas
  notifié verse résilie accepte conteste rembourse prévu exigible présent annuel commercial écrit`.split(/\s+/);

/** A seeded generator, so that runs are repeatable. */
function make_random(seed: number): () => number {
  // The seed must not be a multiple of the modulus, or every draw would be 0. Products stay far
  // below 2^53, so the arithmetic is exact.
  let state = seed;
  return () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
}

function compare(one: string, other: string) {
  const [first, second] = [text_fingerprint(one), text_fingerprint(other)];
  if (!first || !second) throw new Error('too short');
  // One common band is enough to make a pair a candidate, wherever it stands in the lists.
  const is_candidate = first.bandes.some((band) => second.bandes.includes(band));
  return { likeness: make_likeness(first.prefixe)(second.prefixe), is_candidate };
}

/** Fifty texts, each beside a copy in which this share of the words is replaced. */
function changed_by(share: number) {
  const random = make_random(2026);
  const known = () => WORDS[Math.floor(random() * WORDS.length)] ?? '';
  // Half of the words are made up, for a vocabulary as wide as a real one.
  const word = () => (random() < 0.5 ? known() : known().slice(0, 3) + known().slice(-3));
  return Array.from({ length: 50 }, () => {
    const words = Array.from({ length: 1000 }, word);
    // A replacement is drawn from the same vocabulary, so it can happen to equal the word it
    // replaces.
    return compare(words.join(' '), words.map((kept) => (random() < share ? word() : kept)).join(' '));
  });
}

test.each([
  [0.1, 0.95],
  [0.2, 0.91],
])('texts with %d of their words changed are all found, and about %d alike', (share, promised) => {
  const pairs = changed_by(share);
  const mean = pairs.reduce((sum, { likeness }) => sum + likeness, 0) / pairs.length;
  // The mean may stray by 0.015: for a tenth of the words changed, from 0.935 to 0.965.
  expect(Math.abs(mean - promised)).toBeLessThan(0.015);
  expect(pairs.filter(({ is_candidate }) => !is_candidate)).toEqual([]);
});

test('unrelated texts stay under 45 %, and are seldom compared at all', () => {
  // Every draw is below 1, so no word is kept on purpose; what the pairs share comes from the
  // common vocabulary.
  const pairs = changed_by(1);
  expect(Math.max(...pairs.map(({ likeness }) => likeness))).toBeLessThan(0.45);
  expect(pairs.filter(({ is_candidate }) => is_candidate).length).toBeLessThan(4);
});

test('only an identical beginning is 100 % alike, whatever its case, accents and spacing', () => {
  const text = WORDS.join(' ');
  expect(
    compare(text.repeat(2), text.toUpperCase().replaceAll('É', 'E').replaceAll(' ', '\n ').repeat(2)).likeness,
  ).toBe(1);
  // Two and three repetitions have the same set of pieces, a share of 1. Only the cap for texts
  // that aren't identical keeps the result at 0.999.
  expect(compare(text.repeat(2), text.repeat(3)).likeness).toBeLessThan(1);
});
