import type { Node } from '@tiptap/pm/model';
import { TableMap } from '@tiptap/pm/tables';
import { type InlineRules, write_inline } from './write-inline.ts';

const ALIGNMENTS: Record<string, string> = { left: ':--', center: ':-:', right: '--:' };

/** Blocks as Markdown, without a line break at the end. An empty paragraph has no Markdown and is left out. */
export function write_markdown(blocks: readonly Node[], rules: InlineRules): string {
  return write_blocks(blocks, rules)
    .map((block) => block.text)
    .join('\n\n');
}

type WrittenBlock = { node: Node; text: string };

function write_blocks(blocks: readonly Node[], rules: InlineRules): WrittenBlock[] {
  const written: WrittenBlock[] = [];
  let last_sign = '';
  for (const node of blocks) {
    const signs = is_list(node) ? list_signs(node, last_sign) : [];
    const text = write_block(node, rules, signs);
    if (text === '') continue;
    written.push({ node, text });
    last_sign = signs[0]?.slice(-1) ?? '';
  }
  return written;
}

/** Two consecutive lists with the same marker would be parsed as one. */
const OTHER_SIGN: Record<string, string> = { '-': '*', '*': '-', '+': '-', '.': ')', ')': '.' };

/** The marker of each item: as in the source, unless the number of items has changed. */
function list_signs(list: Node, last_sign: string): string[] {
  const is_ordered = list.type.name === 'orderedList';
  const start: number = list.attrs['start'] ?? 1;
  const own: string[] = list.attrs['signs'] ?? [];
  const [first = is_ordered ? `${start}.` : '-', second] = own;
  const sign = first.slice(-1);
  if (own.length === list.childCount && sign !== last_sign) return own;

  const new_sign = sign === last_sign ? (OTHER_SIGN[sign] ?? sign) : sign;
  const step = first === second ? 0 : 1;
  return list.children.map((_, index) => (is_ordered ? start + index * step : '') + new_sign);
}

function write_block(block: Node, rules: InlineRules, signs: string[]): string {
  switch (block.type.name) {
    case 'heading':
      return write_heading(block, rules);
    case 'blockquote':
      return prefix_lines(write_markdown(block.children, rules), '> ');
    case 'codeBlock':
      return write_code_block(block);
    case 'horizontalRule':
      return '---';
    case 'bulletList':
    case 'orderedList':
      return write_list(block, rules, signs);
    case 'table':
      return write_table(block, rules);
    default:
      return write_inline(block, rules);
  }
}

function write_heading(heading: Node, rules: InlineRules): string {
  const { level } = heading.attrs;
  const has_lines = heading.children.some((node) => node.type.name === 'hardBreak');
  const lines = has_lines && level <= 2 ? write_inline(heading, rules) : '';
  if (lines.includes('\n')) return `${lines}\n${level === 1 ? '===' : '---'}`;

  const text = write_inline(heading, { ...rules, one_line: true });
  // Trailing "#" characters would be parsed as the heading's closing sequence.
  return `${'#'.repeat(level)} ${text.replace(/(^|[ \t])(#+)$/, '$1\\$2')}`.replace(/(?<! ) +$/, '');
}

function write_list(list: Node, rules: InlineRules, signs: string[]): string {
  const is_tight = list.children.every((item) => item.children.slice(1).every(is_list));
  const items = list.children.map((item, index) => {
    const sign = `${signs[index]} `;
    const text = join_item(write_blocks(item.children, rules), is_tight);
    return (sign + prefix_lines(text, ' '.repeat(sign.length)).slice(sign.length)).replace(/(?<! ) +$/, '');
  });
  return items.join(is_tight ? '\n' : '\n\n');
}

function join_item(blocks: WrittenBlock[], is_tight: boolean): string {
  return blocks.reduce((text, block, index) => {
    // After a list marker, dashes would be parsed together with it as a horizontal rule.
    if (index === 0) return block.text.replace(/^---$/, '___');
    return text + (is_tight && can_follow_text(block.node) ? '\n' : '\n\n') + block.text;
  }, '');
}

/** Without a blank line before it, a list that starts empty or not at 1 would continue the text. */
function can_follow_text(list: Node): boolean {
  return list.firstChild?.textContent.trim() !== '' && (list.attrs.start ?? 1) === 1;
}

function is_list(node: Node): boolean {
  return node.type.name === 'bulletList' || node.type.name === 'orderedList';
}

function write_code_block(block: Node): string {
  const text = block.textContent;
  const longest_run = Math.max(2, ...[...text.matchAll(/`+/g)].map((run) => run[0].length));
  const fence = '`'.repeat(longest_run + 1);
  return `${fence}${block.attrs.language ?? ''}\n${text}${text && '\n'}${fence}`;
}

/** The first row becomes the header, which Markdown requires. A merged cell's text goes into its first cell. */
function write_table(table: Node, rules: InlineRules): string {
  const { width, height, map } = TableMap.get(table);
  const written = new Set<number>();
  const cell_at = (row: number, column: number) => {
    const position = map[row * width + column] ?? 0;
    const cell = table.nodeAt(position);
    if (!cell || written.has(position)) return '';
    written.add(position);
    return write_cell(cell, rules);
  };
  const columns = Array.from({ length: width }, (_, column) => column);
  const rows = Array.from({ length: height }, (_, row) => write_row(columns.map((column) => cell_at(row, column))));
  const alignments = columns.map((column) => ALIGNMENTS[table.nodeAt(map[column] ?? 0)?.attrs.align] ?? '---');
  return [rows[0], write_row(alignments), ...rows.slice(1)].join('\n');
}

function write_row(cells: string[]): string {
  return `| ${cells.join(' | ')} |`;
}

/** A cell is one line of text: its paragraphs and line breaks become spaces. */
function write_cell(cell: Node, rules: InlineRules): string {
  const texts: string[] = [];
  cell.descendants((node) => {
    if (node.isTextblock) texts.push(write_inline(node, { ...rules, one_line: true }));
    return !node.isTextblock;
  });
  return texts.filter(Boolean).join(' ').replaceAll('|', '\\|');
}

function prefix_lines(text: string, prefix: string): string {
  return text
    .split('\n')
    .map((line) => (line === '' ? prefix.trimEnd() : prefix + line))
    .join('\n');
}
