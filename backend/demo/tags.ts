/*
 * Gives the example companies their categories and tags, then creates the situations that tag
 * upkeep deals with: unused tags, merged tags and merges awaiting a decision. Classification comes
 * first, because the later steps look tags up by label and need them to exist. Merges and
 * proposals share one lookup from label to id, made when the step runs. The proposals are exported
 * separately so that they can run at the very end.
 */
import { TagFusionResponse } from '#contract/classification/tag-merges.ts';
import { refuse } from '../http/refusals.ts';
import type { COMPANIES } from './companies.ts';
import type { Known, Step } from './step.ts';

type Classified = { company: keyof typeof COMPANIES; categories?: string[]; tags: string[] };

/** Assigned to one company, then removed by the last line of the list below, so that they end up unused. */
const FORGOTTEN = ['à trier', 'ancien dossier', 'à rappeler'];

/**
 * The order counts, since each line replaces the tags of its company. "vauquelune" first receives
 * "confrère" with the three forgotten tags, and the last line leaves it "confrère" alone. The two
 * steps still have different names because the tags are part of the name. Near doubles such as
 * "loyer impayé" and "loyers impayés" are separate labels, so making them uniform would remove the
 * variants from the data.
 */
const CLASSIFIED: Classified[] = [
  {
    ...{ company: 'librairie', categories: ['Baux commerciaux'] },
    tags: ['bail commercial', 'renouvellement de bail', 'loyer révisé', 'client prioritaire'],
  },
  {
    ...{ company: 'trois_tilleuls', categories: ['Baux commerciaux'] },
    tags: ['baux commerciaux', 'indemnité d’éviction', 'loyer impayé'],
  },
  {
    ...{ company: 'galvarin', categories: ['Licenciements', 'Droit des transports'] },
    tags: ['licenciement économique', 'heures supplémentaires', 'clause de non-concurrence'],
  },
  { company: 'galvarin_entrepots', categories: ['Droit du travail'], tags: ['travail de nuit'] },
  {
    ...{ company: 'voltarille', categories: ['Droit des sociétés', 'Droit de la propriété intellectuelle'] },
    tags: ['cession de titres', 'garantie de passif', 'pacte d’associés'],
  },
  {
    ...{ company: 'orsinvel', categories: ['Droit des sociétés'] },
    tags: ['audit juridique', 'lettre d’intention'],
  },
  {
    company: 'orsinvel_participations',
    categories: ['Droit des sociétés'],
    tags: ['fusion'],
  },
  {
    ...{ company: 'boulangerie', categories: ['Entreprises en difficulté'] },
    tags: ['redressement judiciaire', 'période d’observation', 'loyers impayés'],
  },
  {
    ...{ company: 'moulins', categories: ['Entreprises en difficulté'] },
    tags: ['déclaration de créance', 'réserve de propriété', 'mise en demeure'],
  },
  {
    ...{ company: 'gentianes', categories: ['Construction'] },
    tags: ['VEFA', 'garantie décennale', 'malfaçon', 'réception de travaux'],
  },
  { company: 'piscarelle', categories: ['Construction'], tags: ['sous-traitance', 'garantie décennale', 'malfaçon'] },
  { company: 'sept_equerres', categories: ['Construction'], tags: ['maîtrise d’œuvre', 'RC pro'] },
  {
    ...{ company: 'vieux_cedre', categories: ['Droit des assurances', 'Construction'] },
    tags: ['dommages-ouvrage', 'responsabilité civile professionnelle', 'mises en demeure'],
  },
  {
    ...{ company: 'deux_fleuves', categories: ['Droit bancaire et boursier'] },
    tags: ['cautionnement', 'nantissement', 'nantissement du fonds'],
  },
  { company: 'montaclair', categories: ['Droit immobilier'], tags: ['copropriété', 'charges locatives'] },
  { company: 'notaires', categories: ['Successions'], tags: ['acte authentique', 'indivision'] },
  { company: 'vauquelune', tags: ['confrère', ...FORGOTTEN] },
  { company: 'balancard', tags: ['évaluation de titres'] },
  {
    ...{ company: 'coteaux', categories: ['Droit public', 'Droit de l’environnement'] },
    tags: ['intérêt à agir', 'recours gracieux', 'plan local d’urbanisme'],
  },
  { company: 'mas_perche', categories: ['Droit rural', 'Successions'], tags: ['bail rural', 'indivision'] },
  { company: 'vauquelune', tags: ['confrère'] },
];

/** The label of the first stays as an equivalent of the second. */
const MERGED = [
  ['RC pro', 'responsabilité civile professionnelle', 'Abréviation courante dans les polices d’assurance.'],
  ['VEFA', 'vente en l’état futur d’achèvement', 'Le sigle et les mots désignent le même contrat.'],
] as const;

/** Members propose, the administrator decides. */
const PROPOSED_MERGES = [
  ['nantissement du fonds', 'nantissement', 'Nous ne distinguons pas les nantissements dans nos recherches.'],
  ['procédure de référé', 'référé', 'Deux Étiquettes pour la même procédure.'],
] as const;

/**
 * One path serves three modes: "rechercher" finds tags, "apercu" previews a merge and "fusionner"
 * carries it out. The first two go through read, and only the last is sent as a step.
 */
const MERGE = 'classement/etiquettes-fusionner';

/**
 * Turns a label into an id, or throws when no tag has exactly that label. Merges and proposals
 * therefore stop here rather than being sent with a missing id.
 */
async function tag_id({ read }: Known, label: string): Promise<string> {
  // Parsing checks the response and gives it a type whose mode tells which fields are present.
  const found = TagFusionResponse.parse(await read(MERGE, { mode: 'rechercher', texte: label }));
  // The exact comparison matters if a search returns several tags: looking for "nantissement" must
  // not pick "nantissement du fonds". Another mode gives false and no match gives undefined; the
  // next line refuses both.
  const tag = found.mode === 'rechercher' && found.etiquettes.find((candidate) => candidate.label === label);
  if (!tag) throw refuse('ETIQUETTE_INTROUVABLE', `L’Étiquette « ${label} » n’existe plus.`);
  return tag.id;
}

/**
 * Prepares a merge as a member would: find both tags, look at the preview, then confirm. The first
 * tag is the source and the second the target, so swapping the arguments would keep the other
 * label.
 */
async function merge_order(known: Known, from: string, into: string, motif: string) {
  const tags = { source_id: await tag_id(known, from), cible_id: await tag_id(known, into) };
  // The preview must be read just before the order, and with the same two ids, because the order
  // carries the fingerprint it returns.
  const seen = TagFusionResponse.parse(await known.read(MERGE, { mode: 'apercu', ...tags }));
  return { mode: 'fusionner', ...tags, motif, empreinte: seen.mode === 'apercu' ? seen.apercu.empreinte : '' };
}

/**
 * Aging and merging follow the classification because both work on tags that must already exist.
 * The merges run one after the other, each with its own fresh preview.
 */
export const TAG_STEPS: Step[] = [
  ...CLASSIFIED.map(
    ({ company, categories, tags }): Step => ({
      ...{ name: `${company} : ${tags.join(', ')}`, path: 'classement/remplacer' },
      // Lines without categories, such as "balancard", leave that field undefined; the tags are
      // given in full, since this call replaces them.
      body: ({ id_of }) => ({ noeud_id: id_of(company), categories, etiquettes: tags }),
    }),
  ),
  {
    name: 'Étiquettes oubliées',
    // Makes the forgotten tags look 40 days older than they are. Run before the tags exist, it
    // would update no row and raise no error. The shift is relative, so a second run would make it
    // 80 days.
    work: (tx) =>
      tx.run(`update etiquettes set created_at = created_at - interval '40 days' where label = any ($1)`, [FORGOTTEN]),
  },
  ...MERGED.map(
    ([from, into, reason]): Step => ({
      ...{ name: `${from} = ${into}`, path: MERGE },
      body: (known) => merge_order(known, from, into, reason),
    }),
  ),
];

/** A proposal lapses when its tags are used anew: these wait until no document is left to read. */
export const TAG_PROPOSAL_STEPS: Step[] = PROPOSED_MERGES.map(([from, into, justification]) => ({
  ...{ name: `${from} → ${into}`, path: 'classement/tag-merge-propose', author: 'hugo', needs_passages: true },
  // Both ids are looked up only once the waiting is over. Unlike a direct merge, a proposal sends
  // no preview fingerprint, just the two tags and Hugo's justification.
  body: async (known) => ({
    source_tag_id: await tag_id(known, from),
    target_tag_id: await tag_id(known, into),
    justification,
  }),
}));
