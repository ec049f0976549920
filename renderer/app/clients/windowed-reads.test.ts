/*
 * Checks the window-by-window read against listings made in memory: its ceiling, its refusal of
 * bad sizes and windows, and how it treats listeners and aborts.
 */
import { expect, test, vi } from 'vitest';
import { fetch_all_windows } from './windowed-reads.ts';

/**
 * `to` is inclusive, while `slice` stops before its end, hence the `+ 1`.
 */
const listing = (length: number) => async (from: number, to: number) =>
  Array.from({ length }, (_, index) => index).slice(from, to + 1);

test('a listing as long as the ceiling is read whole, and one row more fails', async () => {
  const sizes: number[] = [];
  const read = { windowSize: 10, ceiling: 30, label: 'pièces' };
  const onBatch = (rows: number[]) => sizes.push(rows.length);
  expect(await fetch_all_windows({ ...read, onBatch, fetchWindow: listing(30) })).toEqual(await listing(30)(0, 29));
  // Sizes add up from window to window. The third is full, so a fourth, empty one ends the read
  // without calling the listener.
  expect(sizes).toEqual([10, 20, 30]);
  await expect(fetch_all_windows({ ...read, fetchWindow: listing(31) })).rejects.toThrow('plus de 30 pièces à lister');
});

test.each([
  [0, 10, 'taille de fenêtre invalide (0)'],
  [1.5, 10, 'taille de fenêtre invalide (1.5)'],
  [100, 10, 'garde-fou invalide (10)'],
  [2, 10, '3 lignes rendues pour une fenêtre de 2'],
])('a window of %d under a ceiling of %d is refused', async (windowSize, ceiling, message) => {
  await expect(fetch_all_windows({ windowSize, ceiling, fetchWindow: async () => [1, 2, 3] })).rejects.toThrow(message);
});

test('a failing listener does not stop the read, an abort does', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const read = { windowSize: 10, ceiling: 100, fetchWindow: listing(15) };
  expect(await fetch_all_windows({ ...read, onBatch: () => JSON.parse('') })).toHaveLength(15);
  // Of 15 rows, only the first window of 10 is full, so the listener is called, and fails, once.
  expect(logged).toHaveBeenCalledOnce();
  logged.mockRestore();

  const stop = new AbortController();
  const onBatch = () => stop.abort(new Error('closed'));
  // The abort comes after the first window and stops the read before the second.
  await expect(fetch_all_windows({ ...read, signal: stop.signal, onBatch })).rejects.toThrow('closed');
});
