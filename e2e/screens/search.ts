/*
 * Starts a search from the keyboard and reads back which cited words are on screen.
 */
import type { Page } from 'playwright-core';

export async function search_for(page: Page, query: string): Promise<void> {
  // A key press isn't retried, so the signed-in page must be there first.
  await page.locator('[data-slot="user-button"]').waitFor();
  await page.keyboard.press('Control+k');
  const field = page.getByRole('search').getByRole('textbox');
  await field.fill(query);
  await field.press('Enter');
}

/** The highlighted words, when they start inside the window. */
export function visible_citation(page: Page): Promise<string | undefined> {
  return page.evaluate(() => {
    const [range] = CSS.highlights.get('zelu-cited') ?? [];
    // Covers a highlight that is absent or empty, and a `StaticRange`, which has no position to
    // measure.
    if (!(range instanceof Range)) return undefined;
    const { top } = range.getBoundingClientRect();
    return top > 0 && top < innerHeight ? range.toString() : undefined;
  });
}
