/*
 * Turns a piece's one-block-a-line text into the fields of a deposit: Markdown as it is for a
 * typed text, or a base64 file with its MIME type. The lines are parsed once into blocks of level
 * and text, and the PDF, DOCX and HTML writers each lay out those same blocks, while the Markdown
 * forms reuse the raw lines.
 */
import { DOCX_TYPE, make_pdf, make_zip, type PdfPage } from './file-formats.ts';
import type { Piece } from './piece.ts';

/** `level` is 0 for a paragraph. */
type Block = { level: number; text: string };

/** The fields of a deposit that carry a piece's content. */
export function content_of({ format, text, title }: Piece) {
  const lines = text.trim().split('\n');
  // The count of leading # is the level: "## Faits" gives 2. An empty line would give -1, so texts
  // must not contain one.
  const blocks = lines.map((line) => ({ level: line.search(/[^#]/), text: line.replace(/^#+ /, '') }));
  const file = (file_mime: string, content: string | Buffer) => ({
    file_mime,
    file_base64: Buffer.from(content).toString('base64'),
  });
  switch (format) {
    case 'text':
      return { content_markdown: lines.join('\n\n') };
    case 'md':
      return file('text/markdown', lines.join('\n\n'));
    case 'pdf':
      return file('application/pdf', write_pdf(blocks));
    case 'docx':
      return file(DOCX_TYPE, write_docx(blocks));
    case 'html':
      return file('text/html', write_html(title, blocks));
  }
}

/**
 * Indexed by level: paragraph, title, subtitle.
 */
const TYPE_SIZES = [11, 16, 13];
const PAGE = { top: 80, bottom: 760, width: 455 };
const LINE_SPACING = 1.3;
/** The mean width of a letter of Helvetica, as a share of the type size. */
const LETTER_WIDTH = 0.5;

function write_pdf(blocks: Block[]): Buffer {
  const pages: PdfPage[] = [];
  // Infinity makes the first line open the first page, by the same test as a full page.
  let top = Number.POSITIVE_INFINITY;
  for (const { level, text } of blocks) {
    // At size 11 a line holds one character plus up to 82 (455 / 11 / 0.5, rounded down). It ends
    // before a space or at the end of the text, but not before a space followed by : ; » € or %,
    // which French typography keeps with the preceding word.
    const size = TYPE_SIZES[level] ?? 11;
    // bounded: the demonstration's own texts
    const line = new RegExp(`\\S.{0,${Math.floor(PAGE.width / size / LETTER_WIDTH)}}(?= (?![:;»€%])|$)`, 'g');
    for (const [words] of text.matchAll(line)) {
      if (top > PAGE.bottom) {
        pages.push({ texts: [] });
        top = PAGE.top;
      }
      // Only the drawn position is rounded; `top` keeps its fraction, so 14.3-point steps do not
      // drift.
      pages.at(-1)?.texts.push({ text: words, top: Math.round(top), size });
      top += size * LINE_SPACING;
    }
    top += size;
  }
  return make_pdf(pages);
}

/**
 * The ampersand goes first, or the one in "&lt;" would be escaped again.
 */
const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

const OFFICE = 'http://schemas.openxmlformats.org';
const WORD_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml';

function write_docx(blocks: Block[]): Buffer {
  const part = (root: string, content: string) =>
    `<w:${root} xmlns:w="${OFFICE}/wordprocessingml/2006/main">${content}</w:${root}>`;
  // Targets are relative to the folder of the part that owns the link, hence "styles.xml" without
  // "word/".
  const link = (type: string, target: string) =>
    `<Relationships xmlns="${OFFICE}/package/2006/relationships"><Relationship Id="r1" Target="${target}"
      Type="${OFFICE}/officeDocument/2006/relationships/${type}"/></Relationships>`;
  // Sizes are in half-points, so 11 becomes 22. The id S0, S1 or S2 must match the one `paragraph`
  // writes.
  const style = (size: number, level: number) =>
    `<w:style w:type="paragraph" w:styleId="S${level}"><w:name w:val="${level ? `heading ${level}` : 'Body Text'}"/>
      <w:pPr><w:spacing w:after="160"/></w:pPr><w:rPr>${level ? '<w:b/>' : ''}<w:sz w:val="${2 * size}"/></w:rPr></w:style>`;
  const paragraph = ({ level, text }: Block) =>
    `<w:p><w:pPr><w:pStyle w:val="S${level}"/></w:pPr><w:r><w:t>${escaped(text)}</w:t></w:r></w:p>`;
  return make_zip({
    '[Content_Types].xml': `<Types xmlns="${OFFICE}/package/2006/content-types">
      <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
      <Override PartName="/word/document.xml" ContentType="${WORD_TYPE}.document.main+xml"/>
      <Override PartName="/word/styles.xml" ContentType="${WORD_TYPE}.styles+xml"/></Types>`,
    '_rels/.rels': link('officeDocument', 'word/document.xml'),
    'word/_rels/document.xml.rels': link('styles', 'styles.xml'),
    'word/styles.xml': part('styles', TYPE_SIZES.map(style).join('')),
    'word/document.xml': part('document', `<w:body>${blocks.map(paragraph).join('')}</w:body>`),
  });
}

function write_html(title: string, blocks: Block[]): string {
  // Level 0 is falsy and gives a paragraph; 1 and 2 give h1 and h2.
  const body = blocks.map(({ level, text }) =>
    level ? `<h${level}>${escaped(text)}</h${level}>` : `<p>${escaped(text)}</p>`,
  );
  return `<!doctype html>\n<html lang="fr"><meta charset="utf-8"><title>${escaped(title)}</title>\n${body.join('\n')}</html>`;
}
