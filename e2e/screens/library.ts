/*
 * Opens the documents table and acts on its rows, which are found by their title.
 */
import type { Locator, Page } from 'playwright-core';

export const LIBRARY_ROW = '[data-slot="documents-table"] [data-slot="data-row"]:visible';

/** Goes to the documents table from anywhere in the signed-in page. */
export async function open_library(page: Page): Promise<void> {
  await page.getByRole('link', { name: 'Documentation' }).click();
  // Only the start of the entry's name is matched, so text may follow it.
  await page.getByRole('treeitem', { name: /^Documents/ }).click();
}

export function library_row(page: Page, title: string): Locator {
  // `hasText` matches part of a row's text, ignoring case: "Bail" also finds "Bail commercial".
  return page.locator(LIBRARY_ROW).filter({ hasText: title });
}

export async function choose_in_row_menu(page: Page, title: string, action: string | RegExp): Promise<void> {
  // The right click lands on the exact title, inside the row found by the looser match.
  await library_row(page, title).getByText(title, { exact: true }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: action, exact: true }).click();
}
