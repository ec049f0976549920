/*
 * Shows one cluster of the subject map and lets the user assign subjects to it. The card reads the
 * cluster itself and, separately, the site's whole ontology, from which the choices for the
 * assignment and for the relations are made. Members, relations and graph are then drawn from the
 * same cluster answer. The graph is loaded lazily behind its own boundary, so the rest is usable
 * before it arrives.
 */
import {
  MEMBERSHIP_ROLES,
  type MembershipRole,
  SeoMembershipSetRequest,
  type SeoOntologyCluster,
} from '#contract/seo/ontology.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import type { BadgeTone } from '#renderer/ui/badge-tones.ts';
import { Button } from '#renderer/ui/button.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { LazyBoundary } from '#renderer/ui/lazy-boundary.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import type { Choice } from '../data/choice-select.tsx';
import { useCreationDialog } from '../data/creation-dialog.tsx';
import { useSeoOntology, useSeoOntologyCluster, useSetSeoMembership } from '../data/maps-data.ts';
import { SEO_BOX_CLASSES, SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES } from '../data/seo-panel.tsx';
import { ClusterRelations } from './cluster-relations.tsx';
import { node_choices } from './map-rows.ts';

/**
 * The import runs when the graph is first needed, which keeps its module out of the code loaded
 * with this card.
 */
const OntologyGraphView = lazy_component(async () => (await import('./ontology-graph.tsx')).OntologyGraphView);

/**
 * Typed as a full record, so a new membership role does not compile until it has a label here and
 * a tone below.
 */
export const CLUSTER_ROLE_LABELS: Record<MembershipRole, TextKey> = {
  primary: 'seo.ontology_fields.primary',
  secondary: 'seo.ontology_fields.secondary',
};
const CLUSTER_ROLE_TONES: Record<MembershipRole, BadgeTone> = { primary: 'info', secondary: 'neutral' };
/**
 * Lets a badge grow in height and break its text, since a subject's name can be longer than the
 * line.
 */
const WRAPPING_BADGE = 'h-auto min-h-[22px] py-0.5 leading-chrome whitespace-normal wrap-anywhere';

/** One cluster: its subjects, the relations between them, and their graph. */
export function ClusterCard({ siteId, clusterId }: { siteId: string; clusterId: string }) {
  const t = useTranslate();
  const { data: card, error, isPending, refetch } = useSeoOntologyCluster(siteId, clusterId);
  // Based on all the subjects of the site, not just the members of this cluster, so that one from
  // elsewhere can be assigned.
  const subjects = node_choices(useSeoOntology(siteId).data?.entites);
  // The height is that of the part being awaited, 8rem for the card and 24rem for the graph, so
  // the page moves less when the content comes.
  const loading = (height: string) => (
    <div role="status" aria-label={t('seo.maps_space.map_loading')}>
      <Skeleton className={height} />
    </div>
  );

  // Pending and error are dealt with first; past these two returns `card` is known to be defined.
  if (isPending) return loading('h-[8rem]');
  if (error) {
    return <ErrorState message={error_user_message(error) || t('seo.maps_space.map_unavailable')} retry={refetch} />;
  }
  return (
    <div data-slot="seo-cluster-card" className="flex flex-col gap-3">
      <ClusterMembers siteId={siteId} card={card} subjects={subjects} />
      <ClusterRelations siteId={siteId} relations={card.relations} subjects={subjects} />
      <LazyBoundary fallback={loading('h-[24rem]')} errorMessage={t('seo.maps_space.graph_load_error')}>
        <OntologyGraphView card={card} />
      </LazyBoundary>
    </div>
  );
}

type ClusterMembersProps = { siteId: string; card: SeoOntologyCluster; subjects: readonly Choice[] };

function ClusterMembers({ siteId, card: { cluster, domaine, membres }, subjects }: ClusterMembersProps) {
  const t = useTranslate();
  // The promise version is used so that the adapter below can return the outcome of the assignment
  // to the dialog.
  const assign = useSetSeoMembership().mutateAsync;
  const roles = MEMBERSHIP_ROLES.map((role) => ({ value: role, label: t(CLUSTER_ROLE_LABELS[role]) }));
  // The site and the cluster are fixed by the context, while the subject and the role are offered
  // as options. The collected inputs are parsed against the request schema before the call, so
  // inputs that do not fit it throw and no request is made.
  const { open, dialog } = useCreationDialog(
    {
      membership: {
        process_id: 'seo_membership_set',
        slot: 'seo-membership-set',
        context: { site_id: siteId, cluster_noeud_id: cluster.noeud_id },
        options: { entites: subjects, roles },
        creation: { pending_label: t('seo.maps_space.assigning') },
        process_adapters: { seo_ontology_membership_set: (inputs) => assign(SeoMembershipSetRequest.parse(inputs)) },
      },
    },
    'seo-cluster-membership-error',
  );
  // The primary subject gets the first badge, or a note when there is none. The list after it
  // keeps secondary members only, so the primary is not shown twice.
  const primary = membres.find(({ role }) => role === 'primary');

  return (
    <div data-slot="seo-cluster-members" className={SEO_BOX_CLASSES}>
      <p className="flex flex-wrap items-baseline gap-x-3 wrap-anywhere">
        <strong className="text-body font-semibold text-text-primary">{cluster.label}</strong>
        {domaine && (
          <span className={SEO_NOTE_CLASSES}>{t('seo.maps_space.domain_value', { label: domaine.label })}</span>
        )}
      </p>
      <div className={SEO_TOOLBAR_CLASSES}>
        {primary ? (
          <Badge tone={CLUSTER_ROLE_TONES.primary} className={WRAPPING_BADGE}>
            {t('seo.maps_space.primary_badge', { role: t(CLUSTER_ROLE_LABELS.primary), name: primary.entite.label })}
          </Badge>
        ) : (
          <span className={SEO_NOTE_CLASSES}>{t('seo.maps_space.no_primary')}</span>
        )}
        {membres
          .filter(({ role }) => role === 'secondary')
          .map(({ entite }) => (
            <Badge key={entite.noeud_id} tone={CLUSTER_ROLE_TONES.secondary} className={WRAPPING_BADGE}>
              {entite.label}
            </Badge>
          ))}
      </div>
      <Button size="sm" className="self-start" disabled={subjects.length === 0} onClick={() => open('membership')}>
        {t('seo.maps_space.assign_to_cluster')}
      </Button>
      {subjects.length === 0 && <p className={SEO_NOTE_CLASSES}>{t('seo.maps_space.subject_first_hint')}</p>}
      {dialog}
    </div>
  );
}
