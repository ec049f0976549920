import { DOCUMENT_VIEW_CALL, type DocumentViewResponse } from '#contract/documents/document-reads.ts';
import type { DocumentRepublishRequest, DocumentRepublishResult } from '#contract/documents/versions-and-lots.ts';
import type { RequestMarks } from '#contract/kit/request-marks.ts';
import { sha256_hex } from '#contract/kit/sha256-hex.ts';
import { cell_provenance_read } from '#renderer/app/clients/cell-provenance.ts';
import { invoke_function, is_failed_call } from '#renderer/app/clients/function-calls.ts';
import { type CallResult, capability_failure } from '#renderer/app/errors/capability-error.ts';
import { capability_error_from_invoke } from '#renderer/app/errors/invoke-errors.ts';
import { provenance_declaration } from '#renderer/core/records/sheet/cell-provenance.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { deposit_time_limit, post_republish_document } from './ingest-client.ts';

export type CurrentDocument = NonNullable<DocumentViewResponse>;

/** Replacing a text gives the document as it now is, if somebody has changed it since it was read. */
export type Replacement = CallResult<DocumentRepublishResult> | { ok: false; changed: CurrentDocument };

/** The document as it is now, not as the page last read it. `known_text` tells how long the read may take. */
export async function read_current_document(
  document_id: string,
  known_text: string,
): Promise<CallResult<CurrentDocument>> {
  try {
    const signal = AbortSignal.timeout(deposit_time_limit(known_text));
    const document = await invoke_function(DOCUMENT_VIEW_CALL, { document_id }, signal);
    return document
      ? { ok: true, value: document }
      : capability_failure('not_found', 'documentation.document_view.save_not_found');
  } catch (error) {
    if (!is_failed_call(error)) throw error;
    const network = describe_message('app.ingest.network_version');
    return { ok: false, error: await capability_error_from_invoke(error, network, 'document') };
  }
}

/**
 * Publishes a text in place of one of those that the person has seen, and counts it among them: it may arrive although
 * its answer is lost. The page compares first, since not every back end does;
 * the mark lets ours refuse a text that was saved between the two calls.
 */
export async function replace_seen_text(
  request: DocumentRepublishRequest,
  seen: Set<string>,
  marks: RequestMarks = {},
  is_second_attempt = false,
): Promise<Replacement> {
  const { document_id, content_markdown } = request;
  const may_replace = (text: string) => text === content_markdown || seen.has(text);

  const current = await read_current_document(document_id, content_markdown);
  if (!current.ok) return current;
  const text = current.value.content_markdown ?? '';
  if (!may_replace(text)) return { ok: false, changed: current.value };

  // Not a copy: a refusal tells the stored values to whoever made these marks.
  marks.replaced_text = (await sha256_hex(new TextEncoder().encode(text))) ?? undefined;
  const result = await post_republish_document(request, marks);
  seen.add(content_markdown);
  if (!result.ok && result.error.code === 'network_error' && !is_second_attempt) {
    // Only the answer may have been lost. The text is then there, and a second attempt finds nothing left to change.
    const second = await replace_seen_text(request, seen, marks, true);
    if (!second.ok) return second;
    return { ok: true, value: { ...second.value, no_change: second.value.no_change && text === content_markdown } };
  }
  // The same code says that another document has this text, or that the tags have changed.
  if (result.ok || result.error.code !== 'content_conflict') return result;
  const latest = await read_current_document(document_id, content_markdown);
  if (!latest.ok || may_replace(latest.value.content_markdown ?? '')) return result;
  return { ok: false, changed: latest.value };
}

export type LastWriting = { user_id: string | null; written_at: string | null };

/** Who wrote the document's text, and when, as far as the back end tells. */
export async function read_last_writing(row_id: string): Promise<LastWriting> {
  const documents = provenance_declaration('documents');
  const field_id = documents?.fields.find(({ code }) => code === 'content_markdown')?.id;
  if (!documents || !field_id) return { user_id: null, written_at: null };
  const { cells } = await cell_provenance_read({
    mode: 'current',
    targets: [{ table_id: documents.id, row_id, field_id }],
  });
  const [cell] = cells;
  return {
    user_id: cell?.actor.state === 'available' ? cell.actor.id : null,
    written_at: cell?.written_at ?? null,
  };
}
