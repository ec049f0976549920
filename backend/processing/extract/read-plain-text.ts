import { markdown_of_plain_text } from '#contract/kit/plain-markdown.ts';
import { decode_text } from './encodings.ts';
import { type ReadText, TEXT_MAX_LENGTH, Unreadable } from './outcomes.ts';

/** What is too long isn't converted first. */
function read(bytes: Uint8Array, convert: (text: string) => string): ReadText {
  const text = decode_text(bytes);
  if (text.length > TEXT_MAX_LENGTH) throw new Unreadable('too_long', text.length);
  return { markdown: convert(text), raw: text, page_starts: [] };
}

export const read_plain_text = (bytes: Uint8Array) => read(bytes, markdown_of_plain_text);
export const read_markdown = (bytes: Uint8Array) => read(bytes, (text) => text);
