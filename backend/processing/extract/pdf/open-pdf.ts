import { createRequire } from 'node:module';
import { dirname } from 'node:path';
import { getDocument, type PDFDocumentLoadingTask, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs';

const LIBRARY = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));

/** Without pictures, a page's text is read faster. */
export function open_pdf(bytes: Uint8Array, { with_pictures = true } = {}): PDFDocumentLoadingTask {
  return getDocument({
    // The library takes over the bytes that it is given.
    data: new Uint8Array(bytes),
    cMapUrl: `${LIBRARY}/cmaps/`,
    standardFontDataUrl: `${LIBRARY}/standard_fonts/`,
    wasmUrl: `${LIBRARY}/wasm/`,
    isEvalSupported: false,
    maxImageSize: with_pictures ? -1 : 0,
    verbosity: VerbosityLevel.WARNINGS,
  });
}
