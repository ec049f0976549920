import { z } from 'zod';
import { closed } from '#contract/kit/object-modes.ts';
import { define_operation } from '../../http/operation.ts';

/** From which resemblance on a new document is held to be one that is there already. */
export const set_seuil_quasi_doublon = define_operation({
  path: 'set_seuil_quasi_doublon',
  request: closed({ p_seuil: z.number().min(0.5).max(1) }),
  response: z.number(),
  rights: 'admin',
  action: 'set_seuil_quasi_doublon',
}).run(async ({ request, tx }) => {
  await tx.run('update company_settings set seuil_quasi_doublon = $1', [request.p_seuil]);
  return request.p_seuil;
});
