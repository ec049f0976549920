/*
 * Decides from a file's name, size and media type whether it can be imported, and answers with its
 * nature and a proposed title, or with the reason for refusal. The route found for the file gives
 * the nature, the nature sets the size limit, and the form of the name is judged last. Each reason
 * comes as a French text and as a message descriptor that can be formatted in the current
 * language. Apart from that check, a Windows short name can be exchanged for the long one through
 * a reader that the caller supplies.
 */
import { declared_key, describe_message, type MessageDescriptor, translate } from '#renderer/i18n/translate.ts';
import { route_of_file, SOURCE_ROUTES, type SourceRoute } from '#renderer/manifest/registries/source-routes.ts';

export const TEXT_IMPORT_MAX_BYTES = 4_000_000;
export const BINARY_IMPORT_MAX_BYTES = 25_000_000;
const MEGABYTE = 1_000_000;

/** The base of a DOS 8.3 name, such as RAPPOR~1. */
export const SHORT_NAME_PATTERN = /^[A-Z0-9_\-!#$%&'()@^`{}]{1,7}~\d{1,6}$/;

export type ImportNature = 'texte' | 'pdf' | 'docx' | 'html';

export type FileCheck =
  { ok: true; nature: ImportNature; titre: string } | { ok: false; motif: string; motif_ref: MessageDescriptor };

/**
 * An extractor mapped to null is handled like a file without a route: the format is reported as
 * unsupported.
 */
const NATURES: Record<SourceRoute['extractor'], ImportNature | null> = {
  direct_text: 'texte',
  pdf_helper: 'pdf',
  docx_helper: 'docx',
  html_helper: 'html',
  none: null,
};

export const route_nature = (route: SourceRoute) => NATURES[route.extractor];
export const max_bytes_of = (nature: ImportNature) =>
  nature === 'texte' ? TEXT_IMPORT_MAX_BYTES : BINARY_IMPORT_MAX_BYTES;
export const megabytes = (bytes: number) => (bytes / MEGABYTE).toFixed(1);

/** A short name says nothing about its file, so it passes only when the file is `alone` and a title can be typed. */
export function validate_import_file(name: string, size: number, media_type = '', alone = false): FileCheck {
  const route = route_of_file(name, media_type);
  if (route?.status === 'not_routed') return unrouted(route);
  const nature = route && route_nature(route);
  if (!route || !nature) return unsupported();
  // The limit itself passes: a text of 4,000,000 bytes is accepted, one of 4,000,001 refused. An
  // empty file passes too, and is refused when its content is read.
  if (size > max_bytes_of(nature)) return too_large(size, max_bytes_of(nature));

  // The pattern accepts capitals only, so RAPPOR~1.PDF stops here while rappor~1.pdf goes on as an
  // ordinary name.
  if (SHORT_NAME_PATTERN.test(split_name(name).base)) {
    if (alone) return { ok: true, nature, titre: '' };
    return {
      ok: false,
      motif: 'nom de fichier illisible (nom court « 8.3 ») — déposez-le seul pour saisir un titre',
      motif_ref: describe_message('documentation.lot_import_table.short_file_name_reason'),
    };
  }
  // A file routed by its media type may have no listed extension, and then nothing is cut: `notes`
  // stays `notes`. Cutting `.md` would leave an empty title, so the whole name is kept.
  const extension = route.extensions.find((candidate) => name.toLowerCase().endsWith(candidate)) ?? '';
  return { ok: true, nature, titre: name.slice(0, name.length - extension.length) || name };
}

function unrouted({ libelle, label_key }: SourceRoute): FileCheck {
  const parameters = {
    // A getter, so that the label is translated when the parameter is read instead of being fixed
    // as a string here.
    get source() {
      return translate(declared_key(label_key));
    },
  };
  const motif_ref = describe_message('documentation.lot_import_table.source_without_route_reason', parameters);
  return { ok: false, motif: `source non routée : ${libelle}`, motif_ref };
}

function unsupported(): FileCheck {
  const routed = SOURCE_ROUTES.filter(({ status }) => status === 'routed');
  const formats = [...new Set(routed.flatMap(({ extensions }) => extensions))].join(', ');
  const motif_ref = describe_message('documentation.lot_import_table.unsupported_file_reason', { formats });
  return { ok: false, motif: `format non pris en charge — ${formats}`, motif_ref };
}

export const TOO_LARGE_KEY = 'documentation.lot_import_table.file_too_large_reason';

function too_large(bytes: number, max_bytes: number): FileCheck {
  const [size, maximum] = [megabytes(bytes), String(max_bytes / MEGABYTE)];
  const motif_ref = describe_message(TOO_LARGE_KEY, { size, maximum });
  return { ok: false, motif: `trop volumineux (${size} Mo) — maximum ${maximum} Mo`, motif_ref };
}

function split_name(name: string): { base: string; extension: string } {
  // A leading dot starts no extension: `.md` is all base, while `a.b.pdf` gives `a.b` and `pdf`.
  const dot = name.lastIndexOf('.');
  return dot > 0 ? { base: name.slice(0, dot), extension: name.slice(dot + 1) } : { base: name, extension: '' };
}

export function is_short_name(name: string): boolean {
  const { base, extension } = split_name(name);
  return extension.length <= 3 && SHORT_NAME_PATTERN.test(base);
}

export type LongNameReader = (file: File) => Promise<unknown>;

/** The real name of a file that Windows handed over under its short one; the file's own name when none is found. */
export async function resolve_long_name(file: File, reader: LongNameReader | undefined): Promise<string> {
  if (!reader || !is_short_name(file.name)) return file.name;
  const answer = await reader(file).catch(() => null);
  const name = typeof answer === 'string' ? answer.trim() : '';
  // A separator or NUL means that the answer is not a bare file name, and another short name would
  // only be refused again.
  const is_usable = name !== '' && !/[\\/]/.test(name) && !name.includes('\0') && !is_short_name(name);
  return is_usable ? name : file.name;
}
