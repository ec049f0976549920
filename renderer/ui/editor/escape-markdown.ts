type EscapeRules = {
  /** Otherwise only where they look like a link, so that fields such as [NOM] stay readable. */
  escape_brackets?: boolean;
  at_line_start?: boolean;
  before_link?: boolean;
};

/** Signs that would format the text around them, be taken for a tag, or for a character's code. */
const FORMATTING_SIGNS =
  /[\\`]|(?<! )[*~]|[*~](?! )|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])|<(?=[a-z/!?])|&(?=#?[a-z\d]+;)/giu;

/** What starts a list, a heading, a quotation, a rule or a table when it stands first in a line. */
const LINE_OPENING = /^(?:[-+*](?=[\s-]|$)|#{1,6}(?=\s|$)|>|=+\s*$|\||:(?=-))/;
const LINE_NUMBER = /^(\d{1,9})([.)])(?=\s|$)/;

/** Text that Markdown reads back as it stands. */
export function escape_text(text: string, rules: EscapeRules): string {
  let escaped = text.replace(/\s*\n\s*/g, ' ').replace(FORMATTING_SIGNS, '\\$&');
  if (rules.escape_brackets || /\][([:]/.test(text)) escaped = escaped.replace(/[[\]]/g, '\\$&');
  if (rules.before_link) escaped = escaped.replace(/!$/, '\\!');
  if (!rules.at_line_start) return escaped;
  return escaped
    .replace(/^[ \t]+/, '')
    .replace(LINE_OPENING, '\\$&')
    .replace(LINE_NUMBER, '$1\\$2');
}

/** The address of a link or an image. */
export function write_destination(address: string | null): string {
  const escaped = (address ?? '').replace(/\s*\n\s*/g, '').replace(/[\\<>]|&(?=#?[a-z\d]+;)/gi, '\\$&');
  return escaped === '' || /[\s()]/.test(escaped) ? `<${escaped}>` : escaped;
}

export function write_title(title: string | null): string {
  return title ? ` "${title.replace(/\s*\n\s*/g, ' ').replace(/[\\"]|&(?=#?[a-z\d]+;)/gi, '\\$&')}"` : '';
}
