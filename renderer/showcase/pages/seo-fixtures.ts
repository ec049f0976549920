/*
 * Builds the sample ontology that the SEO gallery states draw, and finds the declared process that
 * a dialog state opens. Node kinds and processes come from the SEO module's manifest entry rather
 * than from literals, so a change there reaches the samples, and a missing declaration throws with
 * a message instead of giving a half-built sample. Ids and dates are fixed, so two calls with the
 * same translations give equal data.
 */
import type { SeoOntologyCluster, SeoOntologyNode } from '#contract/seo/ontology.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { SEO_STATES } from '../address-states.ts';

export type SeoState = (typeof SEO_STATES)[number];

/** The projection whose declared process each state opens. The other states open no dialog. */
export const SEO_STATE_PROJECTIONS: Partial<Record<SeoState, string>> = {
  creation_domaine: 'seo_domain_creation',
  creation_sujet: 'seo_subject_creation',
  creation_cluster: 'clusters',
  affectation_cluster: 'seo_membership_creation',
  creation_intention: 'intentions',
  erreur_creation: 'seo_domain_creation',
  connexion_wordpress_vide: 'sites',
  connexion_wordpress_secret_defini: 'sites',
  connexion_wordpress_erreur: 'sites',
};

const SEO_MODULE = MODULE_MANIFEST.find(({ id }) => id === 'seo');
const CREATED_AT = '2026-10-27T00:00:00.000Z';

/**
 * Replaces every x with the digit, so 1 gives 11111111-1111-4111-a111-111111111111. Pass a single
 * digit: 10 would put two characters in each place and break the UUID length.
 */
const fixture_id = (digit: number) => 'xxxxxxxx-xxxx-4xxx-axxx-xxxxxxxxxxxx'.replaceAll('x', String(digit));
export const SITE_ID = fixture_id(1);
/**
 * Same id as the first sample subject, which is also built from digit 5, so a stubbed creation
 * returns an id that the samples already hold.
 */
export const CREATED_NODE_ID = fixture_id(5);

export type SeoFixtures = ReturnType<typeof seo_fixtures>;

/** One domain with two clusters that share a subject. */
export function seo_fixtures(t: Translate) {
  // Read by position: the first declared list names the domain kind and the second the cluster
  // kind, so reordering them in the manifest would swap the two without an error.
  const [domain_kind, cluster_kind] = SEO_MODULE?.declared_value_lists ?? [];
  const subject_kind = SEO_MODULE?.declared_natures[0]?.code;
  if (!domain_kind || !cluster_kind || !subject_kind) throw new Error('Déclarations SEO absentes du manifeste');

  // Without a domain argument the spread adds no domaine_noeud_id key at all, so the domain itself
  // and both subjects carry no parent.
  const seo_node = (digit: number, kind: string, label: TextKey, domain?: SeoOntologyNode): SeoOntologyNode => ({
    noeud_id: fixture_id(digit),
    kind,
    site_id: SITE_ID,
    label: t(label),
    label_norm: t(label).toLocaleLowerCase(),
    ...(domain && { domaine_noeud_id: domain.noeud_id }),
    created_at: CREATED_AT,
    updated_at: CREATED_AT,
  });
  const domain = seo_node(2, domain_kind, 'seo.maps_space.example_domain');
  const cluster = seo_node(3, cluster_kind, 'seo.maps_space.example_cluster', domain);
  const second_cluster = seo_node(4, cluster_kind, 'seo.maps_space.example_cluster_secondary', domain);
  const subject = seo_node(5, subject_kind, 'seo.maps_space.example_subject');
  const second_subject = seo_node(6, subject_kind, 'seo.maps_space.example_subject_secondary');

  const card = { domaine: domain, relations: [], truncated: false };
  const cards: SeoOntologyCluster[] = [
    {
      ...card,
      cluster,
      membres: [
        { entite: subject, role: 'primary' },
        { entite: second_subject, role: 'secondary' },
      ],
    },
    { ...card, cluster: second_cluster, membres: [{ entite: subject, role: 'secondary' }] },
  ];
  return { domain, cluster, subjects: [subject, second_subject], cards };
}

/** The process that a state opens, and the name of the writer of its first step. */
export function seo_confirmed_process(state: SeoState) {
  // A state with no entry in the map looks up undefined, matches no projection and throws below,
  // so callers check the map first.
  const process = SEO_MODULE?.projections?.find(({ id }) => id === SEO_STATE_PROJECTIONS[state])?.confirmed_process;
  if (!process) throw new Error(`Processus SEO absent du manifeste : ${state}`);
  const writer = process.steps[0]?.source.name;
  if (!writer) throw new Error(`Écrivain SEO absent du manifeste : ${state}`);
  return { process, writer };
}
