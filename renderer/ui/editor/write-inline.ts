/*
 * Writes the inline content of a text block as Markdown and proves the result by reading it back.
 * `write_inline` tries the plainest form first and moves to stronger measures only when the text
 * would parse differently. The writing goes from runs of links to runs of marks to single nodes,
 * where text is escaped according to its surroundings. The comparison looks at visible characters
 * and their marks, so differences in white space don't count.
 */
import type { Mark, Node } from '@tiptap/pm/model';
import { escape_text, write_destination, write_title } from './escape-markdown.ts';
import { fit_marks, link_of, narrow_marks, SIGNED_MARKS, trim_blanks } from './fit-marks.ts';
import { type LinkReferences, read_text } from './read-markdown.ts';

export type InlineRules = {
  /** The link reference definitions that a bracketed text could match. */
  references: LinkReferences;
  /** For headings and table cells: a line break becomes a space. */
  one_line?: boolean;
  /**
   * Replaces the asterisk for italic. It is only a second attempt, because an underscore inside a
   * word is not a delimiter.
   */
  italic_sign?: '_';
  /** Fallback for when minimal escaping isn't enough. */
  escape_all?: boolean;
};

/** The text of a paragraph, heading or cell as Markdown. */
export function write_inline(textblock: Node, rules: InlineRules): string {
  let block = fit_marks(trim_blanks(textblock));
  // A round either returns or removes marks, so the loop relies on `narrow_marks` taking something
  // away each time. When no signed mark is left, the fully escaped text is returned without
  // another check.
  for (;;) {
    const text = write_links(block, rules);
    const lost = find_difference(text, block, rules);
    // Position 0 is a valid difference, so this must compare with undefined.
    if (lost === undefined) return text;
    // Without marks, the difference can only come from characters that were read as syntax, so
    // escaping them all is the remedy.
    if (!has_signed_marks(block)) return write_links(block, { ...rules, escape_all: true });

    // Adjacent bold and italic asterisks are ambiguous.
    const underscored = write_links(block, { ...rules, italic_sign: '_' });
    if (find_difference(underscored, block, rules) === undefined) return underscored;

    // Marks that overlap or touch inside a word may have no valid Markdown. They are dropped, rarest first, since stray
    // delimiters would be worse.
    block = narrow_marks(block, lost);
  }
}

/** The first position where the written text parses differently. Marks on white space are ignored. */
function find_difference(text: string, block: Node, rules: InlineRules): number | undefined {
  const wanted = marked_characters(block.children);
  const read = marked_characters(read_text(block.type.schema, text, rules.references));
  const index = wanted.findIndex(
    ({ sign, marks }, place) => read[place]?.sign !== sign || read[place]?.marks !== marks,
  );
  // Stray characters after an otherwise equal text are reported at the end of the block. Text that
  // was read too short differs at the first missing character.
  return index === -1 && read.length > wanted.length ? block.content.size : wanted[index]?.position;
}

function marked_characters(nodes: readonly Node[]): { sign: string; marks: string; position: number }[] {
  const characters: { sign: string; marks: string; position: number }[] = [];
  let position = 0;
  for (const node of nodes) {
    // Sorted below, so that bold inside italic equals italic inside bold.
    const marks = node.marks.map((mark) => mark.type.name).filter((name) => SIGNED_MARKS.includes(name));
    // An image stands for one "!", so losing it is noticed. A hard break yields nothing, like
    // other white space.
    for (const match of (node.text ?? (node.type.name === 'image' ? '!' : '')).matchAll(/\S/g)) {
      characters.push({ sign: match[0], marks: marks.sort().join(), position: position + match.index });
    }
    position += node.nodeSize;
  }
  return characters;
}

function has_signed_marks(block: Node): boolean {
  return block.children.some((node) => node.marks.some((mark) => SIGNED_MARKS.includes(mark.type.name)));
}

/** Links enclose all other marks, which start again inside them. */
function write_links(block: Node, rules: InlineRules): string {
  let text = '';
  let first = 0;
  while (first < block.childCount) {
    const link = link_of(block.child(first));
    let end = first + 1;
    // Neighbours with an equal link form one run, as do neighbours without any. "Légi" and a bold
    // "france" in the same link become one pair of brackets, `[Légi**france**]`, instead of two
    // links.
    while (end < block.childCount && is_same_link(link_of(block.child(end)), link)) end++;
    text += link ? write_link(link, block, first, end, rules) : write_marks(block, first, end, rules);
    first = end;
  }
  return text;
}

function is_same_link(a: Mark | undefined, b: Mark | undefined): boolean {
  return a && b ? a.eq(b) : a === b;
}

function write_link(link: Mark, block: Node, first: number, end: number, rules: InlineRules): string {
  const { href, title } = link.attrs;
  const { text = '', marks } = block.child(first);
  // The short form in angle brackets has no room for a title or formatting, so the link must be a
  // single node with no other mark and its target must begin with a scheme.
  const is_bare = end === first + 1 && marks.length === 1 && !title && /^[a-z][a-z\d+.-]+:[^\s<>]+$/i.test(href);
  if (is_bare && (text === href || `mailto:${text}` === href)) return `<${text}>`;
  return `[${write_marks(block, first, end, rules)}](${write_destination(href)}${write_title(title)})`;
}

const SIGNS: Record<string, string> = { bold: '**', italic: '*', strike: '~~' };

/** Delimiters are attached to words: white space between two marks belongs to neither. */
function write_marks(block: Node, first: number, end: number, rules: InlineRules): string {
  const open: { mark: Mark; sign: string }[] = [];
  let text = '';
  let blanks = '';
  // Closes the marks above the first `count`, innermost first. Pending blanks are not written
  // here, so the signs stay attached to the last word.
  const close_down_to = (count: number) => {
    for (const { sign } of open.splice(count).reverse()) text += sign;
  };

  for (let index = first; index < end; index++) {
    const node = block.child(index);
    const written = write_piece(block, index, rules);
    const core = written.trim();
    // Bold "mot " before a plain "x" leaves "**mot" in `text` and the space in `blanks`. The next
    // piece closes the bold first, giving "**mot** x". A piece of white space alone counts
    // entirely as `before`.
    const [before = '', after = ''] = core
      ? [written.slice(0, written.indexOf(core)), written.slice(written.trimEnd().length)]
      : [written];
    blanks += before;
    // A hard break is held back like a space, so that a mark ending there closes before the
    // backslash and not on the next line.
    if (core === '' || node.type.name === 'hardBreak') {
      blanks += core + after;
      continue;
    }

    const marks = node.marks.filter((mark) => mark.type.name in SIGNS);
    // Marks opened after the one that ended must close with it, even if they continue. With bold
    // and italic open and only italic going on, both are closed and italic is opened again, since
    // it is no longer in `open`.
    const first_ended = open.findIndex(({ mark }) => !mark.isInSet(marks));
    if (first_ended !== -1) close_down_to(first_ended);
    // Between the closing and the opening signs, so that neither side touches white space.
    text += blanks;
    // The longest mark opens first, so that it can close last.
    const opened = marks
      .filter((mark) => !open.some((other) => other.mark.eq(mark)))
      .sort((a, b) => last_index_of(b, block, index) - last_index_of(a, block, index));
    for (const mark of opened) {
      const sign = (mark.type.name === 'italic' && rules.italic_sign) || (SIGNS[mark.type.name] ?? '');
      text += sign;
      open.push({ mark, sign });
    }
    text += core;
    blanks = after;
  }
  close_down_to(0);
  return text + blanks;
}

function last_index_of(mark: Mark, block: Node, index: number): number {
  let last = index;
  while (last + 1 < block.childCount && mark.isInSet(block.child(last + 1).marks)) last++;
  return last;
}

function write_piece(block: Node, index: number, rules: InlineRules): string {
  const node = block.child(index);
  // A backslash before the line end, or a space where the text must stay on one line.
  const line_break = rules.one_line ? ' ' : '\\\n';
  if (node.type.name === 'hardBreak') return line_break;
  if (node.type.name === 'image') {
    const text = escape_text(node.attrs.alt ?? '', { ...IN_BRACKETS, references: rules.references });
    return `![${text}](${write_destination(node.attrs.src)}${write_title(node.attrs.title)})`;
  }

  const text = node.text ?? '';
  // Code is not escaped, since a backslash in a code span is an ordinary character.
  if (node.marks.some((mark) => mark.type.name === 'code')) return write_code(text);
  const last = index > 0 ? block.child(index - 1) : null;
  const next = block.maybeChild(index + 1);
  // Spaces around a line break in the text are dropped, as Markdown would ignore them or read them
  // as something else: "a  \n b" becomes "a" and "b", joined by a hard break.
  const lines = text.split(/(?<![ \t])[ \t]*\n[ \t]*/);
  return lines
    .map((line, place) =>
      escape_text(line, {
        references: rules.references,
        escape_all: rules.escape_all,
        in_link: !!link_of(node),
        has_before: place === 0 && !is_line_end(last),
        has_after: place < lines.length - 1 || !!next,
        starts_line: !rules.one_line && (place > 0 || is_line_end(last)),
        before_link: !!next && !!link_of(next),
      }),
    )
    .join(line_break);
}

/**
 * A description stands between brackets, so it has neighbours on both sides and never begins a
 * line.
 */
const IN_BRACKETS = { in_link: true, has_before: true, has_after: true, starts_line: false, before_link: false };

function is_line_end(node: Node | null): boolean {
  return !node || node.type.name === 'hardBreak';
}

function write_code(text: string): string {
  // The fence is one longer than the longest run of backticks inside: "a``b" gets three, and text
  // without any gets one.
  const longest_run = Math.max(0, ...[...text.matchAll(/`+/g)].map((run) => run[0].length));
  const fence = '`'.repeat(longest_run + 1);
  // A backtick at the edge would merge with the fence. A space at both ends would lose one on each
  // side when read, so an extra pair is added. Text of spaces alone is not stripped and needs
  // none.
  const needs_padding = /^`|`$/.test(text) || (text.startsWith(' ') && text.endsWith(' ') && /[^ ]/.test(text));
  return needs_padding ? `${fence} ${text} ${fence}` : fence + text + fence;
}
