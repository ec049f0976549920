import { SEO_SITE_REFRESH_CALL } from '#contract/seo/sites.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { add_task } from '../../processing/queue.ts';
import { has_site_task } from '../../processing/seo/site-task.ts';
import { check_site_account, no_wordpress_access, wordpress_access } from '../../processing/seo/wordpress.ts';
import { SITE_REFRESH } from './read-articles.ts';

const COOL_DOWN = '5 minutes';

/** The account is tested first, so that a site that can't be read is reported to the person who asks. */
const refresh_site = define_operation({ ...SEO_SITE_REFRESH_CALL, rights: 'member' })
  .prepare(async ({ request: { site_id }, backend, look, change }) => {
    const access = await look((tx) => wordpress_access(tx, backend.secrets, site_id));
    if (!access) throw no_wordpress_access('d’ingérer ses articles');
    if (!(await look((tx) => is_cooling_down(tx, site_id)))) await check_site_account(change, access, 'read');
  })
  .run(async ({ request: { site_id }, tx }) => {
    if (await is_cooling_down(tx, site_id)) return { site_id, queued: false, reason: 'cooldown' };
    await tx.run('update seo_sites set refreshed_at = now(), refresh_error = null where id = $1', [site_id]);
    await add_task(tx, { genre: SITE_REFRESH, payload: { site_id } });
    return { site_id, queued: true };
  });

/** A reading that failed can be asked for again at once, and so can one from before the clock was set back. */
async function is_cooling_down(tx: FirmTransaction, site_id: string): Promise<boolean> {
  const recent = await tx.row(
    `select from seo_sites where id = $1 and refreshed_at between now() - interval '${COOL_DOWN}' and clock_timestamp()
       and refresh_error is null`,
    [site_id],
  );
  return recent !== undefined || has_site_task(tx, SITE_REFRESH, site_id);
}

export const SEO_SITE_REFRESH: Operation[] = [refresh_site];
