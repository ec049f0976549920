import type { Mark, Node } from '@tiptap/pm/model';
import { escape_text, write_destination, write_title } from './escape-markdown.ts';
import { fit_marks, SIGNED_MARKS, trim_blanks, without_marks } from './fit-marks.ts';
import { read_markdown } from './read-markdown.ts';

export type InlineRules = {
  /** Escapes all brackets in the text: they could name a link that is defined elsewhere. */
  has_references: boolean;
  /** For headings and table cells: a line break becomes a space. */
  one_line?: boolean;
};

/** The text of a paragraph, heading or cell as Markdown. */
export function write_inline(textblock: Node, rules: InlineRules): string {
  const block = fit_marks(trim_blanks(textblock));
  // Marks that overlap or touch in the middle of a word can have no signs that Markdown understands.
  // Then some of them are given up, the rarest first, as stray signs in the text would be worse.
  for (let dropped = 0; dropped < SIGNED_MARKS.length; dropped++) {
    const candidate = without_marks(block, SIGNED_MARKS.slice(0, dropped));
    const text = write_links(candidate, rules);
    if (reads_as_same_text(text, candidate)) return text;
  }
  return write_links(without_marks(block, SIGNED_MARKS), rules);
}

function reads_as_same_text(text: string, block: Node): boolean {
  if (!block.children.some((node) => node.marks.some((mark) => mark.type.name in SIGNS))) return true;
  const read = read_markdown(block.type.schema, text).doc.textContent;
  return read.replace(/\s/g, '') === block.textContent.replace(/\s/g, '');
}

/** Links enclose all other marks, which start again inside them. */
function write_links(block: Node, rules: InlineRules): string {
  let text = '';
  let first = 0;
  while (first < block.childCount) {
    const link = link_of(block.child(first));
    let end = first + 1;
    while (end < block.childCount && link_of(block.child(end)) === link) end++;
    const content = write_marks(block, first, end, rules);
    text += link ? `[${content}](${write_destination(link.attrs.href)}${write_title(link.attrs.title)})` : content;
    first = end;
  }
  return text;
}

const SIGNS: Record<string, string> = { bold: '**', italic: '*', strike: '~~' };

function write_marks(block: Node, first: number, end: number, rules: InlineRules): string {
  const open: Mark[] = [];
  let text = '';
  const close_down_to = (count: number) => {
    for (const mark of open.splice(count).reverse()) text += SIGNS[mark.type.name];
  };

  for (let index = first; index < end; index++) {
    const node = block.child(index);
    const marks = node.marks.filter((mark) => mark.type.name in SIGNS);
    const first_ended = open.findIndex((mark) => !mark.isInSet(marks));
    if (first_ended !== -1) close_down_to(first_ended);

    // What lasts longest opens first, so that it can close last.
    const opened = marks
      .filter((mark) => !mark.isInSet(open))
      .sort((a, b) => last_index_of(b, block, index) - last_index_of(a, block, index));
    for (const mark of opened) text += SIGNS[mark.type.name];
    open.push(...opened);
    text += write_piece(block, index, rules);
  }
  close_down_to(0);
  return text;
}

function last_index_of(mark: Mark, block: Node, index: number): number {
  let last = index;
  while (last + 1 < block.childCount && mark.isInSet(block.child(last + 1).marks)) last++;
  return last;
}

function write_piece(block: Node, index: number, rules: InlineRules): string {
  const node = block.child(index);
  if (node.type.name === 'hardBreak') return rules.one_line ? ' ' : '\\\n';
  if (node.type.name === 'image') {
    const text = escape_text(node.attrs.alt ?? '', { escape_brackets: true });
    return `![${text}](${write_destination(node.attrs.src)}${write_title(node.attrs.title)})`;
  }

  const text = node.text ?? '';
  if (node.marks.some((mark) => mark.type.name === 'code')) return write_code(text);
  const next = block.maybeChild(index + 1);
  return escape_text(text, {
    escape_brackets: rules.has_references || !!link_of(node),
    at_line_start: index === 0 || block.child(index - 1).type.name === 'hardBreak',
    before_link: !!next && !!link_of(next),
  });
}

function link_of(node: Node): Mark | undefined {
  return node.marks.find((mark) => mark.type.name === 'link');
}

function write_code(text: string): string {
  const longest_run = Math.max(0, ...[...text.matchAll(/`+/g)].map((run) => run[0].length));
  const fence = '`'.repeat(longest_run + 1);
  const needs_padding = /^`|`$/.test(text) || /^ .*[^ ].* $/.test(text);
  return needs_padding ? `${fence} ${text} ${fence}` : fence + text + fence;
}
