// Reads the files of a folder: `npm run bench -- extraction --files=<folder>`. Without it, files of its own making.
import { spawnSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { extract_text } from '#backend/processing/extract/extract-text.ts';
import { load_reader, type ParsedFormat } from '#backend/processing/extract/readers.ts';
import { make_docx, make_pdf } from '../sample-files.ts';
import type { Bench } from './bench.ts';
import { type Subject, time_of } from './measure.ts';
import { options } from './options.ts';
import { scan_subjects } from './scans.ts';

/**
 * The readable files are repeated in turn up to this number: three of them are read 67, 67 and 66
 * times.
 */
const FILES = 200;
const NAMED_WORDS = 6;
/**
 * The keys are what extname gives, dot included and in lower case. A file with another extension,
 * such as the .txt beside a scan, is skipped by the loop over the found files.
 */
const FORMATS: Record<string, ParsedFormat> = { '.pdf': 'pdf', '.docx': 'docx', '.doc': 'doc', '.html': 'html' };

type File = { name: string; bytes: Buffer; media_type: string; format: ParsedFormat };

export async function subjects(bench: Bench): Promise<Subject[]> {
  const folder = options.files;
  // Folders inside the folder are left out, not searched. Every file is held in memory, so that no
  // reading from disk is timed later.
  const found = folder
    ? readdirSync(folder, { withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map(({ name }) => ({ name, bytes: readFileSync(join(folder, name)) }))
    : own_files();
  if (!folder) console.log('These files are of its own making; --files=<folder> measures real ones.');
  // The error is set when a program can't be started, whatever its exit status. The run goes on
  // without it: peer_text then gives an empty text, and coverage leaves the file out.
  for (const program of ['pdftotext', 'unzip']) {
    if (spawnSync(program, ['-v']).error) console.log(`Needs the program ${program} to count the words of some files.`);
  }
  // A text beside a PDF of the same name is what its pages truly say.
  const scans = found.flatMap((file) => {
    // The name of a file that isn't a PDF stays as it is, so the search finds the file itself; the
    // next line drops that case. For bail.PDF it looks for bail.txt.
    const beside = found.find(({ name }) => name === file.name.replace(/\.pdf$/i, '.txt'));
    return beside && beside !== file ? [{ ...file, true_text: beside.bytes.toString('utf8') }] : [];
  });
  const readable: File[] = [];
  const coverages: Subject[] = [];
  for (const { name, bytes } of found) {
    const format = FORMATS[extname(name).toLowerCase()];
    if (!format) continue;
    const file = { name, bytes, format, media_type: '' };
    // A refusal is printed and leaves the text undefined. Such a file, like one with no result,
    // enters neither the coverage nor the timing, and the others go on.
    const text = await extract_text(file).catch((refusal) => console.log(`${name}: ${refusal.message}`));
    if (text) readable.push(file);
    if (text) coverages.push(...coverage(bench, file, text.raw));
  }
  const of_scans = await scan_subjects(bench, scans);
  if (readable.length === 0) return of_scans;
  // The early return above keeps the remainder from being taken by zero. The empty array, removed
  // by flat, merely satisfies the type of an indexed read.
  const files = Array.from({ length: FILES }, (_, index) => readable[index % readable.length] ?? []).flat();
  // Gives back a function, so nothing is read until the measurement calls it. Each read is awaited
  // before the next, so their times add up without overlap.
  const in_turn = (read: (file: File) => Promise<unknown>) => () =>
    time_of(async () => {
      for (const file of files) await read(file);
    });
  return [
    ...of_scans,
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

/** The text of a file, read without our code. Nothing for other formats, or where the program isn't installed. */
function peer_text(bench: Bench, { bytes, format }: File): { peer: string; text: string } | undefined {
  // A new folder for each call lets the copy have a fixed name. The programs get a path without an
  // extension.
  const path = join(bench.new_folder(), 'file');
  writeFileSync(path, bytes);
  // Without the larger maxBuffer, Node would stop the program once its output passed its default
  // limit. The output is null when the program couldn't start, hence the empty string.
  const output = (command: string, ...words: string[]) =>
    spawnSync(command, words, { encoding: 'utf8', maxBuffer: 100_000_000 }).stdout ?? '';
  if (format === 'pdf') return { peer: 'pdftotext', text: output('pdftotext', path, '-') };
  if (format !== 'docx') return undefined;
  // With -p the parts come out one after the other. A document without footnotes or endnotes still
  // gives its main text, since the exit status isn't looked at.
  const xml = output('unzip', '-p', path, 'word/document.xml', 'word/footnotes.xml', 'word/endnotes.xml');
  // A word may be spread over several elements; the end of a paragraph, a break or a tab ends it.
  const pieces = xml.matchAll(/<w:t(?: [^>]*)?>([^<]*)|<\/w:p>|<w:(?:br|tab|noBreakHyphen)\b/g);
  // The group is undefined for a paragraph end, a break or a tab, which become a space. Two
  // elements holding “bail” and “leur” thus join into “bailleur”. An entity such as &amp; becomes
  // a space too.
  const text = [...pieces].map(([, piece]) => piece?.replace(/&\w+;/g, ' ') ?? ' ').join('');
  return { peer: 'a plain reading of the XML', text };
}

/**
 * NFKC splits ligatures, so that “ﬁn” from a PDF equals “fin”. Digits and punctuation separate
 * words. A text without letters gives a null match, hence an empty set.
 */
const words_of = (text: string) =>
  new Set(
    text
      .normalize('NFKC')
      .toLowerCase()
      .match(/\p{L}+/gu),
  );

/** Distinct words, because running heads are left out on purpose. Differences are named: the peer may be wrong too. */
function coverage(bench: Bench, file: File, text: string): Subject[] {
  const found = peer_text(bench, file);
  if (!found?.text) return [];
  const [ours, theirs] = [words_of(text), words_of(found.text)];
  const missing = [...theirs].filter((word) => !ours.has(word));
  const added = [...ours].filter((word) => !theirs.has(word));
  // The word at index NAMED_WORDS is the seventh: if there is one, the list was cut and ends with
  // an ellipsis.
  const listed = (label: string, words: string[]) =>
    words.length === 0 ? '' : `; ${label}: ${words.slice(0, NAMED_WORDS).join(' ')}${words[NAMED_WORDS] ? ' …' : ''}`;
  // Words that we alone find are named just when some of theirs are missing, as a hint at how the
  // missing ones were read.
  const differences = missing.length === 0 ? '' : listed('only theirs', missing) + listed('only ours', added);
  return [
    {
      name: `of the ${theirs.size} words that ${found.peer} finds in ${file.name}${differences}`,
      unit: '%',
      // With 200 words in the peer's text and 3 of them missing from ours, this gives 98.5. Added
      // words don't change the figure.
      measure: () => 100 * (1 - missing.length / theirs.size),
    },
  ];
}

/**
 * The same 45 lines go into three formats, and the PDF repeats them on five pages.
 */
function own_files() {
  const lines = Array.from(
    { length: 45 },
    (_, index) => `Le preneur verse ${index * 37} euros au bailleur chaque mois.`,
  );
  // The lines of page 3 start with “9.”, so the pages differ from each other. Tops run from 80 to
  // 696.
  const page = (number: number) => ({
    texts: lines.map((line, index) => ({ text: `${number * number}. ${line}`, top: 80 + 14 * index })),
  });
  return [
    { name: 'bail.pdf', bytes: make_pdf([1, 2, 3, 4, 5].map(page)) },
    { name: 'bail.docx', bytes: make_docx(lines.map((line) => `<w:p><w:r><w:t>${line}</w:t></w:r></w:p>`).join('')) },
    { name: 'bail.html', bytes: Buffer.from(lines.map((line) => `<p>${line}</p>`).join('')) },
  ];
}
