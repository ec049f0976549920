/*
 * Fills a firm with many rows by a few SQL statements instead of one call per row. One function
 * writes a directory of entities and relations, the other writes documents with their themes,
 * categories and tags. Both compute their links from running numbers, so the same sizes give the
 * same links each time. They work inside the caller's transaction and take the firm from it.
 */
import type { FirmTransaction } from '#backend/database/transaction.ts';

export const ENTITIES = 20_000;
export const RELATIONS = 100_000;

/** Half persons and half companies; each entity has five relations, to either kind. */
export async function write_large_directory(tx: FirmTransaction): Promise<void> {
  // The nodes are materialized so that entities and relations see the same random identifiers.
  // Names come from a hash whose digits are turned into letters. With 100,000 relations for 20,000
  // entities there are five steps: entity 3 points to 1034 at step 1, then 1013 further each time,
  // wrapping round at the end.
  await tx.run(
    `with node as materialized (
       select n, gen_random_uuid() as id, initcap(substr(translate(md5(n::text), '0123456789', 'éiolumnprs'), 1, 9)) as name
       from generate_series(0, $1 - 1) as n
     ), written as (
       insert into noeuds (id, company_id, type_id, label, label_norm)
       select node.id, auth.company(), type.id, 'Maison ' || name, lower(name)
       from node join types_entites as type on type.company_id is null
         and type.code = case n % 2 when 0 then 'personne_physique' else 'personne_morale' end
     )
     insert into relations (company_id, type_id, source_id, target_id, status, provenance)
     select auth.company(), (select id from types_relations where code = 'mentions'), source.id, target.id,
       'approved', 'manuelle'
     from node as source cross join generate_series(1, $2 / $1) as step
     join node as target on target.n = (source.n * 7 + step * 1013) % $1`,
    [ENTITIES, RELATIONS],
  );
}

/** Each document has two of 60 categories, three of 2,000 tags and three of 500 themes; one in 50 is in the trash. */
export async function write_classified_documents(tx: FirmTransaction, count: number): Promise<void> {
  // The title is the running number, from which the next statement computes its links. Document 7
  // gets themes 8, 16 and 24; document 50 is in the trash.
  await tx.run(
    `insert into documents (company_id, title, status, themes, deleted_at)
     select auth.company(), n::text, 'processed',
       array(select 'Thème ' || (n * step + step) % 500 from generate_series(1, 3) as step),
       case when n % 50 = 0 then now() end
     from generate_series(1, $1) as n`,
    [count],
  );
  // Runs second, as it reads the documents just written. The new categories and tags are taken
  // from “returning”, since a statement doesn't see its own inserts in the tables. Document 7 gets
  // categories 14 and 21, and tags 318, 629 and 940.
  await tx.run(
    `with category as (
       insert into taxonomie_categories (company_id, label)
       select auth.company(), 'Catégorie ' || n from generate_series(0, 59) as n returning id, label
     ), tag as (
       insert into etiquettes (company_id, label, label_norm, forme)
       select auth.company(), 'Étiquette ' || n, n, n from generate_series(0, 1999) as n returning id, label
     ), categorised as (
       insert into classement_categories (company_id, noeud_id, categorie_id, libelle, provenance)
       select auth.company(), documents.id, category.id, label, 'manuelle'
       from documents cross join generate_series(1, 2) as step
       join category on label = 'Catégorie ' || (title::integer + step * 7) % 60
     )
     insert into classement_etiquettes (company_id, noeud_id, etiquette_id, libelle, provenance)
     select auth.company(), documents.id, tag.id, label, 'manuelle'
     from documents cross join generate_series(1, 3) as step
     join tag on label = 'Étiquette ' || (title::integer + step * 311) % 2000`,
  );
}
