import type { Mark, MarkType, Node } from '@tiptap/pm/model';
import { Transform } from '@tiptap/pm/transform';

/** The marks that Markdown writes with delimiters on both sides, rarest first. */
export const SIGNED_MARKS = ['strike', 'italic', 'bold'];

export function link_of(node: Node): Mark | undefined {
  return node.marks.find((mark) => mark.type.name === 'link');
}

/** Removes the rarest of the adjoining marks around a position, or else all marks of the text. */
export function narrow_marks(textblock: Node, position: number): Node {
  const change = new Transform(textblock);
  const types = SIGNED_MARKS.flatMap((name) => textblock.type.schema.marks[name] ?? []);
  const together = marked_ranges(textblock, types).find(({ from, to }) => from <= position && position <= to);
  for (const type of types) {
    const range = marked_ranges(textblock, [type]).find(
      ({ from, to }) => together && from < together.to && together.from < to,
    );
    if (range) return change.removeMark(range.from, range.to, type).doc;
  }
  for (const type of types) change.removeMark(0, textblock.content.size, type);
  return change.doc;
}

/** Markdown keeps neither spaces nor line breaks at the start and the end of a text. */
export function trim_blanks(textblock: Node): Node {
  const text = text_by_position(textblock);
  const from = /^[ \t\n]*/.exec(text)?.[0].length ?? 0;
  const to = Math.max(from, text.replace(/(?<![ \t\n])[ \t\n]+$/, '').length);
  return textblock.cut(from, to);
}

/**
 * A delimited mark can't start or end at a space, nor at punctuation that touches a word outside it, as in "(a)bc". The
 * mark is shrunk to exclude that character, which looks almost the same.
 */
export function fit_marks(textblock: Node): Node {
  const change = new Transform(textblock);
  const text = text_by_position(textblock);
  const link_edges = find_link_edges(textblock);
  // The brackets of a link count as punctuation.
  const outside = (edge: number, position: number) => (link_edges.has(edge) ? ']' : text[position]);

  for (const name of SIGNED_MARKS) {
    const type = textblock.type.schema.marks[name];
    if (!type) continue;
    for (const { from, to } of marked_ranges(textblock, [type], link_edges)) {
      let start = from;
      let end = to;
      while (start < end && !can_border(text[start], outside(start, start - 1))) start++;
      while (end > start && !can_border(text[end - 1], outside(end, end))) end--;
      if (start > from) change.removeMark(from, start, type);
      if (end < to) change.removeMark(end, to, type);
    }
  }
  return change.doc;
}

function can_border(inside: string | undefined, outside: string | undefined): boolean {
  if (inside === undefined || /\s/.test(inside)) return false;
  return !is_sign(inside) || outside === undefined || /\s/.test(outside) || is_sign(outside);
}

function is_sign(character: string): boolean {
  return /[\p{P}\p{S}]/u.test(character);
}

/** One character per position: a line break counts as a space, an image as punctuation. */
function text_by_position(textblock: Node): string {
  return textblock.textBetween(0, textblock.content.size, '', (leaf) => (leaf.type.name === 'hardBreak' ? '\n' : '!'));
}

function find_link_edges(textblock: Node): Set<number> {
  const edges = new Set<number>();
  let last_link: Mark | undefined;
  textblock.forEach((node, offset) => {
    const link = link_of(node);
    if (link ? !last_link?.eq(link) : last_link) edges.add(offset);
    last_link = link;
  });
  if (last_link) edges.add(textblock.content.size);
  return edges;
}

function marked_ranges(textblock: Node, types: MarkType[], borders?: Set<number>): { from: number; to: number }[] {
  const ranges: { from: number; to: number }[] = [];
  textblock.forEach((node, offset) => {
    if (!types.some((type) => type.isInSet(node.marks))) return;
    const last = ranges.at(-1);
    if (last?.to === offset && !borders?.has(offset)) last.to += node.nodeSize;
    else ranges.push({ from: offset, to: offset + node.nodeSize });
  });
  return ranges;
}
