import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** The serious and critical findings of axe on the page as it is, or inside a selector, one line each. */
export async function accessibility_faults(page: Page, within?: string): Promise<string[]> {
  await page.evaluate(axe.source);
  // Contrast cannot be judged while something fades in.
  await page.evaluate(async () => {
    // The placeholder of a widget that is out of view pulses for ever, and what follows a scroll position has no end.
    const ends = ({ effect, timeline }: Animation) =>
      timeline === document.timeline && effect?.getTiming().iterations !== Infinity;
    while (document.getAnimations().some(ends)) await new Promise(requestAnimationFrame);
  });
  // Otherwise axe describes every element that passes too, which takes minutes on a large page.
  const run = `axe.run(${within ? JSON.stringify(within) : 'document'}, { resultTypes: ['violations'] })`;
  const { violations } = await page.evaluate<axe.AxeResults>(run);
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 200)}`));
}
