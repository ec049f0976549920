import { read_marks } from '#contract/kit/request-marks.ts';
import { SEO_SITE_CONNECT_CALL, type SeoSiteConnectResponse, type SiteCheckVerdict } from '#contract/seo/sites.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { journaliser } from '../../database/write.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { queue_search_console_fetch } from '../../processing/seo/search-console-fetch.ts';
import { require_site, SITE_COLUMNS, type Site } from '../../processing/seo/sites.ts';
import {
  check_account,
  require_module,
  type WordPressAccess,
  WordPressError,
  type WordPressFault,
} from '../../processing/seo/wordpress.ts';

const ACTION = 'seo_site_connect';
/** Charts have this many colours. */
const SERIES = 8;
const EXPLAINED_BY_VERDICT: WordPressFault[] = ['wrong_password', 'no_answer', 'blocked'];

/**
 * Adds a site, or updates the one that has this address. A mistyped one can be corrected as long as the site is empty. What
 * isn't sent stays, and a stored password is not tested again. The site is saved whatever the test finds, but a refused
 * account doesn't take the place of one that may still work.
 */
const connect_site = define_operation({
  ...SEO_SITE_CONNECT_CALL,
  rights: 'admin',
  action: ACTION,
  recent_sign_in: true,
})
  .prepare(async ({ request, headers, look, change }) => {
    const { wp_username, wp_application_password: password } = request;
    if (!password) return NOT_TESTED;
    const url = site_address(request.url);
    const known = await look(async (tx) => {
      await require_module(tx);
      return find_site(tx, url, headers);
    });
    const username = wp_username ?? known?.wp_username;
    if (!username) return NOT_TESTED;
    const test = await test_access({ url, username, password });
    // The refusal below takes its own line of the audit log back, but tried passwords must leave a trace.
    if (known && is_unwanted(test, known))
      await change((tx) => journaliser(tx, ACTION, { site_id: known.id }, { id: tx.audit_id }));
    return test;
  })
  .run(async ({ request, backend: { secrets }, headers, tx, prepared: test }) => {
    const url = site_address(request.url);
    const { name, wp_username, wp_application_password: password, gsc_oauth_refresh_token, gsc_property } = request;
    const known = await find_site(tx, url, headers);
    if (known) {
      const sent = { name, wp_username: wp_username ?? undefined, gsc_property: gsc_property ?? undefined };
      await check_replaced_members(headers, known, read_marks(headers).site ? { ...sent, url } : sent);
      if (is_unwanted(test, known)) {
        throw refuse(
          'refus_metier',
          'WordPress refuse ce compte : celui qui est enregistré pour ce site est conservé.',
        );
      }
    }
    const site_id = known?.id ?? (await add_site(tx, url, name));
    const sealed = (secret?: string | null) => (secret ? secrets.encrypt(secret, site_id) : null);
    await tx.run(
      `update seo_sites set url = $7, name = $2, wp_username = coalesce($3, wp_username),
         wp_password_chiffre = coalesce($4, wp_password_chiffre), gsc_token_chiffre = coalesce($5, gsc_token_chiffre),
         gsc_property = nullif(coalesce($6, gsc_property), '')
       where id = $1`,
      [
        site_id,
        name,
        wp_username ?? null,
        sealed(password),
        sealed(gsc_oauth_refresh_token),
        gsc_property ?? null,
        url,
      ],
    );
    // With a new password the articles can be read again at once.
    if (password)
      await tx.run('update seo_sites set refreshed_at = null, refresh_error = null, wp_refused = $2 where id = $1', [
        site_id,
        IS_REFUSED[test.wp_check] ?? null,
      ]);
    const saved = await require_site(tx, site_id);
    if (gsc_oauth_refresh_token || (saved.gsc_error && gsc_property)) await queue_search_console_fetch(tx, site_id);
    return { site: { ...saved, site_id }, site_id, ...test };
  });

/** One spelling for each site: "https://Cabinet.fr/?p=1" is "https://cabinet.fr". */
function site_address(given: string): string {
  const { origin, pathname } = new URL(given);
  return origin + pathname.replace(/(?<!\/)\/+$/, '');
}

/** The site of this address, or the one whose mistyped address the page corrects. */
async function find_site(tx: FirmTransaction, url: string, headers: Headers): Promise<Site | undefined> {
  const known = await tx.row<Site>(`select ${SITE_COLUMNS} from seo_sites where url = $1`, [url]);
  const { site: corrected } = read_marks(headers);
  if (known || !corrected) return known;
  // Credentials and articles belong to an address, and stay with it.
  return tx.row<Site>(
    `select ${SITE_COLUMNS} from seo_sites where id::text = $1 and wp_password_chiffre is null and gsc_token_chiffre is null
       and not exists (select from seo_site_articles where site_id = seo_sites.id)`,
    [corrected],
  );
}

/** A new site takes the first of the least used colours. */
async function add_site(tx: FirmTransaction, url: string, name: string): Promise<string> {
  const { serie } = await tx.one<{ serie: number }>(
    `select serie from generate_series(1, ${SERIES}) as free (serie)
     order by (select count(*) from seo_sites where seo_sites.serie = free.serie), serie limit 1`,
  );
  return (await tx.insert('seo_sites', { url, name, serie }, { returning: 'id' })).id;
}

type AccessTest = Omit<SeoSiteConnectResponse, 'site'>;
const NOT_TESTED: AccessTest = { wp_check: 'not_configured' };
/** What a test tells of the account. A site that didn't answer tells nothing. */
const IS_REFUSED: Partial<Record<SiteCheckVerdict, boolean>> = { ok: false, invalid_credentials: true };

/** WordPress refuses the account, while the stored one may still work. */
const is_unwanted = (test: AccessTest, stored: Site) =>
  test.wp_check === 'invalid_credentials' && stored.has_wp_credential && !stored.wp_refused;

async function test_access(access: WordPressAccess): Promise<AccessTest> {
  try {
    await check_account(access, 'edit_posts');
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
