import { posix } from 'node:path';
import { type Block, note_call, struck, write_blocks, written_block } from '../blocks.ts';
import { format_number } from '../number-formats.ts';
import { type ReadText, Unreadable } from '../outcomes.ts';
import { HEADING_MAX_LENGTH, typed_block } from '../typed-structure.ts';
import { read_embedded_file } from './embedded-file.ts';
import { type ListMarker, read_numbering } from './numbering.ts';
import { read_styles, type Style, type Styles, with_properties } from './styles.ts';
import { child, children, number_setting, parse_xml, setting, switch_setting, type XmlElement } from './xml.ts';
import { open_zip } from './zip.ts';

type Context = {
  styles: Styles;
  next_marker: (style: Style) => ListMarker | undefined;
  /** Registers the note that a reference points to, and returns its label. */
  call_note: (reference: XmlElement) => string | undefined;
  /** The file that an element puts in its place. */
  embedded_file: (element: XmlElement) => Buffer | undefined;
};

/** Tracked deletions, the old place of moved text, and properties: none of them is text of the document. */
const SKIPPED = new Set(['del', 'moveFrom', 'pPr', 'rPr', 'sdtPr', 'tcPr', 'trPr', 'tblPr', 'sectPr', 'rt']);
const SIGNS = new Map(Object.entries({ tab: '\t', ptab: '\t', br: '\n', cr: '\n', noBreakHyphen: '-' }));
/** The characters of symbol fonts that carry meaning in a form. */
const SYMBOLS = new Map(
  Object.entries({ F06F: '☐', F071: '☐', F072: '☐', F0A8: '☐', F0FD: '☒', F0FE: '☑', F0B7: '•' }),
);
const SPAN_MAX = 63;

/** Reads the body and its notes as they stand with all tracked changes accepted. Headers and footers are left out. */
export function read_docx(bytes: Uint8Array): ReadText {
  const { body, part, embedded_file } = open_package(bytes);
  const styles = read_styles(part('styles'));
  const by_id = (kind: string) =>
    new Map(children(part(`${kind}s`), kind).map((note) => [note.attributes['id'], note]));
  const footnotes = { format: 'decimal', count: 0, notes: by_id('footnote') };
  const endnotes = { format: 'lowerRoman', count: 0, notes: by_id('endnote') };
  const called: { label: string; note: XmlElement }[] = [];
  const context: Context = {
    styles,
    embedded_file,
    next_marker: read_numbering(part('numbering'), styles),
    call_note({ name, attributes }) {
      const series = name === 'footnoteReference' ? footnotes : endnotes;
      const note = series.notes.get(attributes['id']);
      if (!note) return undefined;
      series.count += 1;
      const label = format_number(series.count, series.format);
      called.push({ label, note });
      return label;
    },
  };
  const blocks = read_blocks(body, context);
  const notes = called.map(
    ({ label, note }): Block => ({ kind: 'note', label, text: flat(read_blocks(note, context)) }),
  );
  return write_blocks([...blocks, ...notes]);
}

/** Finds the parts by their relationships: their names are only a custom. */
function open_package(bytes: Uint8Array) {
  const unpack = open_zip(bytes);
  const xml = (name: string | undefined) => {
    const content = name === undefined ? undefined : unpack(name);
    return content?.length ? parse_xml(content) : undefined;
  };
  const related_to = (source: string) => {
    const folder = posix.dirname(source);
    const links = children(xml(posix.join(folder, '_rels', `${posix.basename(source)}.rels`)), 'Relationship');
    return (type: string, id?: string) => {
      const link = links.find(
        ({ attributes }) => attributes['Type']?.endsWith(`/${type}`) && (id === undefined || attributes['Id'] === id),
      );
      const target = link?.attributes['Target'];
      return target && posix.resolve('/', folder, target).slice(1);
    };
  };
  const main = related_to('')('officeDocument') ?? 'word/document.xml';
  const body = child(xml(main), 'body');
  // A spreadsheet or any other archive has the same signature.
  if (!body) throw new Unreadable('mislabelled');
  const name_of = related_to(main);
  return {
    body,
    part: (type: string) => xml(name_of(type) ?? `word/${type}.xml`),
    embedded_file({ attributes }: XmlElement) {
      const name = name_of('aFChunk', attributes['id'] ?? '');
      return name === undefined ? undefined : unpack(name);
    },
  };
}

/** The children that count. Of alternative forms of the same content, such as a text box, only the first does. */
function content_of(element: XmlElement): XmlElement[] {
  if (element.name === 'AlternateContent') return element.children.slice(0, 1);
  return element.children.filter(({ name }) => !SKIPPED.has(name));
}

/** The elements with one of these names, through whatever wraps them (content controls, tracked insertions). */
const find_all = (parent: XmlElement, ...names: string[]): XmlElement[] =>
  content_of(parent).flatMap((element) => (names.includes(element.name) ? [element] : find_all(element, ...names)));

function read_blocks(parent: XmlElement, context: Context): Block[] {
  const blocks: Block[][] = [];
  let joined: XmlElement[] = [];
  for (const element of find_all(parent, 'p', 'tbl', 'altChunk')) {
    if (element.name === 'tbl') {
      blocks.push(read_table(element, context));
    } else if (element.name === 'altChunk') {
      const file = context.embedded_file(element);
      if (file) blocks.push([written_block(read_embedded_file(file))]);
    } else if (child(element, 'pPr', 'rPr', 'del') || child(element, 'pPr', 'rPr', 'moveFrom')) {
      // Its paragraph mark is deleted: it takes no number, and what is left of it begins the next paragraph.
      joined.push(...content_of(element));
    } else {
      blocks.push(read_paragraph({ ...element, children: [...joined, ...element.children] }, context));
      joined = [];
    }
  }
  blocks.push(read_paragraph({ name: 'p', attributes: {}, children: joined, text: '' }, context));
  return blocks.flat();
}

/** A paragraph, then the text boxes that are anchored in it. */
function read_paragraph(paragraph: XmlElement, context: Context): Block[] {
  const style = with_properties(context.styles(setting(paragraph, 'pPr', 'pStyle')), paragraph);
  const marker = context.next_marker(style);
  const boxes: XmlElement[] = [];
  let text = '';
  let is_bold = true;
  for (const run of find_all(paragraph, 'r')) {
    if (switch_setting(run, 'rPr', 'vanish')) continue;
    const piece = read_run(run, context, boxes);
    const run_style = context.styles(setting(run, 'rPr', 'rStyle'));
    if (/\p{L}/u.test(piece))
      is_bold &&= switch_setting(run, 'rPr', 'b') ?? run_style.is_bold ?? style.is_bold ?? false;
    const is_struck = switch_setting(run, 'rPr', 'strike') || switch_setting(run, 'rPr', 'dstrike');
    text += is_struck ? struck(piece) : piece;
  }
  const boxed = boxes.flatMap((box) => read_blocks(box, context));
  // "Article 4" may be all that a paragraph shows, but the lone "4." of an empty list item says nothing.
  const number = marker?.kind === 'number' && (text.trim() || /\p{L}{3}/u.test(marker.text)) ? marker.text : '';
  text = `${number} ${text.trim()}`.trim();
  return text ? [block_of(text, style, marker, is_bold), ...boxed] : boxed;
}

function block_of(text: string, style: Style, marker: ListMarker | undefined, is_bold: boolean): Block {
  const rank = style.heading_rank;
  if (style.is_contents_entry) return { kind: 'paragraph', text };
  if (rank !== undefined && text.length <= HEADING_MAX_LENGTH) return { kind: 'heading', rank, text };
  if (marker?.kind === 'bullet') return { kind: 'bullet', depth: marker.depth, text };
  return typed_block(text, is_bold);
}

function read_run(run: XmlElement, context: Context, boxes: XmlElement[]): string {
  let text = '';
  for (const element of content_of(run)) {
    const { name, attributes } = element;
    if (name === 't') {
      text += element.text.replace(/\u00ad/g, '').replace(/[\r\n]/g, ' ');
    } else if (name === 'sym') {
      text += SYMBOLS.get(attributes['char']?.toUpperCase() ?? '') ?? '';
    } else if (name === 'fldChar') {
      text += form_field_text(child(element, 'ffData'));
    } else if (name === 'footnoteReference' || name === 'endnoteReference') {
      const label = context.call_note(element);
      text += label ? note_call(label) : '';
    } else {
      text += SIGNS.get(name) ?? '';
      boxes.push(...find_all(element, 'txbxContent'));
    }
  }
  return text;
}

/** Check boxes and drop-down lists keep their state in settings, not in the text. */
function form_field_text(field: XmlElement | undefined): string {
  const box = child(field, 'checkBox');
  if (box) return (switch_setting(box, 'checked') ?? switch_setting(box, 'default')) ? '☒' : '☐';
  const list = child(field, 'ddList');
  return setting(children(list, 'listEntry')[number_setting(list, 'result') ?? 0]) ?? '';
}

function read_table(table: XmlElement, context: Context): Block[] {
  const blanks = (count = 0) => Array.from({ length: Math.min(count, SPAN_MAX) }, (): Block[] => []);
  const rows = find_all(table, 'tr')
    .filter((row) => !child(row, 'trPr', 'del'))
    .map((row) => [
      ...blanks(number_setting(row, 'trPr', 'gridBefore')),
      ...find_all(row, 'tc').flatMap((cell) => [
        read_blocks(cell, context),
        ...blanks((number_setting(cell, 'tcPr', 'gridSpan') ?? 1) - 1),
      ]),
    ])
    .filter((row) => row.some((cell) => cell.length > 0));
  // A single row or column only frames its text or sets it side by side.
  if (rows.length === 1 || rows.every((row) => row.length === 1)) return rows.flat(2);
  return [{ kind: 'table', rows: rows.map((row) => row.map(flat)) }];
}

const flat = (blocks: Block[]) =>
  blocks.map((block) => (block.kind === 'table' ? block.rows.flat().join(' ') : block.text)).join(' ');
