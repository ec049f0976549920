/*
 * Renders a throwing frame under a memory router so that the error element takes its place, then
 * repairs the frame and retries.
 */
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { FrameFailure } from './frame-fallbacks.tsx';

let is_broken = true;

function Frame() {
  if (is_broken) throw new Error('panne');
  return 'le cadre';
}

test('a frame that fails to render leaves a way out, and can be tried again', async () => {
  // Keeps the expected render error out of the test output.
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
  const router = createMemoryRouter([{ path: '/', element: <Frame />, errorElement: <FrameFailure /> }]);
  await render(<RouterProvider router={router} />);
  await expect.element(page.getByRole('button', { name: 'Se déconnecter' })).toBeVisible();
  // Must come before the click, because the retry renders Frame again and it reads this flag.
  is_broken = false;
  await page.getByRole('button', { name: 'Réessayer' }).click();
  await expect.element(page.getByText('le cadre')).toBeVisible();
});
