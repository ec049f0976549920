import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { FOLLOWED_LISTS, family_of, UNFOLLOWED_READS } from './followed-lists.ts';
import { make_query_keys } from './query-keys.ts';

/** The keys in a record of keys, of functions that make them, and of such records. */
function keys_in(entry: unknown): unknown[][] {
  if (typeof entry === 'function') return keys_in(entry('x', 'x'));
  if (Array.isArray(entry) && typeof entry[0] === 'string') return [entry];
  return Object.values(entry ?? {}).flatMap(keys_in);
}

test('every read of the firm’s data follows colleagues, or is named with the reason why it doesn’t', () => {
  const declared = keys_in(make_query_keys('firm')).map((queryKey) => family_of({ queryKey }));
  // Some modules make their own keys: `[company_id, 'firm-tables']`.
  const written = readdirSync('renderer', { recursive: true, encoding: 'utf8' })
    .filter((file) => /^(?!showcase).*(?<!\.test)\.tsx?$/.test(file))
    .flatMap((file) => [
      ...readFileSync(`renderer/${file}`, 'utf8').matchAll(/\[(?:company_id|use\w*CompanyId\(\)), '([\w-]+)'/g),
    ])
    .map(([, family]) => family);
  expect(written).toContain('firm-tables');

  const known = [...Object.values(FOLLOWED_LISTS), ...Object.values(UNFOLLOWED_READS)].flat();
  expect(new Set(known)).toEqual(new Set([...declared, ...written]));
  const of_several_parts = known.filter((family, index) => known.indexOf(family) !== index);
  expect(of_several_parts).toEqual(['approvals', 'seo-ontology', 'seo-ontology-cluster', 'seo-ideas']);
});
