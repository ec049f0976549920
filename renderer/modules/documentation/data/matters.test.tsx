/*
 * Plays a creation whose answer is lost while a first read of the matters is still in flight. The
 * created matter must then be found by a fresh read, not missed because of the older one.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { useCreateDossierLabel, useDossiers } from './matters.ts';

function Matters() {
  const create = useCreateDossierLabel();
  const matters = useDossiers().data;
  // The title receives what the creation returned, the text shows the cached list, and "Lecture"
  // stands until there is one.
  return (
    <button type="button" onClick={async ({ currentTarget }) => (currentTarget.title = String(await create('Morvan')))}>
      {matters?.map(({ label }) => label).join() ?? 'Lecture'}
    </button>
  );
}

test('a matter that was created without an answer is found, although a list without it is on its way', async () => {
  const firm = await open_firm();
  const send = window.fetch;
  const { promise: created, resolve: note_created } = Promise.withResolvers<void>();
  const network = vi.spyOn(window, 'fetch').mockImplementation(async (url, options) => {
    // The request really goes out first, so the matter exists even though its answer is dropped
    // below.
    const answer = await send(url, options);
    if (String(url).endsWith('creer_dossier')) {
      note_created();
      throw new TypeError('Failed to fetch');
    }
    // Holds back a list that may have been read before the creation.
    if (String(url).endsWith('documentation-lists')) await created;
    return answer;
  });
  onTestFinished(() => void network.mockRestore());
  await render_screen(<Matters />, { firm });
  // The click must wait until the read has begun, or there would be no race.
  await expect.poll(() => network.mock.calls.some(([url]) => String(url).endsWith('documentation-lists'))).toBe(true);
  await page.getByRole('button', { name: 'Lecture' }).click();
  await expect.element(page.getByRole('button', { name: 'Morvan' })).toHaveAttribute('title', 'Morvan');
});
