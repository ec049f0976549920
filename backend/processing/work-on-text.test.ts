import { expect, test, vi } from 'vitest';
import { call_as } from '#e2e/call-as.ts';
import { open_firm, open_test_backend } from '#e2e/test-backend.ts';

vi.hoisted(() => vi.stubEnv('ZELU_TEXT_MS', '500'));

const HEAVY = 'Le preneur verse au bailleur le loyer du trimestre, sans délai ni réserve.\n'.repeat(52_000);

test('a text that takes too long fails with its reason and isn’t tried again, and holds up no other firm', async () => {
  const backend = await open_test_backend();
  const [one, other] = [
    await open_firm(backend, 'Un', 'anne@un.fr'),
    await open_firm(backend, 'Autre', 'zoe@autre.fr'),
  ];
  const read = (document_id: string, client = one) =>
    call_as(client, 'documents-read/document-metadata', { document_id });

  const heavy = await call_as(one, 'ingest-document', { title: 'Annexes', content_markdown: HEAVY });
  const letter = await call_as(other, 'ingest-document', { title: 'Lettre', content_markdown: 'Le congé est donné.' });
  await backend.worker.until_idle();
  expect(await read(letter.document_id, other)).toMatchObject({ status: 'processed' });
  const metadata = { pipeline_interruption_code: 'TEXTE_TROP_LOURD' };
  expect(await read(heavy.document_id)).toMatchObject({ status: 'failed', metadata });
  const rows = await backend.database.as_owner((tx) =>
    tx.rows(
      `select process_code, status, reason_code, (select count(*)::integer from taches) as tasks
       from process_runs where row_id = $1 order by process_code`,
      [heavy.document_id],
    ),
  );
  const failed = { status: 'failed', reason_code: 'TEXTE_TROP_LOURD', tasks: 0 };
  const succeeded = { status: 'success', reason_code: null, tasks: 0 };
  expect(rows).toEqual([
    { process_code: 'hash', ...succeeded },
    { process_code: 'process_knowledge', ...failed },
    { process_code: 'source_extraction', ...succeeded },
    { process_code: 'structure', ...failed },
  ]);
});
