/*
 * Builds a PDF and a ZIP archive in memory, with nothing but Node's zlib. Both builders append
 * parts to a growing file while noting the offset at which each part starts, then close with an
 * index of those offsets: the xref table in the PDF, the central directory in the ZIP. The index
 * comes last because its own position is known only once the parts are written.
 */
import { crc32, deflateRawSync, deflateSync } from 'node:zlib';

export const DOCX_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

/** A text at a place of an A4 page, in points from its top left corner. */
export type PdfText = { text: string; top: number; left?: number; size?: number };
/** `annotations` are PDF dictionaries, `drawing` is PDF operators. */
export type PdfPage = { texts: PdfText[]; annotations?: string[]; drawing?: string };

/**
 * WinAnsi bytes for signs that Latin-1 lacks. The file is written as latin1, which would cut such
 * a sign's code to its low byte, so other signs above U+00FF must stay out of the texts.
 */
const windows_1252 = (sign: string) => '\x80\x92\x95\x96\x9c'.charAt('€’•–œ'.indexOf(sign));

/** A PDF in Helvetica. `trailer` is added to the file's trailer dictionary. */
export function make_pdf(pages: PdfPage[], trailer = ''): Buffer {
  const literal = (text: string) => text.replace(/[()\\]/g, '\\$&').replace(/[€’•–œ]/g, windows_1252);
  // PDF measures upwards from the bottom of the page, hence 842 - top: a top of 80 becomes 762.
  const draw = ({ text, top, left = 70, size = 11 }: PdfText) =>
    `BT /F ${size} Tf ${left} ${842 - top} Td (${literal(text)}) Tj ET`;
  // An object's number is its position here plus one: the first three are fixed, then page i takes
  // 4 + 2i and its content 5 + 2i. An object added before the pages would shift these references.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, index) => `${4 + 2 * index} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
    ...pages.flatMap(({ texts, annotations = [], drawing = '' }, index) => {
      const stream = deflateSync(Buffer.from(drawing + texts.map(draw).join('\n'), 'latin1')).toString('latin1');
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F 3 0 R >> >>
          /Contents ${5 + 2 * index} 0 R /Annots [${annotations.join(' ')}] >>`,
        `<< /Length ${stream.length} /Filter /FlateDecode >>\nstream\n${stream}\nendstream`,
      ];
    }),
  ];
  let file = '%PDF-1.4\n';
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  for (const [index, object] of objects.entries()) {
    // In latin1 one character is one byte, so file.length is the object's byte offset, provided it
    // is read before the object is appended.
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
  }
  const end = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R ${trailer} >>\nstartxref\n${file.length}\n%%EOF`;
  return Buffer.from(file + table + end, 'latin1');
}

export function make_zip(files: Record<string, string | Buffer>): Buffer {
  const numbers = (bytes: 2 | 4, ...values: number[]) => {
    const buffer = Buffer.alloc(bytes * values.length);
    for (const [index, value] of values.entries()) buffer.writeUIntLE(value, bytes * index, bytes);
    return buffer;
  };
  let entries = Buffer.alloc(0);
  let directory = Buffer.alloc(0);
  for (const [path, text] of Object.entries(files)) {
    const [name, content] = [Buffer.from(path), Buffer.from(text)];
    const packed = deflateRawSync(content);
    const sizes = numbers(4, crc32(content), packed.length, content.length);
    const header = [numbers(2, 20, 0, 8, 0, 33), sizes, numbers(2, name.length, 0)];
    const place = [numbers(2, 0, 0, 0), numbers(4, 0, entries.length)];
    // entries.length is where this file's local header will start, so the directory record must be
    // made before entries grows.
    directory = Buffer.concat([directory, numbers(4, 0x02014b50), numbers(2, 20), ...header, ...place, name]);
    entries = Buffer.concat([entries, numbers(4, 0x04034b50), ...header, name, packed]);
  }
  const count = Object.keys(files).length;
  const end = [numbers(4, 0x06054b50), numbers(2, 0, 0, count, count), numbers(4, directory.length, entries.length)];
  return Buffer.concat([entries, directory, ...end, numbers(2, 0)]);
}
