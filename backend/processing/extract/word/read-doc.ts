import { type Block, is_hidden_text, on_one_line, write_blocks } from '../blocks.ts';
import { type ReadText, Unreadable } from '../outcomes.ts';
import { is_sum, typed_block } from '../typed-structure.ts';
import { CELL_LINE, read_letters } from './doc-letters.ts';
import { read_edges, said_in } from './page-edges.ts';

/** Keeps typographic quotes and dashes; leaves out the text boxes of headers and footers. */
const OPTIONS = { filterUnicode: false, includeHeadersAndFooters: false };
const EDGE_BOXES = { filterUnicode: false, includeBody: false };

const SECTOR_BYTES = 512;
const WORD_97_MAGIC = 0xa5ec;
const ENCRYPTED_FLAG = 0x0100;

/** The library gives text only: neither styles nor automatic numbers. No number is invented in their place. */
export async function read_doc(bytes: Uint8Array): Promise<ReadText> {
  const file = Buffer.from(bytes);
  // A spreadsheet or an e-mail has the same signature.
  if (!file.includes('WordDocument', 0, 'utf16le')) {
    throw new Unreadable(file.includes('Root Entry', 0, 'utf16le') ? 'mislabelled' : 'damaged');
  }
  if (is_encrypted(file)) throw new Unreadable('locked');
  const { document, hidden } = await read_letters(file).catch((error: unknown) => {
    throw new Unreadable(/magic number: a[56]/.test(String(error)) ? 'too_old' : 'damaged');
  });
  const notes = `${document.getFootnotes(OPTIONS)}\n${document.getEndnotes(OPTIONS)}`.split('\n');
  const blocks = [...blocks_of(document.getBody(OPTIONS)), ...blocks_of(document.getTextboxes(OPTIONS))];
  const said = said_in(blocks);
  const headers = `${document.getHeaders({ ...OPTIONS, includeFooters: false })}\n${document.getTextboxes(EDGE_BOXES)}`;
  return write_blocks([
    ...read_edges(blocks_of(headers), said),
    ...blocks,
    ...read_edges(blocks_of(document.getFooters(OPTIONS)), said),
    ...notes.map((text): Block => ({ kind: 'paragraph', text })),
    ...(is_hidden_text([hidden]) ? [{ kind: 'invisible', text: hidden } as const] : []),
  ]);
}

/** The document's header begins a sector, and stays readable when the rest is encrypted. */
function is_encrypted(file: Buffer): boolean {
  for (let at = SECTOR_BYTES; at + 12 <= file.length; at += SECTOR_BYTES) {
    const is_header = file.readUInt16LE(at) === WORD_97_MAGIC && file.readUInt16LE(at + 2) < 0x0200;
    if (is_header) return (file.readUInt16LE(at + 10) & ENCRYPTED_FLAG) !== 0;
  }
  return false;
}

/** Each cell of a table comes with a tab after it, and each row on a line. */
function blocks_of(text: string): Block[] {
  const lines = text.split('\n');
  const is_row = (line = '') => line.endsWith('\t') && line.trim() !== '' && line.indexOf('\t') < line.length - 1;
  const blocks: Block[] = [];
  lines.forEach((line, index) => {
    const last = blocks.at(-1);
    const cells = line
      .split('\t')
      .slice(0, -1)
      .map((cell) => on_one_line(cell.split(CELL_LINE)));
    if (is_row(line) && last?.kind === 'table') last.rows.push(cells);
    else if (is_row(line) && is_row(lines[index + 1])) blocks.push({ kind: 'table', rows: [cells] });
    else blocks.push(...line.split(CELL_LINE).map((part) => typed_block(part.trim())));
  });
  return blocks.map((block) => (block.kind === 'table' ? { ...block, rows: without_guesses(block.rows) } : block));
}

/** Some cells of a shorter row are joined, and the library doesn't tell which: its sums claim no column. */
function without_guesses(rows: string[][]): string[][] {
  const width = rows[0]?.length ?? 0;
  return rows.map((row) => (row.length < width && row.some(is_sum) ? [on_one_line(row)] : row));
}
