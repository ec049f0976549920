/*
 * Checks how the row builders treat rounding and missing values. The point kept throughout is that
 * an unknown value and a zero stay distinguishable on screen.
 */
import { expect, test } from 'vitest';
import type { ArticleReturnRow } from '#contract/seo/ideas-and-site-reads.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { article_roi_row, format_ratio_percent } from './analysis-rows.ts';

test.each([
  [0.125, '13%'],
  [0.285, '29%'],
  [0.876, '88%'],
  [0, '0%'],
  [null, '—'],
])('the ratio %j is shown as %j', (ratio, text) => expect(format_ratio_percent(ratio)).toBe(text));

test('what is unknown about an article stays empty and never becomes 0', () => {
  // The cost fields are left out altogether, which covers undefined as well as the explicit nulls.
  const article: ArticleReturnRow = {
    ...{ document_id: 'a', page: null, title: null, window_start: null, window_end: null },
    ...{ baseline_clicks: null, baseline_impressions: null, baseline_position: null },
    ...{ current_clicks: 3, current_impressions: 40, current_position: 2 },
    ...{ delta_clicks: null, delta_impressions: 0, delta_position: null },
  };
  // The known zero in delta_impressions must survive next to the null in delta_clicks.
  expect(article_roi_row(article, translate)).toMatchObject({
    ...{ title: '(sans titre)', page: '—', inference_cost_eur: null, etat_cout: '', etat_tarif: '' },
    ...{ delta_clicks: null, delta_impressions: 0 },
  });
  // 0.1234567 euro is 123456.7 millionths, which rounds to 123457 and so to 0.123457.
  const costly = { ...article, inference_cost_eur: 0.1234567, cost_alert: true, missing_price: true };
  expect(article_roi_row(costly, translate)).toMatchObject({
    inference_cost_eur: 0.123457,
    etat_cout: 'alerte',
    etat_tarif: 'manquant',
  });
});
