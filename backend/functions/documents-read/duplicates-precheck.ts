import {
  DUPLICATES_PRECHECK_CALL,
  DUPLICATES_PRECHECK_LIMITS,
  type DuplicatesPrecheckResponse,
  type DuplicatesPrecheckResult,
} from '#contract/documents/comparison-and-duplicates.ts';
import { define_operation } from '../../http/operation.ts';
import { find_duplicates } from '../../processing/find-duplicates.ts';

/** Which files of an import are in the library already, before they are sent. */
export const duplicates_precheck = define_operation({
  ...DUPLICATES_PRECHECK_CALL,
  rights: 'member',
  action: 'document_duplicates_precheck',
})
  .prepare(async ({ request, transact }): Promise<DuplicatesPrecheckResponse> => {
    const settings = await transact((tx) =>
      tx.one<{ threshold: number }>('select seuil_quasi_doublon as threshold from company_settings'),
    );
    const items: DuplicatesPrecheckResult[] = [];
    for (const { client_key, ...file } of request.items) {
      const { verdict, measure, candidates } = await find_duplicates(transact, file, settings.threshold);
      items.push({
        client_key,
        verdict,
        measure,
        candidates: candidates.slice(0, DUPLICATES_PRECHECK_LIMITS.candidates),
        candidates_total: candidates.length,
        candidates_total_is_lower_bound: measure.scan_plafonne,
        candidates_truncated: candidates.length > DUPLICATES_PRECHECK_LIMITS.candidates,
      });
    }
    return { threshold: settings.threshold, items };
  })
  .run(async ({ prepared }) => prepared);
