// From the deposit of files to their being searchable, on each engine: `npm run bench -- ingestion --files=<folder>`.
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { extract_text } from '#backend/processing/extract/extract-text.ts';
import { load_reader, type ParsedFormat } from '#backend/processing/extract/readers.ts';
import { DOCX_TYPE, make_docx, make_pdf } from '../sample-files.ts';
import type { Bench } from './bench.ts';
import { type Deposit, open_deposits } from './deposits.ts';
import { type Subject, time_of } from './measure.ts';
import { options } from './options.ts';
import { type Engine, open_engines } from './search-set.ts';

const FILES = options.small ? 20 : 200;
/**
 * The keys serve as the list of known extensions in readable_files, the values as the type sent
 * with a deposit.
 */
const TYPES = { pdf: 'application/pdf', docx: DOCX_TYPE, doc: 'application/msword', html: 'text/html' };

type File = { bytes: Buffer; format: ParsedFormat };

export async function subjects(bench: Bench): Promise<Subject[]> {
  if (!options.files) console.log('These files are of its own making; --files=<folder> measures real ones.');
  // Seven sets of three formats give 21 different files. A small run of 20 thus needs one firm,
  // and a run of 200 needs ten.
  const kinds = options.files ? await readable_files(options.files) : Array.from({ length: 7 }, own_files).flat();
  const files = Array.from({ length: FILES }, (_, index) => kinds[index % kinds.length] ?? []).flat();
  let bare_ms: number | undefined;
  /** It is the same for both engines. */
  async function time_bare(): Promise<number> {
    // The assignment reads the files just while no time is kept; a later call returns the first
    // result.
    bare_ms ??= await time_of(async () => {
      for (const { format, bytes } of files) await (await load_reader(format))(bytes);
    });
    return bare_ms;
  }

  async function subjects_on(engine: Engine): Promise<Subject[]> {
    const { new_firm, time_to_searchable, reads_meanwhile } = await open_deposits(bench, engine);
    // A firm refuses a file that it has already: each round of the same files goes to a firm of its own.
    const deposits: Deposit[] = [];
    // With 21 kinds and 200 files, nine firms get 21 deposits each and a tenth gets the last 11.
    // An empty list of kinds would never end this loop, which is why readable_files throws when it
    // finds nothing.
    while (deposits.length < FILES) {
      const client = await new_firm();
      for (const { bytes, format } of kinds.slice(0, FILES - deposits.length)) {
        const body = { title: 'Pièce', file_base64: bytes.toString('base64'), file_mime: TYPES[format] };
        deposits.push({ client, body });
      }
    }
    return [
      {
        ...{ name: `${engine.name}: ${FILES} mixed files`, unit: 'ms', runs: 1 },
        sides: [
          { name: 'until searchable', measure: () => time_to_searchable(deposits) },
          { name: 'bare extraction', measure: time_bare },
        ],
      },
      reads_meanwhile,
    ];
  }
  // Both the firms and the request bodies are prepared here for every engine, before any
  // measurement starts.
  return (await Promise.all((await open_engines(bench, { durable: true })).map(subjects_on))).flat();
}

async function readable_files(folder: string): Promise<File[]> {
  const files: File[] = [];
  for (const name of readdirSync(folder)) {
    // The whole extension is compared, so .docx isn't taken for .doc. Case counts: a file ending
    // in .PDF is skipped.
    const format = (Object.keys(TYPES) as ParsedFormat[]).find((known) => extname(name) === `.${known}`);
    if (!format) continue;
    const bytes = readFileSync(join(folder, name));
    // A file that can't be extracted is dropped here, silently, as it would never become
    // searchable and the wait for the deposits relies on all of them.
    if (await extract_text({ bytes, media_type: TYPES[format] }).catch(() => false)) files.push({ bytes, format });
  }
  if (files.length === 0) throw new Error(`No file of ${folder} can be read.`);
  return files;
}

/**
 * Twenty random bytes make 40 hexadecimal digits, in five groups of eight with a space after each;
 * hence no space before “paie”. The randomness keeps any two files from being equal, which a firm
 * would refuse.
 */
const own_lines = (count: number) =>
  Array.from({ length: count }, () => `Le preneur ${randomBytes(20).toString('hex').replace(/.{8}/g, '$& ')}paie.`);

function own_files(): File[] {
  const page = () => ({ texts: own_lines(45).map((text, index) => ({ text, top: 80 + 14 * index })) });
  // Joining with the closing and the opening tag puts each line in an element of its own: lines a
  // and b become <p>a</p><p>b</p>.
  const wrapped = (before: string, after: string) => before + own_lines(45).join(after + before) + after;
  return [
    { format: 'pdf', bytes: make_pdf(Array.from({ length: 5 }, page)) },
    { format: 'docx', bytes: make_docx(wrapped('<w:p><w:r><w:t>', '</w:t></w:r></w:p>')) },
    { format: 'html', bytes: Buffer.from(wrapped('<p>', '</p>')) },
  ];
}
