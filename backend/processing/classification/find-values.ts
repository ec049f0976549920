import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import type { VocabularyValue } from './vocabularies.ts';

/** Whether a person typed the labels. What a process or an assistant proposes is fitted to the tags that there are. */
export type Author = 'personne' | 'automate';

/** As labels are compared: without case and repeated white space. */
export const label_key = (label: string) => label.replace(/\s+/g, ' ').trim().toLowerCase();

/** Each label once, in the order given. */
export function distinct_labels(labels: readonly string[]): string[] {
  const keys = labels.map(label_key);
  return labels.filter((_, index) => keys[index] !== '' && keys.indexOf(keys[index] ?? '') === index);
}

/** The firm's categories of these labels; one that isn't there is refused. */
export async function find_categories(tx: FirmTransaction, labels: readonly string[]): Promise<VocabularyValue[]> {
  if (labels.length === 0) return [];
  const found = await tx.rows<VocabularyValue>(
    'select id, label from taxonomie_categories where lower(label) = any ($1)',
    [labels.map((label) => label.toLowerCase())],
  );
  const by_label = new Map(found.map((category) => [category.label.toLowerCase(), category]));
  return labels.map((label) => {
    const category = by_label.get(label.toLowerCase());
    if (category) return category;
    throw refuse('refus_metier', `La catégorie « ${label} » n’appartient pas aux Catégories de votre cabinet.`);
  });
}

/**
 * The tags of these labels; new ones are created. A label that was merged into another tag, or approved as its alias,
 * gives that tag. An automatic one also gives the only tag that differs from it in form: "loyers" for "loyer".
 */
export async function find_or_create_tags(
  tx: FirmTransaction,
  labels: readonly string[],
  author: Author,
): Promise<VocabularyValue[]> {
  if (labels.length === 0) return [];
  const wanted = labels.map((label) => ({ label, label_norm: label_key(label) }));
  const tags = await tx.rows<VocabularyValue>(
    `with wanted as materialized (
       select label, label_norm, forme_etiquette(label) as forme, place
       from rows from (jsonb_to_recordset($1) as (label text, label_norm text)) with ordinality
         as wanted (label, label_norm, place)
     ),
     known as materialized (
       select wanted.*, coalesce(
         (select id from etiquettes where label_norm = wanted.label_norm),
         (select etiquette_id from etiquettes_equivalences
          where alias_norm = wanted.label_norm and statut = 'approuvee'),
         (select cible_id from etiquettes_fusions join etiquettes on etiquettes.id = cible_id
          where lower(source_label) = wanted.label_norm and equivalence_resultat = 'forme_identique'
          order by etiquettes_fusions.created_at desc limit 1),
         case when $3 then
           (select min(id::text)::uuid from etiquettes where forme = wanted.forme having count(*) = 1)
         end
       ) as id
       from wanted
     ),
     created as (
       insert into etiquettes (company_id, label, label_norm, forme, origine)
       select $2, label, label_norm, forme, case when $3 then 'automatique' else 'manuelle' end
       from known where id is null
       returning id, label, label_norm
     )
     select coalesce(etiquettes.id, created.id) as id, coalesce(etiquettes.label, created.label) as label
     from known left join etiquettes on etiquettes.id = known.id
     left join created on created.label_norm = known.label_norm
     order by place`,
    [wanted, tx.identity.company_id, author === 'automate'],
  );
  return [...new Map(tags.map((tag) => [tag.id, tag])).values()];
}
