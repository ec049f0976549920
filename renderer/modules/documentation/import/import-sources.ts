import { DOCUMENT_TEXT_MAX } from '#contract/documents/document-fields.ts';
import type { UploadFailureCode } from '#contract/documents/uploads.ts';
import { markdown_of_plain_text } from '#contract/kit/plain-markdown.ts';
import { sha256_hex } from '#contract/kit/sha256-hex.ts';
import { MessageRefError } from '#renderer/app/errors/message-ref-error.ts';
import type { ProcessFileSource } from '#renderer/core/processes/types.ts';
import { describe_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';

/** A file that the page was handed, or a path found in a folder chosen on the desktop. */
export type ImportSource = Exclude<ProcessFileSource, File>;

export const as_import_source = (source: ProcessFileSource): ImportSource =>
  source instanceof File ? { kind: 'file', file: source } : source;

/** Two sources with the same key are the same file. Each client's folder may hold a "relevé.pdf" of the same time. */
export function source_key(source: ImportSource): string {
  if (source.kind === 'chemin') return `c:${source.chemin}`;
  const { webkitRelativePath: path, name, size, lastModified } = source.file;
  return `f:${path || name}:${size}:${lastModified}`;
}

const hashes = new WeakMap<File, string>();

/** Undefined when the file can't be read, or nothing can hash it. */
export async function read_hash(file: File): Promise<string | undefined> {
  const hash = hashes.get(file) ?? (await file.arrayBuffer().then(sha256_hex, () => null));
  if (hash) hashes.set(file, hash);
  return hash ?? undefined;
}

/** Undefined until `read_hash` has read the source's file. */
export const known_hash = (source: ImportSource) => (source.kind === 'file' ? hashes.get(source.file) : undefined);

/** Empty for a file that was chosen by itself. */
export const source_path = (source: ImportSource) =>
  source.kind === 'file' ? source.file.webkitRelativePath : source.chemin;
export const source_name = (source: ImportSource) =>
  source.kind === 'file' ? (source.nom ?? source.file.name) : source.nom;
export const source_size = (source: ImportSource) => (source.kind === 'file' ? source.file.size : source.taille);
export const source_media_type = (source: ImportSource) => (source.kind === 'file' ? source.file.type : '');

/** What a text file holds, as Markdown: any but a Markdown file is plain text. One that is too long is left as it is. */
export function markdown_of_source(source: ImportSource, text: string): string {
  const is_markdown = /\.(?:md|markdown)$/i.test(source_name(source)) || source_media_type(source) === 'text/markdown';
  return is_markdown || text.length > DOCUMENT_TEXT_MAX ? text : markdown_of_plain_text(text);
}

/** The file was read, but its content can never be imported: reading it again would not help. */
export class ImportSourceError extends Error {
  override readonly name = 'ImportSourceError';
  readonly message_ref: MessageDescriptor;
  readonly code: UploadFailureCode;

  constructor(message: string, message_ref: MessageDescriptor, code: UploadFailureCode) {
    super(message);
    this.message_ref = message_ref;
    this.code = code;
  }
}

const READ_FAILED = describe_message('documentation.lot_import_table.file_read_failed_reason');

/** Why a read failed, in words for the user. */
export function read_failure_motif(failure: unknown): { motif: string; motif_ref: MessageDescriptor } {
  const is_worded = failure instanceof MessageRefError || failure instanceof ImportSourceError;
  const { message, message_ref } = is_worded ? failure : new MessageRefError(READ_FAILED);
  return { motif: message, motif_ref: message_ref };
}

export type SourceReaders = Record<'texte' | 'base64', (source: ImportSource) => Promise<string>>;

export const SOURCE_READERS: SourceReaders = {
  async texte(source) {
    if (source.kind === 'file') return decode_utf8_strict(await guard_file_read(source.file.arrayBuffer()));
    return decode_utf8_base64(await read_path(source.chemin));
  },
  base64: (source) =>
    source.kind === 'file' ? guard_file_read(read_file_base64(source.file)) : read_path(source.chemin),
};

/** Refuses invalid bytes: replacing them would store a damaged document without telling anyone. */
function decode_utf8_strict(bytes: ArrayBuffer | Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    throw new ImportSourceError(
      "encodage non reconnu (le fichier n'est pas en UTF-8)",
      describe_message('documentation.lot_import_table.invalid_text_format_reason'),
      'FICHIER_ENCODAGE',
    );
  }
}

function decode_utf8_base64(base64: string): string {
  const binary = atob(base64);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index);
  return decode_utf8_strict(bytes);
}

function guard_file_read<Content>(read: Promise<Content>): Promise<Content> {
  return read.catch(() => {
    throw new MessageRefError(READ_FAILED);
  });
}

/** `FileReader` encodes off the main thread, which matters for files of 25 MB. */
function read_file_base64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onerror = () => reject(reader.error ?? new Error('read failed'));
    reader.onload = () => {
      const url = reader.result;
      if (typeof url !== 'string') reject(new Error('FileReader result is not a string'));
      else resolve(file.size === 0 ? '' : url.slice(url.indexOf(',') + 1));
    };
    reader.readAsDataURL(file);
  });
}

async function read_path(path: string): Promise<string> {
  const bridge = globalThis.window?.importFichiers;
  if (!bridge) throw new MessageRefError(describe_message('documentation.lot_import_table.read_unavailable_reason'));
  return (await bridge.lire(path)).base64;
}
