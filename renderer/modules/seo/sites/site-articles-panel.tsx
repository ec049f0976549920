/*
 * Lists the articles gathered from one site and lets the user ask for a new ingestion. The
 * displayed site supplies the id for both the article query and the refresh mutation. An answer to
 * the mutation takes one of three paths: queued gives a toast, not queued gives an inline warning,
 * and a failure gives an error alert. The error of an earlier refresh is stored on the site row
 * and shown separately, so it does not depend on a click made here.
 */
import { SEO_ARTICLES_LIMIT } from '#renderer/app/clients/seo-sites.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { useOutcomeToast } from '#renderer/ui/outcome-toast.tsx';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import { SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { SeoTable } from '../data/seo-table.tsx';
import type { SeoSite, SeoSiteArticle } from '../data/site-rows.ts';
import { useRefreshSeoSite, useSeoSiteArticles } from '../data/sites-data.ts';
import { columns_with_source } from '../data/source-names.ts';
import { useDisplayedSite } from './displayed-site.tsx';

const SITE_ARTICLE_COLUMNS = columns_with_source('site_articles');

/**
 * The source is part of the key, so a reference needs to be unique only within its own source.
 */
const article_id = ({ source, source_ref }: SeoSiteArticle) => `${source}:${source_ref}`;

/** The articles that were read from a site's WordPress into the library. */
export function SiteArticlesPanel({ sites }: { sites: readonly SeoSite[] }) {
  const t = useTranslate();
  // Prefers a site with a WordPress credential at the start. One without can still be displayed,
  // and its ingestion button is then disabled.
  const { site, selector } = useDisplayedSite(sites, ({ has_wp_credential }) => has_wp_credential);
  // Called before the early return to keep the order of hooks stable; null stands for no displayed
  // site.
  const articles = useSeoSiteArticles(site?.id ?? null);
  // This mutation's state drives the button's label, the cooldown warning and the error alert. Its
  // `data` is undefined before the first answer and again while a new request is pending, so the
  // strict comparison with `false` below hides the warning in both cases.
  const refresh = useRefreshSeoSite();
  const { report, toast } = useOutcomeToast();
  if (!site) return null;

  // Runs on any successful answer, which does not yet mean that work was queued. `{ queued: true
  // }` reports an info toast; `{ queued: false }` reports null, and the warning drawn from
  // `refresh.data` speaks instead.
  function report_answer({ queued }: { queued: boolean }) {
    report(queued ? { tone: 'info', title: describe_message('seo.site_articles_panel.ingestion_queued') } : null);
  }

  return (
    <SeoPanel
      slot="seo-articles-panel"
      title={t('seo.site_articles_panel.title')}
      description={t('seo.site_articles_panel.description')}
    >
      <div className={SEO_TOOLBAR_CLASSES}>
        {selector}
        <Button
          size="sm"
          disabled={!site.has_wp_credential || refresh.isPending}
          onClick={() => refresh.mutate(site.id, { onSuccess: report_answer })}
        >
          {t(refresh.isPending ? 'seo.site_articles_panel.ingestion_pending' : 'seo.site_articles_panel.ingest_now')}
        </Button>
        <span role="status" className={`empty:hidden ${SEO_NOTE_CLASSES}`}>
          {site.work_left ? t('seo.site_articles_panel.updating') : null}
        </span>
        {!site.has_wp_credential && (
          <span className={SEO_NOTE_CLASSES}>{t('seo.site_articles_panel.no_credential')}</span>
        )}
      </div>
      {refresh.data?.queued === false && (
        <InlineAlert tone="warning" slot="seo-articles-refresh-cooldown">
          {t('seo.site_articles_panel.ingestion_cooldown')}
        </InlineAlert>
      )}
      <SeoErrorAlert
        slot="seo-article-refresh-error"
        error={refresh.error}
        fallback={t('seo.site_articles_panel.refresh_error')}
      />
      {site.refresh_error && (
        <InlineAlert tone="error" slot="seo-articles-last-error" title={t('seo.site_articles_panel.last_failed')}>
          {site.refresh_error}
        </InlineAlert>
      )}
      {articles.data?.length === SEO_ARTICLES_LIMIT && (
        <p className={SEO_NOTE_CLASSES}>{t('seo.site_articles_panel.capped', { count: SEO_ARTICLES_LIMIT })}</p>
      )}
      <SeoTable
        slot="seo-articles-table"
        fixedHeight
        read={articles}
        descriptors={SITE_ARTICLE_COLUMNS}
        data={articles.data}
        getRowId={article_id}
        emptyTitle={t('seo.site_articles_panel.empty_title')}
        emptyDescription={t('seo.site_articles_panel.empty_description')}
      />
      {toast}
    </SeoPanel>
  );
}
