/*
 * Checks the plain functions behind merging one tag into another: the texts shown for collisions,
 * previews and errors, the form that takes a merge request, the rows of the proposal list, and the
 * choice of a confirmation label. The functions are called directly with literal data, so no
 * screen, server or database takes part. Expected texts are the French ones, taken through the
 * real translate function, so rewording a translation can break a test here.
 */
import { expect, test } from 'vitest';
import type { MergePreview } from '#contract/classification/tag-merges.ts';
import { ClassementError } from '#renderer/app/clients/classification.ts';
import { translate as t } from '#renderer/i18n/translate.ts';
import {
  apply_merge_request,
  EMPTY_TAG_MERGE_FORM,
  find_tag_by_exact_label,
  valid_merge_request_label,
} from './tag-merge-form.ts';
import { displayed_proposals, safe_confirmation_label } from './tag-merge-proposals.ts';
import {
  collision_row,
  preview_sentences,
  tag_merge_error_detail,
  tag_merge_error_message,
} from './tag-merge-texts.ts';

/**
 * Derives the id from the label, so two tags that differ only in case, such as BAIL and bail, stay
 * distinct in comparisons.
 */
const tag = (label: string, usages = 0) => ({ id: `id of ${label}`, label, usages });

test('a collision lists its most used tags first, and says when it may be incomplete', () => {
  // The two tags with one usage keep the order they came in, baux before bails; sorting ties by
  // label would swap them.
  const row = collision_row({ cle: 'bail', etiquettes: [tag('baux', 1), tag('Bail', 7), tag('bails', 1)] }, t);
  expect(row.entrees).toBe('« Bail » (7 usages) · « baux » (1 usage) · « bails » (1 usage)');
  // Nine tags and ten tags sit on both sides of the display cap. A list of exactly ten may have
  // been cut, so the note appears from ten on.
  const text_of = (length: number) =>
    collision_row({ cle: 'a', etiquettes: Array.from({ length }, (_, index) => tag(`a${index}`)) }, t).entrees;
  expect(text_of(9)).not.toContain('au plus par groupe');
  expect(text_of(10)).toContain('10 Étiquettes affichées au plus par groupe');
});

test('a preview counts shared documents and equivalences by their outcome', () => {
  const side = { origine: 'manuelle', choisie_par_personne: true, approuvee: false, usages_proteges: 2 } as const;
  const preview: MergePreview = {
    source: { ...side, ...tag('baux', 3) },
    cible: { ...side, ...tag('bail', 5) },
    meme_forme: true,
    collisions: { nombre: 2, corbeille: 0, source_conservee: 1 },
    equivalences_source: { approuvees: 2, autres: 3, en_conflit: 1, abandonnees: 1 },
    equivalence: 'forme_identique',
    bloquants: [],
    empreinte: '',
  };
  // The whole list is compared, so the zero count for the trash must add no sentence. The 3
  // equivalences carried over fit the input: 2 approved plus 3 others, less 1 in conflict and 1
  // abandoned.
  expect(preview_sentences(preview, t)).toEqual([
    '« baux » (absorbée) : 3 usages, dont 2 protégés.',
    '« bail » (conservée) : 5 usages, dont 2 protégés.',
    '2 documents portent les deux Étiquettes : une seule assignation y survivra, sur « bail ». 1 saisie protégée de « baux » survivra sur « bail ».',
    'Équivalences de « baux » : 3 reportées sur « bail », 1 proposition abandonnée (elle désigne déjà une autre Étiquette), 1 équivalence approuvée en conflit.',
  ]);
});

test.each([
  ['ETIQUETTE_EQUIVALENCE_CONFLIT', 'décochez « Retenir »'],
  ['ETIQUETTE_FUSION_EQUIVALENCE_CONFLIT', 'révoquez-la'],
  ['ETIQUETTE_FUSION_MOTIF_INVALIDE', '500 caractères'],
  ['forbidden', 'réservée à un administrateur'],
  ['internal_error', 'La fusion a échoué.', 'Le disque est plein.'],
])('the refusal %s is explained, and told once', (code, message, detail?: string) => {
  // Each row gets the same server message. Only internal_error expects it back as detail; the
  // other codes have a full explanation of their own, and their detail must be undefined.
  const error = new ClassementError(code, 'Le disque est plein.');
  expect(tag_merge_error_message(error, t)).toContain(message);
  expect(tag_merge_error_detail(error)).toBe(detail);
});

test('a merge request finds its tag, frees the other side, and yields to a manual choice', () => {
  const label_of = (libelle: string) => valid_merge_request_label({ libelle, jeton: 1 });
  expect([' bail ', '  ', 'a'.repeat(121)].map(label_of)).toEqual(['bail', null, null]);

  const [upper, lower] = [tag('BAIL'), tag('bail')];
  // An exact match wins over list order, so bail finds the second tag. Bail has no exact match and
  // falls back to the first tag that differs only in case. A mere prefix, bai, finds nothing.
  expect(['bail', 'Bail', 'bai'].map((label) => find_tag_by_exact_label([upper, lower], label))).toEqual([
    lower,
    upper,
    null,
  ]);

  const form = { ...EMPTY_TAG_MERGE_FORM, source: upper, target: lower };
  // The requested tag was already the target. It moves to the source side and the target is
  // emptied, since otherwise the tag would be merged into itself.
  expect(apply_merge_request(form, 1, lower)).toMatchObject({ source: lower, target: null, applied_request: 1 });
  expect(apply_merge_request({ ...form, dismissed_request: 1 }, 1, lower)).toMatchObject({ source: upper });
});

test('proposals are shown with isolated labels and their reason in words; incomplete ones are left out', () => {
  const labels = { source_label: 'שכירות', target_label: 'bail', pair: 'שכירות → bail' };
  // The first record has separate labels, isolated one by one so that right-to-left text can't
  // reorder the arrow. The second has only its pair, which is isolated as a whole. Its reason,
  // constructor, is also a property every plain object inherits, so a careless lookup would find a
  // function instead of the fallback text.
  const records = [
    { id: '1', ...labels, status: 'proposed', status_reason: 'expired' },
    { id: '2', pair: 'a → b', status: 'stale', status_reason: 'constructor' },
    { id: '3', ...labels, status: '' },
  ];
  expect(displayed_proposals(records, t)).toMatchObject([
    { pair: '\u2068שכירות\u2069 → \u2068bail\u2069', status_reason: null },
    { pair: '\u2068a → b\u2069', status_reason: "Le motif précis n'est plus disponible." },
  ]);
});

test('only a label that can be typed back confirms a merge', () => {
  for (const label of ['Bail rural', '2026', 'l’état']) expect(safe_confirmation_label(label)).toBe(label);
  const unsafe = ['', ' bail', 'a\tb', 'a\u00a0b', 'a\u200bb', '§ →', crypto.randomUUID().toUpperCase(), null];
  // Filtering before comparing makes a failure print the labels that were wrongly accepted.
  expect(unsafe.filter((label) => safe_confirmation_label(label) !== null)).toEqual([]);
});
