import { check_length, type Format, type ReadText, Unreadable } from './outcomes.ts';
import type { RecognisedPages } from './pdf/lines.ts';

export type ParsedFormat = Exclude<Format, 'text'>;
export type ReaderFormat = ParsedFormat | 'plain_text' | 'markdown';
/** Only a PDF has recognised pages and tags. */
type FormatReader = (
  bytes: Uint8Array,
  recognised?: RecognisedPages,
  is_hurried?: boolean,
) => ReadText | Promise<ReadText>;

/** Each library is loaded with the first file that needs it. */
const LOADERS: Record<ReaderFormat, () => Promise<FormatReader>> = {
  pdf: async () => (await import('./pdf/read-pdf.ts')).read_pdf,
  docx: async () => (await import('./word/read-docx.ts')).read_docx,
  doc: async () => (await import('./word/read-doc.ts')).read_doc,
  html: async () => (await import('./read-html.ts')).read_html,
  plain_text: async () => (await import('./read-plain-text.ts')).read_plain_text,
  markdown: async () => (await import('./read-plain-text.ts')).read_markdown,
};

/** The reader of a format, without any limit on time or memory: the back end itself calls `extract_text`. */
export async function load_reader(format: ReaderFormat) {
  const reader = await LOADERS[format]();
  return async (...file: Parameters<FormatReader>): Promise<ReadText> => {
    try {
      return check_length(await reader(...file));
    } catch (error) {
      throw error instanceof Unreadable ? error : new Unreadable('damaged');
    }
  };
}
