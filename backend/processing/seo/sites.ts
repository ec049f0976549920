import type { SeoSite } from '#contract/seo/sites.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import { ORCHESTRATOR } from '../run-plan.ts';

/** A site without its secrets. */
export type Site = Omit<SeoSite, 'site_id'> & {
  id: string;
  wp_username: string | null;
  /** WordPress has refused the account. Null while it has not answered. */
  wp_refused: boolean | null;
  gsc_baseline_frozen_at: string | null;
  /** Why the last reading of its articles failed, as a sentence for the user. */
  refresh_error: string | null;
  /** Why the last fetch of its Search Console data failed. */
  gsc_error: string | null;
  created_at: string;
};

export const SITE_COLUMNS = `id, url, name, serie, wp_username, wp_refused, gsc_property, gsc_baseline_frozen_at,
  wp_username is not null and wp_password_chiffre is not null as has_wp_credential,
  gsc_token_chiffre is not null as has_gsc_credential, refresh_error, gsc_error, created_at, updated_at`;

/** SQL: the ids of the documents whose run is waiting or under way. */
export const DOCUMENTS_IN_PROCESS = `(
  select row_id from process_runs where process_code = '${ORCHESTRATOR}' and status in ('pending', 'running')
)`;

/** SQL, in a query on `seo_sites`: the site's firm has switched the module off. Nothing is then sent or fetched. */
export const IS_MODULE_OFF = `exists (
  select from company_settings where company_id = seo_sites.company_id and modules ->> 'seo' = 'false'
)`;

/** Refuses with `not_found` unless the site is one of the firm's. */
export async function require_site(tx: FirmTransaction, site_id: string): Promise<Site> {
  const site = await tx.row<Site>(`select ${SITE_COLUMNS} from seo_sites where id = $1`, [site_id]);
  if (!site) throw refuse('not_found', 'Ce site n’existe plus.');
  return site;
}
