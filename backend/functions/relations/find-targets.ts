/*
 * Searches the firm's graph nodes by name and returns them with a short detail that tells
 * namesakes apart. The term is normalised once; one query then joins a name search for ordinary
 * records with a title search for documents. Each row's birth date, address and SIREN number are
 * condensed into the detail.
 */
import { RELATION_LABEL_MAX, type RelationTarget } from '#contract/directory/relation-reads.ts';
import { cut_text } from '#contract/kit/text-limits.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';

export type FoundTarget = RelationTarget & { designation: string };

/**
 * Records of these natures whose name holds or resembles the term, the closest first. Documents are found by the words
 * of their title. Without a term: the latest ones.
 */
export async function find_targets(
  tx: FirmTransaction,
  natures: readonly string[],
  term: string,
  limit: number,
): Promise<FoundTarget[]> {
  const looked_for = normalised_text(term);
  // Documents need every word in their title: "bail paris" becomes %bail% and %paris%, in any
  // order. They score 0, so they follow records with a higher resemblance. Without a term the
  // second branch takes the other natures too. Its `updated_at` order only decides which rows are
  // kept; the final order is by resemblance, then label. Each branch has its own limit, so the
  // outer one is needed as well.
  const targets = await tx.rows<Omit<FoundTarget, 'detail'> & Distinction>(
    `with nature as materialized (select id, code from types_entites where code = any ($1)),
     found as (
       select noeud_id as id, ressemblance from entites_par_nom(nullif($2, ''), $4, array(select id from nature where code <> 'document'))
       union all
       (select id, 0 from noeuds
        where type_id in (select id from nature where code = 'document' or $2 = '') and deleted_at is null
          and unaccent(lower(label)) like all ($3)
        order by updated_at desc, id limit $4)
     )
     select noeuds.id as noeud_id, nature.code as nature_code, label as designation, statut,
       payload->>'date_naissance' as born, payload->>'siren' as siren, left(payload->>'adresse_postale', 1000) as address
     from found join noeuds using (id) join nature on nature.id = type_id
     order by ressemblance desc, label, noeuds.id limit $4`,
    [natures, looked_for, looked_for.split(' ').map((word) => `%${word}%`), limit],
  );
  // The raw fields are taken out here, so that the address doesn't leave with the target.
  return targets.map(({ born, siren, address, ...target }) => ({
    ...target,
    designation: cut_text(target.designation, RELATION_LABEL_MAX),
    detail: distinction({ born, siren, address }),
  }));
}

type Distinction = { born: string | null; siren: string | null; address: string | null };

/**
 * Missing parts are dropped before joining: a birth date and a town give "1980-02-01 · Lyon", a
 * SIREN number alone stands without a separator, and nothing at all gives null.
 */
function distinction({ born, siren, address }: Distinction): string | null {
  const parts = [born, town_of(address ?? ''), siren && `SIREN ${siren}`].filter(Boolean);
  return parts.length > 0 ? parts.join(' · ') : null;
}

/** The words after a French postcode; of another address its last line. */
function town_of(address: string): string {
  // "69001 Lyon 3e" gives "Lyon", since the capture stops at a digit, a comma or a line end.
  // Without a match the default applies.
  const [, town = address.trim().split('\n').at(-1) ?? ''] = /\b\d{5} ([^\d\n,]+)/.exec(address) ?? [];
  return town.trim();
}
