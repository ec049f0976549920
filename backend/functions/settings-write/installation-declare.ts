/*
 * Keeps the latest app version, platform and vocabulary version that a member's installation
 * reported, with the time of that report.
 */
import { INSTALLATION_DECLARE_CALL } from '#contract/firm/installation-and-switches.ts';
import { define_operation } from '../../http/operation.ts';

/** Which versions and vocabularies are in use: one row for each installation and member. */
export const declare_installation = define_operation({
  ...INSTALLATION_DECLARE_CALL,
  rights: 'member',
  action: 'installation_declare',
  before_password: true,
}).run(async ({ request, identity, tx }) => {
  // The conflict target needs a unique index on exactly these two columns. A repeated report by
  // the same member overwrites the row and its time, while a second member on the same
  // installation gets a row of their own. `company_id` is set on insert only.
  await tx.run(
    `insert into app_installations
       (company_id, user_id, installation_id, app_version, platform, vocabulary_version, last_seen_at)
     values ($1, $2, $3, $4, $5, $6, now())
     on conflict (installation_id, user_id) do update
       set app_version = excluded.app_version, platform = excluded.platform,
           vocabulary_version = excluded.vocabulary_version, last_seen_at = now()`,
    [
      identity.company_id,
      identity.user_id,
      request.installation_id,
      request.app_version,
      request.platform,
      request.vocabulary_version,
    ],
  );
  return { ok: true };
});
