import type { PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { storable } from '../encodings.ts';
import { type Layers, read_drawing, type Sides } from './drawing.ts';
import { with_form_values } from './form-values.ts';
import { find_invisible } from './invisible-text.ts';
import type { Font, Piece, RecognisedPages } from './lines.ts';
import { part_cells } from './narrow-gaps.ts';
import { type Sheet, sheet_of } from './running-heads.ts';
import { strike_out } from './struck-text.ts';
import { contents_of, join_euros, read_pieces, show_euros } from './text-pieces.ts';
import { is_scanned, is_unmapped, type listen_for_damage } from './unread-pages.ts';

/** What the pages of a file have in common. */
export type PageReading = {
  recognised: RecognisedPages | undefined;
  is_tagged: boolean;
  layers: Layers;
  /** The fonts met so far. */
  fonts: Map<string, Font>;
  damage: ReturnType<typeof listen_for_damage>;
};

export type ReadPage = {
  sheet: Sheet;
  pieces: Piece[];
  /** What the page holds, but doesn't show. */
  invisible: string;
  /** The lines and boxes that it draws. A picture has none. */
  sides: Sides | undefined;
  /** Part of its text is lost. */
  is_damaged: boolean;
  /** It is a picture that remains to be recognised, or that was. */
  scan: 'unread' | 'read' | undefined;
};

/** What the page draws tells which words are struck or can't be seen, and takes time: `checks_drawing`. */
export async function read_page(
  page: PDFPageProxy,
  { recognised, is_tagged, layers, fonts, damage }: PageReading,
  checks_drawing: boolean,
): Promise<ReadPage> {
  const faults_before = damage.count();
  const { items: runs, styles } = await page.getTextContent({ includeMarkedContent: is_tagged });
  const faults_in_text = damage.count() - faults_before;
  const drawing = checks_drawing ? await read_drawing(page, layers) : undefined;
  // What else the page draws may be damaged too.
  const faults_elsewhere = damage.count() - faults_before - faults_in_text;

  const cells = part_cells(
    runs.filter((item) => 'str' in item),
    drawing,
  );
  const items = runs.flatMap((item) => ('str' in item ? (cells.get(item) ?? item) : item));
  const texts = items.filter((item) => 'str' in item);
  const invisible = find_invisible(texts, drawing);
  const is_gibberish = is_unmapped(texts);
  strike_out(texts, drawing);
  show_euros(page, texts);
  const shown = is_gibberish ? [] : texts.filter((item) => !invisible.has(item));
  const own = read_pieces(shown, styles, fonts, contents_of(items));

  const sheet = sheet_of(page);
  // They are measured from the corner of the page as it is seen.
  const seen = recognised
    ?.get(page.pageNumber)
    ?.pieces.map((piece) => ({ ...piece, x: piece.x + sheet.left, y: piece.y + sheet.bottom }));
  const has_seen_text = seen !== undefined && seen.length > 0;
  const pieces = await with_form_values(page, join_euros(has_seen_text ? seen : own));
  const is_damaged = damage.count() > faults_before + faults_elsewhere;
  const is_unread = !seen && (is_gibberish || (await is_scanned(page, shown, recognised !== undefined)));
  return {
    sheet,
    pieces,
    invisible: has_seen_text || is_gibberish ? '' : Array.from(invisible, ({ str }) => storable(str)).join(' '),
    sides: seen ? undefined : drawing?.sides,
    is_damaged,
    scan: seen ? 'read' : is_unread ? 'unread' : undefined,
  };
}
