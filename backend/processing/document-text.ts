import { sha256 } from '../database/sha256.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { ecrire } from '../database/write.ts';
import type { ReadText } from './extract/outcomes.ts';
import { is_short, type TextFingerprint, text_fingerprint } from './near-text.ts';
import { forget_former_text } from './run/forget-former-text.ts';
import { SHORT_TEXT } from './work-on-text.ts';

export type DocumentText = Omit<ReadText, 'raw'> & {
  /** Null for a text that came from no file, which alone can be edited. */
  raw: string | null;
};

export const typed_text = (markdown: string): DocumentText => ({ markdown, raw: null, page_starts: [] });

/**
 * The columns of `documents` that follow from its text. `content_hash` isn't one: it is that of the bytes received.
 * Two files with the same cover sheet and different scans aren't the same document, so a text with scanned pages, or
 * with unread ones, is hashed together with its file.
 */
export const text_columns = (
  { markdown, raw, page_starts, unread_pages = [], probe }: DocumentText,
  file_sha256 = '',
) => ({
  content_markdown: markdown,
  content_raw: raw,
  page_starts,
  unread_pages,
  text_hash: sha256(has_scans({ unread_pages, probe }) ? markdown + file_sha256 : markdown),
  characters: markdown.length,
});

const has_scans = ({ unread_pages = [], probe }: Pick<DocumentText, 'unread_pages' | 'probe'>) =>
  unread_pages.length > 0 || probe === 'scan';

/**
 * Made of a text's beginning. Many scans have the same few words on their cover sheet, which say nothing of what follows.
 */
export function fingerprint_of(text: DocumentText): TextFingerprint | undefined {
  const fingerprint = text_fingerprint(text.markdown.slice(0, SHORT_TEXT));
  return fingerprint && has_scans(text) && is_short(fingerprint.prefixe) ? undefined : fingerprint;
}

/** Replaces a document's text, what runs have read in it, and the fingerprint by which its near duplicates are found. */
export async function save_text(tx: FirmTransaction, document_id: string, text: DocumentText, file_sha256?: string) {
  const changed = await ecrire(tx, 'documents', document_id, text_columns(text, file_sha256));
  if (changed?.includes('content_markdown')) {
    // A file that is read again may have had its date from a mistake in the former reading.
    const keeps_date = text.raw === null;
    await forget_former_text(tx, document_id, keeps_date);
  }
  await tx.run('delete from documents_empreintes where document_id = $1', [document_id]);
  await add_fingerprint(tx, document_id, fingerprint_of(text));
}

/** Keeps a document's present text as its latest former version. Call it before replacing the text. */
export async function keep_version(tx: FirmTransaction, document_id: string): Promise<void> {
  await tx.run(
    `insert into documents_versions
       (company_id, document_id, numero, title, content_markdown, content_hash, remplacee_par, created_at)
     select company_id, id, (select coalesce(max(numero), 0) + 1 from documents_versions where document_id = $1),
       title, content_markdown, content_hash, $2, clock_timestamp()
     from documents where id = $1`,
    [document_id, tx.identity.user_id],
  );
}

/** An empty text gets no fingerprint. */
export async function add_fingerprint(tx: FirmTransaction, document_id: string, fingerprint?: TextFingerprint) {
  if (!fingerprint) return;
  const { prefixe, bandes } = fingerprint;
  await tx.insert('documents_empreintes', { document_id, prefixe, bandes }, { returning: 'document_id' });
}

/** Whether another document outside the trash was made from the same file, or from the same text without a file. */
export async function has_active_twin(tx: FirmTransaction, document_id: string, content_hash: string | null) {
  const twin = await tx.row('select from documents where content_hash = $2 and deleted_at is null and id <> $1', [
    document_id,
    content_hash,
  ]);
  return twin !== undefined;
}
