import { is_visible } from '#contract/kit/text-limits.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import type { VocabularyValue } from './vocabularies.ts';

/** Whether a person typed the labels. Labels from a process or an assistant are matched to existing tags. */
export type Author = 'personne' | 'automate';

export const same_label = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

/** Each label once, without repeated white space. */
export function distinct_labels(labels: readonly string[]): string[] {
  const tidy = labels.map((label) => label.replace(/\s+/g, ' ').trim()).filter(Boolean);
  return tidy.filter((label, index) => tidy.findIndex((other) => same_label(other, label)) === index);
}

/** The firm's categories with these labels. Throws a refusal if one is missing. */
export async function find_categories(tx: FirmTransaction, labels: readonly string[]): Promise<VocabularyValue[]> {
  if (labels.length === 0) return [];
  const found = await tx.rows<VocabularyValue>(
    'select id, label from taxonomie_categories where lower(label) = any ($1)',
    [labels.map((label) => label.toLowerCase())],
  );
  return labels.map((label) => {
    const category = found.find((candidate) => same_label(candidate.label, label));
    if (category) return category;
    throw refuse('refus_metier', `La catégorie « ${label} » n’appartient pas aux Catégories de votre cabinet.`);
  });
}

/**
 * SQL: a tag's form without the articles, "de" and "à" before other words: "exécution d’un jugement" and "exécution du
 * jugement" share it, "lot A" and "lot" do not.
 */
const main_words = (forme: string) =>
  `regexp_replace(${forme}, '\\m(d|des?|du|l|l[ae]s?|une?|aux?|a) +(?=[a-z0-9])', '', 'g')`;

/**
 * The tags of these labels; new ones are created, unless nobody could see them. A label that was merged into another
 * tag, or approved as its alias, gives that tag. Labels that no person typed are also compared by their form: "loyers"
 * gives the tag "loyer", or the only one that has it as an alias, and two such labels make one new tag. Small words make
 * no other tag either.
 */
export async function find_or_create_tags(
  tx: FirmTransaction,
  labels: readonly string[],
  author: Author,
): Promise<VocabularyValue[]> {
  if (labels.length === 0) return [];
  const tags = await tx.rows<VocabularyValue>(
    `with wanted as materialized (
       select label, lower(label) as label_norm, forme_etiquette(label) as forme, place,
         case when $3 then ${main_words('forme_etiquette(label)')} else lower(label) end as cle
       from unnest($1::text[]) with ordinality as wanted (label, place)
     ),
     known as materialized (
       select wanted.*, coalesce(
         (select id from etiquettes where label_norm = wanted.label_norm),
         (select etiquette_id from etiquettes_equivalences
          where alias_norm = wanted.label_norm and statut = 'approuvee'),
         (select cible_id from etiquettes_fusions join etiquettes on etiquettes.id = cible_id
          where lower(source_label) = wanted.label_norm and equivalence_resultat = 'forme_identique'
          order by etiquettes_fusions.created_at desc limit 1),
         case when $3 then coalesce(
           (select min(id::text)::uuid from etiquettes where forme = wanted.forme having count(*) = 1),
           (select min(etiquette_id::text)::uuid from etiquettes_equivalences
            where statut = 'approuvee' and forme_etiquette(alias) = wanted.forme having count(distinct etiquette_id) = 1),
           (select min(id::text)::uuid from etiquettes where ${main_words('forme')} = wanted.cle having count(*) = 1)
         ) end
       ) as id
       from wanted
     ),
     created as (
       insert into etiquettes (company_id, label, label_norm, forme, origine)
       select distinct on (cle) $2, label, label_norm, forme, case when $3 then 'automatique' else 'manuelle' end
       from known where id is null and label = any ($4) order by cle, place
       returning id, label, case when $3 then ${main_words('forme')} else label_norm end as cle
     )
     select coalesce(etiquettes.id, created.id) as id, coalesce(etiquettes.label, created.label) as label
     from known left join etiquettes on etiquettes.id = known.id
     left join created using (cle)
     where coalesce(known.id, created.id) is not null
     order by place`,
    [labels, tx.identity.company_id, author === 'automate', labels.filter(is_visible)],
  );
  return [...new Map(tags.map((tag) => [tag.id, tag])).values()];
}
