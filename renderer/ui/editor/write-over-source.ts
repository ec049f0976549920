import type { Node } from '@tiptap/pm/model';
import { edit_source } from './edit-source.ts';
import { type Difference, list_differences } from './list-differences.ts';
import { type MarkdownDocument, read_markdown, type SourceBlock } from './read-markdown.ts';
import { write_markdown } from './write-markdown.ts';

/**
 * The edited document as Markdown. Blocks that nobody edited keep their source text to the letter, and so does
 * everything around the edited words in the others.
 */
export function write_over_source(original: MarkdownDocument, edited: Node): string {
  if (edited.eq(original.doc)) return original.source;

  // A block can change how the next one reads, as when two lists come to stand together. Then the blocks beside
  // the edited ones are written anew too, and in the last resort all of them.
  for (const beside of [0, 1]) {
    const pieces = write_pieces(original, edited.children, beside);
    const text = join_pieces(original, pieces);
    const meaning = pieces.flatMap((piece) => piece.meaning);
    if (is_same_content(read_blocks(original, text), meaning)) return text;
  }
  return join_pieces(original, [write_anew(original, edited.children)]);
}

/** `meaning` is what the text must read as; `old` is the place of the block that it stands for. */
type Piece = { text: string; meaning: readonly Node[]; old?: number };

function write_pieces(original: MarkdownDocument, children: readonly Node[], beside: number): Piece[] {
  const { blocks } = original;
  // An empty paragraph has no Markdown. The editor keeps one below a table that ends the document.
  const nodes = children.filter((node) => node.type.name !== 'paragraph' || node.childCount > 0);
  const changes = list_differences(blocks.length, nodes.length, (a, b) => !!nodes[b] && !!blocks[a]?.node.eq(nodes[b]));

  const pieces: Piece[] = [];
  let next_old = 0;
  const keep_up_to = (end: number) => {
    for (const block of blocks.slice(next_old, end)) {
      pieces.push({ text: source_of(original, block), meaning: [block.node], old: next_old });
      next_old++;
    }
  };
  for (const change of widen(changes, beside, blocks.length)) {
    keep_up_to(change.from_a);
    const replaced = blocks.slice(change.from_a, change.to_a);
    const replacing = nodes.slice(change.from_b, change.to_b);
    if (beside > 0) {
      pieces.push(write_anew(original, replacing));
    } else {
      replacing.forEach((node, index) => {
        pieces.push(write_edited(original, replaced[index], node, change.from_a + index));
      });
    }
    next_old = change.to_a;
  }
  keep_up_to(blocks.length);
  return pieces;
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
  const text = write_markdown(nodes, { has_references: Object.keys(original.references).length > 0 });
  return { text: text.replaceAll('\n', line_end_of(original.source)), meaning: read_blocks(original, text) };
}

function write_edited(original: MarkdownDocument, block: SourceBlock | undefined, node: Node, old: number): Piece {
  const moved = original.blocks.find((other) => other.node.eq(node));
  if (moved) return { text: source_of(original, moved), meaning: [node] };
  const anew = write_anew(original, [node]);
  if (!block?.node.sameMarkup(node)) return anew;

  const before = write_anew(original, [block.node]).text;
  const text = edit_source(source_of(original, block), before, anew.text);
  if (!is_same_content(read_blocks(original, text), anew.meaning)) return anew;
  return { text: text.replace(/\r?\n/g, line_end_of(original.source)), meaning: anew.meaning, old };
}

function read_blocks(original: MarkdownDocument, text: string): Node[] {
  const read = read_markdown(original.doc.type.schema, text, original.references);
  return read.blocks.map((block) => block.node);
}

function is_same_content(a: readonly Node[], b: readonly Node[]): boolean {
  return a.length === b.length && a.every((node, index) => !!b[index] && node.eq(b[index]));
}

function source_of({ source }: MarkdownDocument, { from, to }: SourceBlock): string {
  return source.slice(from, to);
}

/** Between blocks that still follow each other stands what stood there. Addresses defined in between always stay. */
function join_pieces({ source, blocks }: MarkdownDocument, pieces: Piece[]): string {
  const line_end = line_end_of(source);
  const gap = (index: number) => source.slice(blocks[index - 1]?.to ?? 0, blocks[index]?.from);
  let text = '';
  const add = (block: string) => {
    if (block !== '') text += (text && line_end + line_end) + block;
  };

  let next_gap = 0;
  let last_old: number | undefined = -1;
  for (const { text: written, old } of pieces) {
    if (old !== undefined && last_old === old - 1) {
      text += gap(old) + written;
    } else {
      for (; next_gap <= (old ?? -1); next_gap++) add(gap(next_gap).trim());
      add(written);
    }
    if (old !== undefined) next_gap = old + 1;
    last_old = old;
  }

  for (; next_gap < blocks.length; next_gap++) add(gap(next_gap).trim());
  const end = gap(blocks.length);
  if (last_old === blocks.length - 1 || end.trim() === '') return text && text + end;
  add(end.trimStart());
  return text;
}

function line_end_of(source: string): string {
  return source.includes('\r\n') ? '\r\n' : '\n';
}
