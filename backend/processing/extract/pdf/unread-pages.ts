import { OPS, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import type { Piece } from './lines.ts';

/** A scanner's stamp or an exhibit's number is shorter than this. */
const STAMP_LENGTH = 80;
/** The share of a page that pictures must cover, and the least that one strip of a scan covers. */
const COVERED_MIN = 0.5;
const STRIP_MIN = 0.01;

const LOST_CONTENT = /Invalid stream|getContentStream - ignoring|getTextContent - ignoring (?:errors|XObject)/;

/**
 * The library makes do with what it can decode. It tells of skipped content only on the console, and of a wrong
 * checksum not at all. Both are watched here until `stop` is called, so one process must not read two files at once.
 */
export function listen_for_damage() {
  const { warn } = console;
  const Unwatched = globalThis.DecompressionStream;
  let count = 0;
  console.warn = (message) => {
    if (LOST_CONTENT.test(String(message))) count += 1;
  };
  globalThis.DecompressionStream = class extends Unwatched {
    constructor(...format: ConstructorParameters<typeof Unwatched>) {
      super(...format);
      const { readable, writable } = new TransformStream();
      // A stream that merely lacks its end is common in sound files, and has another code.
      this.readable.pipeTo(writable).catch((error) => {
        if ((error?.cause ?? error)?.code === 'Z_DATA_ERROR') count += 1;
      });
      Object.defineProperty(this, 'readable', { value: readable });
    }
  };
  return {
    count: () => count,
    stop() {
      console.warn = warn;
      globalThis.DecompressionStream = Unwatched;
    },
  };
}

/** Whether the page is a picture with next to no text. The file must be opened so that pictures aren't decoded. */
export async function is_scanned(page: PDFPageProxy, pieces: Piece[]): Promise<boolean> {
  if (pieces.reduce((length, { text }) => length + text.length, 0) >= STAMP_LENGTH) return false;
  const [left = 0, bottom = 0, right = 0, top = 0] = page.view;
  const page_area = (right - left) * (top - bottom);
  const { fnArray, argsArray } = await page.getOperatorList();
  // A picture is a square of side 1, stretched to its size. Nothing else is drawn at such a scale.
  const saved: number[] = [];
  let area = 1;
  let covered = 0;
  for (const [index, operator] of fnArray.entries()) {
    if (operator === OPS.save || operator === OPS.paintFormXObjectBegin) saved.push(area);
    else if (operator === OPS.restore || operator === OPS.paintFormXObjectEnd) area = saved.pop() ?? 1;
    else if (operator === OPS.transform) {
      const [a, b, c, d] = argsArray[index];
      area *= Math.abs(a * d - b * c);
      if (area >= STRIP_MIN * page_area) covered += area;
    }
  }
  return covered >= COVERED_MIN * page_area;
}
