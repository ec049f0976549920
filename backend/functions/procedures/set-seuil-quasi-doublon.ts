/*
 * Stores the firm's near-duplicate threshold and returns the value it was given.
 */
import { SET_DUPLICATE_THRESHOLD_PROCEDURE } from '#contract/documents/duplicate-verdict.ts';
import { define_operation } from '../../http/operation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';

/** Sets the similarity from which a new document counts as a near duplicate. */
export const set_seuil_quasi_doublon = define_operation({
  ...SET_DUPLICATE_THRESHOLD_PROCEDURE,
  rights: 'admin',
  action: 'set_seuil_quasi_doublon',
}).run(async ({ request, headers, tx }) => {
  // The alias puts the stored value under the request's own key, so the check receives both under
  // the same name. It must be read before the update overwrites it.
  const stored = await tx.one<object>('select seuil_quasi_doublon as p_seuil from company_settings');
  await check_replaced_members(headers, { ...stored }, request);
  await tx.run('update company_settings set seuil_quasi_doublon = $1', [request.p_seuil]);
  return request.p_seuil;
});
