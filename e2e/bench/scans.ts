// Reads the scans of `--files=<folder>` that have their true text beside them: `lettre.pdf` and `lettre.txt`.
import { spawnSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RecognisedPage } from '#backend/processing/extract/pdf/lines.ts';
import { read_pdf } from '#backend/processing/extract/pdf/read-pdf.ts';
import { recognise_pages } from '#backend/processing/recognise/recognise-pages.ts';
import type { Bench } from './bench.ts';
import { type Side, type Subject, time_of } from './measure.ts';

type Scan = { name: string; bytes: Buffer; true_text: string; pages: number[] };
type Reader = { name: string; read(scan: Scan): Promise<string> | string };

/** The mean time of a page, then the share of the words of each file. */
export async function scan_subjects(bench: Bench, files: { name: string; bytes: Buffer; true_text: string }[]) {
  const scans: Scan[] = [];
  for (const file of files) {
    // Read with no recognised pages, the file reports which of its pages are scans. Files without
    // any are left out, and with none left there are no subjects.
    const { scanned_pages = [] } = await read_pdf(file.bytes, new Map());
    if (scanned_pages.length > 0) scans.push({ ...file, pages: scanned_pages });
  }
  if (scans.length === 0) return [];
  // `spawnSync` does not throw when a program can't be started, but sets `error`. This tests only
  // that the program starts, not that it has French.
  const is_installed = !spawnSync('ocrmypdf', ['--version']).error;
  if (!is_installed) console.log('Needs the program ocrmypdf, with French, to compare the reading of scans.');

  const page_count = scans.reduce((count, { pages }) => count + pages.length, 0);
  // Without the other program, the subject keeps only our own measure and has no sides to compare.
  const subject = (name: string, unit: 'ms' | '%', [ours, theirs]: [Side, Side]): Subject =>
    is_installed ? { name, unit, runs: 1, sides: [ours, theirs] } : { name, unit, measure: ours.measure };
  const readers: [Reader, Reader] = [
    { name: 'zelu', read: recognised_text },
    { name: 'OCRmyPDF', read: (scan) => peer_text(bench, scan) },
  ];
  // Filled while the time is measured and read by the subjects of the words. The time must
  // therefore be measured first: a text that is absent counts as empty and scores 0.
  const texts = new Map<Reader, Map<Scan, string>>(readers.map((reader) => [reader, new Map()]));
  const sides = (measure: (reader: Reader) => number | Promise<number>): [Side, Side] => {
    const [ours, theirs] = readers;
    return [
      { name: ours.name, measure: () => measure(ours) },
      { name: theirs.name, measure: () => measure(theirs) },
    ];
  };
  const time_of_a_page = async (reader: Reader) => {
    const time = await time_of(async () => {
      for (const scan of scans) texts.get(reader)?.set(scan, await reader.read(scan));
    });
    // Only scanned pages are counted. If all the scans take 12,000 ms for 8 such pages, the result
    // is 1500.
    return time / page_count;
  };
  return [
    subject(`a scanned page, of ${page_count}`, 'ms', sides(time_of_a_page)),
    ...scans.map((scan) =>
      subject(
        `of the words of the scan ${scan.name}`,
        '%',
        sides((reader) => share_found(scan.true_text, texts.get(reader)?.get(scan) ?? '')),
      ),
    ),
  ];
}

async function recognised_text({ bytes, pages }: Scan): Promise<string> {
  const recognised = new Map<number, RecognisedPage>();
  await recognise_pages(bytes, pages, {
    on_page(page, outcome) {
      // A page that fails is logged and stays out of the map, and the others are still used by the
      // second reading below.
      if ('recognised' in outcome) recognised.set(page, outcome.recognised);
      else console.log(`Page ${page}: ${outcome.fault}`);
    },
  });
  return (await read_pdf(bytes, recognised)).raw;
}

function peer_text(bench: Bench, { bytes }: Scan): string {
  // The file names are fixed, so each scan asks for a folder of its own.
  const folder = bench.new_folder();
  const [source, result, text] = ['scan.pdf', 'result.pdf', 'text.txt'].map((name) => join(folder, name));
  if (!source || !result || !text) return '';
  writeFileSync(source, bytes);
  // The text wanted is the sidecar file. The exit status is not looked at: if no text was written,
  // the read below throws.
  spawnSync('ocrmypdf', ['--rotate-pages', '--deskew', '-l', 'fra', '--sidecar', text, source, result]);
  return readFileSync(text, 'utf8');
}

function share_found(true_text: string, text: string): number {
  // NFKC and lower case make variants of the same letters equal, such as the ligature `ﬁ` and
  // `fi`. Punctuation only separates words.
  const words_of = (some: string) =>
    some
      .normalize('NFKC')
      .toLowerCase()
      .match(/[\p{L}\p{N}]+/gu) ?? [];
  const found = new Map<string, number>();
  for (const word of words_of(text)) found.set(word, (found.get(word) ?? 0) + 1);
  const wanted = words_of(true_text);
  // Each word read can meet one wanted word, whatever its place. For `le bail et le bail` read as
  // `le bail le`, both `le` and one `bail` are met: 3 of 5, so 60. Extra words that were read do
  // not lower the share.
  const met = wanted.filter((word) => {
    const count = found.get(word) ?? 0;
    found.set(word, count - 1);
    return count > 0;
  });
  return (100 * met.length) / wanted.length;
}
