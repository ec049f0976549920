/*
 * Times the parsing of three contracts, each at half its largest size and at that size, so that a
 * cost growing faster than the input shows up. `subjects` gives `growing` a function that builds a
 * value of a given size and returns the parse of it. `growing` turns that into two subjects, whose
 * runs `median_time` times.
 */
import { RelationColumnResponse } from '#contract/directory/relation-reads.ts';
import { DocumentsPageResponse } from '#contract/documents/document-reads.ts';
import { IngestDocumentRequest } from '#contract/documents/ingest.ts';
import { median_time, type Subject } from './measure.ts';

const RUNS = 5;
const id_of = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`;

/** Twice as much must take twice as long, not four times: each contract is measured on half its largest value too. */
function growing(name: string, largest: number, parse_of: (size: number) => () => unknown): Subject[] {
  // A largest value of 1000 rows gives one subject of 500 and one of 1000.
  return [largest / 2, largest].map((size) => ({
    name: `${name}, ${size.toLocaleString('en')}`,
    unit: 'ms',
    measure: () => median_time(RUNS, parse_of(size)),
  }));
}

export function subjects(): Subject[] {
  return [
    ...growing('request with a file, characters of content', 34_000_000, (size) => {
      // Built before the parse is returned, so that making a string of up to 34,000,000 characters
      // stays out of the time.
      const request = { title: 'Bail', file_base64: 'A'.repeat(size), file_mime: 'application/pdf' };
      return () => IngestDocumentRequest.parse(request);
    }),
    ...growing('answer of documents, rows', 1000, (size) => {
      const row = (index: number) => ({ id: id_of(index), title: `Document ${index}`, status: 'processed', tags: [] });
      const rows = Array.from({ length: size }, (_, index) => row(index));
      return () => DocumentsPageResponse.parse(rows);
    }),
    ...growing('relation column, ids', 50_000, (size) => {
      const lignes = Array.from({ length: size }, (_, index) => id_of(index));
      const answer = { operation: 'contient', lignes, total: size, tronque: false, avertissements: [] };
      return () => RelationColumnResponse.parse(answer);
    }),
  ];
}
