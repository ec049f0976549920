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

test('a long import is announced once, and again when it gets worse; later runs get their own notice', () => {
  const notices_for = pace_run_notices();
  const polls: [seconds: number, statuses: string[], expected: string[]][] = [
    [0, ['processed', 'failed'], ['one done', 'one failed']],
    [3, ['processed', 'processed'], ['several done']],
    [6, Array(50).fill('processed'), []],
    [18, ['processed'], []],
    [30, ['failed', 'processed'], ['several failed']],
    [33, ['degraded', 'failed'], []],
    [40, [], []],
    [50, ['degraded'], ['one degraded']],
    [90, ['processed', 'degraded', 'processed', 'processed'], ['several degraded']],
  ];
  expect(polls.map(([seconds, statuses]) => described(notices_for(ended(statuses), seconds * 1000)))).toEqual(
    polls.map(([, , expected]) => expected),
  );
});

test('notices that pile up are merged without losing a failure', () => {
  const three = pace_run_notices()(ended(['failed', 'processed', 'processed']), 0);
  const one_more = pace_run_notices()(ended(['processed']), 0);
  expect(add_run_notices([], three)).toEqual(three);
  expect(described(add_run_notices(add_run_notices(three, one_more), one_more))).toEqual(['several failed']);
});
