/** A stretch of whole lines of the Markdown, and what it says. */
export type Line = { text: string; char_start: number; char_end: number };
export type MarkedHeading = Line & { level: number };

/** A text with more lines of prose than this is a list or a table: none of them is returned. */
const LINES_MAX = 100_000;

const LINE = /(\S[^\r\n]*)(?:\r\n?|\n|$)/g;
const FENCE = /^(?:(?:[-+*]|\d{1,9}[.)]) +)?(`{3,}(?=[^`]*$)|~{3,})/;
const HEADING = /^(#{1,6})(?:[ \t]|$)/;
const UNDERLINE = /^(?:=+|-+)$/;
const RULE = /^[-*_][-*_ ]{2,}$/;
const LIST_QUOTE_OR_TABLE = /^(?:[>|]|(?:[-+*]|\d{1,9}[.)])(?:[ \t]|$))/;
const CODE_INDENT = /^(?: {4}| {0,3}\t)/;

/**
 * The headings of a text, and its other lines outside code. A full Markdown parser takes gigabytes and many seconds on
 * millions of short lines, during which the back end would answer nobody.
 */
export function scan_markdown(markdown: string): { headings: MarkedHeading[]; lines: Line[] } {
  const headings: MarkedHeading[] = [];
  const lines: Line[] = [];
  let fence: string | undefined;
  /** The lines since the last blank one. Only a plain paragraph becomes a heading by being underlined. */
  let block: { char_start: number; first_line: number; is_paragraph: boolean } | undefined;
  let char_end = 0;
  for (const { 0: whole, 1: content = '', index } of markdown.matchAll(LINE)) {
    const gap = markdown.slice(char_end, index);
    const indent = gap.slice(Math.max(gap.lastIndexOf('\n'), gap.lastIndexOf('\r')) + 1);
    const [text, char_start] = [content.trimEnd(), index - indent.length];
    char_end = index + whole.length;
    if (indent !== gap) block = undefined;

    if (fence) {
      if (text.startsWith(fence) && /^(?:`+|~+)$/.test(text)) fence = undefined;
      continue;
    }
    const is_indented = CODE_INDENT.test(indent);
    if (is_indented && !block) continue;
    fence = FENCE.exec(text)?.[1];
    const marks = is_indented ? undefined : HEADING.exec(text)?.[1];
    if (marks) {
      const title = text.slice(marks.length).replace(/[ \t]#+$/, '');
      headings.push({ level: marks.length, text: title.trim(), char_start, char_end });
    } else if (block?.is_paragraph && !is_indented && UNDERLINE.test(text)) {
      const title = markdown.slice(block.char_start, char_start).trim();
      headings.push({ level: text.startsWith('=') ? 1 : 2, text: title, char_start: block.char_start, char_end });
      lines.length = block.first_line;
    } else if (!fence && !RULE.test(text)) {
      block ??= { char_start, first_line: lines.length, is_paragraph: true };
      block.is_paragraph &&= !LIST_QUOTE_OR_TABLE.test(text);
      if (lines.length <= LINES_MAX) lines.push({ text, char_start, char_end });
      continue;
    }
    block = undefined;
  }
  return { headings, lines: lines.length > LINES_MAX ? [] : lines };
}
