import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { storable } from '../extract/encodings.ts';
import type { Font, Piece, RecognisedPage } from '../extract/pdf/lines.ts';
import { type DrawnPage, draw_for_reading, look_at } from './draw-page.ts';
import type { Engine, FoundLine, Reading } from './engine.ts';
import { join_pieces } from './join-pieces.ts';
import { median } from './median.ts';
import { mend_reading } from './mend-reading.ts';
import type { Posture } from './posture.ts';
import { unread_share, without_rules } from './rules.ts';
import { find_typed_text, read_beside, with_typed_text } from './typed-text.ts';

const FONT: Font = { name: 'recognised', is_monospace: false };
/** From the top of a "b" to the foot of a "p", as a share of the type size. */
const LETTERS_SHARE = 0.9;
/** Sizes are measured on the letters: within this share of the page's usual size, they are the same. */
const SAME_SIZE = 0.1;
/** In percent. Below, a page may have been read upside down, or holds no text. */
const DOUBTFUL = 75;
/** In signs. Such a word is wider than it is high. */
const LONG_WORD = 4;
/** Of a page's ink. */
const UNREAD_MAX = 0.1;

/** The words that a page shows. */
export async function recognise_page(
  document: PDFDocumentProxy,
  number: number,
  engine: Engine,
): Promise<RecognisedPage> {
  const page = await document.getPage(number);
  try {
    const upright = await read_upright(document, page, engine);
    const best = await read_between_rules(upright, engine);
    const lines = await mend_reading(best.drawn, best.reading, engine);
    const typed = await find_typed_text(page, best.drawn, lines, FONT);
    const others = read_beside(typed, lines);
    // If there is nothing else, the file's own text is the whole text.
    const pieces = others.length > 0 ? with_typed_text(pieces_of(others, best.drawn), typed, others) : [];
    return { pieces, confidence: best.reading.confidence };
  } finally {
    page.cleanup();
  }
}

type Read = { drawn: DrawnPage; reading: Reading };

/** The engine tells how a short text lies, which its picture often doesn't: upside down, hardly a word is sure. */
async function read_upright(document: PDFDocumentProxy, page: PDFPageProxy, engine: Engine): Promise<Read> {
  const [likely, other] = await look_at(document, page);
  const read = async (posture: Posture) => {
    const drawn = await draw_for_reading(document, page, posture);
    return { drawn, reading: await engine.read(drawn), quarter_turns: posture.quarter_turns };
  };
  let best = await read(likely);
  if (best.reading.confidence < DOUBTFUL && best.reading.blocks.length > 0) {
    const opposite = await read({ ...likely, quarter_turns: (likely.quarter_turns + 2) % 4 });
    if (opposite.reading.confidence > best.reading.confidence) best = opposite;
  }
  return runs_downwards(best.reading) ? read({ ...other, quarter_turns: (best.quarter_turns + 3) % 4 }) : best;
}

/** The engine also reads a page whose lines run from top to bottom, but muddles their order. */
function runs_downwards({ blocks }: Reading): boolean {
  const words = blocks
    .flat()
    .flatMap((line) => line.words.filter(({ text, confidence }) => text.length >= LONG_WORD && confidence >= DOUBTFUL));
  const tall = words.filter(({ bbox: { x0, y0, x1, y1 } }) => y1 - y0 > x1 - x0);
  return tall.length > words.length / 2;
}

/** Between double lines, the engine takes whole columns of a table for pictures, and skips them. */
async function read_between_rules(read: Read, engine: Engine): Promise<Read> {
  const drawn = without_rules(read.drawn);
  const unread = drawn ? unread_share(drawn.picture, read.reading) : 0;
  if (!drawn || unread < UNREAD_MAX) return read;
  const reading = await engine.read(drawn);
  const is_better = reading.confidence >= DOUBTFUL && unread_share(drawn.picture, reading) < unread / 2;
  return is_better ? { drawn, reading } : read;
}

function pieces_of(lines: FoundLine[], { picture, scale }: DrawnPage): Piece[] {
  const usual = median(lines.flatMap(({ words, height }) => words.map(() => height)));
  return lines.flatMap(({ words, baseline, height }) => {
    const is_usual = Math.abs(height - usual) <= SAME_SIZE * usual;
    const size = (is_usual ? usual : height) / LETTERS_SHARE / scale;
    const y = (picture.height - baseline) / scale;
    const pieces = words.map(({ text, bbox: { x0, x1 } }) => ({
      text: `${storable(text)} `,
      x: x0 / scale,
      y,
      width: (x1 - x0) / scale,
      size,
      font: FONT,
    }));
    return join_pieces(pieces);
  });
}
