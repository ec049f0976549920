import type { FirmTransaction } from '../../database/transaction.ts';
import type { Font, Piece, RecognisedPage } from '../extract/pdf/lines.ts';
import type { PageOutcome } from './recognise-pages.ts';

/** Lines are compared by their font, so all pages share one. */
const FONT: Font = { name: 'recognised', is_monospace: false };

type SavedPage = { recognised: { pieces: Omit<Piece, 'font'>[]; confidence: number } } | { fault: string };

/** What is known of a document's scanned pages, by page number. */
export type SavedPages = { recognised: Map<number, RecognisedPage>; faults: Map<number, string> };

export async function read_saved_pages(tx: FirmTransaction, document_id: string): Promise<SavedPages> {
  const rows = await tx.rows<{ page: number; lecture: SavedPage }>(
    'select page, lecture from pages_scannees where document_id = $1 and lecture is not null',
    [document_id],
  );
  const pages: SavedPages = { recognised: new Map(), faults: new Map() };
  for (const { page, lecture } of rows) {
    if ('fault' in lecture) pages.faults.set(page, lecture.fault);
    else {
      const { pieces, confidence } = lecture.recognised;
      pages.recognised.set(page, { confidence, pieces: pieces.map((piece) => ({ ...piece, font: FONT })) });
    }
  }
  return pages;
}

export async function save_page(tx: FirmTransaction, document_id: string, page: number, outcome: PageOutcome) {
  const lecture: SavedPage =
    'fault' in outcome
      ? outcome
      : {
          recognised: {
            confidence: outcome.recognised.confidence,
            pieces: outcome.recognised.pieces.map(({ font: _, ...piece }) => piece),
          },
        };
  await tx.run('update pages_scannees set lecture = $3 where document_id = $1 and page = $2', [
    document_id,
    page,
    lecture,
  ]);
}

/** The next relaunch reads them again. */
export const forget_pages = (tx: FirmTransaction, document_id: string) =>
  tx.run('delete from pages_scannees where document_id = $1', [document_id]);

/** The next relaunch tries again the pages that couldn't be read, and only those. */
export const forget_faults = (tx: FirmTransaction, document_id: string) =>
  tx.run(`delete from pages_scannees where document_id = $1 and lecture ? 'fault'`, [document_id]);
