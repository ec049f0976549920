/*
 * Measures how long a select with a search field takes from the Enter key to the focus landing in
 * its field, with 3,000 options and with 50.
 */
import type { Bench } from './bench.ts';
import type { Side, Subject } from './measure.ts';

export async function subjects(bench: Bench): Promise<Subject[]> {
  const [page, address] = await Promise.all([bench.new_page(), bench.serve_page('controls.tsx')]);

  const opening = (options: number): Side => ({
    name: `${options.toLocaleString('en')} options`,
    async measure() {
      await page.goto(`${address}?options=${options}`);
      return page.getByRole('button').evaluate(async (trigger) => {
        const start = performance.now();
        trigger.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
        // Looks again once a frame, and without end if no input ever gets the focus.
        while (!(document.activeElement instanceof HTMLInputElement)) await new Promise(requestAnimationFrame);
        return performance.now() - start;
      });
    },
  });
  return [
    { name: 'search select opened, until its field has the focus', unit: 'ms', sides: [opening(3000), opening(50)] },
  ];
}
