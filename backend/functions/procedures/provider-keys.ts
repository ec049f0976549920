/*
 * Lets an administrator delete a provider's key and switch the platform's own AI key on or off.
 * The switch is split into two operations on the same contract, because allowing it demands a
 * recent sign-in and refusing it does not. Both end in `switch_platform_key`, which writes the
 * flag.
 */
import { PROVIDER_CREDENTIAL_DELETE_PROCEDURE, SET_PLATFORM_KEY_PROCEDURE } from '#contract/ai/provider-credentials.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';

/** Accepts any provider name: a key may remain after its provider has left the registry. */
export const delete_tenant_provider_credential = define_operation({
  ...PROVIDER_CREDENTIAL_DELETE_PROCEDURE,
  rights: 'admin',
  action: 'delete_tenant_provider_credential',
}).run(async ({ request, tx }) => {
  // True if a key was deleted, false if there was none: deleting twice is not an error.
  return (await tx.run('delete from tenant_provider_credentials where provider = $1', [request.p_provider])) > 0;
});

async function switch_platform_key(tx: FirmTransaction, is_active: boolean): Promise<boolean> {
  // There is no `where` clause, so the statement counts on the transaction to expose only the
  // firm's own settings row.
  await tx.run('update company_settings set cle_plateforme_ia_active = $1', [is_active]);
  return is_active;
}

/** The platform's providers then receive the firm's texts. */
export const allow_platform_key = define_operation({
  ...SET_PLATFORM_KEY_PROCEDURE,
  // Strict comparison: a missing `p_active` or the string "true" does not select this operation.
  when: (body) => 'p_active' in body && body.p_active === true,
  rights: 'admin',
  action: 'set_cle_plateforme_ia',
  recent_sign_in: true,
}).run(({ tx }) => switch_platform_key(tx, true));

export const refuse_platform_key = define_operation({
  ...SET_PLATFORM_KEY_PROCEDURE,
  rights: 'admin',
  action: 'set_cle_plateforme_ia',
}).run(({ tx }) => switch_platform_key(tx, false));
