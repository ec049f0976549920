import { expect, test } from 'vitest';
import { CATALOG_EN } from './en/index.ts';
import { CATALOG_FR } from './fr/index.ts';

type Tree = { readonly [key: string]: string | Tree };

const PLACEHOLDER = /\{[a-z][a-z0-9_]*\}/g;

/** Each text by its key, as the sorted names of its placeholders; plural forms count as keys of their own. */
function placeholders_by_key(tree: Tree, prefix = ''): [string, string][] {
  return Object.entries(tree).flatMap(([key, value]) => {
    if (typeof value !== 'string') return placeholders_by_key(value, `${prefix}${key}.`);
    // The singular may write "1", or no number at all.
    const compared = key === 'one' ? value.replace('{count}', '1') : value;
    return [[prefix + key, placeholder_names(compared)]];
  });
}

function placeholder_names(text: string): string {
  if (text === '') return 'empty text';
  const names = text.match(PLACEHOLDER) ?? [];
  return [...new Set(names)].sort().join('');
}

test('both languages have the same keys, plural forms and placeholders, and no empty text', () => {
  const french = Object.fromEntries(placeholders_by_key(CATALOG_FR));
  const english = Object.fromEntries(placeholders_by_key(CATALOG_EN));
  expect(english).toEqual(french);
  expect(Object.keys(french).length).toBeGreaterThan(4800);
  expect(Object.values(french)).not.toContain('empty text');
  expect(Object.values(english)).not.toContain('empty text');
});
