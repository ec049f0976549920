import { z } from 'zod';
import { closed } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { define_operation } from '../../http/operation.ts';

/** Any name is taken: a key may outlive the provider's place in the registry. */
export const delete_tenant_provider_credential = define_operation({
  path: 'delete_tenant_provider_credential',
  request: closed({ p_provider: text({ min: 1, max: 200 }) }),
  response: z.boolean(),
  rights: 'admin',
  action: 'delete_tenant_provider_credential',
}).run(async ({ request, tx }) => {
  return (await tx.run('delete from tenant_provider_credentials where provider = $1', [request.p_provider])) > 0;
});

export const set_cle_plateforme_ia = define_operation({
  path: 'set_cle_plateforme_ia',
  request: closed({ p_active: z.boolean() }),
  response: z.boolean(),
  rights: 'admin',
  action: 'set_cle_plateforme_ia',
}).run(async ({ request, tx }) => {
  await tx.run('update company_settings set cle_plateforme_ia_active = $1', [request.p_active]);
  return request.p_active;
});
