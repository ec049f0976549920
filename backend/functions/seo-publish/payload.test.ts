/*
 * Checks, against a clock fixed at 08:00 UTC, what an article's Markdown becomes in the fields
 * sent to the site, and which texts and dates are refused. The helper keeps the order of a real
 * sending: length check, rendering, then payload.
 */
import { expect, test } from 'vitest';
import { render_article } from '../../processing/seo/render-article.ts';
import { build_payload, check_article_length, post_marker, type Schedule } from './payload.ts';

const NOW = Date.parse('2030-01-15T08:00:00Z');
function payload(markdown: string, schedule: Schedule = { status: 'draft' }) {
  check_article_length(markdown);
  const article = { marker: post_marker('id'), title: 'Article : bail', keyword: 'bail' };
  return build_payload(render_article(markdown, article), schedule, NOW);
}

test('the opening heading is the title, and no HTML of the article reaches the site', () => {
  const text = '# L’**œuvre** à 100 %\n\nUn [lien](https://a.fr).\n\n<script>x</script> [b](javascript:x)';
  expect(payload(text)).toMatchObject({
    title: 'L’œuvre à 100 %',
    slug: 'l-oeuvre-a-100',
    content:
      '<p>Un <a href="https://a.fr">lien</a>.<!-- zelu-id --></p>\n<p>&lt;script&gt;x&lt;/script&gt; [b](javascript:x)</p>',
    meta: { rank_math_description: 'Un lien.', rank_math_focus_keyword: 'bail' },
  });
  // Without an opening heading the title is 'bail': the prefix of 'Article : bail' doesn't reach
  // the site.
  expect(payload('- un').title).toBe('bail');
  expect(() => payload('# Un titre seul')).toThrow('pas de texte');
  // 7 characters × 20,000 make 140,000, above the limit of 100,000.
  expect(() => payload('[a](b) '.repeat(20_000))).toThrow('trop long');
});

// 08:30+01:00 is 07:30 UTC, already past; 08:00:30Z is 30 seconds ahead, where ten minutes are
// needed.
test.each<[Schedule['status'], string | undefined]>([
  ['future', undefined],
  ['future', 'demain'],
  ['future', '2030-02-01T09:00:00'],
  ['future', '2030-02-30T09:00:00Z'],
  ['future', '2030-01-15T08:30:00+01:00'],
  ['future', '2030-01-15T08:00:30Z'],
  ['publish', '2030-02-01T09:00:00Z'],
])('%s with the date %s is refused, since the post might go online at once', (status, schedule_date) => {
  expect(() => payload('Texte', { status, schedule_date })).toThrow(/programm/i);
});
