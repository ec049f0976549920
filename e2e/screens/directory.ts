import type { Locator, Page } from 'playwright-core';

/** A request that makes two editable attributes default columns of the companies' table. */
export const COMPANY_COLUMNS = {
  module_id: 'annuaire',
  table_id: 'legal_persons',
  config: {
    column_layout: [{ column: 'designation' }, { column: 'effectif' }, { column: 'code_naf' }],
    columnVisibility: { effectif: true, code_naf: true },
    relation_mode: 'entity_type',
  },
};

export function explorer_entry(page: Page, name: string): Locator {
  return page.locator('[data-slot="explorer"]').getByText(name, { exact: true });
}

/** Some editors are inside their cell, others in a popover. */
export function focused_editor(page: Page): Locator {
  return page.locator('input:focus, textarea:focus');
}

/** Returns the table of the active tab. */
export async function open_directory_table(page: Page, name: string): Promise<Locator> {
  const module = page.getByRole('link', { name: 'Annuaire' });
  if ((await module.getAttribute('aria-current')) !== 'page') await module.click();
  await explorer_entry(page, name).click();
  await page.getByRole('region', { name }).waitFor();
  return page.locator('[data-slot="table-generee"]:visible');
}

/** Returns the record's sheet. */
export async function open_record(page: Page, row: Locator): Promise<Locator> {
  await row.hover();
  await row.locator('[data-slot="row-actions"] button').last().click();
  const sheet = page.locator('[data-slot="meta-generee"]');
  await sheet.waitFor();
  return sheet;
}

export async function edit_field(place: Locator, label: string, text: string): Promise<void> {
  await place.getByRole('button', { name: `Modifier ${label}`, exact: true }).press('Enter');
  const input = focused_editor(place.page());
  await input.fill(text);
  await input.press('Enter');
}
