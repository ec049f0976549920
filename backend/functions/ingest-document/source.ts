import type { IngestDocumentRequest } from '#contract/documents/ingest.ts';
import { sha256 } from '../../database/sha256.ts';
import { refuse } from '../../http/refusals.ts';
import { fingerprint_of, text_columns, typed_text } from '../../processing/document-text.ts';
import { extract_text } from '../../processing/extract/extract-text.ts';
import type { ReaderTurn } from '../../processing/extract/reader-pool.ts';
import type { TextFingerprint } from '../../processing/near-text.ts';

export type OriginalFile = { bytes: Buffer; mime_type: string; sha256: string; extension: string; name: string };

/** What was deposited, with its text read. */
export type Source = {
  columns: ReturnType<typeof text_columns> & { content_hash: string };
  fingerprint: TextFingerprint | undefined;
  file?: OriginalFile;
  /** Some pages are scanned: the run recognises their text. */
  has_scans?: boolean;
};

/** Refuses a file whose text can't be read. */
export async function read_source(request: IngestDocumentRequest, turn: ReaderTurn): Promise<Source> {
  const { title, content_markdown = '', file_base64, file_mime: mime_type } = request;
  if (file_base64 === undefined || mime_type === undefined) {
    const text = typed_text(content_markdown);
    const columns = text_columns(text);
    return { columns: { ...columns, content_hash: columns.text_hash }, fingerprint: fingerprint_of(text) };
  }
  const bytes = decode_base64(file_base64);
  const text = await extract_text({ bytes, media_type: mime_type, name: title, recognised: new Map() }, turn);
  const { extension } = text;
  const name = title.toLowerCase().endsWith(extension) ? title : title + extension;
  const file = { bytes, mime_type, sha256: sha256(bytes), extension, name };
  return {
    columns: { ...text_columns(text, file.sha256), content_hash: file.sha256 },
    fingerprint: fingerprint_of(text),
    file,
    has_scans: (text.scanned_pages ?? []).length > 0,
  };
}

/** Node skips what isn't base64, and stops at padding, without a word: it would store a damaged original. */
function decode_base64(text: string): Buffer {
  if (/[^\w+/=\s-]|=[^=\s]|=\s[\s=]{0,4}[^=\s]/.test(text)) {
    throw refuse('invalid_input', 'Le fichier envoyé n’est pas encodé en base64.', { retryable: false });
  }
  return Buffer.from(text, 'base64');
}
