/*
 * Checks how list values are chosen, ordered and grouped, and how the variant form builds its
 * request and fields. The value rows come from one small factory, and the functions under test are
 * called directly, with no back end behind them.
 */
import { expect, test, vi } from 'vitest';
import { concept_label_variant_fields, label_variant_set_request } from './label-variant-form.ts';
import * as lists from './value-lists.ts';

/**
 * By default a platform row of list 'x' whose label equals its code; `others` is spread last and
 * so overrides any field.
 */
const value = (code: string, others: object = {}) => ({
  ...{ id: code, code, label: code, ordre: 1, company_id: null, lists_referentiels: { code: 'x' } },
  ...others,
});
const own = { company_id: 'firm' };

// In the first case the firm's row comes before the platform's for 'a' and after it for 'c', so
// both orders are covered. In the third, comparing by character code would put 'Été' after 'z'. In
// the fourth, 129 characters is one over the maximum for a code.
test.each([
  [
    'a value of the firm wins, wherever it stands',
    [value('a', { ...own, label: 'b' }), value('a'), value('c'), value('c', own)],
    ['b cabinet', 'c cabinet'],
  ],
  ['of two values of one origin the first stays', [value('a'), value('a', { label: 'z' })], ['a systeme']],
  [
    'order first, then the alphabet with its accents',
    [value('z'), value('Été'), value('f'), value('y', { ordre: 0 })],
    ['y systeme', 'Été systeme', 'f systeme', 'z systeme'],
  ],
  [
    'what can’t be shown is left out',
    [value('a'.repeat(129)), value('b', { label: '' }), value('c', { label: 3 }), value('d')],
    ['d systeme'],
  ],
])('%s', (_rule, rows, shown) => {
  expect(lists.normalize_value_list(rows).map(({ label, origine }) => `${label} ${origine}`)).toEqual(shown);
});

test('each list asked for gets its own values, at most 500', () => {
  // Each row embeds two lists and only the first counts, so all 600 belong to 'y' and none to 'x'.
  const many = Array.from({ length: 600 }, (_, index) =>
    value(`v${index}`, { lists_referentiels: [{ code: 'y' }, { code: 'x' }] }),
  );
  const grouped = lists.group_values_by_list(
    [value('a', { metadata: [1] }), ...many, value('b', { lists_referentiels: null })],
    ['x', 'y', 'z'],
  );
  expect(Object.entries(grouped).map(([code, values]) => [code, values.length])).toEqual([
    ['x', 1],
    ['y', 500],
    ['z', 0],
  ]);
  // Metadata that is a list, here `[1]`, comes out as null.
  expect(grouped['x']?.[0]?.metadata).toBeNull();
});

test('nothing is asked when no list is', async () => {
  const fetching = vi.spyOn(globalThis, 'fetch');
  expect(await lists.read_active_value_lists([])).toEqual({ valeurs: {}, label_map: {}, revision_fingerprint: '' });
  expect(fetching).not.toHaveBeenCalled();
});

test('the editor of a variant replaces the firm’s own only, and locks what names it', () => {
  const form = { language: ' fr ', legal_system: 'universal', label: ' Nom ', gloss: ' ' };
  const made = (edited: { company_id: string | null; revision: string } | null) =>
    label_variant_set_request('attribute', 'id', form, edited);
  // Revision '4' belongs to the platform's variant, so it isn't sent as the one to replace. The
  // blank gloss becomes null.
  expect(made({ company_id: null, revision: '4' })).toMatchObject({
    expected_revision: null,
    label: 'Nom',
    gloss: null,
  });
  expect(made({ company_id: 'firm', revision: '4' }).expected_revision).toBe('4');
  const base = ['label', 'revision', 'language', 'legal_system'].map((key) => ({ key }));
  const texts = { other_language: 'Autre', any_system: 'Tous' };
  // 'revision' is dropped from the base fields, and the two that identify a variant can't be
  // edited.
  const fields = concept_label_variant_fields(base, true, [{ code: 'fr', label: 'Droit français' }], true, texts);
  expect(fields.map(({ key, editable }) => [key, editable])).toEqual([
    ['label', true],
    ['language', false],
    ['legal_system', false],
  ]);
  expect(fields[2]?.enumValues).toEqual([
    { value: 'universal', label: 'Tous' },
    { value: 'fr', label: 'Droit français' },
  ]);
});
