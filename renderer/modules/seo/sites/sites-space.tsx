/*
 * Lays out the page of all sites: the table, then panels that each display one site out of the
 * same list. A single read supplies both, but the table gets adapted rows while the panels get
 * them as read. The role decides whether a site can be added and which hint an empty table gives.
 * A click on a row goes to `open`, which needs only the row's id and name.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { SEO_PAGE_CLASSES } from '../data/page-frame.tsx';
import { row_id, SeoTable } from '../data/seo-table.tsx';
import { is_wordpress_connected } from '../data/site-rows.ts';
import { useSeoSites } from '../data/sites-data.ts';
import { CoveragePlanPanel } from '../gate/coverage-plan-panel.tsx';
import { GateVerdictPanel } from '../gate/gate-verdict-panel.tsx';
import { SiteProviderDataPanel } from './provider-data-panel.tsx';
import { SiteGscPerformancePanel } from './search-performance-panel.tsx';
import { SiteArticlesPanel } from './site-articles-panel.tsx';
import { SeoSiteConnect } from './site-connect.tsx';
import { useOpenSiteDetail } from './site-detail.tsx';

const SITE_COLUMNS = projection_column_descriptors('seo', 'sites');

/** The firm's websites, and what was gathered about each. */
export function SitesSpace() {
  const t = useTranslate();
  const role = useQuery(role_query(useQueryKeys())).data;
  const read = useSeoSites();
  const { open } = useOpenSiteDetail();
  // Before the first answer the panels receive an empty list, for which the article and
  // performance panels render nothing.
  const sites = read.data ?? [];
  // For the table alone, the credential column is overwritten with the actual connection state.
  // The panels keep the raw flag, since they use it to decide whether a request can be made.
  // `rows` stays undefined until the read has data, so unread is distinct from empty, and the memo
  // keeps the same array between renders.
  const rows = useMemo(
    () => read.data?.map((site) => ({ ...site, has_wp_credential: is_wordpress_connected(site) })),
    [read.data],
  );
  return (
    <div data-slot="seo-sites-space" className={SEO_PAGE_CLASSES}>
      <div className="flex flex-col gap-3">
        {role === 'admin' && <SeoSiteConnect role={role} />}
        <SeoTable
          slot="seo-sites-table"
          fixedHeight
          read={read}
          descriptors={SITE_COLUMNS}
          data={rows}
          getRowId={row_id}
          onOpenRow={open}
          emptyTitle={t('seo.sites_space.empty_title')}
          emptyDescription={t(
            role === 'admin' ? 'seo.sites_space.empty_description_admin' : 'seo.sites_space.empty_description_member',
          )}
        />
      </div>
      <SiteArticlesPanel sites={sites} />
      <SiteGscPerformancePanel sites={sites} />
      <SiteProviderDataPanel sites={sites} />
      <GateVerdictPanel sites={sites} />
      <CoveragePlanPanel sites={sites} />
    </div>
  );
}
