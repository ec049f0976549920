/*
 * Lists the courtesy titles in use, checking each stored row against the contract's schema. A row
 * that fails is left out and counted in `rejetees`, so one bad title does not make the whole list
 * unavailable.
 */
import { CIVILITIES_CALL, CIVILITIES_MAX, Civility } from '#contract/directory/entity-records.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';

/** The courtesy titles that a person can have. A firm may have added some that are no use in a letter. */
export const civilities = define_operation({
  ...CIVILITIES_CALL,
  rights: 'member',
  action: 'entites.civilites',
}).run(async ({ tx }) => {
  const stored = await read_civilities(tx);
  // A failed parse has no `data`; the empty array that replaces it vanishes in `flatMap`.
  const valeurs = stored.flatMap((row) => Civility.safeParse(row).data ?? []);
  return {
    valeurs: valeurs.slice(0, CIVILITIES_MAX),
    nb: valeurs.length,
    tronque: valeurs.length > CIVILITIES_MAX,
    rejetees: stored.length - valeurs.length,
  };
});

/**
 * Only active titles are read. A row without a `company_id` belongs to the platform and is
 * reported as 'systeme', the others as 'cabinet'.
 */
export const read_civilities = (tx: FirmTransaction) =>
  tx.rows<Civility>(
    `select valeur.code, valeur.label, valeur.description, coalesce(pack, 'universel') as pack, ordre,
       metadata ->> 'titre_court' as titre_court, metadata ->> 'forme_citation' as forme_citation,
       metadata ->> 'element_appel' as element_appel,
       case when valeur.company_id is null then 'systeme' else 'cabinet' end as origine
     from lists_valeurs as valeur join lists_referentiels as liste on liste.id = referentiel_id
     where liste.code = 'civilites' and actif order by ordre, valeur.code`,
  );
