import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { createWorker, OEM, PSM, type Word } from 'tesseract.js';
import type { DrawnPage } from './draw-page.ts';

/** It reads English words well enough too. Of the package's two sets this is the smaller one, and no worse. */
const LANGUAGE = 'fra';
const LANGUAGE_FOLDER = join(
  dirname(createRequire(import.meta.url).resolve(`@tesseract.js-data/${LANGUAGE}/package.json`)),
  '4.0.0_best_int',
);

/** A line of text, in pixels from the upper left corner. Its height reaches from the top of a "b" to the foot of a "p". */
export type FoundLine = { words: Word[]; baseline: number; height: number };
/** The lines of each block, in the order in which they are read. The confidence is in percent. */
export type Reading = { blocks: FoundLine[][]; confidence: number };
export type Rectangle = { left: number; top: number; width: number; height: number };
export type Engine = Awaited<ReturnType<typeof open_engine>>;

/** All that it needs is installed: without `langPath` it would fetch the language from the web. */
export async function open_engine() {
  const worker = await createWorker(LANGUAGE, OEM.LSTM_ONLY, {
    langPath: LANGUAGE_FOLDER,
    cacheMethod: 'none',
    // Failures also reject the call that they concern.
    errorHandler: () => undefined,
  });
  // It would read each doubtful line again, as white on black.
  await worker.setParameters({ tessedit_do_invert: '0' });
  return {
    /** Reads the whole page or, as a single block, a part of it. */
    async read({ picture, dpi }: DrawnPage, rectangle?: Rectangle): Promise<Reading> {
      const { width, height, pixels } = picture;
      await worker.setParameters({
        tessedit_pageseg_mode: rectangle ? PSM.SINGLE_BLOCK : PSM.AUTO,
        user_defined_dpi: String(dpi),
      });
      const file = Buffer.concat([Buffer.from(`P5 ${width} ${height} 255\n`), pixels]);
      const { data } = await worker.recognize(file, rectangle && { rectangle }, { text: false, blocks: true });
      const blocks = (data.blocks ?? []).map(({ paragraphs }) =>
        paragraphs
          .flatMap(({ lines }) => lines)
          .map(({ words, baseline, rowAttributes }) => ({
            words,
            baseline: (baseline.y0 + baseline.y1) / 2,
            height: rowAttributes.rowHeight,
          })),
      );
      return { blocks, confidence: data.confidence };
    },
  };
}
