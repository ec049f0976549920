/*
 * Checks what `useRevisionedRead` shows while labels are read again after an invalidation. Each
 * case loads "Bail", holds back the second read, checks what remains visible and then lets the new
 * label through. The former label may stay only while somebody types or with `keeps_shown`.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { expect, onTestFinished, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { hold_input } from '#renderer/ui/unsaved-input.ts';
import { useRevisionedRead } from './use-revisioned-read.ts';

test.each([
  ['nobody types', false, false, undefined],
  ['somebody types', true, false, 'Bail'],
  ['they are to stay', false, true, 'Bail'],
])('labels that are read again while %s', async (_case, types, keeps_shown, shown) => {
  const client = new QueryClient();
  const wrapper = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={client}>{children}</QueryClientProvider>
  );
  let label = 'Bail';
  // Already resolved, so the first read finishes without being released.
  let answer = Promise.resolve();
  const labels = {
    key: (fingerprint?: string) => ['labels', fingerprint],
    read: async () => {
      await answer;
      return { label };
    },
    fingerprint: (read: { label: string }) => read.label,
    keeps_shown,
  };
  const { result } = await renderHook(() => useRevisionedRead(labels), { wrapper });
  await expect.poll(() => result.current.data?.label).toBe('Bail');

  // What `hold_input` returns runs when the test finishes, so the hold doesn't carry over into the
  // next case.
  if (types) onTestFinished(hold_input({ place: null, read: () => 'typed' }));
  label = 'Bail rural';
  let go_on = () => {};
  answer = new Promise((resolve) => {
    go_on = resolve;
  });
  void client.invalidateQueries();
  // Gives the second read time to start; polling at once could match the "Bail" from before the
  // invalidation.
  await new Promise((resolve) => setTimeout(resolve, 100));
  await expect.poll(() => result.current.data?.label).toBe(shown);
  go_on();
  await expect.poll(() => result.current.data?.label).toBe('Bail rural');
});
