import { SOURCE_ROUTES, type SourceRoute } from '#renderer/manifest/registries/source-routes.ts';
import { refuse } from '../../http/refusals.ts';
import { SHORT_TEXT, text_readers } from '../work-on-text.ts';
import { refusal_for } from './file-refusals.ts';
import { FILE_MAX_BYTES, type Format, type ReadText, Unreadable } from './outcomes.ts';
import type { RecognisedPages } from './pdf/lines.ts';
import { open_reader_pool, type ReaderTurn } from './reader-pool.ts';
import { load_reader } from './readers.ts';

export type SourceFile = {
  bytes: Uint8Array;
  /** Decides how the file is read. */
  media_type: string;
  /** Its extension decides only when the media type is not a known one. */
  name?: string;
  /** The scanned pages of a PDF that were recognised. Without it, a file of nothing but pictures is refused. */
  recognised?: RecognisedPages;
};

export type ExtractedText = ReadText & {
  /** The id of the source route: "pdf_digital". */
  route: string;
  /** With its dot: ".pdf". */
  extension: string;
};

const FORMATS: Record<string, Format> = {
  text: 'text',
  pdf_digital: 'pdf',
  docx: 'docx',
  legacy_word: 'doc',
  html: 'html',
};

/** Starts no process before the first file. */
const readers = open_reader_pool();

/**
 * The text of a deposited file, as Markdown. Throws a refusal: a final one (`details.retryable` false) when the fault
 * is the file's, `extraction_busy` or `extraction_transient` when trying again may help.
 */
export async function extract_text(file: SourceFile, turn: ReaderTurn = {}): Promise<ExtractedText> {
  const route = find_route(file);
  const format = route && FORMATS[route.id];
  if (!route || !format) throw not_routed(route);
  try {
    check_content(file.bytes, route);
    const { bytes, recognised } = file;
    const extension = extension_of(file, route);
    const text = await (format === 'text'
      ? read_text_file(bytes, extension, turn)
      : readers.read({ format, bytes, recognised }, turn));
    return { ...text, route: route.id, extension };
  } catch (error) {
    throw error instanceof Unreadable ? refusal_for(format, error) : error;
  }
}

const named_extension = ({ name = '' }: SourceFile) => /\.[a-z]+$/.exec(name.toLowerCase())?.[0] ?? '';

function find_route(file: SourceFile): SourceRoute | undefined {
  return (
    SOURCE_ROUTES.find(({ media_types }) => media_types.includes(file.media_type)) ??
    SOURCE_ROUTES.find(({ extensions }) => extensions.includes(named_extension(file)))
  );
}

function extension_of(file: SourceFile, { extensions }: SourceRoute): string {
  if (extensions.includes(named_extension(file))) return named_extension(file);
  return file.media_type === 'text/plain' ? '.txt' : (extensions[0] ?? '');
}

const NOT_ROUTED: Record<string, string> = {
  image: 'Les images ne peuvent pas être importées : aucun texte ne peut en être lu.',
  email: 'Les courriels ne peuvent pas être importés tels quels : enregistrez le message en PDF.',
};

function not_routed(route: SourceRoute | undefined) {
  const sentence = NOT_ROUTED[route?.id ?? ''] ?? 'Ce type de fichier ne peut pas être importé.';
  return refuse('source_not_routed', sentence, { retryable: false, route: route?.id });
}

/** Word saves a document with a password as a compound file that holds a stream of this name. */
const ENCRYPTED_PACKAGE = Buffer.from('EncryptedPackage', 'utf16le');

function check_content(bytes: Uint8Array, route: SourceRoute): void {
  if (bytes.byteLength === 0) throw new Unreadable('empty');
  if (bytes.byteLength > FILE_MAX_BYTES) throw new Unreadable('too_heavy');
  const content = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const begins_as = ({ signature }: SourceRoute, max_offset = 0) =>
    signature && content.subarray(0, max_offset + signature.hex.length / 2).includes(signature.hex, 0, 'hex');
  if (begins_as(route, route.signature?.max_offset)) return;

  const actual = SOURCE_ROUTES.find((other) => begins_as(other));
  if (route.id === 'docx' && actual?.id === 'legacy_word' && content.includes(ENCRYPTED_PACKAGE)) {
    throw new Unreadable('locked');
  }
  if (route.signature || actual) throw new Unreadable('mislabelled');
}

/** Only decoded and marked: a short one needs no other process. */
async function read_text_file(bytes: Uint8Array, extension: string, turn: ReaderTurn): Promise<ReadText> {
  const format = extension === '.txt' ? 'plain_text' : 'markdown';
  if (bytes.byteLength > SHORT_TEXT) return text_readers.read({ format, bytes }, turn);
  const reader = await load_reader(format);
  return reader(bytes);
}
