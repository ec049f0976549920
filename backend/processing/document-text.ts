import { createHash } from 'node:crypto';
import type { FirmTransaction } from '../database/transaction.ts';
import { ecrire } from '../database/write.ts';
import { type TextFingerprint, text_fingerprint } from './near-text.ts';

export const sha256 = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex');

export type DocumentText = {
  markdown: string;
  /** Null for a text that came from no file, which alone can be edited. */
  raw: string | null;
  page_starts: number[];
};

export const typed_text = (markdown: string): DocumentText => ({ markdown, raw: null, page_starts: [] });

/** The columns of `documents` that follow from its text. `content_hash` isn't one: it is that of the bytes received. */
export const text_columns = ({ markdown, raw, page_starts }: DocumentText) => ({
  content_markdown: markdown,
  content_raw: raw,
  page_starts,
  text_hash: sha256(markdown),
  characters: markdown.length,
});

/** Replaces a document's text, and the fingerprint by which its near duplicates are found. */
export async function save_text(tx: FirmTransaction, document_id: string, text: DocumentText): Promise<void> {
  await ecrire(tx, 'documents', document_id, text_columns(text));
  await tx.run('delete from documents_empreintes where document_id = $1', [document_id]);
  await add_fingerprint(tx, document_id, text_fingerprint(text.markdown));
}

/** A very short text has none. */
export async function add_fingerprint(tx: FirmTransaction, document_id: string, fingerprint?: TextFingerprint) {
  if (!fingerprint) return;
  const { prefixe, bandes } = fingerprint;
  await tx.insert('documents_empreintes', { document_id, prefixe, bandes }, { returning: 'document_id' });
}

/** Whether another document outside the trash has the same text or the same bytes. */
export async function has_active_twin(tx: FirmTransaction, document_id: string, hashes: (string | null)[]) {
  const twin = await tx.row(
    `select from documents where content_hash = any ($2) and deleted_at is null and id <> $1
     union all select from documents where text_hash = any ($2) and deleted_at is null and id <> $1 limit 1`,
    [document_id, hashes.filter((hash) => hash !== null)],
  );
  return twin !== undefined;
}
