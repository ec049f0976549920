/*
 * Resolves the display labels of several concepts in one call. Answers are paired with requests by
 * position, so `read_concept_labels` has to keep their order; a concept without a label still gets
 * its line, with a null label.
 */
import { CONCEPT_LABELS_CALL } from '#contract/directory/natures-and-labels.ts';
import { read_concept_labels } from '../../database/vocabulary/concept-labels.ts';
import { define_operation } from '../../http/operation.ts';

export const concept_labels = define_operation({
  ...CONCEPT_LABELS_CALL,
  rights: 'member',
  action: 'concept_labels.read',
}).run(async ({ request: { requests, language }, tx }) => {
  const found = await read_concept_labels(tx, requests, language);
  return {
    labels: requests.map(({ kind, source_id, system }, request_index) => ({
      request_index,
      concept_kind: kind,
      source_id,
      requested_system: system,
      display_label: found[request_index]?.label ?? null,
      revision_fingerprint: found[request_index]?.fingerprint ?? '',
    })),
  };
});
