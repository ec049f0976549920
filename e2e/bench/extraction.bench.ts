// Reads the files of a folder: `npm run bench -- extraction <folder>`. Without a folder, files of its own making.
import { spawnSync } from 'node:child_process';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { extname, join } from 'node:path';
import { extract_text } from '#backend/processing/extract/extract-text.ts';
import { load_reader, type ParsedFormat } from '#backend/processing/extract/readers.ts';
import { make_docx, make_pdf } from '../sample-files.ts';
import { type Subject, time_of } from './measure.ts';

const FILES = 200;
const FORMATS: Record<string, ParsedFormat> = { '.pdf': 'pdf', '.docx': 'docx', '.doc': 'doc', '.html': 'html' };

type File = { name: string; bytes: Buffer; media_type: string; format: ParsedFormat };

export async function subjects(): Promise<Subject[]> {
  const folder = process.argv.slice(2).find((word) => statSync(word, { throwIfNoEntry: false })?.isDirectory());
  const found = folder
    ? readdirSync(folder, { withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map(({ name }) => ({ name, bytes: readFileSync(join(folder, name)) }))
    : own_files();
  const readable: File[] = [];
  const coverages: Subject[] = [];
  for (const { name, bytes } of found) {
    const format = FORMATS[extname(name).toLowerCase()];
    if (!format) continue;
    const file = { name, bytes, format, media_type: '' };
    const text = await extract_text(file).catch((refusal) => console.log(`${name}: ${refusal.message}`));
    if (text) readable.push(file);
    if (text && format === 'pdf') coverages.push(...coverage(file, text.raw));
  }
  const files = Array.from({ length: FILES }, (_, index) => readable[index % readable.length] ?? []).flat();
  const in_turn = (read: (file: File) => Promise<unknown>) => () =>
    time_of(async () => {
      for (const file of files) await read(file);
    });
  return [
    ...coverages,
    {
      name: `text of ${files.length} files, one after the other`,
      unit: 'ms',
      runs: 1,
      sides: [
        { name: 'in child processes', measure: in_turn(extract_text) },
        { name: 'bare', measure: in_turn(async ({ format, bytes }) => (await load_reader(format))(bytes)) },
      ],
    },
  ];
}

/** Distinct words, because running heads are left out on purpose. Nothing where `pdftotext` isn't installed. */
function coverage({ name, bytes }: File, text: string): Subject[] {
  const peer = spawnSync('pdftotext', ['-', '-'], { input: bytes, encoding: 'utf8', maxBuffer: 100_000_000 });
  if (peer.status !== 0) return [];
  const words_of = (source: string) =>
    new Set(
      source
        .normalize('NFKC')
        .toLowerCase()
        .match(/\p{L}+/gu),
    );
  const [ours, theirs] = [words_of(text), [...words_of(peer.stdout)]];
  const measure = () => (100 * theirs.filter((word) => ours.has(word)).length) / theirs.length;
  return [{ name: `of the ${theirs.length} words that pdftotext finds in ${name}`, unit: '%', measure }];
}

function own_files() {
  const lines = Array.from(
    { length: 45 },
    (_, index) => `Le preneur verse ${index * 37} euros au bailleur chaque mois.`,
  );
  const page = (number: number) => ({
    texts: lines.map((line, index) => ({ text: `${number * number}. ${line}`, top: 80 + 14 * index })),
  });
  return [
    { name: 'bail.pdf', bytes: make_pdf([1, 2, 3, 4, 5].map(page)) },
    { name: 'bail.docx', bytes: make_docx(lines.map((line) => `<w:p><w:r><w:t>${line}</w:t></w:r></w:p>`).join('')) },
    { name: 'bail.html', bytes: Buffer.from(lines.map((line) => `<p>${line}</p>`).join('')) },
  ];
}
