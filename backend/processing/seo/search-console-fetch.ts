import type { FirmTransaction } from '../../database/transaction.ts';
import { add_task } from '../queue.ts';
import type { Chore } from '../worker.ts';
import { find_property, type Observation, oauth_client, read_observations, renew_access } from './search-console.ts';
import { has_site_task, site_task } from './site-task.ts';
import { IS_MODULE_OFF, require_site } from './sites.ts';

/** The `genre` of the task that reads a site's Search Console data. */
export const SEARCH_CONSOLE_FETCH = 'search_console_fetch';

/** The first fetch reads this many days, which become the baseline. */
const BASELINE_DAYS = 90;
/** Google completes the figures of a day a few days later, so the last days are read again. */
const OVERLAP_DAYS = 3;
/** Page and query are indexed together, and an index entry has a maximum size. */
const KEY_MAX_BYTES = 2000;
/** Also when the last fetch seems to lie ahead, because the clock was set back. */
const IS_DUE = `gsc_token_chiffre is not null
  and coalesce(gsc_requested_at not between now() - interval '1 day' and clock_timestamp(), true)
  and not ${IS_MODULE_OFF}`;

export async function queue_search_console_fetch(tx: FirmTransaction, site_id: string): Promise<void> {
  if (!oauth_client()) return;
  await tx.run('update seo_sites set gsc_requested_at = now(), gsc_error = null where id = $1', [site_id]);
  await add_task(tx, { genre: SEARCH_CONSOLE_FETCH, payload: { site_id } });
}

/** Looks every hour, since a machine that is switched off at night would miss a fixed time. */
export const daily_search_console_fetch: Chore = {
  name: 'queueing Search Console fetches',
  every_ms: 60 * 60_000,
  async run({ database }) {
    if (!oauth_client()) return;
    const sites = await database.as_owner((tx) =>
      tx.rows<{ id: string; company_id: string }>(`select id, company_id from seo_sites where ${IS_DUE}`),
    );
    for (const { id, company_id } of sites) {
      await database.as_system({ company_id }, async (tx) => {
        const is_due = await tx.row(`select from seo_sites where id = $1 and ${IS_DUE}`, [id]);
        if (is_due && !(await has_site_task(tx, SEARCH_CONSOLE_FETCH, id))) await queue_search_console_fetch(tx, id);
      });
    }
  },
};

export const search_console_fetch = site_task('gsc_error', async ({ backend, signal, transact }, site_id) => {
  const { site, sealed, from, to } = await transact(async (tx) => ({
    site: await require_site(tx, site_id),
    ...(await tx.one<{ sealed: string | null; from: string; to: string }>(
      `select gsc_token_chiffre as sealed, current_date as "to",
         coalesce(gsc_complete_until - ${OVERLAP_DAYS}, current_date - ${BASELINE_DAYS}) as "from"
       from seo_sites where id = $1`,
      [site_id],
    )),
  }));
  if (!sealed) return;
  const access_token = await renew_access(backend.secrets.decrypt(sealed, site_id), signal);
  const property = await find_property(access_token, site);
  const is_baseline = site.gsc_baseline_frozen_at === null;
  for await (const observations of read_observations(access_token, { property, from, to }, signal)) {
    await transact((tx) => save_observations(tx, site_id, observations, is_baseline));
  }
  await transact((tx) =>
    tx.run(
      `update seo_sites set gsc_property = coalesce(gsc_property, $2),
         gsc_baseline_frozen_at = coalesce(gsc_baseline_frozen_at, now()),
         gsc_complete_until = (select max(date) from seo_observations where site_id = $1)
       where id = $1`,
      [site_id, property],
    ),
  );
});

/** The figures of the baseline never change once it is frozen; only the time at which they were last seen does. */
async function save_observations(tx: FirmTransaction, site_id: string, all: Observation[], is_baseline: boolean) {
  const storable = all.filter(
    ({ page, query }) => Buffer.byteLength(page + query) <= KEY_MAX_BYTES && !(page + query).includes('\0'),
  );
  const unless_frozen = (column: string) =>
    `${column} = case when known.baseline and not excluded.baseline then known.${column} else excluded.${column} end`;
  await tx.run(
    `insert into seo_observations as known
       (company_id, site_id, date, page, query, clicks, impressions, position, baseline, fetched_at)
     select distinct on (date, page, query)
       $1::uuid, $2::uuid, date, page, query, clicks, impressions, round(given.position, 2), $4::boolean, now()
     from jsonb_to_recordset($3)
       as given (date date, page text, query text, clicks integer, impressions integer, "position" numeric)
     on conflict (company_id, site_id, date, page, query) do update
       set fetched_at = excluded.fetched_at, ${['clicks', 'impressions', 'position'].map(unless_frozen).join(', ')}`,
    [tx.identity.company_id, site_id, storable, is_baseline],
  );
}
