/*
 * Checks that calls of `t` and `translate` in the page sources fill the placeholders of the texts
 * they name. Each source is parsed into a syntax tree, the key written in a call is looked up in
 * the French catalog, and the names its text asks for are compared with the properties of the
 * parameter object. The checker is first tried on three small calls, so that an empty list of
 * faults for the real sources means something.
 */
import { parseSync, Visitor } from 'rolldown/utils';
import { expect, test } from 'vitest';
import { page_sources } from '../../scripts/class-names.ts';
import { lookup_entry } from './translate.ts';

/** Handed on with their placeholders, which the dialog fills. */
const TEMPLATES = ['documentation.lot_import_table.remove', 'documentation.ingest_wizard.over_cap'];

/** The names that a text's placeholders ask for. */
function names_in(key: string): string[] {
  // An unknown key gives an empty text, which asks for no names and so is not reported here.
  const entry = lookup_entry(key, 'fr') ?? '';
  // A plural text needs `count` to choose its form even if the form itself doesn't show the
  // number, as in "1 extrait correspondant"; the added '{count}' makes it required.
  const texts = typeof entry === 'string' ? [entry] : ['{count}', ...Object.values(entry)];
  return texts.flatMap((text) => text?.match(/(?<=\{)[a-z][a-z0-9_]*(?=\})/g) ?? []);
}

/** The calls of `t` and `translate` that leave a placeholder as it is written. Only keys written in the call are seen. */
function unfilled_texts({ path, text }: { path: string; text: string }): string[] {
  const faults: string[] = [];
  new Visitor({
    CallExpression({ callee, arguments: [key, parameters], start }) {
      if (callee.type !== 'Identifier' || !/^(t|translate)$/.test(callee.name)) return;
      // Parameters held in a variable can't be read from the syntax tree, so the call is skipped,
      // as is one with a spread below.
      if (parameters && parameters.type !== 'ObjectExpression') return;
      const given = parameters?.properties ?? [];
      if (given.some(({ type }) => type === 'SpreadElement')) return;
      // `Object()` turns a missing node into an empty object, so reading on gives undefined
      // instead of throwing. The shorthand `{ page }` yields the name `page`.
      const names = given.map((property) => Object(Object(property).key).name);
      // For `t(open ? 'a' : 'b', …)` the parameters must satisfy both texts.
      const keys = key?.type === 'ConditionalExpression' ? [key.consequent, key.alternate] : [key];
      // A key that is not a literal becomes the string 'undefined', which names no text and so
      // yields no fault.
      for (const value of keys.map((node) => String(Object(node).value))) {
        const missing = names_in(value).filter((name) => !names.includes(name));
        if (missing.length === 0 || TEMPLATES.includes(value)) continue;
        // The pieces before the call, split at line breaks, number one more than the breaks; a
        // call on the first line gives 1.
        faults.push(`${path}:${text.slice(0, start).split('\n').length} ${value} lacks ${missing.join(', ')}`);
      }
    },
  }).visit(parseSync(path, text).program);
  return faults;
}

test('no text is shown with an unfilled placeholder', () => {
  const call = (parameters: string) => ({ path: 'a.ts', text: `t('search.chunk_viewer.page'${parameters})` });
  // The second call shows that a mistyped parameter name counts as a missing one.
  expect([call(''), call(', { pages: 1 }'), call(', { page }')].map((source) => unfilled_texts(source).length)).toEqual(
    [1, 1, 0],
  );
  const scripts = page_sources().filter(({ path }) => !path.endsWith('.css'));
  expect(scripts.flatMap(unfilled_texts)).toEqual([]);
});
