/*
 * Lists the relation types that an entity of a given nature can take part in, with the natures at
 * the other end and the categories the types belong to. The nature's code is resolved to an id
 * first, then one query gathers the types from both directions. The categories found there are
 * loaded with their labels in a second step, and each type gets its label by category id.
 */
import { RELATION_APPLICABILITY_CALL, type RelationApplicableType } from '#contract/directory/relation-reads.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { read_concept_labels } from '../../database/vocabulary/concept-labels.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

/**
 * Category labels are requested in this language only.
 */
const LANGUAGE = 'fr';

type Category = { id: string; categorie_code: string; categorie_description: string | null };
/**
 * `categorie_id` serves to find the label and is removed before the response.
 */
type TypeRow = Omit<RelationApplicableType, 'categorie_label'> & { categorie_id: string | null };

/** Which relation types an entity of this nature can have, seen from it. */
export const applicability = define_operation({
  ...RELATION_APPLICABILITY_CALL,
  rights: 'member',
  action: 'relations.applicabilite',
}).run(async ({ request: { nature_source, sens }, tx }) => {
  // An unknown code is refused here; otherwise it would look like a nature without any relation
  // types.
  const nature = await tx.row<{ id: string }>('select id from types_entites where code = $1', [nature_source]);
  if (!nature) throw refuse('nature_inconnue', `La nature « ${nature_source} » n’existe pas dans votre cabinet.`);
  // The inner union looks at each declared pair from the given nature's side: as source it is
  // 'sortant', as target 'entrant'. With `sens` 'entrant' the first half yields nothing, with
  // 'sortant' the second. A type that allows the nature at both ends gives two rows, 'sortant'
  // first. The left join keeps types without a category, which sort last.
  const types = await tx.rows<TypeRow>(
    `select type.code as type_code, sens, label_forward, label_reverse, type.description as type_description,
       categorie_id, categorie.code as categorie_code,
       array_agg(distinct autre.code order by autre.code) as natures_cibles,
       case when type.company_id is null then 'systeme' else 'cabinet' end as origine
     from (
       select type_id, nature_cible_id as autre_id, 'sortant' as sens from applicabilite_relations
       where nature_source_id = $1 and $2 <> 'entrant'
       union all
       select type_id, nature_source_id, 'entrant' from applicabilite_relations
       where nature_cible_id = $1 and $2 <> 'sortant'
     ) as lien
     join types_relations as type on type.id = type_id
     join types_entites as autre on autre.id = autre_id
     left join categories_relations as categorie on categorie.id = categorie_id
     group by type.id, sens, categorie.id
     order by categorie.code, label_forward, type.code, sens desc`,
    [nature.id, sens],
  );
  const categories = await read_categories(tx, types);
  return {
    types: types.map(({ categorie_id, ...type }) => ({
      ...type,
      categorie_label: categories.find(({ id }) => id === categorie_id)?.categorie_label ?? null,
    })),
    categories,
  };
});

async function read_categories(tx: FirmTransaction, types: readonly TypeRow[]) {
  // The set may contain null, from types without a category; `any` never matches it, so no
  // category is read for them.
  const ids = [...new Set(types.map(({ categorie_id }) => categorie_id))];
  const categories = await tx.rows<Category>(
    `select id, code as categorie_code, description as categorie_description from categories_relations
     where id = any ($1) order by code`,
    [ids],
  );
  const queries = categories.map(({ id }) => ({ kind: 'relation_category', source_id: id, system: null }));
  const labels = await read_concept_labels(tx, queries, LANGUAGE);
  // Labels are paired with categories by position, so `queries` must keep the order of
  // `categories`.
  return categories.map((category, index) => ({ ...category, categorie_label: labels[index]?.label ?? null }));
}
