/*
 * Checks how bulk relaunches, interruptions and estimates are split, resumed and totalled. Some
 * calls reach the test firm's back end and others get a played answer from a mocked `fetch`. The
 * assertions on `remaining` matter most, since that is what a caller would send again.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ReprocessEstimateResponse, ReprocessItem } from '#contract/documents/reprocessing.ts';
import { set_up_page_firm } from '#e2e/page-firm.ts';
import { interrupt_document_runs, join_estimates, reprocess_documents } from './reprocess-client.ts';

set_up_page_firm();
afterEach(() => void vi.restoreAllMocks());

/**
 * Random ids that the firm doesn't have, so the back end lists them as not found. At 150 they need
 * two calls.
 */
const ids = Array.from({ length: 150 }, () => crypto.randomUUID());
/**
 * Two items per document, side by side: document n holds items 2n and 2n + 1, and the first
 * hundred documents are items 0 to 199.
 */
const items = ids.flatMap((document_id) => ['chunking', 'graph'].map((process_id) => ({ document_id, process_id })));

test('a selection is sent a hundred documents at a time, and a failure says what remains', async () => {
  expect(await reprocess_documents(items)).toMatchObject({ ok: true, value: { not_found: ids } });

  const real_fetch = fetch;
  // The first call goes through and the second fails, which leaves items 200 to 299.
  vi.spyOn(globalThis, 'fetch').mockImplementationOnce(real_fetch).mockRejectedValueOnce(new TypeError('fetch failed'));
  expect(await reprocess_documents(items)).toMatchObject({
    error: { code: 'network_error' },
    partial: { not_found: ids.slice(0, 100) },
    remaining: items.slice(200),
  });
});

test('a repeated pair is refused, and an id in capitals is the same document', async () => {
  const [document_id = ''] = ids;
  const twice = [document_id, document_id.toUpperCase()];
  const repeated = twice.map((id) => ({ document_id: id, process_id: 'graph' }));
  // The pair is refused because ids are compared without case, whereas the interruption below
  // merges both spellings into one.
  expect(await reprocess_documents(repeated)).toMatchObject({ error: { code: 'invalid_input' }, remaining: repeated });
  expect(await interrupt_document_runs(twice)).toMatchObject({ value: { not_found: [document_id] } });
});

// The local back end has no time budget, so its refusal is played here.
test('documents that a call had no time for are sent again at once, and first in what remains', async () => {
  const sent: ReprocessItem[][] = [];
  // Document 3 owns items 6 and 7, which is why `slice(6, 8)` is expected below.
  const late = { document_id: ids[3], requested: ['graph'], status: 'refused', reason_code: 'TIME_BUDGET_EXCEEDED' };
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, init) => {
    sent.push(JSON.parse(String(init?.body)).items);
    return Response.json({ documents: [late], not_found: [], queued: 0, refused: 1 });
  });
  // The late document is neither in the totals nor counted as refused, because it is still to be
  // sent.
  expect(await reprocess_documents(items)).toMatchObject({
    error: { details: { time_limit: true } },
    partial: { documents: [], refused: 0 },
    remaining: [...items.slice(6, 8), ...items.slice(200)],
  });
  // Two calls and no more: a resend that queues nothing stops the loop before the second chunk.
  expect(sent).toEqual([items.slice(0, 200), items.slice(6, 8)]);
});

test("a refusal in the body keeps the back end's own code and details", async () => {
  const error = { code: 'PROVIDER_QUOTA_EXHAUSTED', message: 'Limite atteinte.', details: { provider: 'local' } };
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json({ error }));
  expect(await reprocess_documents(items)).toMatchObject({
    error: { details: { server_code: error.code, server_details: error.details } },
    remaining: items,
  });
});

test('an estimate has a cost only when each of its parts has one', () => {
  const part = (total: Partial<ReprocessEstimateResponse['total']>) => ({
    ...{ documents: [], not_found: [], processes: [], pricing_visible: true },
    total: { documents: 1, refused: 0, input_tokens: 10, ...total },
  });
  const priced = part({ cost_eur: 2, cost_status: 'priced' });
  expect(join_estimates([priced, priced]).total).toMatchObject({
    cost_eur: 4,
    input_tokens: 20,
    cost_status: 'priced',
  });
  // One unknown cost voids the sum, and its status is the one reported.
  expect(join_estimates([priced, part({ cost_eur: null, cost_status: 'not_in_grid' })]).total).toMatchObject({
    cost_eur: null,
    cost_status: 'not_in_grid',
  });
});
