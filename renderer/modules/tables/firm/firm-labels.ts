import { is_uuid } from '#contract/kit/uuid-form.ts';
import {
  type ConceptLabelRequest,
  concept_label_request_key,
  concept_labels_read,
} from '#renderer/app/clients/concept-labels.ts';
import { get_locale } from '#renderer/i18n/locale.ts';

/** The most that one call may ask for. The selectors of one table can hold more values than that. */
const LABELS_PER_CALL = 2000;

/** What some of the firm's tables, columns or list values are called in the current language. */
export async function read_labels(
  kind: ConceptLabelRequest['kind'],
  concepts: readonly { id: string }[],
  signal?: AbortSignal,
) {
  const request = (source_id: string) => ({ kind, source_id, system: null });
  const requests = concepts.filter(({ id }) => is_uuid(id)).map(({ id }) => request(id));
  const reads = [];
  for (let start = 0; start < requests.length; start += LABELS_PER_CALL) {
    reads.push(concept_labels_read(requests.slice(start, start + LABELS_PER_CALL), get_locale(), signal));
  }
  const parts = await Promise.all(reads);
  const labels = new Map(parts.flatMap((part) => [...part.labels]));
  return {
    label_of: (id: string) => labels.get(concept_label_request_key(request(id))),
    revision_fingerprint: parts.map((part) => part.revision_fingerprint).join('|'),
  };
}
