/*
 * Opens a site in a workspace tab and renders that tab's content. The tab carries only the site's
 * id; the page looks the row up in the shared list of sites, so an edit shows once that list is
 * refreshed. Loading, failure and absence are told apart before anything about the site is drawn.
 * The found row feeds the access summary and the connection forms, while the analysis panels
 * receive the id and read for themselves.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { useLocaleFormat } from '#renderer/core/views/model/locale-formats.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { is_tab_edited } from '#renderer/shell/state/edited-tabs.ts';
import { useReadWorkspaceSplit, useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { SEO_PAGE_CLASSES, SeoPageSkeleton, seo_page_frame } from '../data/page-frame.tsx';
import { SEO_NOTE_CLASSES } from '../data/seo-panel.tsx';
import { is_wordpress_connected, type SeoSite } from '../data/site-rows.ts';
import { useSeoSites } from '../data/sites-data.ts';
import { SEO_MODULE_ID } from '../data/sites-tab.ts';
import { ArticleRoiPanel } from './article-returns-panel.tsx';
import { H1ProofPanel } from './h1-proof-panel.tsx';
import { RinFindingsPanel } from './rule-findings-panel.tsx';
import { SearchConsoleConnect } from './search-console-connect.tsx';
import { SeoSiteConnect } from './site-connect.tsx';

type OpenSite = (site: SeoSite, options: { newTab: boolean }) => void;

/** `open` shows a site in a tab of its own, or in the active tab, whose history then leads back. */
export function useOpenSiteDetail(): { open: OpenSite } {
  const { openTab, navigateTabContent } = useShellActions();
  // A reader, not a snapshot: `open` calls it at the moment of the click, so it sees the tab that
  // is active then.
  const read_panes = useReadWorkspaceSplit();
  return useMemo(() => {
    const open: OpenSite = ({ id, name }, { newTab }) => {
      // Derived from the id alone, so site `42` gives `seo:site:42` wherever it is opened from.
      const key = `seo:site:${id}`;
      // `||` rather than `??`, so that an empty name also falls back to a visible title.
      const tab = { key, title: name || 'Site', icon: 'globe', content: seo_page_frame(<SiteDetail siteId={id} />) };
      const panes = read_panes();
      const { activeTabId } = panes[panes.focusedPane];
      // A new tab is opened on request, when the focused pane has no active tab, or when the
      // active tab is being edited and navigation would replace its content.
      if (newTab || activeTabId === null || is_tab_edited(activeTabId)) {
        // A new tab takes the site's key as its id. In the other branch the active tab keeps its
        // own id and only the key, title, icon and content become the site's.
        openTab({ ...tab, id: key, moduleId: SEO_MODULE_ID });
      } else navigateTabContent({ ...tab, id: activeTabId });
    };
    return { open };
  }, [openTab, navigateTabContent, read_panes]);
}

export function SiteDetail({ siteId }: { siteId: string }) {
  const t = useTranslate();
  // Undefined until read, which hides the edit button. The comparison with `admin` below also
  // narrows the type to the role that `SeoSiteConnect` requires.
  const role = useQuery(role_query(useQueryKeys())).data;
  const { data, error, isPending, refetch } = useSeoSites();
  const site = data?.find(({ id }) => id === siteId);

  // These three returns depend on their order. An error is tested before absence, so a failed read
  // is not presented as a site that does not exist.
  if (isPending) return <SeoPageSkeleton />;
  // Needs both an error and no row: if a later refetch fails while the earlier list is still held,
  // the site stays on screen.
  if (!site && error) return <ErrorState className="m-auto" message={error_user_message(error)} retry={refetch} />;
  // Here the read has succeeded and the list lacks this id, as for a deleted site.
  if (!site) {
    return (
      <EmptyState
        className="flex-1"
        title={t('seo.site_detail.not_found_title')}
        description={t('seo.site_detail.not_found_description')}
      />
    );
  }
  return (
    <div data-slot="seo-site-detail" className={SEO_PAGE_CLASSES}>
      <div className="flex flex-col gap-3">
        <header className="wrap-anywhere">
          <h2 className="text-h4 leading-heading font-semibold text-text-primary">{site.name}</h2>
          <p className={SEO_NOTE_CLASSES}>{site.url}</p>
        </header>
        <SiteAccess site={site} />
        {role === 'admin' && <SeoSiteConnect site={site} role={role} />}
      </div>
      <SearchConsoleConnect site={site} />
      <section aria-label={t('seo.site_detail.rin_section')}>
        <RinFindingsPanel siteId={siteId} />
      </section>
      <section aria-label={t('seo.site_detail.h1_proof_section')}>
        <H1ProofPanel siteId={siteId} />
      </section>
      <section aria-label={t('seo.site_detail.roi_section')}>
        <ArticleRoiPanel siteId={siteId} />
      </section>
    </div>
  );
}

function SiteAccess({ site }: { site: SeoSite }) {
  const t = useTranslate();
  const { format_date } = useLocaleFormat();
  const connection = (is_connected: boolean) =>
    t(is_connected ? 'seo.site_detail.connected' : 'seo.site_detail.not_connected');
  // A refusal takes precedence over the connection state, so a stored password that WordPress
  // rejected does not read as connected.
  const wordpress = site.wp_refused
    ? t('seo.seo_site_connect_form.check_invalid_title')
    : connection(is_wordpress_connected(site));
  // Null until the baseline is frozen, and then shown as a dash. The property uses `||`, so an
  // empty string gives the dash too.
  const baseline = site.gsc_baseline_frozen_at;
  return (
    <section aria-label={t('seo.site_detail.access_section')} className="max-w-[36rem]">
      <dl className="divide-y divide-border-subtle">
        <SiteMetaLine label={t('seo.site_detail.wordpress')} value={wordpress} />
        <SiteMetaLine label={t('seo.site_detail.search_console')} value={connection(site.has_gsc_credential)} />
        <SiteMetaLine label={t('seo.site_detail.series_color')} value={String(site.serie)} />
        <SiteMetaLine label={t('seo.site_detail.gsc_property')} value={site.gsc_property || '—'} />
        <SiteMetaLine label={t('seo.site_detail.gsc_baseline')} value={baseline ? format_date(baseline) : '—'} />
      </dl>
    </section>
  );
}

function SiteMetaLine({ label, value }: { label: string; value: string }) {
  return (
    <div className="flex items-baseline justify-between gap-4 py-2">
      <dt className={`shrink-0 ${SEO_NOTE_CLASSES}`}>{label}</dt>
      <dd className="min-w-0 text-end text-small wrap-anywhere text-text-primary">{value}</dd>
    </div>
  );
}
