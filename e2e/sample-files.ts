import { make_zip } from '#backend/demo/documents/file-formats.ts';

export { DOCX_TYPE, make_pdf, make_zip, type PdfPage, type PdfText } from '#backend/demo/documents/file-formats.ts';

/** For a page's `drawing`: a picture of this size in points, by default the whole page, as in a scan. */
export const picture = (width = 595, height = 842) =>
  `q ${width} 0 0 ${height} 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID 80> EI Q\n`;

/** A .docx from the XML inside its body and, if any, inside its other parts. */
export function make_docx(
  body: string,
  parts: { styles?: string; numbering?: string; footnotes?: string } = {},
): Buffer {
  const part = (root: string, content: string) =>
    `<?xml version="1.0"?><w:${root} xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${content}</w:${root}>`;
  return make_zip({
    'word/document.xml': part('document', `<w:body>${body}</w:body>`),
    ...Object.fromEntries(Object.entries(parts).map(([name, content]) => [`word/${name}.xml`, part(name, content)])),
  });
}

const SECTOR = 512;
const [FREE, CHAIN_END, TABLE_SECTOR] = [0xffffffff, 0xfffffffe, 0xfffffffd];

/** A compound file, the container of .doc and of locked .docx, with up to three streams of 4 kB each. */
export function make_compound_file(streams: Record<string, Buffer>): Buffer {
  const contents = Object.entries(streams);
  const file = Buffer.alloc(SECTOR * (3 + 8 * contents.length));
  const put = (at: number, ...values: number[]) => {
    for (const [index, value] of values.entries()) file.writeUInt32LE(value, at + 4 * index);
  };
  file.write('d0cf11e0a1b11ae1', 'hex');
  file.write('3e000300feff09000600', 24, 'hex');
  file.fill(0xff, 76, 2 * SECTOR);
  put(44, 1, 1, 0, 4096, CHAIN_END, 0, CHAIN_END, 0, 0);
  put(SECTOR, TABLE_SECTOR, CHAIN_END);
  const describe = (index: number, name: string, type: number, links: number[], start: number, size: number) => {
    const at = 2 * SECTOR + 128 * index;
    file.write(name, at, 'utf16le');
    file.set([2 * name.length + 2, 0, type, 1], at + 64);
    put(at + 68, ...links);
    put(at + 116, start, size);
  };
  describe(0, 'Root Entry', 5, [FREE, FREE, 1], CHAIN_END, 0);
  contents.forEach(([name, content], index) => {
    const start = 2 + 8 * index;
    describe(index + 1, name, 2, [FREE, index + 1 < contents.length ? index + 2 : FREE, FREE], start, 8 * SECTOR);
    put(SECTOR + 4 * start, ...[1, 2, 3, 4, 5, 6, 7].map((step) => start + step), CHAIN_END);
    content.copy(file, SECTOR * (start + 1));
  });
  return file;
}

/**
 * A .doc of up to 1,000 characters, "\r" ending each paragraph. The first bytes of its header can be replaced. `letters` names
 * words of the text, in their order, with the settings that their letters have, in hexadecimal.
 */
export function make_doc(text: string, header = 'eca5c100', letters: [words: string, settings: string][] = []): Buffer {
  const TEXT_AT = 2048;
  const LETTERS_AT = 1024;
  const document = Buffer.alloc(4096);
  document.write(header, 'hex');
  document.writeUInt32LE(TEXT_AT, 0x18);
  document.writeUInt32LE(text.length, 0x4c);
  document.write(text, TEXT_AT, 'utf16le');
  // One piece that holds the whole text.
  const table = Buffer.alloc(LETTERS_AT + 12);
  table.set([2, 16]);
  table.writeUInt32LE(text.length, 9);
  table.writeUInt32LE(TEXT_AT, 15);

  if (letters.length > 0) {
    // One page of settings: the places where they change, where each stands, the settings themselves, their number.
    document.writeUInt32LE(LETTERS_AT, 0xfa);
    document.writeUInt32LE(12, 0xfe);
    table.writeUInt32LE(1, LETTERS_AT + 8);
    const page = document.subarray(SECTOR, 2 * SECTOR);
    const places = letters.flatMap(([words]) => [text.indexOf(words), text.indexOf(words) + words.length]);
    for (const [index, place] of places.entries()) page.writeUInt32LE(TEXT_AT + 2 * place, 4 * index);
    letters.forEach(([, settings], index) => {
      const at = 256 + 16 * index;
      page[4 * places.length + 2 * index] = at / 2;
      page[at] = settings.length / 2;
      page.write(settings, at + 1, 'hex');
    });
    page[SECTOR - 1] = places.length - 1;
  }
  return make_compound_file({ WordDocument: document, '0Table': table });
}
