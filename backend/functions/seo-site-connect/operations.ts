import { read_marks } from '#contract/kit/request-marks.ts';
import { SEO_SITE_CONNECT_CALL, type SeoSiteConnectResponse } from '#contract/seo/sites.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { queue_search_console_fetch } from '../../processing/seo/search-console-fetch.ts';
import { require_site } from '../../processing/seo/sites.ts';
import {
  check_site_account,
  type SiteAccess,
  WordPressError,
  type WordPressFault,
  wordpress_access,
} from '../../processing/seo/wordpress.ts';

/** Charts have this many colours. */
const SERIES = 8;
const EXPLAINED_BY_VERDICT: WordPressFault[] = ['wrong_password', 'no_answer', 'blocked'];

/**
 * Adds a site, or updates the one that has this address. A mistyped one can be corrected as long as the site is empty. What
 * isn't sent stays, and a stored password is not tested again. The site is saved whatever the test finds.
 */
const connect_site = define_operation({
  ...SEO_SITE_CONNECT_CALL,
  rights: 'admin',
  action: 'seo_site_connect',
  recent_sign_in: true,
}).run_then(async ({ request, identity, backend: { secrets, database }, headers, tx }) => {
  const url = site_address(request.url);
  const { site: corrected } = read_marks(headers);
  const known = (await find_site(tx, url)) ?? (corrected && (await find_empty_site(tx, corrected)));
  const site_id = known || (await add_site(tx, url, request.name));
  const { name, wp_username, wp_application_password: password, gsc_oauth_refresh_token, gsc_property } = request;
  const stored = await tx.one<object>('select url, name, wp_username, gsc_property from seo_sites where id = $1', [
    site_id,
  ]);
  const sent = { name, wp_username: wp_username ?? undefined, gsc_property: gsc_property ?? undefined };
  if (known) await check_replaced_members(headers, { ...stored }, corrected ? { ...sent, url } : sent);
  const sealed = (secret?: string | null) => (secret ? secrets.encrypt(secret, site_id) : null);
  await tx.run(
    `update seo_sites set url = $7, name = $2, wp_username = coalesce($3, wp_username),
       wp_password_chiffre = coalesce($4, wp_password_chiffre), gsc_token_chiffre = coalesce($5, gsc_token_chiffre),
       gsc_property = nullif(coalesce($6, gsc_property), '')
     where id = $1`,
    [site_id, name, wp_username ?? null, sealed(password), sealed(gsc_oauth_refresh_token), gsc_property ?? null, url],
  );
  // With a new password the articles can be read again at once.
  if (password)
    await tx.run('update seo_sites set refreshed_at = null, refresh_error = null, wp_refused = null where id = $1', [
      site_id,
    ]);
  const saved = await require_site(tx, site_id);
  if (gsc_oauth_refresh_token || (saved.gsc_error && gsc_property)) await queue_search_console_fetch(tx, site_id);

  const access = password ? await wordpress_access(tx, secrets, site_id) : undefined;
  const site = { ...saved, site_id };
  return {
    // The audit log takes the ids at the top of the answer; the contract then drops this one.
    answer: { site, site_id, wp_check: 'not_configured' },
    after_commit: async () => ({
      site,
      ...(await test_access(access, (work) => database.as_system({ company_id: identity.company_id }, work))),
    }),
  };
});

/** One spelling for each site: "https://Cabinet.fr/?p=1" is "https://cabinet.fr". */
function site_address(given: string): string {
  const { origin, pathname } = new URL(given);
  return origin + pathname.replace(/(?<!\/)\/+$/, '');
}

const find_site = async (tx: FirmTransaction, url: string) =>
  (await tx.row<{ id: string }>('select id from seo_sites where url = $1', [url]))?.id;

/** Credentials and articles belong to an address, and stay with it. */
const find_empty_site = async (tx: FirmTransaction, id: string) =>
  (
    await tx.row<{ id: string }>(
      `select id from seo_sites where id::text = $1 and wp_password_chiffre is null and gsc_token_chiffre is null
         and not exists (select from seo_site_articles where site_id = seo_sites.id)`,
      [id],
    )
  )?.id;

/** A new site takes the first of the least used colours. */
async function add_site(tx: FirmTransaction, url: string, name: string): Promise<string> {
  const { serie } = await tx.one<{ serie: number }>(
    `select serie from generate_series(1, ${SERIES}) as free (serie)
     order by (select count(*) from seo_sites where seo_sites.serie = free.serie), serie limit 1`,
  );
  return (await tx.insert('seo_sites', { url, name, serie }, { returning: 'id' })).id;
}

async function test_access(
  access: SiteAccess | undefined,
  transact: Parameters<typeof check_site_account>[0],
): Promise<Omit<SeoSiteConnectResponse, 'site'>> {
  if (!access) return { wp_check: 'not_configured' };
  try {
    await check_site_account(transact, access, 'edit_posts');
    return { wp_check: 'ok' };
  } catch (error) {
    if (!(error instanceof WordPressError)) throw error;
    return {
      wp_check: error.verdict,
      ...(!EXPLAINED_BY_VERDICT.includes(error.fault) && { wp_reason: error.message }),
    };
  }
}

export const SEO_SITE_CONNECT: Operation[] = [connect_site];
