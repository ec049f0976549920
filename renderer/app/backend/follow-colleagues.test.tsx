import { type Query, QueryClient, QueryObserver } from '@tanstack/react-query';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { REVISIONS_HEADER, revisions_text } from '#contract/kit/list-revisions.ts';
import { exchange_revisions } from './colleagues-changes.ts';
import { follow_colleagues } from './follow-colleagues.ts';
import { make_query_keys } from './query-keys.ts';

const keys = make_query_keys('firm');
const SECOND = 1000;
let client: QueryClient;
let stop: () => void;
let reads: string[];

beforeEach(() => {
  vi.useFakeTimers();
  client = new QueryClient();
  stop = follow_colleagues(client);
  reads = [];
});
afterEach(() => {
  stop();
  client.clear();
  vi.useRealTimers();
});

/** The time in the firm's back end, whose clock is another one. */
const back_end_time = (before_ms = 0) => (Date.now() - before_ms + 5_000_000) * 1000;
let changed: Record<string, number> = {};

/** The answer that the page asks for every 30 seconds. */
async function poll(change: Record<string, number> = {}) {
  changed = { ...changed, ...change };
  const headers = { [REVISIONS_HEADER]: revisions_text({ now: back_end_time(), changed }) };
  await exchange_revisions(async () => new Response('[]', { headers }))('http://localhost/functions/v1/x');
  await vi.advanceTimersByTimeAsync(0);
}

function show(queryKey: readonly unknown[], { takes = 0 } = {}): Query | undefined {
  const queryFn = () => {
    reads.push(String(queryKey[1]));
    return new Promise((resolve) => setTimeout(resolve, takes, []));
  };
  new QueryObserver(client, { queryKey, queryFn, staleTime: Number.POSITIVE_INFINITY }).subscribe(() => {});
  return client.getQueryCache().find({ queryKey });
}

test('only the lists on screen that a colleague has changed are read again, the others when they are shown', async () => {
  changed = {};
  show(keys.documents.home('active'));
  show(keys.taxonomie);
  client.setQueryData(keys.dossiers, []);
  await vi.advanceTimersByTimeAsync(60 * SECOND);
  await poll({ fonds: back_end_time(600 * SECOND), classement: back_end_time(600 * SECOND) });
  await poll();
  expect(reads).toEqual(['documents', 'taxonomie']);

  await poll({ fonds: back_end_time() });
  expect(reads).toEqual(['documents', 'taxonomie', 'documents']);
  expect(client.getQueryState(keys.dossiers)?.isInvalidated).toBe(true);
  await poll();
  await vi.advanceTimersByTimeAsync(60 * SECOND);
  expect(reads).toHaveLength(3);
});

test('what has changed while the page was being opened is read again after the first answer', async () => {
  changed = {};
  show(keys.documents.home('active'));
  show(keys.taxonomie);
  await vi.advanceTimersByTimeAsync(20 * SECOND);
  await poll({ fonds: back_end_time(5 * SECOND), classement: back_end_time(60 * SECOND) });
  expect(reads).toEqual(['documents', 'taxonomie', 'documents']);
});

test('during an import a list is read every 12 seconds, and one that takes long more rarely', async () => {
  changed = {};
  await poll({ fonds: 1, classement: 1 });
  show(keys.documents.home('active'));
  show(keys.taxonomie, { takes: 6 * SECOND });
  for (let second = 0; second < 120; second += 3) {
    await poll({ fonds: back_end_time(), classement: back_end_time() });
    await vi.advanceTimersByTimeAsync(3 * SECOND);
  }
  expect(reads.filter((family) => family === 'documents').length).toBeOneOf([9, 10]);
  expect(reads.filter((family) => family === 'taxonomie').length).toBeOneOf([3, 4]);
});

test.each([
  ['', { fonds: 1, vues: 1 }],
  [' though the window has had no answer before', undefined],
])('after a label was merged, a filtered list and its view are read together%s', async (_when, before) => {
  changed = {};
  if (before) await poll(before);
  show(keys.uiViews('documents'), { takes: 3 * SECOND });
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  show(keys.documents.home('active'));
  await vi.advanceTimersByTimeAsync(SECOND);
  await poll({ fonds: back_end_time(), vues: back_end_time() });
  expect(reads.slice(2).sort()).toEqual(['documents', 'ui_views']);
  await vi.advanceTimersByTimeAsync(5 * SECOND);
  await poll({ fonds: back_end_time() });
  expect(reads).toHaveLength(4);
});

test('nothing is read while an edit is on its way, a menu is open or the window is hidden, but afterwards', async () => {
  changed = {};
  await poll({ fonds: 1 });
  show(keys.documents.home('active'));
  await vi.advanceTimersByTimeAsync(60 * SECOND);
  const mutation = client.getMutationCache().build(client, {
    mutationFn: () => new Promise((resolve) => setTimeout(resolve, 5 * SECOND)),
  });
  void mutation.execute(undefined);
  await poll({ fonds: back_end_time() });
  await vi.advanceTimersByTimeAsync(4 * SECOND);
  expect(reads).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(3 * SECOND);
  expect(reads).toHaveLength(2);

  const menu = document.body.appendChild(document.createElement('div'));
  menu.role = 'menu';
  menu.textContent = 'Ouvrir';
  await vi.advanceTimersByTimeAsync(60 * SECOND);
  await poll({ fonds: back_end_time() });
  await vi.advanceTimersByTimeAsync(5 * SECOND);
  expect(reads).toHaveLength(2);
  menu.remove();
  await vi.advanceTimersByTimeAsync(SECOND);
  expect(reads).toHaveLength(3);

  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  await vi.advanceTimersByTimeAsync(60 * SECOND);
  await poll({ fonds: back_end_time() });
  await vi.advanceTimersByTimeAsync(60 * SECOND);
  expect(reads).toHaveLength(3);
  hidden.mockRestore();
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.advanceTimersByTimeAsync(0);
  expect(reads).toHaveLength(4);
});

test('a window gives its own changes away as another’s when their answer was lost', async () => {
  const pages: (string | undefined)[] = [];
  const call = (answer: () => Promise<Response>, signal?: AbortSignal) =>
    exchange_revisions((_url, init) => {
      pages.push(/page=(\S+)/.exec(new Headers(init?.headers).get('X-Client-Info') ?? '')?.[1]);
      return answer();
    })('http://localhost/functions/v1/x', { signal }).catch(() => undefined);
  const served = async () => new Response('{}');
  await call(served);
  await call(() => Promise.reject(new TypeError('Failed to fetch')), AbortSignal.abort());
  await call(() => Promise.reject(new TypeError('Failed to fetch')));
  await call(served);
  await call(async () => new Response('', { status: 502 }));
  await call(served);
  expect(pages[0]).toBeTruthy();
  const [first] = pages;
  expect(pages.map((page) => pages.indexOf(page))).toEqual([0, 0, 0, 3, 3, 5]);
  expect(first).toMatch(/^[\w-]+$/);
});
