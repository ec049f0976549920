// From deposit to searchable: `npm run bench -- ingestion [folder…]`. A folder holds files to read, or a library as
// `documents.jsonl.gz` (lines with `title` and `markdown`). Without them, material of its own making. Both engines are
// measured in turn, unless `--embedded` or `--server` is given; `--files` or `--library` chooses one subject.
import { randomBytes } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { extname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { gunzipSync } from 'node:zlib';
import type { SupabaseClient } from '@supabase/supabase-js';
import { extract_text } from '#backend/processing/extract/extract-text.ts';
import { load_reader, type ParsedFormat } from '#backend/processing/extract/readers.ts';
import { open_firm } from '../firms.ts';
import { obtain_peer } from '../peers/peer.ts';
import { create_database, open_cluster, POSTGRES } from '../peers/postgres.ts';
import { DOCX_TYPE, make_docx, make_pdf } from '../sample-files.ts';
import type { Bench } from './bench.ts';
import { type Subject, time_of } from './measure.ts';

const FILES = 200;
const SLICE = 1000;
const LIBRARY = 'documents.jsonl.gz';
/** As many uploads at once as there are processes that read files. */
const SENDERS = 2;
const READ_EVERY_MS = 50;
const TYPES = { pdf: 'application/pdf', docx: DOCX_TYPE, doc: 'application/msword', html: 'text/html' };

type File = { bytes: Buffer; format: ParsedFormat };
type Text = { title: string; markdown: string };
type Deposit = { client: SupabaseClient; body: object };

const is_wanted = (option: string, other: string) => process.argv.includes(option) || !process.argv.includes(other);

export async function subjects(bench: Bench): Promise<Subject[]> {
  const all = is_wanted('--embedded', '--server') ? await subjects_on(bench, 'embedded', '') : [];
  if (is_wanted('--server', '--embedded') && obtain_peer(POSTGRES)) {
    const cluster = await open_cluster({ durable: true });
    bench.at_the_end(cluster.close);
    all.push(...(await subjects_on(bench, 'server', await create_database(cluster.url))));
  }
  return all;
}

async function subjects_on(bench: Bench, engine: string, database_url: string): Promise<Subject[]> {
  const folders = process.argv.slice(2).filter((word) => statSync(word, { throwIfNoEntry: false })?.isDirectory());
  const back_end = await bench.start_back_end({ ZELU_DATABASE_URL: database_url });
  let firms = 0;
  const new_firm = () => open_firm(back_end, 'Cabinet de mesure', `mesure${++firms}@cabinet.fr`);
  const reader = await new_firm();
  const waits: number[] = [];

  /** The time until all are processed. Meanwhile another firm makes small reads. */
  async function time_to_searchable(deposits: Deposit[]): Promise<number> {
    let is_done = false;
    const reading = (async () => {
      for (; !is_done; await wait(READ_EVERY_MS))
        waits.push(await time_of(() => reader.from('companies').select('id')));
    })();
    const time = await time_of(() => deposit_all(deposits)).finally(() => {
      is_done = true;
    });
    await reading;
    return time;
  }
  const reads_meanwhile: Subject = {
    name: `${engine}: a small read meanwhile, 95th percentile`,
    unit: 'ms',
    measure() {
      const sorted = waits.splice(0).sort((a, b) => a - b);
      return sorted[Math.floor(0.95 * sorted.length)] ?? Number.NaN;
    },
  };

  // A firm refuses a file that it has already: each round of the same files goes to a firm of its own.
  const kinds = await readable_files(folders);
  const files: (File & Deposit)[] = [];
  while (files.length < FILES) {
    const client = await new_firm();
    for (const file of kinds.slice(0, FILES - files.length)) {
      const body = { title: 'Pièce', file_base64: file.bytes.toString('base64'), file_mime: TYPES[file.format] };
      files.push({ ...file, client, body });
    }
  }
  const read_bare = async () => {
    for (const { format, bytes } of files) await (await load_reader(format))(bytes);
  };

  const client = await new_firm();
  const texts = library_of(folders).map(({ title, markdown }) => ({
    client,
    body: { title: title.slice(0, 500), content_markdown: markdown },
  }));
  let first_slice_ms = 0;
  async function time_last_slice() {
    first_slice_ms = await time_to_searchable(texts.slice(0, SLICE));
    await time_to_searchable(texts.slice(SLICE, -SLICE));
    return time_to_searchable(texts.slice(-SLICE));
  }

  const of_files: Subject[] = [
    {
      ...{ name: `${engine}: ${FILES} mixed files`, unit: 'ms', runs: 1 },
      sides: [
        { name: 'until searchable', measure: () => time_to_searchable(files) },
        { name: 'bare extraction', measure: () => time_of(read_bare) },
      ],
    },
    reads_meanwhile,
  ];
  const of_library: Subject[] = [
    {
      ...{ name: `${engine}: ${SLICE} of ${texts.length} texts until searchable`, unit: 'ms', runs: 1 },
      sides: [
        { name: 'the last', measure: time_last_slice },
        { name: 'the first', measure: () => first_slice_ms },
      ],
    },
    reads_meanwhile,
  ];
  return [
    ...(is_wanted('--files', '--library') ? of_files : []),
    ...(is_wanted('--library', '--files') ? of_library : []),
  ];
}

/** Near duplicates are acknowledged, exact ones left out. The queue keeps the order, so the last deposits end last. */
async function deposit_all(deposits: Deposit[]): Promise<void> {
  const waiting = deposits.values();
  async function send() {
    let last: { client: SupabaseClient; document_id: string } | undefined;
    for (const { client, body } of waiting) {
      const document_id = await deposit(client, body);
      if (document_id) last = { client, document_id };
    }
    while (last) {
      const body = { document_id: last.document_id, projection: 'status' };
      const { data } = await last.client.functions.invoke('documents-read/document-record', { body });
      if (['processed', 'degraded'].includes(data?.status)) return;
      if (!['pending', 'processing'].includes(data?.status)) throw new Error(`A document is ${data?.status}.`);
      await wait(100);
    }
  }
  await Promise.all(Array.from({ length: SENDERS }, send));
}

export async function deposit(client: SupabaseClient, body: object): Promise<string | undefined> {
  const { data, error } = await client.functions.invoke('ingest-document', { body });
  if (!error) return data.document_id;
  const { code, message, details } = (await error.context.json()).error;
  if (code !== 'document_doublon') throw new Error(message);
  if (details.verdict !== 'quasi' || 'doublon_acquitte' in body) return undefined;
  const documents_ecartes = details.voisins.map(({ document_id }: { document_id: string }) => document_id);
  return deposit(client, { ...body, doublon_acquitte: { documents_ecartes } });
}

async function readable_files(folders: string[]): Promise<File[]> {
  const files: File[] = [];
  for (const path of folders.flatMap((folder) => readdirSync(folder).map((name) => join(folder, name)))) {
    const format = (Object.keys(TYPES) as ParsedFormat[]).find((known) => extname(path) === `.${known}`);
    if (!format) continue;
    const bytes = readFileSync(path);
    if (await extract_text({ bytes, media_type: TYPES[format] }).catch(() => false)) files.push({ bytes, format });
  }
  return files.length > 0 ? files : Array.from({ length: 7 }, own_files).flat();
}

const own_lines = (count: number) =>
  Array.from({ length: count }, () => `Le preneur ${randomBytes(20).toString('hex').replace(/.{8}/g, '$& ')}paie.`);

function own_files(): File[] {
  const page = () => ({ texts: own_lines(45).map((text, index) => ({ text, top: 80 + 14 * index })) });
  const wrapped = (before: string, after: string) => before + own_lines(45).join(after + before) + after;
  return [
    { format: 'pdf', bytes: make_pdf(Array.from({ length: 5 }, page)) },
    { format: 'docx', bytes: make_docx(wrapped('<w:p><w:r><w:t>', '</w:t></w:r></w:p>')) },
    { format: 'html', bytes: Buffer.from(wrapped('<p>', '</p>')) },
  ];
}

/** Evenly mixed, so that the first and the last texts are of the same kinds and lengths. */
function library_of(folders: string[]): Text[] {
  const path = folders.map((folder) => join(folder, LIBRARY)).find(existsSync);
  if (!path) return Array.from({ length: 3 * SLICE }, () => ({ title: 'Note', markdown: own_lines(15).join(' ') }));
  const lines = gunzipSync(readFileSync(path)).toString().trim().split('\n');
  const golden_ratio = (Math.sqrt(5) - 1) / 2;
  return lines
    .map((line, index) => ({ text: JSON.parse(line), place: (index * golden_ratio) % 1 }))
    .sort((one, other) => one.place - other.place)
    .map(({ text }) => text);
}
