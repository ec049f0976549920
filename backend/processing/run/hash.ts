import { read_original } from '../../storage/originals.ts';
import { save_text, text_columns } from '../document-text.ts';
import { extract_text } from '../extract/extract-text.ts';
import type { RecognisedPages } from '../extract/pdf/lines.ts';
import { find_duplicates } from '../find-duplicates.ts';
import { is_short } from '../near-text.ts';
import { ask_for_pages } from '../recognise/read-scan.ts';
import { forget_faults, read_saved_pages } from '../recognise/saved-pages.ts';
import { DUPLICATE_TO_CONFIRM, PARTIAL_TEXT, SCAN_TOO_LONG } from '../runs.ts';
import { COMPARED_LENGTH } from '../same-paper.ts';
import { change_document } from './document-values.ts';
import { type Outcome, type Process, type Run, RunFailure } from './process.ts';

/** A scan of more pages is read up to here. */
const SCANNED_PAGES_MAX = 500;
/** In percent. Of a page that is read with less confidence, by hand or smeared, hardly a word is right. */
const LEGIBLE_MIN = 40;

/** Reports the pages that couldn't be read. A deposit has just read the file; a full relaunch reads it again. */
export const source_extraction: Process = async (run) => {
  const found = run.plan.reread_file ? await read_again(run) : undefined;
  const { unread_pages } = run.document;
  const save: Outcome['save'] = async (tx) => void (await forget_faults(tx, run.document.id));
  const outcome: Outcome = { metrics: { route: found?.route, ...found?.scan }, ...(found && { save }) };
  if (unread_pages.length === 0) {
    const is_known = found?.scan && !run.document.has_passages && (await is_known_paper(run, found.markdown));
    return is_known ? { ...outcome, status: 'degraded', reason_code: DUPLICATE_TO_CONFIRM } : outcome;
  }
  const reason_code = found?.is_too_long ? SCAN_TOO_LONG : PARTIAL_TEXT;
  return { ...outcome, status: 'degraded', reason_code, metrics: { ...outcome.metrics, unread_pages } };
};

/**
 * The readers may have improved since the deposit. Another task recognises the text of scanned pages, after which the
 * run comes back here. Returns undefined if there is no file.
 */
async function read_again({ backend, company_id, document, transact, announce, hand_over, replace_text }: Run) {
  await announce();
  const original = await read_original(backend, transact, document.id);
  if (!original) return undefined;
  const { recognised, faults } = await transact((tx) => read_saved_pages(tx, document.id));
  const text = await extract_text({ ...original, recognised }, { firm: company_id, patient: true }).catch((error) => {
    if (Object(error.details).fault === 'scanned' && faults.size > 0) return undefined;
    throw error;
  });
  if (text) text.unread_pages = [...new Set([...(text.unread_pages ?? []), ...illegible_pages(recognised)])];

  const untried = (text?.scanned_pages ?? []).filter((page) => !faults.has(page));
  const wanted = untried.slice(0, Math.max(0, SCANNED_PAGES_MAX - recognised.size - faults.size));
  if (wanted.length > 0) return hand_over((tx, run_id) => ask_for_pages(tx, document.id, wanted, run_id));
  const is_too_long = untried.length > 0 || [...faults.values()].includes('too_slow');
  if (!text || !/[\p{L}\p{N}]/u.test(text.markdown)) {
    await transact((tx) => forget_faults(tx, document.id));
    throw new RunFailure(is_too_long ? SCAN_TOO_LONG : PARTIAL_TEXT);
  }

  const scan = recognised.size > 0 ? { pages: recognised.size, confidence: mean_confidence(recognised) } : undefined;
  await transact(async (tx) => {
    await save_text(tx, document.id, text, original.sha256);
    if (scan) await change_document(tx, document.id, () => ({ metadata: { scan } }));
  });
  const { markdown } = text;
  const { text_hash, characters, page_starts, unread_pages } = text_columns(text, original.sha256);
  if (text_hash !== document.text_hash) document.outline = null;
  Object.assign(document, { characters, page_starts, unread_pages, text_hash });
  replace_text(markdown);
  return { route: scan ? 'pdf_scanned' : text.route, scan, is_too_long, markdown };
}

/** A deposit compares the texts that it can read: whether the library has the same paper is known only now. */
async function is_known_paper({ document, transact, read }: Run, markdown: string): Promise<boolean> {
  // Many papers have the same cover sheet.
  if (is_short(markdown)) return false;
  const { threshold } = await transact((tx) =>
    tx.one<{ threshold: number }>('select seuil_quasi_doublon as threshold from company_settings'),
  );
  const sha256 = document.text_hash ?? '';
  const file = { file_sha256: sha256, text: { sha256, prefix: markdown }, document_id: document.id };
  const { candidates } = await find_duplicates(transact, file, threshold);
  const ids = candidates.flatMap(({ document_id, en_corbeille }) => (en_corbeille ? [] : [document_id]));
  const known = await transact((tx) =>
    tx.rows<{ text: string }>(
      `select left(content_markdown, $2) as text from documents where id = any ($1) and content_markdown <> ''`,
      [ids, COMPARED_LENGTH],
    ),
  );
  return read(
    'find_same_paper',
    known.map(({ text }) => text),
  );
}

/** An empty page isn't one of them. */
const illegible_pages = (pages: RecognisedPages) =>
  [...pages].flatMap(([page, { pieces, confidence }]) => (pieces.length > 0 && confidence < LEGIBLE_MIN ? [page] : []));

/** In percent. */
function mean_confidence(pages: RecognisedPages): number {
  const sum = [...pages.values()].reduce((total, { confidence }) => total + confidence, 0);
  return Math.round(sum / pages.size);
}

/** The fingerprints are written together with the text, so that duplicates are known before any run. */
export const hash: Process = async ({ document }) => ({
  metrics: { text_hash: document.text_hash, characters: document.characters },
});
