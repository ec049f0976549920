import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire, inserer } from '../../database/write.ts';
import { find_declared_cap, read_cap } from './caps.ts';
import { find_or_create_tags, same_label } from './find-values.ts';
import { IS_PROTECTED, VOCABULARIES, type VocabularyValue } from './vocabularies.ts';

type Known = { id: string; value_id: string; is_refused: boolean; is_from_run: boolean };

export type Proposed = { retained: number; is_capped: boolean };

/**
 * Replaces what earlier runs proposed for a document by these labels, the best first, up to the cap. Values that were
 * entered, approved or sent with the deposit stay, and refused ones are not proposed again. When no label can be kept,
 * nothing changes.
 */
export async function propose_values(
  tx: FirmTransaction,
  document_id: string,
  kind: ClassificationKind,
  labels: readonly string[],
  provenance: 'extraite' | 'inferee',
): Promise<Proposed> {
  const declared = labels.length > 0 && (await find_declared_cap(tx, 'documents', kind));
  if (!declared) return { retained: 0, is_capped: false };
  const { assignments, value_id } = VOCABULARIES[kind];
  const known = await tx.rows<Known>(
    `select id, ${value_id} as value_id, recu_id is not null as is_refused,
       run_id is not null and not ${IS_PROTECTED} as is_from_run
     from ${assignments} where noeud_id = $1`,
    [document_id],
  );
  const replaceable = known.filter(({ is_refused, is_from_run }) => !is_refused && is_from_run);
  const settled = known.filter((assignment) => !replaceable.includes(assignment));
  const slots_left =
    (await read_cap(tx, 'documents', kind, declared)) - settled.filter((row) => !row.is_refused).length;

  // One label at a time, so that no tag is created beyond the document's cap.
  const retained = new Map<string, VocabularyValue>();
  for (const label of labels) {
    if (retained.size >= slots_left) break;
    const value = await find_value(tx, kind, label);
    if (value && !settled.some((row) => row.value_id === value.id)) retained.set(value.id, value);
  }
  if (retained.size === 0) return { retained: 0, is_capped: slots_left <= 0 };

  const dropped = replaceable.filter((row) => !retained.has(row.value_id)).map(({ id }) => id);
  if (dropped.length > 0) await tx.run(`delete from ${assignments} where id = any ($1)`, [dropped]);
  for (const { id, label } of retained.values()) {
    if (replaceable.some((row) => row.value_id === id)) continue;
    const { run_id } = tx.identity;
    await inserer(tx, assignments, { noeud_id: document_id, [value_id]: id, libelle: label, provenance, run_id });
  }
  return { retained: retained.size, is_capped: false };
}

/** A category that was renamed since it was assigned, by whomever, shows under its present label. */
export async function use_present_labels(tx: FirmTransaction, document_id: string): Promise<void> {
  const renamed = await tx.rows<{ id: string; label: string }>(
    `select classement_categories.id, label
     from classement_categories join taxonomie_categories as category on category.id = categorie_id
     where noeud_id = $1 and libelle <> label`,
    [document_id],
  );
  for (const { id, label } of renamed) await ecrire(tx, 'classement_categories', id, { libelle: label });
}

/** A tag is created if need be; a category never is. */
async function find_value(tx: FirmTransaction, kind: ClassificationKind, label: string) {
  if (kind === 'etiquettes') return (await find_or_create_tags(tx, [label], 'automate'))[0];
  const categories = await tx.rows<VocabularyValue>('select id, label from taxonomie_categories');
  return categories.find((category) => same_label(category.label, label));
}

type AliasProposal = {
  alias: string;
  tag: string;
  justification: string;
  document_id: string;
  version?: string | null;
};

/** Submits an alias of an existing tag to the administrators, unless it is a tag itself or was ever submitted. */
export async function propose_alias(tx: FirmTransaction, proposal: AliasProposal): Promise<void> {
  const { alias, tag, justification, document_id, version } = proposal;
  await tx.run(
    `insert into etiquettes_equivalences
       (company_id, etiquette_id, alias, alias_norm, justification, origine, document_id, run_id, process_version)
     select company_id, id, $1, lower($1), $3, 'ia', $4, $5, $6 from etiquettes
     where label_norm = lower($2)
       and not exists (select from etiquettes where forme = forme_etiquette($1))
       and not exists (select from etiquettes_equivalences where alias_norm = lower($1))`,
    [alias, tag, justification, document_id, tx.identity.run_id, version],
  );
}
