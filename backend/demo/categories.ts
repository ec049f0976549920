import { TaxonomyCatalogResponse } from '#contract/classification/categories.ts';
import { refuse } from '../http/refusals.ts';
import type { Known, Step } from './step.ts';

/** What the firm adds below the categories that every firm has. */
const SUBCATEGORIES = [
  ['Baux commerciaux', 'Droit immobilier', 'Conclusion, renouvellement et fin des baux de commerces et de bureaux.'],
  ['Construction', 'Droit immobilier', 'Désordres, garanties et assurances des bâtiments.'],
  ['Successions', 'Droit de la famille, des personnes et de leur patrimoine', 'Partages, testaments et donations.'],
  ['Licenciements', 'Droit du travail', 'Ruptures du contrat à l’initiative de l’employeur.'],
  ['Entreprises en difficulté', 'Droit commercial, des affaires et de la concurrence', 'Prévention et procédures.'],
] as const;

async function category_id({ read }: Known, label: string): Promise<string> {
  const catalog = await read('classement/taxonomy-catalog', { projection: 'categories', offset: 0 });
  const category = TaxonomyCatalogResponse.parse(catalog).find((row) => 'label' in row && row.label === label);
  if (!category) throw refuse('not_found', `La catégorie « ${label} » n’existe plus.`);
  return category.id;
}

export const CATEGORY_STEPS: Step[] = SUBCATEGORIES.flatMap(([label, parent, description]) => [
  {
    ...{ name: label, path: 'classement/create-category', made: 'id' },
    body: () => ({ label, description }),
  },
  {
    ...{ name: `${label} < ${parent}`, path: 'classement/attach-category-relation' },
    body: async (known) => ({ parent_id: await category_id(known, parent), child_id: known.id_of(label) }),
  },
]);
