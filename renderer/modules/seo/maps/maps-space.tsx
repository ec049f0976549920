/*
 * Lets the user pick a site, then shows everything needed to build its map: the creation bar, the
 * ideas, the table of clusters and the card of the selected one. The outer component reads the
 * sites and settles which one is shown. The inner one reads that site's ontology once and shares
 * the result between the creation bar and the table. The selected cluster is held as an id in the
 * inner component, and it alone decides between the card and the hint.
 */
import { useMemo, useState } from 'react';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { ChoiceSelect, site_choices } from '../data/choice-select.tsx';
import { useSeoOntology } from '../data/maps-data.ts';
import { SEO_PAGE_CLASSES } from '../data/page-frame.tsx';
import { SEO_NOTE_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { row_id, SeoTable } from '../data/seo-table.tsx';
import { useSeoSites } from '../data/sites-data.ts';
import { useOpenSeoSitesTab } from '../data/sites-tab.ts';
import { ClusterCard } from './cluster-card.tsx';
import { OntologyCreateBar } from './create-bar.tsx';
import { OntologyIdeasPanel } from './ideas-panel.tsx';
import { cluster_rows } from './map-rows.ts';

/**
 * Computed at module load, so the columns keep the same identity from one render to the next.
 */
const ONTOLOGY_CLUSTER_FIELDS = projection_column_descriptors('seo', 'clusters');

/** Where the map of a site is built: its domains, their clusters, and the subjects of each cluster. */
export function CartesSpace() {
  const t = useTranslate();
  const open_sites = useOpenSeoSitesTab();
  // The default list lets the lookup below run before the read ends, but it makes loading, failure
  // and a true absence of sites look alike. The error and isSuccess flags tell them apart further
  // down.
  const { data: sites = [], error, isSuccess, refetch } = useSeoSites();
  const [chosen_id, choose] = useState<string>();
  // Until a choice is made, or when the chosen id is no longer in the list, the first site is
  // used. With no site at all this is undefined.
  const site = sites.find(({ id }) => id === chosen_id) ?? sites[0];
  // The error and the empty state both require that no site is available, so a failed refresh does
  // not replace a map that can still be shown. The key on SiteMap remounts it when the site
  // changes, which drops the selected cluster: without it, the id of a cluster from the previous
  // site would be looked up in the new one.
  return (
    <div data-slot="seo-maps-space" className={SEO_PAGE_CLASSES}>
      <SeoPanel
        slot="seo-maps-header"
        title={t('seo.maps_space.title')}
        description={
          <RichText
            text="seo.maps_space.intro"
            bold={{
              domains: 'seo.maps_space.intro_domains',
              clusters: 'seo.maps_space.intro_clusters',
              primary_entity: 'seo.maps_space.intro_primary_entity',
              one: 'seo.maps_space.intro_one',
              by_construction: 'seo.maps_space.intro_by_construction',
            }}
          />
        }
      >
        <div>
          <ChoiceSelect
            label={t('seo.maps_space.site_selector')}
            placeholder={t('seo.maps_space.site_placeholder')}
            choices={site_choices(sites)}
            value={site?.id}
            onChange={choose}
          />
        </div>
      </SeoPanel>
      {!site && error && <ErrorState message={error_user_message(error)} retry={refetch} />}
      {!site && isSuccess && (
        <EmptyState
          headingLevel="h4"
          title={t('seo.maps_space.no_site_title')}
          description={t('seo.maps_space.no_site')}
          cta={
            <Button variant="primary" onClick={open_sites}>
              {t('seo.maps_space.connect_site')}
            </Button>
          }
        />
      )}
      {site && <SiteMap key={site.id} siteId={site.id} />}
    </div>
  );
}

function SiteMap({ siteId }: { siteId: string }) {
  const t = useTranslate();
  // Passed whole to the table as its read, while the creation bar gets only the data, undefined
  // until the map arrives.
  const map = useSeoOntology(siteId);
  const [cluster_id, set_cluster_id] = useState<string | null>(null);
  // Stays undefined before the first read, so the table is not given an empty list for a map still
  // unknown.
  const rows = useMemo(() => map.data && cluster_rows(map.data), [map.data]);
  // A truncated map still shows the rows it has, under a warning. The card is keyed by cluster, so
  // selecting another row starts it with new local state, and a half-filled form does not carry
  // over from one cluster to the next. Clearing the active row sets the id to null and brings the
  // hint back.
  return (
    <>
      <OntologyCreateBar siteId={siteId} map={map.data} />
      <OntologyIdeasPanel siteId={siteId} />
      <SeoPanel slot="seo-clusters" title={t('seo.maps_space.clusters_title')} headingLevel="h4">
        {map.data?.truncated && (
          <InlineAlert tone="warning" slot="seo-ontology-truncated">
            {t('seo.maps_space.map_truncated')}
          </InlineAlert>
        )}
        <SeoTable
          slot="seo-clusters-table"
          read={map}
          descriptors={ONTOLOGY_CLUSTER_FIELDS}
          data={rows}
          getRowId={row_id}
          activeRowId={cluster_id}
          onActiveRowChange={(row) => set_cluster_id(row?.id ?? null)}
          emptyTitle={t('seo.maps_space.clusters_empty_title')}
          emptyDescription={t('seo.maps_space.clusters_empty_description')}
        />
      </SeoPanel>
      {cluster_id ? (
        <ClusterCard key={cluster_id} siteId={siteId} clusterId={cluster_id} />
      ) : (
        <p className={SEO_NOTE_CLASSES}>{t('seo.maps_space.cluster_select_hint')}</p>
      )}
    </>
  );
}
