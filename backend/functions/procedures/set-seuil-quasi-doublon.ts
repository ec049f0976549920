import { SET_DUPLICATE_THRESHOLD_PROCEDURE } from '#contract/documents/duplicate-verdict.ts';
import { define_operation } from '../../http/operation.ts';

/** Sets the similarity from which a new document counts as a near duplicate. */
export const set_seuil_quasi_doublon = define_operation({
  ...SET_DUPLICATE_THRESHOLD_PROCEDURE,
  rights: 'admin',
  action: 'set_seuil_quasi_doublon',
}).run(async ({ request, tx }) => {
  await tx.run('update company_settings set seuil_quasi_doublon = $1', [request.p_seuil]);
  return request.p_seuil;
});
