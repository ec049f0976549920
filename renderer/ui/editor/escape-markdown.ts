import { is_defined, type LinkReferences } from './read-markdown.ts';

export type TextPlace = {
  /** Addresses that a text in brackets could stand for. */
  references: LinkReferences;
  at_line_start: boolean;
  at_line_end: boolean;
  in_link: boolean;
  before_link: boolean;
};

/** They format the text around them, or are taken for a tag or a character's code. */
const FORMATTING_SIGNS = /\\(?=[!-/:-@[-`{-~]|$)|`|<(?=[a-z/!?])|&(?=#?[a-z\d]+;)|\*+|_+|~+/gi;

/** What starts a list, a heading, a quotation, a rule or a table when it stands first in a line. */
const LINE_OPENING = /^(?:[-+](?=[ \t-]|$)|\*(?=[ \t]|[ \t*]*$)|_(?=[ \t_]*$)|#{1,6}(?=[ \t]|$)|>|=+\s*$|\||:(?=-))/;
const LINE_NUMBER = /^(\d{1,9})([.)])(?=[ \t]|$)/;

/** Text that Markdown reads back as it stands; signs that can't be mistaken stay as they are. */
export function escape_text(text: string, place: TextPlace): string {
  const signs_escaped = text.replace(FORMATTING_SIGNS, (signs, offset: number) => {
    const before = text[offset - 1] ?? (place.at_line_start ? ' ' : '.');
    const after = text[offset + signs.length] ?? (place.at_line_end ? ' ' : '.');
    const stands_alone = /[*_~]/.test(signs) && /\s/.test(before) && /\s/.test(after);
    const is_in_word = signs.startsWith('_') && is_letter(before) && is_letter(after);
    return stands_alone || is_in_word ? signs : signs.replace(/./g, '\\$&');
  });

  const escaped = escape_brackets(signs_escaped, place).replace(/!$/, place.before_link ? '\\!' : '!');
  if (!place.at_line_start) return escaped;
  return escaped
    .replace(/^[ \t]+/, '')
    .replace(LINE_OPENING, '\\$&')
    .replace(LINE_NUMBER, '$1\\$2');
}

function is_letter(character: string): boolean {
  return /[\p{L}\p{N}]/u.test(character);
}

/** Fields such as [NOM] and the signs of footnotes stay readable. */
function escape_brackets(text: string, { references, in_link }: TextPlace): string {
  if (in_link) return text.replace(/[[\]]/g, '\\$&');
  if (Object.keys(references).length === 0 && !/\][([:]/.test(text)) return text;
  return text.replace(/\[\^[^\s[\]]+\](?![[(])|\[([^[\]]*)\](?![[(:])|[[\]]/g, (part, label?: string) => {
    const is_plain = part.length > 1 && (label === undefined || !is_defined(label, references));
    return is_plain ? part : part.replace(/[[\]]/g, '\\$&');
  });
}

/** The address of a link or an image. */
export function write_destination(address: string | null): string {
  const escaped = (address ?? '').replace(/\s*\n\s*/g, '').replace(/[\\<>]|&(?=#?[a-z\d]+;)/gi, '\\$&');
  return escaped === '' || /[\s()]/.test(escaped) ? `<${escaped}>` : escaped;
}

export function write_title(title: string | null): string {
  return title ? ` "${title.replace(/\s*\n\s*/g, ' ').replace(/[\\"]|&(?=#?[a-z\d]+;)/gi, '\\$&')}"` : '';
}
