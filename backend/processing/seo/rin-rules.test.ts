/*
 * Checks `find_by_rules` from three sides: claims that it must report, legal prose that it must
 * leave alone, and which findings survive the cap. The reporting cases also prove that places
 * count in the Markdown source, not in the text as a reader sees it.
 */
import { expect, test } from 'vitest';
import { find_by_rules } from './rin-rules.ts';

test.each([
  ['Choisissez le meilleur avocat de Lyon.', 'superlatif'],
  ['Choisissez le **meilleur**  [avocat](https://a.example/b.c) de Lyon.', 'superlatif'],
  ['Un succès\ngaran\u00adti.', 'promesse_resultat'],
  ['Notre cabinet est le n° 1 du divorce.', 'superlatif'],
  ['Une victoire garantie aux prud’hommes !', 'promesse_resultat'],
  ['Nous affichons 98\u202f% d’affaires gagnées.', 'promesse_resultat'],
  ['Nous vous garantissons la relaxe.', 'promesse_resultat'],
  ['« Je recommande ce cabinet » — Mme Vernaison', 'temoignage_nominatif'],
  ['Maître Aubry, avocate spécialisée, vous reçoit.', 'specialiste_sans_certificat'],
  ['avocat Lyon, avocat Bron, avocat Vienne, avocat Givors', 'manipulation_classement'],
  ['Un avis 5 étoiles vous vaut une remise.', 'manipulation_classement'],
])('%j is reported with its sentence and its place', (sentence, interdit_type) => {
  // The emoji takes two UTF-16 units, so a place counted in code points would come out one short.
  const text = `# Été 😀\n\nBienvenue. ${sentence}\n\nÀ bientôt.`;
  const start = text.indexOf(sentence);
  // On arrays `toMatchObject` compares lengths too, so a second finding for the same sentence
  // fails the case.
  expect(find_by_rules(text)).toMatchObject([
    { interdit_type, extrait: sentence, localisation: { start, end: start + sentence.length } },
  ]);
});

test.each([
  'Répondez dans les meilleurs délais, dans le meilleur intérêt de l’enfant.',
  'La garantie décennale couvre l’ouvrage ; le garagiste a une obligation de résultat.',
  'Aucun résultat garanti ne peut être promis, et nous ne garantissons pas le succès.',
  'Le juge désigne un médecin spécialiste devant une juridiction spécialisée.',
  '« Nul n’est tenu de rester dans l’indivision » — Code Civil',
])('ordinary legal prose is left alone: %j', (text) => expect(find_by_rules(text)).toEqual([]));

test('findings that block nothing do not push out one that does', () => {
  // Of 61 findings the blocking one is sorted first, the cut to 50 keeps 49 others, and the final
  // sort by place puts it last again.
  const findings = find_by_rules(`${'Un avocat spécialiste vous reçoit. '.repeat(60)}Succès garanti.`);
  expect([findings.length, findings.at(-1)?.extrait]).toEqual([50, 'Succès garanti.']);
});
