import { GSC_OAUTH_CONFIG_CALL, GSC_OAUTH_EXCHANGE_CALL } from '#contract/seo/search-console.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import {
  AUTH_ENDPOINT,
  exchange_code,
  find_property,
  READ_ONLY_SCOPE,
  require_oauth_client,
} from '../../processing/seo/search-console.ts';
import { queue_search_console_fetch } from '../../processing/seo/search-console-fetch.ts';
import { require_site } from '../../processing/seo/sites.ts';

const config = define_operation({ ...GSC_OAUTH_CONFIG_CALL, rights: 'admin' }).in_steps(async () => ({
  client_id: require_oauth_client().client_id,
  scope: READ_ONLY_SCOPE,
  auth_endpoint: AUTH_ENDPOINT,
}));

/** The token is kept only if its account can read the site's property. The first fetch follows at once. */
const exchange = define_operation({ ...GSC_OAUTH_EXCHANGE_CALL, rights: 'admin', action: 'seo_site_connect' })
  .prepare(async ({ request: { site_id, gsc_property, ...grant }, look }) => {
    const site = await look((tx) => require_site(tx, site_id));
    const { access_token, refresh_token } = await exchange_code(grant);
    const property = await find_property(access_token, { ...site, gsc_property: gsc_property || site.gsc_property });
    return { refresh_token, property };
  })
  .run(async ({ request: { site_id }, prepared: { refresh_token, property }, backend, tx }) => {
    await require_site(tx, site_id);
    await tx.run('update seo_sites set gsc_token_chiffre = $2, gsc_property = $3 where id = $1', [
      site_id,
      backend.secrets.encrypt(refresh_token, site_id),
      property,
    ]);
    await queue_search_console_fetch(tx, site_id);
    return { site: { ...(await require_site(tx, site_id)), site_id } };
  });

export const SEO_GSC_OAUTH: Operation[] = [config, exchange];
