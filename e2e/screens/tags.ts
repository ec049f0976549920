import type { Page } from 'playwright-core';

export const tags_table = (page: Page) => page.locator('[data-slot="tags-table"]');

export async function open_settings_menu(page: Page): Promise<void> {
  await page.locator('[data-slot="user-button"]').click();
  await page.getByRole('menuitem', { name: 'Paramètres' }).click();
}

/** From the open settings. The table is the last of the page, and is drawn only once it has been in view. */
export async function show_tags(page: Page): Promise<void> {
  await page.locator('[data-section="tags"]').click();
  const first_row = tags_table(page).locator('[data-row-id]').first();
  await page.getByRole('heading', { name: /^Étiquettes \(/ }).waitFor({ timeout: 60_000 });
  await tags_table(page).scrollIntoViewIfNeeded();
  await first_row.waitFor();
}
