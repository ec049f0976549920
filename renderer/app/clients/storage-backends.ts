/*
 * Reads, declares, tests, switches and deletes the store that a firm uses for its own files. The
 * current state is read straight from a table, configuring and testing go through server
 * functions, and switching and deleting go through database procedures. Failures of the table and
 * the procedures pass through `database_call_error`, and refusals by the functions through
 * `setting_refusal`, so all arrive as a `CallResult`.
 */
import type { z } from 'zod';
import {
  type S3StorageInput,
  SET_STORAGE_ACTIVE_PROCEDURE,
  STORAGE_CONFIGURE_CALL,
  STORAGE_DELETE_PROCEDURE,
  STORAGE_TEST_CALL,
  type StorageCheckCode,
  StorageTestResponse,
} from '#contract/ai/storage-backends.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import type { CallResult } from '../errors/capability-error.ts';
import { call_function, post_procedure } from './function-calls.ts';
import { database_call_error, setting_refusal } from './setting-errors.ts';

/** The store that the firm has declared for its files. Its keys are never read. */
export type StorageBackendState = {
  id: string;
  kind: string;
  endpoint_url: string;
  bucket: string;
  region: string | null;
  force_path_style: boolean;
  has_secret: boolean;
  is_active: boolean;
  activated_at: string | null;
  updated_at: string;
};

/**
 * The list has to match the fields of `StorageBackendState`. It asks for `has_secret` and not for
 * the keys, so they don't reach the renderer by this read.
 */
const COLUMNS =
  'id, kind, endpoint_url, bucket, region, force_path_style, has_secret, is_active, activated_at, updated_at';

/** Null when the firm keeps its files with the platform. */
export async function read_storage_backend(): Promise<CallResult<StorageBackendState | null>> {
  // One row at most is requested, since the result describes a single store; having no row is a
  // normal answer and not an error.
  const { data, error } = await backend_client.from('storage_backends').select(COLUMNS).limit(1);
  if (error) return { ok: false, error: database_call_error(error) };
  const [row] = data;
  if (!row) return { ok: true, value: null };
  // The flags are compared with `true`, so a null in the row becomes `false` and the state holds
  // real booleans.
  return {
    ok: true,
    value: {
      ...row,
      force_path_style: row.force_path_style === true,
      has_secret: row.has_secret === true,
      is_active: row.is_active === true,
    },
  };
}

/** Declares the store, or changes it. Without new keys the stored ones stay. */
export async function configure_storage_backend(
  input: z.input<typeof S3StorageInput>,
  marks: RequestMarks = {},
): Promise<CallResult<{ backend: unknown }>> {
  const network = describe_message('app.storage_backends.network_configure');
  const answer = await call_function(STORAGE_CONFIGURE_CALL, input, network, {
    read_refusal: setting_refusal,
    headers: mark_headers(marks),
  });
  // `Object` tolerates an answer without a body, and `backend` is then null. Its content isn't
  // checked here, hence the type `unknown`.
  return answer.ok ? { ok: true, value: { backend: Object(answer.value).backend ?? null } } : answer;
}

/** Writes a small object to the store and reads it back. */
export async function test_storage_backend(): Promise<CallResult<StorageCheckCode>> {
  const network = describe_message('app.storage_backends.network_test');
  const answer = await call_function(STORAGE_TEST_CALL, {}, network, { read_refusal: setting_refusal });
  if (!answer.ok) return answer;
  const parsed = StorageTestResponse.safeParse(answer.value);
  // An answer that doesn't fit the contract is reported as a completed test whose outcome is
  // `unreachable`, not as a failed call.
  return { ok: true, value: parsed.success ? parsed.data.check : 'unreachable' };
}

/** Returns whether new files now go to the firm's store. */
export async function storage_backend_set_active(active: boolean): Promise<CallResult<boolean>> {
  const { data, error } = await post_procedure(SET_STORAGE_ACTIVE_PROCEDURE, { p_active: active });
  if (error) return { ok: false, error: database_call_error(error) };
  // The procedure's answer is accepted as a row or as a list of rows. An empty list gives
  // undefined, which the next line turns into `false`.
  const row: unknown = Array.isArray(data) ? data[0] : data;
  return { ok: true, value: Object(row).is_active === true };
}

/** False when there was none. */
export async function storage_backend_delete(): Promise<CallResult<boolean>> {
  const { data, error } = await post_procedure(STORAGE_DELETE_PROCEDURE, {});
  // Only a literal `true` counts as deleted; null or any other value means that nothing was there.
  return error ? { ok: false, error: database_call_error(error) } : { ok: true, value: data === true };
}
