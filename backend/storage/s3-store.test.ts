import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { as_file, type LibraryCaller, library_caller, unique_pdf } from '#e2e/library-caller.ts';
import { obtain_peer } from '#e2e/peers/peer.ts';
import { open_s3_store, S3_SERVER } from '#e2e/peers/s3-store.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { FILE_MAX_BYTES } from '../processing/extract/outcomes.ts';
import { BUCKET } from './buckets.ts';
import { s3_fetch } from './s3.ts';

/** A readable PDF of the maximum size, padded with a long comment. */
function largest_pdf(): Buffer {
  const pdf = unique_pdf();
  const end = pdf.lastIndexOf('startxref');
  const room = FILE_MAX_BYTES - pdf.length - '%\n'.length;
  const comment = Buffer.from(`%${randomBytes(room).toString('base64').slice(0, room)}\n`);
  return Buffer.concat([pdf.subarray(0, end), comment, pdf.subarray(end)]);
}

describe.skipIf(!obtain_peer(S3_SERVER))('originals in the firm’s S3 store', () => {
  let backend: TestBackend;
  let anne: LibraryCaller;
  let peer: Awaited<ReturnType<typeof open_s3_store>>;

  const configure = (secret_access_key: string) =>
    anne.call('configure-storage-backend', { ...peer.store, secret_access_key });
  const stored_file = (document_id: string) => anne.call('documents-read/native-file', { document_id });
  async function status_in_store(key: string) {
    const answer = await s3_fetch(peer.store, { method: 'GET', key });
    await answer.body?.cancel();
    return answer.status;
  }

  beforeAll(async () => {
    peer = await open_s3_store();
    backend = await open_test_backend();
    anne = await library_caller(backend, await open_firm(backend, 'Cabinet', 'anne@cabinet.fr'));
    expect(await configure(peer.store.secret_access_key)).not.toHaveProperty('error');
    await anne.procedure('set_storage_backend_active', { p_active: true });
  });
  afterAll(() => peer?.close());

  test('25 MB go to the store only, come back whole or in part, and leave with the purge', async () => {
    const pdf = largest_pdf();
    expect(pdf).toHaveLength(FILE_MAX_BYTES);
    const { document_id, error } = await anne.ingest({ title: 'Grand bail', ...as_file(pdf) });
    expect(error).toBeUndefined();
    const { backend_id, object_key } = await stored_file(document_id);
    expect(backend_id).toMatch(/^tenant_s3:/);
    expect(existsSync(join(backend.data_folder, BUCKET, anne.company_id))).toBe(false);

    const address = await anne.file_address(document_id);
    const whole = await fetch(address);
    expect(whole.headers.get('content-type')).toBe('application/pdf');
    expect(pdf.equals(Buffer.from(await whole.arrayBuffer()))).toBe(true);
    const part = await fetch(address, { headers: { range: 'bytes=1-3' } });
    expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
      206,
      'bytes 1-3/25000000',
      'PDF',
    ]);

    await backend.worker.until_idle();
    await anne.ingest({ document_id, reprocess: true });
    await backend.worker.until_idle();
    expect(await anne.document(document_id)).toMatchObject({ status: 'processed' });

    await anne.lifecycle('delete', { document_id });
    await anne.lifecycle('purge', { document_id });
    expect([await status_in_store(object_key), (await fetch(address)).status]).toEqual([404, 404]);
  });

  test('a file that was replaced in the store is not served as the original, whole or in part', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const pdf = unique_pdf();
    const { document_id } = await anne.ingest({ title: 'Falsifié', ...as_file(pdf) });
    await backend.worker.until_idle();
    const { object_key: key } = await stored_file(document_id);
    const address = await anne.file_address(document_id);
    for (const body of [Buffer.from(pdf).fill('x', 20, 21), Buffer.alloc(0)]) {
      expect((await s3_fetch(peer.store, { method: 'PUT', key, body })).ok).toBe(true);
      const [whole, part] = [await fetch(address), await fetch(address, { headers: { range: 'bytes=0-30' } })];
      expect([whole.status, part.status]).toEqual([502, 502]);
    }
  });

  test('while the store refuses, nothing is deposited elsewhere, and a purge is finished later', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const { document_id } = await anne.ingest({ title: 'Bail', ...as_file(unique_pdf()) });
    const { object_key } = await stored_file(document_id);
    expect(await configure('mauvaise-cle')).toMatchObject({
      error: { message: expect.stringMatching(/refuse ces clés/) },
    });
    // The host has withdrawn the key.
    await backend.database.as_owner(async (tx) => {
      const { id } = await tx.one<{ id: string }>('select id from storage_backends');
      await tx.run('update storage_backends set secret_chiffre = $1', [backend.secrets.encrypt('mauvaise-cle', id)]);
    });

    const { error } = await anne.ingest({ title: 'Refusé', ...as_file(unique_pdf()) });
    expect(error).toMatchObject({ code: 'provider_unavailable', details: { fault: 'store', retryable: false } });
    expect(await anne.sql(`select from documents where title = 'Refusé'`)).toEqual([]);
    expect((await fetch(await anne.file_address(document_id))).status).toBe(502);
    await anne.lifecycle('delete', { document_id });
    await anne.lifecycle('purge', { document_id });
    expect(await status_in_store(object_key)).toBe(200);

    await configure(peer.store.secret_access_key);
    await anne.sql('update taches set due_at = now()');
    await backend.worker.until_idle();
    expect(await status_in_store(object_key)).toBe(404);
  });
});
