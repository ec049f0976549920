/*
 * Shows, for one site, the search results of its articles and, if disclosed, their costs. A single
 * read feeds everything: its articles become table rows through article_roi_row, and its
 * site_data_cost decides on the cost display. When that field is absent, both the cost summary and
 * the cost columns disappear, so the two stay consistent.
 */
import { useMemo } from 'react';
import type { SiteDataCost } from '#contract/seo/ideas-and-site-reads.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { useLocaleFormat } from '#renderer/core/views/model/locale-formats.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { Widget } from '#renderer/ui/widget.tsx';
import { SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { row_id, SeoTable } from '../data/seo-table.tsx';
import { useSeoArticleRoi } from '../data/sites-data.ts';
import { article_roi_row } from './analysis-rows.ts';

const ARTICLE_ROI_COLUMNS = projection_column_descriptors('seo', 'article_roi');
/**
 * These keys must match the column keys of the 'article_roi' projection, since a name that matches
 * nothing would leave its column visible to users without costs.
 */
const ROI_COST_COLUMNS = ['inference_cost_eur', 'etat_cout', 'etat_tarif'];
/**
 * Computed once at load, so the table gets the same array on every render.
 */
const COLUMNS_WITHOUT_COSTS = ARTICLE_ROI_COLUMNS.filter(({ key }) => !ROI_COST_COLUMNS.includes(key));

/** What each article brings in search results and, when the back end discloses costs to this user, what it cost. */
export function ArticleRoiPanel({ siteId }: { siteId: string }) {
  const t = useTranslate();
  const read = useSeoArticleRoi(siteId);
  // An error discards the answer, even if the read still holds an earlier one, so the summary and
  // the rows do not outlive a failed read.
  const answer = read.isError ? undefined : read.data;
  // Stays undefined until there is an answer, which differs from the empty array of a site without
  // articles. The table also gets the read itself.
  const rows = useMemo(() => answer?.articles.map((article) => article_roi_row(article, t)), [answer, t]);
  // The window length shows a dash until the answer arrives. The high-cost count is taken from the
  // raw articles, because the rows carry the alert only as a word. Rows are built the same way
  // with or without disclosure; the choice of descriptors is what leaves the cost columns out.
  return (
    <SeoPanel
      slot="seo-roi-panel"
      title={t('seo.roi_panel.title')}
      description={
        <RichText
          text="seo.roi_panel.description"
          bold={{ history: 'seo.roi_panel.history', position: 'seo.roi_panel.position', empty: 'seo.roi_panel.empty' }}
          values={{ days: String(answer?.window_days ?? '—') }}
        />
      }
    >
      {answer?.site_data_cost && (
        <SiteCost
          cost={answer.site_data_cost}
          days={answer.window_days}
          highCostCount={answer.articles.filter(({ cost_alert }) => cost_alert).length}
        />
      )}
      <SeoTable
        slot="seo-roi-table"
        read={read}
        descriptors={answer?.site_data_cost ? ARTICLE_ROI_COLUMNS : COLUMNS_WITHOUT_COSTS}
        data={rows}
        getRowId={row_id}
        emptyTitle={t('seo.roi_panel.empty_title')}
        emptyDescription={t('seo.roi_panel.empty_description')}
      />
    </SeoPanel>
  );
}

/**
 * Rendered only with a disclosed cost. Up to four decimals are kept, since amounts can be far
 * below a cent: 0.01234 shows as 0.0123 in the locale's notation. The warning badge appears from
 * one costly article upwards.
 */
function SiteCost({ cost, days, highCostCount }: { cost: SiteDataCost; days: number; highCostCount: number }) {
  const t = useTranslate();
  const { format_number } = useLocaleFormat();
  // Only exactly one day takes the singular text; zero takes the other one, like any larger
  // number.
  const detail_key =
    days === 1 ? 'seo.roi_panel.site_cost_detail_one_day' : 'seo.roi_panel.site_cost_detail_other_days';
  return (
    <Widget title={t('seo.roi_panel.site_cost')} headingLevel="h4">
      <div className={SEO_TOOLBAR_CLASSES}>
        <span className="text-h4 font-semibold tabular-nums text-text-primary">
          {format_number(cost.data_cost_total, { style: 'currency', currency: 'EUR', maximumFractionDigits: 4 })}
        </span>
        <span className={SEO_NOTE_CLASSES}>
          {t(detail_key, { count: String(cost.provider_call_count), days: String(days) })}
        </span>
        {highCostCount > 0 && <Badge tone="warning">{t('seo.roi_panel.high_cost', { count: highCostCount })}</Badge>}
      </div>
    </Widget>
  );
}
