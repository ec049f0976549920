import type { TestFirm } from './test-firm.ts';

export const SITE_URL = 'https://cabinet.example';

/** A website named "Vitrine", without credentials unless they are given. Returns its id. */
export function add_test_site(firm: TestFirm, values: Record<string, unknown> = {}): Promise<string> {
  return firm.insert('seo_sites', { company_id: firm.company_id, url: SITE_URL, name: 'Vitrine', serie: 1, ...values });
}
