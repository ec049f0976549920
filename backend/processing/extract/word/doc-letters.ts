import { createRequire } from 'node:module';
import { raised_text } from '#contract/kit/raised-text.ts';
import { symbol, text_in_font } from '../symbols.ts';
import { PAGE_NUMBER } from './page-edges.ts';

type Options = {
  filterUnicode?: boolean;
  includeBody?: boolean;
  includeFooters?: boolean;
  includeHeadersAndFooters?: boolean;
};
type TextOf = (options: Options) => string;
type WordDocument = Record<
  'getBody' | 'getFootnotes' | 'getEndnotes' | 'getTextboxes' | 'getHeaders' | 'getFooters',
  TextOf
>;
/** A stretch of the text as it lies in the file, with `bpc` bytes for each letter. */
type Piece = { text: string; startFilePos: number; bpc: number };
type Extractor = {
  _pieces: Piece[];
  extract(reader: object): Promise<WordDocument>;
  _taggedHeaders: { text: string }[];
  normalizeHeaders(document: Buffer, table: Buffer): void;
};

/** The library ships no types. */
const load = createRequire(import.meta.url);
const WordExtractor: new () => Extractor = load('word-extractor/lib/word-ole-extractor');
const BufferReader: new (file: Buffer) => { open(): Promise<void> } = load('word-extractor/lib/buffer-reader');
const { clean }: { clean: (text: string) => string } = load('word-extractor/lib/filters');

/** Ends a line inside a cell of a table. Unicode reserves this code point for such use. */
export const CELL_LINE = '\ufdd7';

/** All but what ends a paragraph, a cell or a part of a field. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for.
const NOT_STRUCTURE = /[^\x07\r\x13-\x15]/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they begin and end a field.
const PAGE_NUMBER_FIELD = /\x13\s?(?:NUM|SECTION)?PAGES?(?!\w)[^\x13\x15]*\x15/gi;

/** The settings of a stretch of text, by the codes that the format gives them. */
type Stretch = { from: number; to: number; settings: Map<number, number> };
const DELETED = 0x0800;
const HIDDEN = 0x083c;
const POSITION = 0x2a48;
const RAISED = 1;
const SYMBOL = 0x6a09;
const FONT = 0x4a4f;
const IN_TABLE = 0x2416;
const ROW_END = 0x2417;
const TABLE_ROW = 0xd608;

/** The places, in the document's header, of the tables that lead to the settings of letters and of paragraphs. */
const LETTERS_AT = 0xfa;
const PARAGRAPHS_AT = 0x102;
const FONTS_AT = 0x112;

/**
 * The library knows which text is deleted, but takes widely spaced letters for it. It doesn't know hidden and raised text
 * nor symbols, and drops the hyphens at which no line may end: "L. 1234-5".
 */
class LetterReader extends WordExtractor {
  hidden = '';

  writeCharacterProperties(document: Buffer, table: Buffer): void {
    const fonts = read_fonts(document, table);
    for (const piece of this._pieces) piece.text = piece.text.replaceAll('\x1e', '-').replaceAll('\x1f', '\0');
    this.#rewrite(read_stretches(document, table, LETTERS_AT), (text, settings) => {
      if (settings.get(DELETED)) return '\0'.repeat(text.length);
      if (settings.get(HIDDEN)) {
        this.hidden += text;
        return text.replace(NOT_STRUCTURE, '\0');
      }
      const sign = settings.get(SYMBOL);
      if (sign !== undefined) return symbol((sign >>> 16).toString(16), fonts[sign & 0xffff]).padEnd(text.length, '\0');
      const shown = text_in_font(text, fonts[settings.get(FONT) ?? -1]);
      return settings.get(POSITION) === RAISED ? raised_text(shown) : shown;
    });
    this.hidden = clean(this.hidden);
  }

  writeParagraphProperties(document: Buffer, table: Buffer): void {
    this.#rewrite(read_stretches(document, table, PARAGRAPHS_AT), (text, settings) => {
      if (settings.has(ROW_END)) return '\n'.repeat(text.length);
      return settings.get(IN_TABLE) ? text.replace(/[\r\v]/g, CELL_LINE) : text;
    });
  }

  override normalizeHeaders(document: Buffer, table: Buffer): void {
    super.normalizeHeaders(document, table);
    for (const edge of this._taggedHeaders) edge.text = edge.text.replace(PAGE_NUMBER_FIELD, PAGE_NUMBER);
  }

  /** `write` returns as many letters as it is given: all places in the file count them. */
  #rewrite(stretches: Stretch[], write: (text: string, settings: Stretch['settings']) => string): void {
    for (const piece of this._pieces) {
      const { text, startFilePos, bpc } = piece;
      const written: string[] = [];
      let done = 0;
      for (const { from, to, settings } of stretches) {
        const start = Math.max(done, Math.floor((from - startFilePos) / bpc));
        const end = Math.min(text.length, Math.floor((to - startFilePos) / bpc));
        if (end <= start) continue;
        written.push(text.slice(done, start), write(text.slice(start, end), settings));
        done = end;
      }
      piece.text = written.join('') + text.slice(done);
    }
  }
}

export async function read_letters(file: Buffer) {
  const extractor = new LetterReader();
  const reader = new BufferReader(file);
  await reader.open();
  const document = await extractor.extract(reader);
  return { document, hidden: extractor.hidden };
}

const PAGE = 512;

/** Pages of settings, each for the stretches between the places in the file that it lists first. */
function read_stretches(document: Buffer, table: Buffer, at: number): Stretch[] {
  const start = document.readUInt32LE(at);
  const count = Math.max(0, Math.floor((document.readUInt32LE(at + 4) - 4) / 8));
  const is_paragraph = at === PARAGRAPHS_AT;
  const stretches: Stretch[] = [];
  for (let index = 0; index < count; index += 1) {
    const number = table.readUInt32LE(start + 4 * (count + 1 + index));
    const page = document.subarray(PAGE * number, PAGE * (number + 1));
    const length = page.readUInt8(PAGE - 1);
    for (let run = 0; run < length; run += 1) {
      const place = 2 * page.readUInt8(4 * (length + 1) + run * (is_paragraph ? 13 : 1));
      if (place === 0) continue;
      const settings = is_paragraph
        ? paragraph_settings(page, place)
        : page.subarray(place + 1, place + 1 + page.readUInt8(place));
      stretches.push({
        from: page.readUInt32LE(4 * run),
        to: page.readUInt32LE(4 * run + 4),
        settings: read_settings(settings),
      });
    }
  }
  return stretches.sort((one, other) => one.from - other.from);
}

/** Two bytes before them name the style. */
function paragraph_settings(page: Buffer, place: number): Buffer {
  const words = page.readUInt8(place);
  return words === 0
    ? page.subarray(place + 4, place + 2 + 2 * page.readUInt8(place + 1))
    : page.subarray(place + 3, place + 2 * words);
}

/** The three highest bits of a code tell how long its value is. Values of more than four bytes aren't read. */
const LENGTHS = [1, 1, 2, 4, 2, 2, undefined, 3];

function read_settings(bytes: Buffer): Map<number, number> {
  const settings = new Map<number, number>();
  for (let at = 0; at + 3 <= bytes.length; ) {
    const code = bytes.readUInt16LE(at);
    if (code === TABLE_ROW) break;
    at += 2;
    const length = LENGTHS[code >>> 13];
    if (length !== undefined && at + length <= bytes.length) settings.set(code, bytes.readUIntLE(at, length));
    at += length ?? 1 + bytes.readUInt8(at);
  }
  return settings;
}

function read_fonts(document: Buffer, table: Buffer): string[] {
  const start = document.readUInt32LE(FONTS_AT);
  const fonts = table.subarray(start, start + document.readUInt32LE(FONTS_AT + 4));
  const names: string[] = [];
  for (let at = 4; at + 40 < fonts.length; at += 1 + fonts.readUInt8(at)) {
    const name = fonts.toString('utf16le', at + 40, at + 1 + fonts.readUInt8(at));
    names.push(name.split('\0', 1)[0] ?? '');
  }
  return names;
}
