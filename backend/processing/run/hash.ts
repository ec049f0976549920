import { read_original } from '../../storage/originals.ts';
import { save_text } from '../document-text.ts';
import { extract_text } from '../extract/extract-text.ts';
import type { Process } from './process.ts';

/** A deposit has just read the file. A full relaunch reads it again, since the readers may have improved. */
export const source_extraction: Process = async ({ plan, backend, document, transact, announce }) => {
  if (!plan.reread_file) return {};
  await announce();
  const original = await read_original(backend, transact, document.id);
  if (!original) return {};
  const text = await extract_text(original, { patient: true });
  const { text_hash } = await transact(async (tx) => {
    await save_text(tx, document.id, text);
    return tx.one<{ text_hash: string }>('select text_hash from documents where id = $1', [document.id]);
  });
  if (text_hash !== document.text_hash) document.outline = null;
  Object.assign(document, { markdown: text.markdown, page_starts: text.page_starts, text_hash });
  return { metrics: { route: text.route } };
};

/** The fingerprints are written together with the text, so that duplicates are known before any run. */
export const hash: Process = async ({ document }) => ({
  metrics: { text_hash: document.text_hash, characters: document.markdown.length },
});
