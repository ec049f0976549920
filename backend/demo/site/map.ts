/*
 * Builds the steps that draw the example site's subject map: domains, the clusters inside them,
 * the subjects of each cluster, and typed relations between subjects. Each node is created by a
 * step whose name is derived from its label, and later steps find its id again through that name.
 * Parents therefore come before children, and relations after every subject.
 */
import type { Known, Step } from '../step.ts';

/**
 * Serves both as the site's displayed name and as the name of the step that connects it, so
 * id_of(SITE) yields the site's id everywhere.
 */
export const SITE = 'Site du cabinet (exemple)';

/** By domain and cluster, its subjects. The first is the primary one. */
const MAP: Record<string, Record<string, string[]>> = {
  'Baux commerciaux': {
    'Fin du bail': ['indemnité d’éviction', 'refus de renouvellement', 'droit de repentir'],
    'Vie du bail': ['déspécialisation', 'destination des lieux'],
  },
  'Droit du travail': {
    'Santé au travail': ['licenciement pour inaptitude', 'obligation de reclassement', 'avis du médecin du travail'],
    'Après le contrat': ['clause de non-concurrence', 'contrepartie financière'],
  },
  'Famille et successions': {
    'Argent du divorce': ['prestation compensatoire', 'disparité de niveau de vie'],
    'Option de l’héritier': ['renonciation à une succession', 'dettes du défunt'],
  },
};

/**
 * Both ends must be subjects of the map above, spelt identically down to the curly apostrophe;
 * they are plain strings, so the compiler does not check them. Step names use only the source and
 * the type, so that combination must stay unique.
 */
const RELATIONS: [source: string, type: string, target: string, sentence: string][] = [
  [
    'indemnité d’éviction',
    'decoule_de',
    'refus de renouvellement',
    'Le refus de renouveler ouvre droit à l’indemnité.',
  ],
  ['droit de repentir', 's_oppose_a', 'indemnité d’éviction', 'Le bailleur qui se repent ne paie pas l’indemnité.'],
  ['licenciement pour inaptitude', 'decoule_de', 'avis du médecin du travail', 'Sans cet avis, pas d’inaptitude.'],
  ['obligation de reclassement', 'complete', 'licenciement pour inaptitude', 'Le reclassement précède la rupture.'],
  ['contrepartie financière', 'precise', 'clause de non-concurrence', 'La clause sans contrepartie est nulle.'],
  ['prestation compensatoire', 'decoule_de', 'disparité de niveau de vie', 'La prestation répare cet écart.'],
];

/** The name of the step that makes a node. */
export const node = (label: string) => `carte : ${label}`;

/**
 * The extra fields are spread last and computed when the step runs, once the ids they need exist.
 * Steps that create nothing to refer to later leave made undefined.
 */
function map_step(name: string, action: string, fields: (known: Known) => object, made?: string): Step {
  const body = (known: Known) => ({ action, site_id: known.id_of(SITE), ...fields(known) });
  return { name, path: 'seo-ontology', author: 'ines', made, body };
}

/**
 * Domains, clusters and subjects share one set of step names, so a label may be used only once in
 * the whole map.
 */
const upsert = (action: string, label: string, fields: (known: Known) => object = () => ({})) =>
  map_step(node(label), action, (known) => ({ label, ...fields(known) }), 'noeud_id');

/**
 * A cluster of three subjects gives seven steps: the cluster, then a creation and a membership for
 * each subject. "Fin du bail" thus gets "indemnité d’éviction" as primary and two secondary
 * subjects; reordering the list changes the primary.
 */
const cluster_steps = (domain: string, cluster: string, subjects: string[]) => [
  upsert('cluster_upsert', cluster, ({ id_of }) => ({ domaine_noeud_id: id_of(node(domain)) })),
  ...subjects.flatMap((subject, rank) => [
    upsert('entite_upsert', subject),
    map_step(`${node(subject)} dans ${cluster}`, 'membership_set', ({ id_of }) => ({
      ...{ cluster_noeud_id: id_of(node(cluster)), entite_noeud_id: id_of(node(subject)) },
      role: rank === 0 ? 'primary' : 'secondary',
    })),
  ]),
];

/**
 * Gives 43 steps: 3 domains, 6 clusters, 14 subjects with 14 memberships, and 6 relations.
 */
export const MAP_STEPS: Step[] = [
  ...Object.entries(MAP).flatMap(([domain, clusters]) => [
    upsert('domaine_upsert', domain),
    ...Object.entries(clusters).flatMap(([cluster, subjects]) => cluster_steps(domain, cluster, subjects)),
  ]),
  ...RELATIONS.map(([source, relation_type, target, verbalisation]) =>
    map_step(`${node(source)} ${relation_type}`, 'relation_add', ({ id_of }) => ({
      ...{ source_noeud_id: id_of(node(source)), target_noeud_id: id_of(node(target)), relation_type, verbalisation },
    })),
  ),
];
