import { open_pdf } from '#backend/processing/extract/pdf/open-pdf.ts';
import { draw_for_reading } from '#backend/processing/recognise/draw-page.ts';
import { make_pdf, type PdfText } from './sample-files.ts';

/** For a page's `drawing`: an illegible text without ink. All of such a page is read from its picture. */
export const ILLEGIBLE = `q BT 3 Tr /F 9 Tf (${'x'.repeat(400)}) Tj ET Q\n`;

/**
 * For a page's `drawing`: what a scanner makes of a page that lies on it turned by `quarter_turns`, and a little askew.
 * The picture is `height` points high.
 */
export async function scan(texts: PdfText[], quarter_turns = 0, height = 842, drawing = ''): Promise<string> {
  const loading = open_pdf(make_pdf([{ texts, drawing }]));
  const document = await loading.promise;
  const posture = { quarter_turns, slant: 1.5, letter_height: undefined };
  const { picture } = await draw_for_reading(document, await document.getPage(1), posture);
  await loading.destroy();
  const row_bytes = Math.ceil(picture.width / 8);
  const bits = Buffer.alloc(row_bytes * picture.height);
  for (const [index, shade] of picture.pixels.entries()) {
    const [x, y] = [index % picture.width, Math.floor(index / picture.width)];
    if (shade > 128) bits[y * row_bytes + (x >> 3)] = (bits[y * row_bytes + (x >> 3)] ?? 0) | (128 >> (x & 7));
  }
  const header = `BI /W ${picture.width} /H ${picture.height} /BPC 1 /CS /G /F /AHx ID`;
  return `q 595 0 0 ${height} 0 0 cm ${header} ${bits.toString('hex')}> EI Q\n`;
}
