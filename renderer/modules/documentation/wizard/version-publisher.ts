import { DocumentRepublishRequest, type DocumentRepublishResult } from '#contract/documents/versions-and-lots.ts';
import { type CallResult, capability_failure } from '#renderer/app/errors/capability-error.ts';
import { read_current_document, replace_seen_text } from '../data/text-replacement.ts';

export type PublishVersion = (payload: object) => Promise<CallResult<DocumentRepublishResult>>;

/**
 * Publishes versions of one document from now on. If somebody changes its text meanwhile, the first attempt says so and
 * publishes nothing; the next one replaces that text.
 */
export function version_publisher(document_id: string): PublishVersion {
  const seen = new Set<string>();
  async function note_current_text(): Promise<void> {
    const read = await read_current_document(document_id, '');
    if (read.ok) seen.add(read.value.content_markdown ?? '');
  }
  const beginning = note_current_text().catch(() => {});

  return async (payload) => {
    await beginning;
    // What stood there when the wizard opened could not be read.
    if (seen.size === 0) await note_current_text();
    const result = await replace_seen_text(DocumentRepublishRequest.parse(payload), seen);
    if (!('changed' in result)) return result;
    seen.add(result.changed.content_markdown ?? '');
    return capability_failure('invalid_input', 'documentation.ingest_wizard.text_changed', { retryable: true });
  };
}
