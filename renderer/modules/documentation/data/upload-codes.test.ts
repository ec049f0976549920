/*
 * Checks how a failed upload becomes the code kept for it, and how the ingest client copes with a
 * back end that refuses newer fields. The first two tests call the mapping and the label table
 * directly. The last sends a reservation and then a failure report through the client, and ends by
 * reading the stored code from the firm's database.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { UPLOAD_FAILURE_CODES } from '#contract/documents/uploads.ts';
import { in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { capability_error_from_body } from '#renderer/app/errors/capability-error.ts';
import { FAILURE_REASON_KEYS } from '#renderer/core/processes/process-labels.ts';
import { report_failed_uploads, request_upload_reservations } from './ingest-client.ts';
import { upload_failure_code } from './upload-codes.ts';

set_up_page_firm();
afterEach(() => void vi.restoreAllMocks());

// A fault in the details wins over the error's own code: `invalid_input` gives FICHIER_PROTEGE
// with the fault `locked`, and ENVOI_REFUSE_FORMAT without it. Null is an expected result too, and
// differs from the fallback for unknown codes.
test.each([
  [{ code: 'disk_full' }, 'DISQUE_PLEIN'],
  [{ code: 'provider_unavailable', details: { fault: 'store' } }, 'STOCKAGE_EN_ECHEC'],
  [{ code: 'extraction_busy' }, 'SERVEUR_OCCUPE'],
  [{ code: 'extraction_transient' }, 'ENVOI_SERVICE'],
  [{ code: 'invalid_input', details: { fault: 'locked' } }, 'FICHIER_PROTEGE'],
  [{ code: 'document_doublon' }, null],
  [{ code: 'invalid_input' }, 'ENVOI_REFUSE_FORMAT'],
  [
    capability_error_from_body({ code: 'refus_metier', message: 'La catégorie n’existe plus.' }),
    'ENVOI_CLASSIFICATION',
  ],
] as const)('%j is kept as %s', (error, code) => {
  expect(upload_failure_code(Object.assign(error, { message: '' }))).toBe(code);
});

// Equal sizes prove that no two codes share a key. A single missing key would pass that check, so
// `undefined` is looked for separately.
test('every reason that a document keeps has a text of its own', () => {
  const shown = UPLOAD_FAILURE_CODES.filter((code) => code !== 'ENVOI_ECARTE').map((code) => FAILURE_REASON_KEYS[code]);
  expect([new Set(shown).size, shown.includes(undefined)]).toEqual([shown.length, false]);
});

test('a back end that knows neither hashes nor a newer reason gets the files without, and the nearest reason', async () => {
  // Taken before the spy is installed; calling `fetch` inside the mock would call the mock again.
  const send = fetch;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    const is_unknown = /"hash"|DISQUE_PLEIN/.test(String(init?.body));
    return is_unknown
      ? Response.json({ error: { code: 'invalid_input', message: '' } }, { status: 400 })
      : send(input, init);
  });
  const [hash, cle] = ['a'.repeat(64), crypto.randomUUID()];
  const item = { title: 'Acte', size_bytes: 1, file_mime: 'application/pdf', hash, cle };
  const reserved = await request_upload_reservations({
    reserve_uploads: true,
    items: [item],
    lot: { id: crypto.randomUUID() },
  });
  const document_id = (reserved.ok && reserved.value.document_ids[0]) || '';
  const items = [{ document_id, etat: 'echec' as const, code: 'DISQUE_PLEIN' as const }];
  expect(await report_failed_uploads({ report_uploads: true, items })).toMatchObject({
    ok: true,
    value: { reported: 1 },
  });
  expect(await in_firm((tx) => tx.rows('select code from envois_reserves'))).toEqual([{ code: 'ENVOI_SERVICE' }]);
});
