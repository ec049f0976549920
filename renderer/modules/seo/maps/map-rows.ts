/*
 * Turns the ontology and idea records into the shapes that the tables, selectors and graph of the
 * maps screen display. The functions are pure: they hold no state and build new values without
 * changing their input, so callers can memoize them on that input. Missing labels and counts are
 * turned into display text here.
 */
import type { SeoIdeaCandidate } from '#contract/seo/ideas-and-site-reads.ts';
import type { SeoOntologyCluster, SeoOntologyMap, SeoOntologyNode } from '#contract/seo/ontology.ts';
import type { GraphData } from '#renderer/app/clients/graph.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

export type ClusterRow = { id: string; label: string; domaine_label: string };
export type IdeaCandidateRow = { id: string; label: string; coverage_label: string; richness_label: string };

/**
 * The default covers a map that is not read yet: undefined gives an empty list of choices.
 */
export function node_choices(nodes: readonly SeoOntologyNode[] = []) {
  return nodes.map(({ noeud_id, label }) => ({ value: noeud_id, label }));
}

export function cluster_rows({ clusters, domaines }: Pick<SeoOntologyMap, 'clusters' | 'domaines'>): ClusterRow[] {
  // Indexing the labels first avoids searching all the domains again for each cluster. A cluster
  // whose parent is not among them is kept, with '—' as its domain.
  const domain_labels = new Map(domaines.map(({ noeud_id, label }) => [noeud_id, label]));
  return clusters.map(({ noeud_id, label, domaine_noeud_id }) => ({
    id: noeud_id,
    label,
    domaine_label: domain_labels.get(domaine_noeud_id ?? '') ?? '—',
  }));
}

/** The domains and subjects that no cluster shows yet. Nothing is said of a map that came cut. */
export function unplaced_labels(map: SeoOntologyMap | undefined): { domains?: string; subjects?: string } {
  // An empty object leaves both fields undefined. In a cut map, a node could look unplaced only
  // because its cluster or membership was left out.
  if (!map || map.truncated) return {};
  // One set serves both kinds of node: a domain is placed when a cluster names it as parent, a
  // subject when a membership names it.
  const placed = new Set([
    ...map.clusters.map(({ domaine_noeud_id }) => domaine_noeud_id),
    ...map.memberships.map(({ entite_noeud_id }) => entite_noeud_id),
  ]);
  const labels = (nodes: readonly SeoOntologyNode[]) =>
    nodes
      .filter(({ noeud_id }) => !placed.has(noeud_id))
      .map(({ label }) => label)
      .join(' · ');
  return { domains: labels(map.domaines), subjects: labels(map.entites) };
}

export function idea_candidate_row(candidate: SeoIdeaCandidate, t: Translate): IdeaCandidateRow {
  const { entite_noeud_id, label, covered, secondary_count, relations_count } = candidate;
  // Only exactly one relation takes the singular text; zero takes the same key as two or more.
  const richness_key =
    relations_count === 1
      ? 'seo.maps_space.idea_richness_one_relation'
      : 'seo.maps_space.idea_richness_other_relations';
  return {
    id: entite_noeud_id,
    label,
    coverage_label: t(covered ? 'seo.maps_space.idea_covered' : 'seo.maps_space.idea_to_generate'),
    richness_label: t(richness_key, { count: String(secondary_count), relations: String(relations_count) }),
  };
}

/** A relation with an end outside the cluster is left out. */
export function cluster_graph_data({
  membres,
  relations,
}: Pick<SeoOntologyCluster, 'membres' | 'relations'>): GraphData {
  const nodes = membres.map(({ entite }) => ({
    id: entite.noeud_id,
    type: 'entite',
    label: entite.label,
    document_id: null,
  }));
  // Both ends of an edge must be in this set, so that no edge points to a node absent from the
  // graph. With members A and B, a relation from A to B is kept and one from A to C is dropped.
  const member_ids = new Set(nodes.map(({ id }) => id));
  const edges = relations
    .filter(
      ({ source_noeud_id, target_noeud_id }) => member_ids.has(source_noeud_id) && member_ids.has(target_noeud_id),
    )
    .map((relation) => ({
      source: relation.source_noeud_id,
      target: relation.target_noeud_id,
      type: relation.relation_type,
      label: relation.verbalisation,
    }));
  return { nodes, edges };
}
