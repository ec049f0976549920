import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import type { FirmTransaction } from '../../database/transaction.ts';

/**
 * `wording` is the label itself, or an approved alias of it; `uses` counts the documents that bear it. The description of a
 * category is the firm's instruction to the model.
 */
export type Label = {
  kind: ClassificationKind;
  label: string;
  wording: string;
  uses: number;
  description?: string | null;
};

export const read_labels = (tx: FirmTransaction) =>
  tx.rows<Label>(
    `with tag as (
       select id, label, coalesce(documents, 0) as uses
       from etiquettes left join facettes on dimension = 'tag' and valeur = label
     )
     select 'categories' as kind, label, label as wording, 0 as uses, description from taxonomie_categories
     union all select 'etiquettes', label, label, uses, null from tag
     union all select 'etiquettes', label, alias, uses, null from etiquettes_equivalences
       join tag on tag.id = etiquette_id where statut = 'approuvee'`,
  );
