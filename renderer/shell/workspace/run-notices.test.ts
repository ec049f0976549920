import { expect, test } from 'vitest';
import type { OperationRun } from './operations.ts';
import { add_run_notices, pace_run_notices, type RunNotice } from './run-notices.ts';

function ended(statuses: readonly string[]): OperationRun[] {
  return statuses.map((status) => ({
    run_id: crypto.randomUUID(),
    document_id: null,
    title: 'Bail',
    status,
    deleted_at: null,
    started_at: '2026-03-05T10:00:00Z',
    finished_at: null,
    is_terminal: true,
    is_failed: status !== 'processed',
  }));
}

const described = (notices: RunNotice[]) => notices.map(({ kind, run }) => `${run ? 'one' : 'several'} ${kind}`);

test('every failure gets its own notice; a long import of successes is announced once', () => {
  const notices_for = pace_run_notices();
  const polls: [seconds: number, statuses: string[], expected: string[]][] = [
    [0, ['processed', 'failed'], ['one done', 'one failed']],
    [3, ['processed', 'processed', 'processed', 'degraded'], ['one degraded', 'several done']],
    [6, Array(50).fill('processed'), []],
    [9, ['failed', 'processed', 'failed'], ['one failed', 'one failed']],
    [18, ['processed'], []],
    [40, [], []],
    [50, ['processed'], ['one done']],
  ];
  expect(polls.map(([seconds, statuses]) => described(notices_for([], ended(statuses), seconds * 1000)))).toEqual(
    polls.map(([, , expected]) => expected),
  );
});

test('successes that pile up unseen are merged, and no failure is lost among them', () => {
  const notices_for = pace_run_notices();
  let shown: RunNotice[] = [];
  for (const [minute, status] of ['processed', 'failed', 'processed', 'processed', 'processed', 'processed'].entries())
    shown = add_run_notices(shown, notices_for(shown, ended([status]), minute * 60_000));
  expect(described(shown)).toEqual(['one failed', 'several done']);
});
