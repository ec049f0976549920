/*
 * Tests the labels, icons and keys that come from declared vocabularies, with their fallbacks for
 * unknown codes. Texts are read in French and again in English from the same module-level objects,
 * which shows that they are computed on each read. The locale is reset after each test because
 * that state is shared.
 */
import { afterEach, expect, test } from 'vitest';
import { set_locale } from '#renderer/i18n/locale.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { classification_type_label } from './classification-labels.ts';
import { MODULE_ENTRIES } from './module-entries.ts';
import { ENTITY_STATUS_OPTIONS, nature_icon, nature_label } from './natures.ts';
import {
  nature_icon_or_help,
  relation_option_label,
  relation_option_title,
  relation_value_key,
} from './relation-options.ts';

afterEach(() => set_locale('fr'));

// A function, so that each call reads the labels afresh.
test('labels follow the language on each read', () => {
  const labels = () => [
    ...ENTITY_STATUS_OPTIONS.map(({ label }) => label),
    MODULE_ENTRIES.find(({ id }) => id === 'annuaire')?.label,
    classification_type_label('etiquettes'),
    nature_label(''),
  ];
  expect(labels()).toEqual(['Proposée', 'Approuvée', 'Archivée', 'Annuaire', 'Étiquettes', 'Nature inconnue']);
  set_locale('en');
  expect(labels()).toEqual(['Proposed', 'Approved', 'Archived', 'Directory', 'Tags', 'Unknown entity type']);
});

// A module without an English summary falls back to its French one, which would then turn up in
// the French list. That list has to be taken before the switch, since the summaries change with
// it.
test('every module has its summary in both languages', () => {
  const french = MODULE_ENTRIES.map(({ resume }) => resume);
  set_locale('en');
  expect(MODULE_ENTRIES.filter(({ resume }) => french.includes(resume))).toEqual([]);
});

// The second column is computed while the table is built, before any test body runs, so these
// texts are all in the language in force at load.
test.each([
  ['a classification type without text', classification_type_label('dossiers'), 'dossiers'],
  ['a type whose text is missing', classification_type_label('etiquettes', 'no.such.key'), 'etiquettes'],
  ['a type with a text', classification_type_label('x', 'core.entity_actions.open'), 'Ouvrir'],
  ['a nature of the vocabulary', nature_label('acte', new Map([['acte', 'Acte']])), 'Acte'],
  ['any other nature', nature_label('bail', new Map([['acte', 'Acte']])), 'bail'],
  ['the key of a relation', relation_value_key({ type_code: 'T', cible: { noeud_id: 'N' } }), 'T:N'],
  ['the key of one direction', relation_value_key({ type_code: 'T', cible: { noeud_id: 'N' }, sens: 'in' }), 'T:N:in'],
  ['a relation', relation_option_label(' Avocat ', 'T', ' Me Roy '), 'Avocat : Me Roy'],
  ['a relation without names', relation_option_label(' ', 'T', ' '), 'T : (sans désignation)'],
  ['the title of a relation', relation_option_title(undefined, 'T', 'acte'), 'T · acte'],
])('%s: %s', (_name, shown, expected) => expect(shown).toBe(expected));

// The two lookups differ on purpose of this check: nature_icon finds IdCard for
// ordre_professionnel, while nature_icon_or_help answers Help for it.
test('a nature has its own icon, that of its table, or none', () => {
  expect(nature_icon('document')).toBe(Icon.FileText);
  expect(nature_icon('ordre_professionnel')).toBe(Icon.IdCard);
  expect([nature_icon('nowhere'), nature_icon(null)]).toEqual([null, null]);
  expect([nature_icon_or_help('adresse'), nature_icon_or_help('ordre_professionnel')]).toEqual([
    Icon.MapPin,
    Icon.Help,
  ]);
});
