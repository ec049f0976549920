/*
 * Pins down which logs are kept, their order, the id built for a log without one, and the refusal
 * of an incomplete list.
 */
import { expect, test } from 'vitest';
import { legacy_log_rows } from './legacy-log-rows.ts';

test('keeps the logs without a run, newest first and undated last', () => {
  const rows = legacy_log_rows([
    { has_process_run: true, id: 'linked' },
    { has_process_run: false, stage: 'structure', started_at: undefined },
    { has_process_run: false, id: 'old', started_at: '2025-01-01T00:00:00Z' },
    { has_process_run: false, id: 'new', started_at: '2026-01-01T00:00:00Z', metrics: { model: 'gemma-4' } },
  ]);
  // The undated log was first among the three kept, hence the 0 that ends its id. Its missing date
  // and run become null in the JSON.
  expect(rows).toMatchObject([
    { id: 'new', models: [{ model: 'gemma-4' }] },
    { id: 'old', models: [] },
    { id: '["structure",null,null,0]', process_code: 'structure', created_at: null },
  ]);
});

test('one log that does not say whether it has a run fails the whole list', () => {
  expect(() => legacy_log_rows([{ has_process_run: false }, {}])).toThrow('Liaison historique non attestée.');
});
