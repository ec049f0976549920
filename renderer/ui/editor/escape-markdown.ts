import { BARE_ADDRESS, is_defined, type LinkReferences } from './read-markdown.ts';

export type TextPlace = {
  /** The link reference definitions that a bracketed text could match. */
  references: LinkReferences;
  escape_all?: boolean;
  /** Whether other text or formatting is directly before or after it. */
  has_before: boolean;
  has_after: boolean;
  /** Whether it could be taken for the start of a list, a heading or the like. */
  starts_line: boolean;
  in_link: boolean;
  before_link: boolean;
};

/** Characters that would be read as formatting, an HTML tag or an entity. */
const FORMATTING_SIGNS = /\\(?=[!-/:-@[-`{-~]|$)|`|<(?=[a-z/!?])|&(?=#?[a-z\d]+;)|\*+|_+|~+/gi;
const SIGNS_AND_ADDRESSES = new RegExp(`${BARE_ADDRESS.source}|${FORMATTING_SIGNS.source}`, 'gi');

/** Characters that start a list, heading, quotation, rule or table at the beginning of a line. */
const LINE_OPENING = /^(?:[-+](?=[ \t-]|$)|\*(?=[ \t])|#{1,6}(?=[ \t]|$)|>|=+\s*$|\||:(?=-))/;
const LINE_NUMBER = /^(\d{1,9})([.)])(?=[ \t]|$)/;

/** Escapes text for Markdown, leaving unambiguous characters alone. */
export function escape_text(text: string, place: TextPlace): string {
  if (place.escape_all) return text.replace(/[!-/:-@[-`{-~]/g, '\\$&');

  const opens_block = place.starts_line && /^[ \t]*(?:~~~|([*_])(?:[ \t]*\1)*[ \t]*$)/.test(text);
  const pattern = place.in_link ? FORMATTING_SIGNS : SIGNS_AND_ADDRESSES;
  const signs_escaped = text.replace(pattern, (signs, offset: number) => {
    if (is_letter(signs)) return signs;
    const before = text[offset - 1] ?? (place.has_before ? '.' : ' ');
    const after = text[offset + signs.length] ?? (place.has_after ? '.' : ' ');
    const stands_alone = /^[*_~]/.test(signs) && /\s/.test(before) && /\s/.test(after);
    const is_in_word = signs.startsWith('_') && is_letter(before) && is_letter(after);
    return (stands_alone && !opens_block) || is_in_word ? signs : signs.replace(/./g, '\\$&');
  });

  const escaped = escape_brackets(signs_escaped, place).replace(/!$/, place.before_link ? '\\!' : '!');
  if (!place.starts_line) return escaped;
  return escaped
    .replace(/^[ \t]+/, '')
    .replace(LINE_OPENING, '\\$&')
    .replace(LINE_NUMBER, '$1\\$2');
}

function is_letter(character: string): boolean {
  return /[\p{L}\p{N}]/u.test(character);
}

/** Keeps fields such as [NOM] and footnote markers readable. */
function escape_brackets(text: string, { references, in_link }: TextPlace): string {
  if (in_link) return text.replace(/[[\]]/g, '\\$&');
  if (Object.keys(references).length === 0 && !/\][([:]/.test(text)) return text;
  return text.replace(/\[\^[^\s[\]]+\](?![[(])|\[([^[\]]*)\](?![[(:])|[[\]]/g, (part, label?: string) => {
    const is_plain = part.length > 1 && (label === undefined || !is_defined(label, references));
    return is_plain ? part : part.replace(/[[\]]/g, '\\$&');
  });
}

/** With the blanks around it. It starts at the first one: a long run of blanks would otherwise be read again from each. */
const LINE_BREAK = /(?<!\s)\s*\n\s*/g;

/** The address of a link or an image. */
export function write_destination(address: string | null): string {
  const escaped = (address ?? '').replace(LINE_BREAK, '').replace(/[\\<>]|&(?=#?[a-z\d]+;)/gi, '\\$&');
  return escaped === '' || /[\s()]/.test(escaped) ? `<${escaped}>` : escaped;
}

export function write_title(title: string | null): string {
  return title ? ` "${title.replace(LINE_BREAK, ' ').replace(/[\\"]|&(?=#?[a-z\d]+;)/gi, '\\$&')}"` : '';
}
