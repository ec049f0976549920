export const FILE_MAX_BYTES = 25_000_000;
export const TEXT_MAX_LENGTH = 4_000_000;

export type Format = 'text' | 'pdf' | 'docx' | 'doc' | 'html';

export type ReadText = {
  markdown: string;
  /** The same text without Markdown's marks. */
  raw: string;
  /** For a PDF, the offset in `markdown` at which each page begins. Empty for formats without pages. */
  page_starts: number[];
  /** The pages of a PDF, from 1, that are scanned or damaged: all or part of their text is missing. */
  unread_pages?: number[];
  /** Those of them whose text can be recognised from their picture. */
  scanned_pages?: number[];
  /** What kind of PDF it is, as the source routes name it: a text, a scanner's own text over its pictures, or pictures. */
  probe?: 'pdf' | 'sandwich' | 'scan' | undefined;
};

export type Fault =
  | 'empty'
  | 'scanned'
  | 'locked'
  | 'damaged'
  | 'too_old'
  | 'embedded'
  | 'mislabelled'
  | 'too_heavy'
  | 'too_long'
  | 'inflating'
  | 'too_slow';

/** The file itself is at fault: reading it again would change nothing. */
export class Unreadable extends Error {
  readonly fault: Fault;
  /** For `too_long`. */
  readonly characters: number | undefined;
  constructor(fault: Fault, characters?: number) {
    super(fault);
    this.fault = fault;
    this.characters = characters;
  }
}

export function check_length(text: ReadText): ReadText {
  if (text.markdown.length > TEXT_MAX_LENGTH) throw new Unreadable('too_long', text.markdown.length);
  if (!text.scanned_pages?.length && !/[\p{L}\p{N}]/u.test(text.markdown)) throw new Unreadable('empty');
  return text;
}
