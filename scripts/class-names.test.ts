/*
 * Runs the class name check on one-line snippets beside the page's real stylesheets, whose classes
 * and tokens count as defined.
 */
import { expect, test } from 'vitest';
import { page_sources, unknown_class_names } from './class-names.ts';

const STYLESHEETS = page_sources().filter(({ path }) => path.endsWith('.css'));

test.each([
  ['<p className="text-small text-red-500" />', ['unknown class "text-red-500"']],
  ["merge_classes('flex', kind === 'menu' && ['hovr:flex'])", ['unknown class "hovr:flex"']],
  ["const TONE_CLASSES = { error: 'bg-eror' } as const", ['unknown class "bg-eror"']],
  ["function row_classes() { return wide ? 'text-xl' : 'flex' }", ['unknown class "text-xl"']],
  ['<p className="h-(--row-height)" />', ['unknown token --row-height in "h-(--row-height)"']],
  ['<p className="group/row hover-reveal h-(--row-h) w-(--own)" style={{ \'--own\': 1 }} title="no class" />', []],
  ["<p className={sticky_header_classes('menu')} />", []],
])('%s', async (text, faults) => {
  // The snippet is searched for tokens too: `'--own'` in its style is what makes `w-(--own)` pass.
  const found = await unknown_class_names([...STYLESHEETS, { path: 'a.tsx', text }]);
  // Each snippet is a single line, hence `:1`.
  expect(found).toEqual(faults.map((fault) => `a.tsx:1 ${fault}`));
});
