/*
 * Shows the stored keyword metrics of one selected site, with a badge for their age, and lets the
 * user ask for the credit left at the provider. The two are independent: metrics are read for the
 * displayed site, while the credit is checked only on a click and takes no site. The answer of
 * that check is shown next to the button and announced, with credit_text giving the wording in
 * both cases.
 */
import type { SeoKeywordMetric, SeoProviderCredit } from '#contract/seo/sites.ts';
import { SEO_KEYWORD_METRICS_LIMIT } from '#renderer/app/clients/seo-sites.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { MS_PER_DAY } from '#renderer/core/views/model/calendar-days.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnouncer } from '#renderer/ui/announcer.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import type { BadgeTone } from '#renderer/ui/badge-tones.ts';
import { Button } from '#renderer/ui/button.tsx';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import { SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { SeoTable } from '../data/seo-table.tsx';
import type { SeoSite } from '../data/site-rows.ts';
import { useCheckSeoProviderCredit, useSeoProviderData } from '../data/sites-data.ts';
import { useDisplayedSite } from './displayed-site.tsx';
import { FreshnessBadge } from './freshness-badge.tsx';

/**
 * Null and undefined are removed so that the table below needs entries for real reasons only;
 * reason_of deals with a missing one.
 */
type CreditReason = NonNullable<SeoProviderCredit['reason']>;

const PROVIDER_KEYWORD_COLUMNS = projection_column_descriptors('seo', 'provider_keyword');
/**
 * Data counts as stale once its newest row is more than nine days old.
 */
const PROVIDER_DATA_STALE_AFTER_MS = 9 * MS_PER_DAY;

/**
 * Each reason needs a tone, a short badge and a full message. The Record type makes a reason added
 * to the contract a compile error until it is described here.
 */
const PROVIDER_CREDIT_REASONS: Record<CreditReason, { tone: BadgeTone; badge: TextKey; message: TextKey }> = {
  no_credential: {
    tone: 'neutral',
    badge: 'seo.site_provider_data_panel.no_credential_badge',
    message: 'seo.site_provider_data_panel.no_credential_message',
  },
  invalid_credential: {
    tone: 'error',
    badge: 'seo.site_provider_data_panel.invalid_credential_badge',
    message: 'seo.site_provider_data_panel.invalid_credential_message',
  },
  rate_limited: {
    tone: 'warning',
    badge: 'seo.site_provider_data_panel.rate_limited_badge',
    message: 'seo.site_provider_data_panel.rate_limited_message',
  },
  provider_error: {
    tone: 'error',
    badge: 'seo.site_provider_data_panel.provider_error_badge',
    message: 'seo.site_provider_data_panel.provider_error_message',
  },
  throttled: {
    tone: 'warning',
    badge: 'seo.site_provider_data_panel.throttled_badge',
    message: 'seo.site_provider_data_panel.throttled_message',
  },
};

/**
 * The fetch time is part of the id, so that a keyword stored from two different fetches gives two
 * distinct rows.
 */
const metric_id = ({ keyword, fetched_at }: SeoKeywordMetric) => `${keyword}:${fetched_at}`;
/**
 * An answer without a reason is treated as no_credential, so an unavailable credit still gets a
 * badge and a message.
 */
const reason_of = (credit: SeoProviderCredit) => PROVIDER_CREDIT_REASONS[credit.reason ?? 'no_credential'];

/** The keyword metrics stored for a site, and the firm's credit at their provider. */
export function SiteProviderDataPanel({ sites }: { sites: readonly SeoSite[] }) {
  const t = useTranslate();
  const announce = useAnnouncer();
  // No preference is passed, so the first site is shown until the user chooses one, and again if
  // the chosen site leaves the list.
  const { site, selector } = useDisplayedSite(sites);
  // The hook is called even without a site, with null for the id, because hooks may not be skipped
  // between renders.
  const metrics = useSeoProviderData(site?.id ?? null);
  const check = useCheckSeoProviderCredit();
  // This return must stay below the hooks: if it came first, a list going from empty to filled
  // would change the number of hooks and React would fail. It applies only when the list of sites
  // is empty.
  if (!site) return null;

  const credit = check.data;
  // The comparisons with true and false keep the time before any check apart from a negative
  // answer: then credit is undefined and neither text is drawn. An unavailable credit shows a
  // badge in the toolbar and its explanation below. The note about the cap appears when the number
  // of rows equals the limit, so a site with exactly that many metrics shows it too.
  return (
    <SeoPanel
      slot="seo-provider-data-panel"
      title={t('seo.site_provider_data_panel.title')}
      description={t('seo.site_provider_data_panel.description')}
    >
      <div className={SEO_TOOLBAR_CLASSES}>
        {selector}
        <FreshnessBadge rows={metrics.data} staleAfterMs={PROVIDER_DATA_STALE_AFTER_MS} />
        <Button
          size="sm"
          disabled={check.isPending}
          onClick={() => check.mutate(undefined, { onSuccess: (answer) => announce(credit_text(answer, t)) })}
        >
          {t(check.isPending ? 'seo.site_provider_data_panel.checking' : 'seo.site_provider_data_panel.check_credits')}
        </Button>
        {credit?.available === true && <span className={SEO_NOTE_CLASSES}>{credit_text(credit, t)}</span>}
        {credit?.available === false && <Badge tone={reason_of(credit).tone}>{t(reason_of(credit).badge)}</Badge>}
      </div>
      <SeoErrorAlert slot="seo-provider-credit-check-error" error={check.error} />
      {credit?.available === false && <p className={SEO_NOTE_CLASSES}>{credit_text(credit, t)}</p>}
      {metrics.data?.length === SEO_KEYWORD_METRICS_LIMIT && (
        <p className={SEO_NOTE_CLASSES}>
          {t('seo.site_provider_data_panel.capped', { count: SEO_KEYWORD_METRICS_LIMIT })}
        </p>
      )}
      <SeoTable
        slot="seo-provider-data-table"
        fixedHeight
        read={metrics}
        descriptors={PROVIDER_KEYWORD_COLUMNS}
        data={metrics.data}
        getRowId={metric_id}
        emptyTitle={t('seo.site_provider_data_panel.empty_title')}
        emptyDescription={t('seo.site_provider_data_panel.empty_description')}
      />
    </SeoPanel>
  );
}

/** What remains, or why that is not known. */
function credit_text(credit: SeoProviderCredit, t: Translate): string {
  // Handled first, because the credits are read only from an available answer.
  if (!credit.available) return t(reason_of(credit).message);
  // Credits are listed by type, so { search: 120, volume: 5 } becomes 'search 120 · volume 5'.
  const entries = Object.entries(credit.credits).map(([type, amount]) => `${type} ${amount}`);
  // No types at all join to an empty string, which || replaces with a text of its own; ?? would
  // let it through.
  const credits = entries.join(' · ') || t('seo.site_provider_data_panel.no_types');
  return t('seo.site_provider_data_panel.remaining_credits', { credits });
}
