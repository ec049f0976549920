import type { Locator, Page } from 'playwright-core';

export const DASHBOARD_BLOCK = '[data-dash-block]:visible';

/** Goes to the documentation module's dashboard from anywhere in the signed-in page. */
export async function open_documentation_dashboard(page: Page): Promise<void> {
  await page.getByRole('link', { name: 'Documentation' }).click();
  // Until then the explorer is the previous module's, which has a dashboard too.
  const heading = page.getByRole('heading', { name: 'Documentation', exact: true });
  const explorer = page.getByRole('complementary', { name: 'Explorateur' }).filter({ has: heading });
  await explorer.getByRole('treeitem', { name: 'Tableau de bord' }).click();
}

export function block_figure(page: Page, id: string): Locator {
  return page.locator(`[data-dash-block="${id}"]:visible [data-slot="stat-value"]`);
}
