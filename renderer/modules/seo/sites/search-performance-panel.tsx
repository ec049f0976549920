/*
 * Shows the Search Console observations of one site, chosen from the given list with a selector.
 * The chosen site's id drives the query, and its rows feed both the freshness badge and the table.
 * The notes and the alert come from the site row instead, so they can show while the observations
 * are still loading. A list exactly as long as the limit also carries a note that it is capped.
 */
import { SEO_OBSERVATIONS_LIMIT } from '#renderer/app/clients/seo-sites.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { SeoTable } from '../data/seo-table.tsx';
import type { SeoGscObservation, SeoSite } from '../data/site-rows.ts';
import { useSeoGscPerformance } from '../data/sites-data.ts';
import { columns_with_source } from '../data/source-names.ts';
import { useDisplayedSite } from './displayed-site.tsx';
import { FreshnessBadge } from './freshness-badge.tsx';

const GSC_PERF_COLUMNS = columns_with_source('gsc_perf');
/**
 * 48 × 3,600,000 = 172,800,000 ms. A newest row fetched 47 hours ago still counts as fresh, one
 * fetched 49 hours ago does not.
 */
const GSC_PERF_STALE_AFTER_MS = 48 * 3_600_000;

/**
 * `fetched_at` belongs to the key because the same day, page and query can be fetched more than
 * once; without it those rows would share an id.
 */
const observation_id = ({ date, page, query, fetched_at }: SeoGscObservation) =>
  [date, page, query, fetched_at].join(':');

/** The daily observations that Search Console made of a site. */
export function SiteGscPerformancePanel({ sites }: { sites: readonly SeoSite[] }) {
  const t = useTranslate();
  // The predicate makes the panel start on a site that has a credential, but a site without one
  // can still be displayed, which is why the notes below test it again.
  const { site, selector } = useDisplayedSite(sites, ({ has_gsc_credential }) => has_gsc_credential);
  // Hooks must run in the same order on every render, so this one comes before the early return
  // and takes null when there is no site.
  const observations = useSeoGscPerformance(site?.id ?? null);
  if (!site) return null;

  return (
    <SeoPanel
      slot="seo-gsc-perf-panel"
      title={t('seo.site_gsc_perf_panel.title')}
      description={t('seo.site_gsc_perf_panel.description')}
    >
      <div className={SEO_TOOLBAR_CLASSES}>
        {selector}
        <FreshnessBadge rows={observations.data} staleAfterMs={GSC_PERF_STALE_AFTER_MS} />
        {!site.has_gsc_credential && (
          <span className={SEO_NOTE_CLASSES}>{t('seo.site_gsc_perf_panel.no_connection')}</span>
        )}
        {site.has_gsc_credential && !site.gsc_baseline_frozen_at && (
          <span className={SEO_NOTE_CLASSES}>{t('seo.site_gsc_perf_panel.baseline_pending')}</span>
        )}
      </div>
      {site.gsc_error && (
        <InlineAlert tone="error" slot="seo-gsc-last-error" title={t('seo.site_gsc_perf_panel.last_failed')}>
          {site.gsc_error}
        </InlineAlert>
      )}
      {observations.data?.length === SEO_OBSERVATIONS_LIMIT && (
        <p className={SEO_NOTE_CLASSES}>{t('seo.site_gsc_perf_panel.capped', { count: SEO_OBSERVATIONS_LIMIT })}</p>
      )}
      <SeoTable
        slot="seo-gsc-perf-table"
        fixedHeight
        read={observations}
        descriptors={GSC_PERF_COLUMNS}
        data={observations.data}
        getRowId={observation_id}
        emptyTitle={t('seo.site_gsc_perf_panel.empty_title')}
        emptyDescription={t('seo.site_gsc_perf_panel.empty_description')}
      />
    </SeoPanel>
  );
}
