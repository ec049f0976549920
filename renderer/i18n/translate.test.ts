/*
 * Tests how language tags are read, how texts are chosen and filled, and how a change of language
 * is announced. Most cases hand the locale to `format_message`; `translate` and `get_locale` read
 * the shared current language instead. The expected texts come from the real catalogs, so
 * rewording those entries means changing them here too.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { get_locale, locale_fallback_chain, normalise_locale, set_locale, subscribe_locale } from './locale.ts';
import { declared_key, describe_message, fill_placeholders, format_message, translate } from './translate.ts';

const PENDING = 'approvals.queue.pending_count';

// The subscriber test leaves the shared language at English, which would otherwise carry over to a
// test added after it.
afterEach(() => set_locale('fr'));

// A tag is trimmed, lowercased and cut at the first hyphen only, so 'fr_CA' becomes 'fr_ca' and
// matches no supported language, yet its chain still starts with French.
test.each([
  ['fr-CA', 'fr', ['fr', 'en']],
  [' EN-gb ', 'en', ['en']],
  ['fr_CA', undefined, ['fr', 'en']],
  ['de', undefined, ['fr', 'en']],
  ['', undefined, ['fr', 'en']],
])('%j is read as %j', (tag, locale, chain) => {
  expect(normalise_locale(tag)).toBe(locale);
  expect(locale_fallback_chain(tag)).toEqual(chain);
});

// French uses the singular for 0 as well as 1. A count given as a string is converted to choose
// the form but inserted unchanged, so '1234' gets no grouping space while the number 1234 does.
test.each([
  [{ count: 0 }, 'fr', 'Approbations : 0 élément à décider'],
  [{ count: 2 }, 'fr', 'Approbations : 2 éléments à décider'],
  [{ count: '1' }, 'fr', 'Approbations : 1 élément à décider'],
  [{ count: 1234.5 }, 'fr', 'Approbations : 1\u202F234,5 éléments à décider'],
  [{ count: 1234 }, 'fr_CA', 'Approbations : 1\u202F234 éléments à décider'],
  [{ count: '1234' }, 'de', 'Approbations : 1234 éléments à décider'],
])('%j in %s: the count chooses the form', (parameters, locale, text) => {
  expect(format_message(describe_message(PENDING, parameters), locale)).toBe(text);
});

// Deriving the expected text from the one for 2 avoids repeating the English wording.
test('in English zero takes the plural', () => {
  const zero = format_message(describe_message(PENDING, { count: 0 }), 'en');
  expect(zero).toBe(format_message(describe_message(PENDING, { count: 2 }), 'en').replace('2', '0'));
});

test('a missing text shows its key, a missing count or parameter its placeholder, and both are reported', () => {
  const report = vi.fn();
  // These are an empty key, a group, a trailing dot that leaves an empty last segment, an unknown
  // path, and `constructor`, which objects inherit and which the own-property check must reject.
  for (const key of ['', 'core.editor', 'core.editor.', 'no.such.key', 'core.constructor.name']) {
    expect(format_message(describe_message(declared_key(key)), 'fr', report)).toBe(key);
  }
  expect(format_message(describe_message(PENDING), 'fr', report)).toBe('Approbations : {count} éléments à décider');
  expect(report.mock.calls.at(-1)).toEqual([`${PENDING} : count manquant`]);
  // Five missing keys and one missing count.
  expect(report).toHaveBeenCalledTimes(6);
  // The '{c}' inserted for `a` is not filled in turn, an empty string counts as a value, and the
  // capital `D` is not a placeholder name.
  expect(fill_placeholders('{a} {b} {c} {D}', { a: '{c}', b: '' })).toBe('{c}  {c} {D}');
});

// The type check fails if a marked line ever compiles without an error; at run time the first two
// calls just return their key.
test('only the key of a text compiles', () => {
  // @ts-expect-error A mistyped key.
  expect(translate('classification.tags.lable')).toBe('classification.tags.lable');
  // @ts-expect-error A group of texts.
  expect(translate('classification.tags')).toBe('classification.tags');
  // @ts-expect-error One form of a plural text.
  describe_message('approvals.queue.pending_count.one');
});

test('changing the language tells every subscriber once', () => {
  const listener = vi.fn();
  const unsubscribe = subscribe_locale(listener);
  set_locale('en');
  // Setting the same language again must not call the listener.
  set_locale('en');
  expect(listener).toHaveBeenCalledTimes(1);
  expect(get_locale()).toBe('en');
  expect(translate('classification.tags.label')).toBe('Tags');
  unsubscribe();
});
