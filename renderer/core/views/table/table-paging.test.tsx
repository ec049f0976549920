/*
 * Mounts the paging buttons in a browser and rerenders them by hand to follow the focus through a
 * fetch.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { button } from '#e2e/component/find-elements.ts';
import { PageButtons } from './table-paging.tsx';

test('the page buttons keep the focus through a fetch, and pass it on at the last page', async () => {
  const paged = (state: object) => (
    <PageButtons hasPrevious hasNext onPrevious={() => {}} onNext={() => {}} {...state} />
  );
  const screen = await render(paged({}));
  for (const [hasNext, focused] of [
    [true, 'Page suivante'],
    [false, 'Page précédente'],
  ] as const) {
    await button('Page suivante').click();
    // Both buttons are disabled during the fetch, so the focus has to wait on the pressed one.
    await screen.rerender(paged({ isFetching: true }));
    await expect.element(button('Page suivante')).toHaveFocus();
    await screen.rerender(paged({ hasNext }));
    await expect.element(button(focused)).toHaveFocus();
  }
});
