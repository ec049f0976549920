/*
 * Describes the courts of the demonstration and turns them into steps, followed by steps that add
 * former names to three of them. A former name is attached to the id of its court, so the order of
 * the exported list matters.
 */
import { type Attributes, entity_steps } from './entities.ts';
import type { Step } from './step.ts';

/**
 * `satisfies` checks the entries but keeps their exact keys, so a misspelt court in FORMER_NAMES
 * does not compile.
 */
export const COURTS = {
  tj_lyon: {
    ...{ denomination: 'Tribunal judiciaire de Lyon', type_juridiction: 'tribunal_judiciaire', ressort: 'Lyon' },
    acronym: ['TJ Lyon'],
  },
  tj_bourg: {
    ...{ denomination: 'Tribunal judiciaire de Bourg-en-Bresse', type_juridiction: 'tribunal_judiciaire' },
    ...{ ressort: 'Ain', acronym: ['TJ Bourg'] },
  },
  cph_lyon: {
    ...{ denomination: 'Conseil de prud’hommes de Lyon', type_juridiction: 'conseil_de_prudhommes', ressort: 'Lyon' },
    acronym: ['CPH Lyon'],
  },
  tae_lyon: {
    ...{ denomination: 'Tribunal des activités économiques de Lyon', ressort: 'Lyon', acronym: ['TAE Lyon'] },
    type_juridiction: 'tribunal_activites_economiques',
  },
  ta_lyon: {
    ...{ denomination: 'Tribunal administratif de Lyon', type_juridiction: 'tribunal_administratif' },
    ...{ ressort: 'Ain, Ardèche, Loire, Rhône et métropole de Lyon', acronym: ['TA Lyon'] },
  },
  ca_lyon: {
    ...{ denomination: 'Cour d’appel de Lyon', type_juridiction: 'cour_appel', ressort: 'Ain, Loire et Rhône' },
    acronym: ['CA Lyon'],
  },
} satisfies Record<string, Attributes>;

/** Names under which older judgments know these courts, with their last day. */
const FORMER_NAMES: [court: keyof typeof COURTS, name: string, valid_to: string][] = [
  ['tj_lyon', 'Tribunal de grande instance de Lyon', '2019-12-31'],
  ['tj_bourg', 'Tribunal de grande instance de Bourg-en-Bresse', '2019-12-31'],
  ['tae_lyon', 'Tribunal de commerce de Lyon', '2024-12-31'],
];

/**
 * The courts come first, because `id_of` below can only find a court whose own step is done.
 */
export const COURT_STEPS: Step[] = [
  ...entity_steps('juridiction', Object.entries(COURTS)),
  ...FORMER_NAMES.map(
    ([court, variant, valid_to]): Step => ({
      ...{ name: variant, path: 'entites/name-variant-manage', made: 'id' },
      // A function, since the court has no id yet when this module loads. Only the last day is
      // given, for example 2019-12-31 for `tj_lyon`.
      body: ({ id_of }) => ({
        ...{ action: 'add', node_id: id_of(court), variant_id: null, variant, kind: 'former' },
        ...{ language: 'fr', script: null, valid_from: null, valid_to },
      }),
    }),
  ),
];
