import {
  type ConceptLabelRequest,
  concept_label_request_key,
  concept_labels_read,
} from '#renderer/app/clients/concept-labels.ts';
import { is_uuid } from '#renderer/app/clients/label-variant-form.ts';
import { get_locale } from '#renderer/i18n/locale.ts';

/** What some of the firm's tables, columns or list values are called in the current language. */
export async function read_labels(
  kind: ConceptLabelRequest['kind'],
  concepts: readonly { id: string }[],
  signal?: AbortSignal,
) {
  const request = (source_id: string) => ({ kind, source_id, system: null });
  const requests = concepts.filter(({ id }) => is_uuid(id)).map(({ id }) => request(id));
  const { labels, revision_fingerprint } = await concept_labels_read(requests, get_locale(), signal);
  return { label_of: (id: string) => labels.get(concept_label_request_key(request(id))), revision_fingerprint };
}
