/*
 * Updates only the columns of the firm's profile that the request names, then returns the whole
 * profile. The stored row is read first, so that the values being replaced can be checked before
 * the update is built from the fields sent.
 */
import { type FirmProfile, SET_FIRM_PROFILE_PROCEDURE } from '#contract/firm/firm-profile.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';

/** Columns that are cleared to an empty list instead of null. */
const NEVER_NULL = { identifiants: [] };

export const set_profil_cabinet = define_operation({
  ...SET_FIRM_PROFILE_PROCEDURE,
  rights: 'admin',
  action: 'set_profil_cabinet',
}).run(async ({ request, identity, headers, tx }) => {
  const stored = await tx.one<Record<string, unknown>>('select * from company_settings');
  await check_replaced_members(headers, stored, request.p_champs);
  // Undefined means "leave as it is" and is dropped; null stays, because it clears the column.
  const fields = Object.entries(request.p_champs).filter(([, value]) => value !== undefined);
  if (fields.length > 0) {
    // `$1` is the company id, so fields start at `$2`: two fields a and b give `a = $2, b = $3`.
    // The names become SQL text, so the contract must admit only known columns as keys of
    // `p_champs`.
    const assignments = fields.map(([name], index) => `${name} = $${index + 2}`);
    // Null becomes an empty list for `identifiants` and stays null elsewhere. `??` lets false, 0
    // and empty text through unchanged.
    const values = fields.map(([name, value]) => value ?? Reflect.get(NEVER_NULL, name) ?? null);
    await tx.run(`update company_settings set ${assignments.join(', ')} where company_id = $1`, [
      identity.company_id,
      ...values,
    ]);
  }
  return read_profile(tx);
});

/**
 * The two lists are selected again after `*` under the same names, and the result relies on the
 * later column replacing the earlier one, so that null reads as an empty list.
 */
async function read_profile(tx: FirmTransaction): Promise<FirmProfile> {
  return tx.one<FirmProfile>(
    `select *, coalesce(langues_travail, '{}') as langues_travail,
       coalesce(domaines_specialite, '{}') as domaines_specialite
     from company_settings`,
  );
}
