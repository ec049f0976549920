/*
 * Offers three buttons that add a domain, a subject or a cluster to the map of a site, each
 * opening its own creation process in a dialog. The hook receives one entry per kind of node and
 * returns the function that opens an entry along with the dialog element, which has to be rendered
 * here for anything to appear. Each entry's adapter turns the values of the form into a call to
 * the matching save mutation. Hints under the buttons come from the map as last read.
 */
import type { SeoOntologyMap } from '#contract/seo/ontology.ts';
import { value_text } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useCreationDialog } from '../data/creation-dialog.tsx';
import { useUpsertSeoCluster, useUpsertSeoDomaine, useUpsertSeoEntite } from '../data/maps-data.ts';
import { SEO_BOX_CLASSES, SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES } from '../data/seo-panel.tsx';
import { node_choices, unplaced_labels } from './map-rows.ts';

type OntologyCreateBarProps = {
  siteId: string;
  /** Absent until it is read. */
  map: SeoOntologyMap | undefined;
};

export function OntologyCreateBar({ siteId: site_id, map }: OntologyCreateBarProps) {
  const t = useTranslate();
  // Undefined means the map is not read, while an empty list means it has no domain. Both disable
  // the cluster button, but only the empty list shows the hint asking for a domain first.
  const domains = map?.domaines;
  const unplaced = unplaced_labels(map);
  // The promise-returning form of the mutation is used because the adapters below return its
  // result to the dialog, which can then wait for the outcome and learn of a failure.
  const save_domain = useUpsertSeoDomaine().mutateAsync;
  const save_subject = useUpsertSeoEntite().mutateAsync;
  const save_cluster = useUpsertSeoCluster().mutateAsync;
  const shared = { context: { site_id }, creation: { pending_label: t('seo.maps_space.adding') } };
  const { open, dialog } = useCreationDialog(
    {
      domain: {
        ...shared,
        process_id: 'seo_domain_create',
        slot: 'seo-domaine-create',
        process_adapters: {
          // The creation key comes from the dialog and is passed on as received. The two arguments
          // before it are unused and stand there only to reach the fourth position.
          seo_ontology_domaine_upsert: ({ label }, _field_key, _seen, creation_key) =>
            save_domain({ site_id, label: value_text(label), creation_key }),
        },
      },
      subject: {
        ...shared,
        process_id: 'seo_subject_create',
        slot: 'seo-entite-create',
        process_adapters: {
          seo_ontology_entite_upsert: ({ label }, _field_key, _seen, creation_key) =>
            save_subject({ site_id, label: value_text(label), creation_key }),
        },
      },
      cluster: {
        ...shared,
        process_id: 'seo_cluster_create',
        slot: 'seo-cluster-create',
        options: { domaines: node_choices(domains) },
        process_adapters: {
          // A cluster also needs its parent domain, chosen among the options given above. The key
          // domaines lists those options, while the chosen id arrives as domaine_noeud_id.
          seo_ontology_cluster_upsert: ({ domaine_noeud_id, label }, _field_key, _seen, creation_key) =>
            save_cluster({
              ...{ site_id, domaine_noeud_id: value_text(domaine_noeud_id), label: value_text(label) },
              creation_key,
            }),
        },
      },
    },
    'seo-ontology-save-error',
  );

  // The two lists of unplaced labels are joined strings, so an empty string and an absent value
  // both hide their paragraph.
  return (
    <div data-slot="seo-ontology-create-bar" className={SEO_BOX_CLASSES}>
      <div className={SEO_TOOLBAR_CLASSES}>
        <Button size="sm" onClick={() => open('domain')}>
          {t('seo.maps_space.add_domain')}
        </Button>
        <Button size="sm" onClick={() => open('subject')}>
          {t('seo.maps_space.add_entity')}
        </Button>
        <Button size="sm" disabled={!domains?.length} onClick={() => open('cluster')}>
          {t('seo.maps_space.add_cluster')}
        </Button>
      </div>
      {domains?.length === 0 && <p className={SEO_NOTE_CLASSES}>{t('seo.maps_space.domain_first_hint')}</p>}
      {unplaced.domains && (
        <p className={SEO_NOTE_CLASSES}>{t('seo.maps_space.domains_without_cluster', { items: unplaced.domains })}</p>
      )}
      {unplaced.subjects && (
        <p className={SEO_NOTE_CLASSES}>{t('seo.maps_space.subjects_without_cluster', { items: unplaced.subjects })}</p>
      )}
      {dialog}
    </div>
  );
}
