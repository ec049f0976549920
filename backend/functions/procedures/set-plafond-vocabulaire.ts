/*
 * Stores the firm's own cap for a vocabulary of a table. The declared cap comes first, since it
 * proves that the pair can be capped and supplies the upper bound; then the current value is read
 * and compared with what the caller meant to replace. Only after these checks is the row inserted
 * or updated.
 */
import { SET_VOCABULARY_CAP_PROCEDURE } from '#contract/classification/procedures.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { find_declared_cap, read_cap } from '../../processing/classification/caps.ts';

/** Lowering the cap removes no value that records already have. */
export const set_plafond_vocabulaire = define_operation({
  ...SET_VOCABULARY_CAP_PROCEDURE,
  rights: 'admin',
  action: 'set_plafond_vocabulaire',
}).run(async ({ request: { p_table, p_vocabulaire, p_valeur }, identity, headers, tx }) => {
  const declared = await find_declared_cap(tx, p_table, p_vocabulaire);
  if (!declared) throw refuse('22023', 'PLAFOND_NON_DECLARE : aucun plafond n’est déclaré pour cette table.');
  // Both bounds are allowed: with a maximum of 50, the values 1 and 50 pass, while 0, 51 and 2.5
  // are refused.
  if (!Number.isInteger(p_valeur) || p_valeur < 1 || p_valeur > declared.plafond_max) {
    throw refuse(
      '22023',
      `PLAFOND_HORS_BORNES : la valeur doit être un nombre entier entre 1 et ${declared.plafond_max}.`,
    );
  }
  const stored = await read_cap(tx, p_table, p_vocabulaire, declared);
  await check_replaced_members(headers, { p_valeur: stored }, { p_valeur });
  // The table code is stored in lower case, so two spellings of it that differ only in case reach
  // the same row. `p_vocabulaire` is stored as given.
  await tx.run(
    `insert into classement_plafonds (company_id, table_code, vocabulaire, valeur) values ($1, $2, $3, $4)
     on conflict (company_id, table_code, vocabulaire) do update set valeur = excluded.valeur`,
    [identity.company_id, p_table.toLowerCase(), p_vocabulaire, p_valeur],
  );
  return p_valeur;
});
