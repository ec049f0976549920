/*
 * Answers three kinds of question about entity attributes, chosen by the request's `mode`: the
 * lines of a nature's profile, the codes of sensitive attributes, or the ids behind given codes.
 * Each branch runs one query in the firm's transaction and repeats `mode` in its answer, which
 * lets the caller tell the shapes apart.
 */
import { ATTRIBUTE_PROFILE_CALL, type AttributeProfileLine } from '#contract/directory/attribute-profile.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';

/** Excludes the columns of the firm's own tables, whose codes may clash with those of entities. */
const OF_ENTITIES = `stockage <> 'ligne'`;

export const attribute_profile = define_operation({
  ...ATTRIBUTE_PROFILE_CALL,
  rights: 'member',
  action: 'v_profil_attributs',
}).run(async ({ request, tx }) => {
  const { mode } = request;
  switch (mode) {
    case 'profile':
      return { mode, lignes: await read_lines(tx, request.nature_code, request.packs) };
    case 'sensitive_codes': {
      const rows = await tx.rows<{ code: string }>(
        `select distinct code from types_attributs where sensible and ${OF_ENTITIES} order by code limit 1000`,
      );
      return { mode, codes: rows.map(({ code }) => code) };
    }
    // A code can have more than one row, so each line carries its `company_id`. A code that
    // matches nothing gets no line: the answer cannot be paired with `codes` by position.
    case 'attribute_ids': {
      const lignes = await tx.rows<{ id: string; code: string; company_id: string | null }>(
        `select id, code, company_id from types_attributs where code = any ($1) and ${OF_ENTITIES} order by code`,
        [request.codes],
      );
      return { mode, lignes };
    }
  }
});

/**
 * The left joins keep attributes that have no list or no condition, with null in those columns.
 * Sorting by code after `ordre` gives attributes of equal rank a stable order.
 */
const read_lines = (tx: FirmTransaction, nature: string, packs: string[]) =>
  tx.rows<AttributeProfileLine>(
    `select attribut.code as attribut_code, attribut.label, attribut.type_champ, attribut.stockage,
       liste.code as referentiel, obligatoire, ordre, pack, profil.company_id, attribut.sensible, origine,
       attribut.cardinalite, condition.code as condition_attribut_code,
       condition_valeur
     from profils_attributs as profil
     join types_attributs as attribut on attribut.id = attribut_id
     join types_entites as nature on nature.id = nature_id
     left join lists_referentiels as liste on liste.id = attribut.referentiel_id
     left join types_attributs as condition on condition.id = condition_attribut_id
     where nature.code = $1 and pack = any ($2)
     order by ordre, attribut.code limit 1000`,
    [nature, packs],
  );
