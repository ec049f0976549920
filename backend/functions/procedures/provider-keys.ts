import { PROVIDER_CREDENTIAL_DELETE_PROCEDURE, SET_PLATFORM_KEY_PROCEDURE } from '#contract/ai/provider-credentials.ts';
import { define_operation } from '../../http/operation.ts';

/** Accepts any provider name: a key may remain after its provider has left the registry. */
export const delete_tenant_provider_credential = define_operation({
  ...PROVIDER_CREDENTIAL_DELETE_PROCEDURE,
  rights: 'admin',
  action: 'delete_tenant_provider_credential',
}).run(async ({ request, tx }) => {
  return (await tx.run('delete from tenant_provider_credentials where provider = $1', [request.p_provider])) > 0;
});

export const set_cle_plateforme_ia = define_operation({
  ...SET_PLATFORM_KEY_PROCEDURE,
  rights: 'admin',
  action: 'set_cle_plateforme_ia',
}).run(async ({ request, tx }) => {
  await tx.run('update company_settings set cle_plateforme_ia_active = $1', [request.p_active]);
  return request.p_active;
});
