import { read_original } from '../../storage/originals.ts';
import { save_text, text_columns } from '../document-text.ts';
import { extract_text } from '../extract/extract-text.ts';
import { PARTIAL_TEXT } from '../runs.ts';
import type { Process, Run } from './process.ts';

/** Reports the pages that couldn't be read. A deposit has just read the file; a full relaunch reads it again. */
export const source_extraction: Process = async (run) => {
  const route = run.plan.reread_file ? await read_again(run) : undefined;
  const { unread_pages } = run.document;
  if (unread_pages.length === 0) return { metrics: { route } };
  return { status: 'degraded', reason_code: PARTIAL_TEXT, metrics: { route, unread_pages } };
};

/** The readers may have improved since the deposit. Returns the route taken, if there is a file. */
async function read_again({ backend, company_id, document, transact, announce }: Run): Promise<string | undefined> {
  await announce();
  const original = await read_original(backend, transact, document.id);
  if (!original) return undefined;
  const text = await extract_text(original, { firm: company_id, patient: true });
  await transact((tx) => save_text(tx, document.id, text, original.sha256));
  const { text_hash, page_starts, unread_pages } = text_columns(text, original.sha256);
  if (text_hash !== document.text_hash) document.outline = null;
  Object.assign(document, { markdown: text.markdown, page_starts, unread_pages, text_hash });
  return text.route;
}

/** The fingerprints are written together with the text, so that duplicates are known before any run. */
export const hash: Process = async ({ document }) => ({
  metrics: { text_hash: document.text_hash, characters: document.markdown.length },
});
