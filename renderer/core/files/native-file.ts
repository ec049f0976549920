import {
  NATIVE_FILE_CALL,
  NATIVE_FILE_URL_CALL,
  type NativeFileResponse,
  type NativeFileUrlRequest,
  type NativeFileUrlResponse,
  type StoredFile,
} from '#contract/documents/document-reads.ts';
import { API_ORIGIN } from '#renderer/app/backend/build-settings.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { invoke_function } from '#renderer/app/clients/function-calls.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';

export const SIGNED_URL_TTL_S = 900;
/** Both are well within the lifetime of a signed address. */
export const SIGNED_URL_STALE_MS = Math.floor(SIGNED_URL_TTL_S * 1000 * 0.66);
export const SIGNED_URL_GC_MS = Math.floor(SIGNED_URL_TTL_S * 1000 * 0.8);
export const INLINE_PDF_MAX_BYTES = 60_000_000;
export const NATIVE_FILE_BUCKETS: readonly string[] = ['fichiers'];
export const OBJECT_KEY_MAX_LENGTH = 320;
const STORAGE_PATH = '/storage/v1';

/** The record of a document's original file; null when it has none. */
export const read_native_file = (document_id: string): Promise<NativeFileResponse> =>
  invoke_function(NATIVE_FILE_CALL, { document_id });

export const native_file_query = (keys: QueryKeys, document_id: string) => ({
  queryKey: keys.documentFichier(document_id),
  staleTime: QUERY_FRESHNESS.detail,
  queryFn: () => read_native_file(document_id),
});

export const request_native_file_url = (request: NativeFileUrlRequest): Promise<NativeFileUrlResponse> =>
  invoke_function(NATIVE_FILE_URL_CALL, request);

const FAILURE_KEYS = {
  pointeur_invalide: 'app.files.invalid_pointer',
  sign_failed: 'app.files.sign_failed',
  environnement: 'app.files.download_unavailable',
  telechargement_echoue: 'app.files.download_failed',
} as const satisfies Record<string, TextKey>;

type FailureCode = keyof typeof FAILURE_KEYS;
export type FileFailure = { ok: false; error: { code: FailureCode; message: string } };

function failure(code: FailureCode): FileFailure {
  return { ok: false, error: { code, message: translate(FAILURE_KEYS[code]) } };
}

/** An address that this page had signed and checked. It is recognised by identity: a copy cannot be fetched. */
export type AuditedUrl = { readonly href: string };

const ISSUED_URLS = new WeakSet<AuditedUrl>();

/** The firm's id, then one or more plain path segments. */
export function is_safe_object_key(key: string): boolean {
  return (
    key.length <= OBJECT_KEY_MAX_LENGTH &&
    /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}(?:\/[\w.-]+)+$/i.test(key) &&
    !key.split('/').some((segment) => segment === '.' || segment === '..')
  );
}

/** The full address of a signed path; null unless it names exactly this file, with a token and nothing unasked. */
export function checked_address(
  { bucket, object_key }: Pick<StoredFile, 'bucket' | 'object_key'>,
  signed_path: string,
  download: string | undefined,
  origin = API_ORIGIN,
): string | null {
  const expected_path = `/object/sign/${bucket}/${object_key}`;
  if (!signed_path.startsWith(`${expected_path}?`)) return null;
  const { href, pathname, searchParams } = new URL(STORAGE_PATH + signed_path, origin);
  const is_expected =
    pathname === STORAGE_PATH + expected_path &&
    !href.includes('#') &&
    [...searchParams.keys()].sort().join() === (download ? 'download,token' : 'token') &&
    /^[\w.-]+$/.test(searchParams.get('token') ?? '') &&
    (!download || searchParams.get('download') === download);
  return is_expected ? href : null;
}

export async function sign_native_file_url(
  file: StoredFile,
  { ttl = SIGNED_URL_TTL_S, download }: { ttl?: number; download?: string } = {},
): Promise<{ ok: true; url: AuditedUrl } | FileFailure> {
  if (!NATIVE_FILE_BUCKETS.includes(file.bucket) || !is_safe_object_key(file.object_key)) {
    return failure('pointeur_invalide');
  }
  try {
    const request = { document_id: file.document_id, expected_file_id: file.id, ttl, ...(download && { download }) };
    const href = checked_address(file, (await request_native_file_url(request)).signed_path, download);
    if (href === null) return failure('pointeur_invalide');
    const url = Object.freeze({ href });
    ISSUED_URLS.add(url);
    return { ok: true, url };
  } catch {
    return failure('sign_failed');
  }
}

export async function fetch_audited_url(url: AuditedUrl, signal?: AbortSignal): Promise<Response> {
  if (!ISSUED_URLS.has(url)) throw new Error('CAPABILITY_INVALID_INPUT');
  return fetch(url.href, { signal });
}

/** Has the browser save the file under the given name. */
export async function download_native_file(file: StoredFile, file_name: string): Promise<{ ok: true } | FileFailure> {
  if (typeof document === 'undefined' || typeof URL.createObjectURL !== 'function') return failure('environnement');
  const signed = await sign_native_file_url(file, { download: file_name });
  if (!signed.ok) return signed;

  const link = Object.assign(document.createElement('a'), {
    download: file_name,
    rel: 'noopener noreferrer',
    hidden: true,
  });
  try {
    const response = await fetch_audited_url(signed.url);
    if (!response.ok) return failure('telechargement_echoue');
    link.href = URL.createObjectURL(await response.blob());
    document.body.append(link);
    link.click();
    return { ok: true };
  } catch {
    return failure('telechargement_echoue');
  } finally {
    link.remove();
    if (link.href) URL.revokeObjectURL(link.href);
  }
}

const DOWNLOAD_NAME_MAX = 255;

/** A title as a file name. It gets the stored file's extension, without which no program would open the download. */
export function download_name(title: string, { object_key }: Pick<StoredFile, 'object_key'>): string {
  const extension = /\.[a-z0-9]{1,10}$/i.exec(object_key)?.[0] ?? '';
  const has_extension = title.toLowerCase().endsWith(extension.toLowerCase());
  const stem = has_extension ? title.slice(0, title.length - extension.length) : title;
  return stem.slice(0, DOWNLOAD_NAME_MAX - extension.length).replace(/[\uD800-\uDBFF]$/, '') + extension;
}

export function is_pdf_mime(mime_type: string): boolean {
  return mime_type.trim().toLowerCase().startsWith('application/pdf');
}

export function mime_format_label(mime_type: string): string {
  const type = mime_type.trim().toLowerCase();
  if (is_pdf_mime(type)) return 'PDF';
  if (type.includes('wordprocessingml') || type === 'application/msword') return 'DOCX';
  if (type.startsWith('text/markdown')) return 'Markdown';
  if (type.startsWith('text/plain')) return translate('app.files.format_text');
  return type.split(';')[0]?.split('/').at(-1)?.trim().toUpperCase() || translate('app.files.format_file');
}

export function pdf_view_fragment(page?: number | null): string {
  return typeof page === 'number' && page >= 1 ? `#page=${Math.trunc(page)}&zoom=page-width` : '#zoom=page-width';
}

export function storage_label_key(backend_id: string | null | undefined): TextKey {
  if (backend_id === 'supabase_storage_selfhost') return 'documentation.document_meta_panel.storage_platform';
  if (backend_id?.startsWith('tenant_s3:')) return 'documentation.document_meta_panel.storage_firm';
  if (backend_id === 'local_dev') return 'documentation.document_meta_panel.storage_local';
  return 'documentation.document_meta_panel.storage_other';
}
