import type { Node } from '@tiptap/pm/model';
import { EDIT_REACHES, edit_source } from './edit-source.ts';
import { type Difference, list_differences } from './list-differences.ts';
import { type MarkdownDocument, read_markdown } from './read-markdown.ts';
import { write_markdown } from './write-markdown.ts';

/**
 * The edited document as Markdown. Unedited blocks keep their exact source text, and so does the text around the edits
 * in the other blocks.
 */
export function write_over_source(original: MarkdownDocument, edited: Node): string {
  if (edited.eq(original.doc)) return original.source;

  // An empty paragraph has no Markdown. The editor keeps one below a table that ends the document.
  const nodes = edited.children.filter((node) => node.type.name !== 'paragraph' || node.childCount > 0);
  const { blocks } = original;
  const changes = list_differences(blocks.length, nodes.length, (a, b) => !!nodes[b] && !!blocks[a]?.node.eq(nodes[b]));

  const pieces = write_pieces(original, nodes, changes.flatMap(split_change));
  const text = join_pieces(original, pieces);
  if (reads_as(original, text, pieces)) return text;

  // A block can change how the next one is parsed. A blank line between them may fix that. If not, as when two lists
  // become adjacent, neighbouring blocks are rewritten too, as few as possible.
  for (let beside = 0; beside < blocks.length; beside = beside * 2 + 1) {
    const wider = write_pieces(original, nodes, widen(changes, beside, blocks.length));
    const spaced = join_pieces(original, wider, true);
    if (reads_as(original, spaced, wider)) return spaced;
  }
  return join_pieces(original, [write_anew(original, nodes)]);
}

/** Appended to check that a fragment ends properly, for example that a code fence is closed. */
const FOLLOWING = '\n\n…';

/** `meaning` is what the text must parse to; `first` and `last` are the indexes of the blocks that it replaces. */
type Piece = { text: string; meaning: readonly Node[]; first?: number; last?: number; is_edited?: boolean };

function write_pieces(original: MarkdownDocument, nodes: readonly Node[], changes: Difference[]): Piece[] {
  const { blocks } = original;
  const pieces: Piece[] = [];
  let next = 0;
  const keep_up_to = (end: number) => {
    for (const block of blocks.slice(next, end)) {
      pieces.push({ text: source_of(original, next, next), meaning: [block.node], first: next, last: next });
      next++;
    }
  };
  for (const { from_a, to_a, from_b, to_b } of changes) {
    keep_up_to(from_a);
    const written = nodes.slice(from_b, to_b);
    if (from_a === to_a) pieces.push(...written.map((node) => write_moved(original, node)));
    else if (from_b < to_b) pieces.push(write_edited(original, from_a, to_a - 1, written));
    next = to_a;
  }
  keep_up_to(blocks.length);
  return pieces;
}

/** If the number of blocks is unchanged, they are probably the same blocks, each edited separately. */
function split_change(change: Difference): Difference[] {
  const { from_a, to_a, from_b, to_b } = change;
  if (to_a - from_a !== to_b - from_b) return [change];
  return Array.from({ length: to_a - from_a }, (_, index) => ({
    from_a: from_a + index,
    to_a: from_a + index + 1,
    from_b: from_b + index,
    to_b: from_b + index + 1,
  }));
}

function widen(changes: Difference[], beside: number, length: number): Difference[] {
  const widened: Difference[] = [];
  for (const change of changes) {
    const before = Math.min(beside, change.from_a);
    const after = Math.min(beside, length - change.to_a);
    const last = widened.at(-1);
    if (last && change.from_a - before <= last.to_a) {
      last.to_a = change.to_a + after;
      last.to_b = change.to_b + after;
    } else {
      widened.push({
        from_a: change.from_a - before,
        from_b: change.from_b - before,
        to_a: change.to_a + after,
        to_b: change.to_b + after,
      });
    }
  }
  return widened;
}

function write_anew(original: MarkdownDocument, nodes: readonly Node[]): Piece {
  const text = write_markdown(nodes, { references: original.references });
  return { text: text.replaceAll('\n', line_end_of(original.source)), meaning: read_part(original, text) };
}

/** A block that comes from elsewhere in the document keeps its source text. */
function write_moved(original: MarkdownDocument, node: Node): Piece {
  const place = original.blocks.findIndex((block) => block.node.eq(node));
  return place === -1 ? write_anew(original, [node]) : { text: source_of(original, place, place), meaning: [node] };
}

function write_edited(original: MarkdownDocument, first: number, last: number, nodes: readonly Node[]): Piece {
  const source = source_of(original, first, last);
  const replaced = original.blocks.slice(first, last + 1).map((block) => block.node);
  const before = write_anew(original, replaced).text;
  const anew = write_anew(original, nodes);
  const following = read_part(original, FOLLOWING);

  for (const reach of EDIT_REACHES) {
    const text = edit_source(source, before, anew.text, reach);
    if (is_same_content(read_part(original, text + FOLLOWING), [...anew.meaning, ...following])) {
      return { text, meaning: anew.meaning, first, last, is_edited: true };
    }
  }
  return anew;
}

/** Reads a part of the text, whose links may be defined elsewhere. */
function read_part(original: MarkdownDocument, text: string): Node[] {
  const read = read_markdown(original.doc.type.schema, text, original.references);
  return read.blocks.map((block) => block.node);
}

function reads_as(original: MarkdownDocument, text: string, pieces: Piece[]): boolean {
  const read = read_markdown(original.doc.type.schema, text);
  const nodes = read.blocks.map((block) => block.node);
  return (
    Object.keys(original.references).every((label) => label in read.references) &&
    is_same_content(
      nodes,
      pieces.flatMap((piece) => piece.meaning),
    )
  );
}

function is_same_content(a: readonly Node[], b: readonly Node[]): boolean {
  return a.length === b.length && a.every((node, index) => !!b[index] && node.eq(b[index]));
}

/** The source text of consecutive blocks, without the link definitions between them. */
function source_of(original: MarkdownDocument, first: number, last: number): string {
  const { source, blocks } = original;
  return blocks
    .slice(first, last + 1)
    .map(({ from, to }, index) => {
      const gap = index === 0 ? '' : gap_before(original, first + index);
      return (gap.trim() === '' ? gap : line_end_of(source).repeat(2)) + source.slice(from, to);
    })
    .join('');
}

/** The source text between a block and the previous one, or at the edges of the text. */
function gap_before({ source, blocks }: MarkdownDocument, index: number): string {
  return source.slice(blocks[index - 1]?.to ?? 0, blocks[index]?.from);
}

/** Blocks that are still adjacent keep their original separator. Link definitions between blocks are always kept. */
function join_pieces(original: MarkdownDocument, pieces: Piece[], is_spaced = false): string {
  const line_end = line_end_of(original.source);
  const gap = (index: number) => gap_before(original, index);
  let text = '';
  const add = (block: string) => {
    if (block !== '') text += (text && line_end + line_end) + block;
  };

  let next_gap = 0;
  let last_old: number | undefined = -1;
  pieces.forEach(({ text: written, first, last, is_edited }, index) => {
    if (first !== undefined && last_old === first - 1) {
      const touches_edit = index > 0 && (is_edited || pieces[index - 1]?.is_edited);
      const is_line_end = /^[ \t]*(?:\r\n?|\n)[ \t]*$/.test(gap(first));
      text += (is_spaced && touches_edit && is_line_end ? line_end + line_end : gap(first)) + written;
    } else {
      for (; next_gap <= (first ?? -1); next_gap++) add(gap(next_gap).trim());
      add(written);
    }
    if (first !== undefined && last !== undefined) {
      for (next_gap = first + 1; next_gap <= last; next_gap++) add(gap(next_gap).trim());
    }
    last_old = last;
  });

  const { length } = original.blocks;
  for (; next_gap < length; next_gap++) add(gap(next_gap).trim());
  const end = gap(length);
  if (last_old === length - 1 || end.trim() === '') return text && text + end;
  add(end.trimStart());
  return text;
}

function line_end_of(source: string): string {
  return source.includes('\r\n') ? '\r\n' : '\n';
}
