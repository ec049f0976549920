/*
 * Pins down how loosely typed volumes and relations become display text, and which publication
 * state a post status and the dry run flag give.
 */
import { expect, test } from 'vitest';
import { WITHDRAWN_POST } from '#contract/seo/briefs-and-publication.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { publication_state } from '../data/publication-state.ts';
import { brief_verbalisations, format_search_volume } from './intention-facts.ts';

// A zero is a real figure and must be printed, whereas null and the string '12' are skipped. When
// no figure is left, the general text appears.
test.each([
  [{ volume: 1200, cpc: 2.5 }, '1200 rech./mois · CPC 2.5'],
  [{ volume: 0, cpc: null, competition: 0.4, kgr: 0 }, '0 rech./mois · concurrence 0.4 · KGR 0'],
  [{ volume: '12' }, 'résolue (détail dans metadata)'],
  [undefined, 'résolue (détail dans metadata)'],
])('the volume %j reads %j', (record, text) => expect(format_search_volume(record, translate)).toBe(text));

test('only the relations that hold a sentence are listed', () => {
  const relations = ['texte', null, { verbalisation: ' ' }, { verbalisation: 3 }, { verbalisation: 'en découle' }];
  expect(brief_verbalisations({ relations })).toEqual(['en découle']);
});

// The first two rows differ only in the flag: a dry run turns 'publish' into a simulation.
test.each([
  ['publish', true, 'simulation'],
  ['publish', false, 'publie'],
  ['error', false, 'erreur'],
  ['pending', false, 'brouillon'],
  [WITHDRAWN_POST, false, 'retire'],
])('the status %s with dry run %s is %s', (status, dry_run, state) =>
  expect(publication_state(status, dry_run)).toBe(state),
);
