/*
 * Stores the decision on a pair, and gives the other reads the SQL that leaves out the pairs set
 * aside. The two meet in pair_key: what review_pair writes has to be spelt as the reads build it.
 * A dismissal ends by itself once expires_at is past, without any clean-up.
 */
import { type GscPairReview, type PairKind, SEO_H1_PAIR_REVIEW_CALL } from '#contract/seo/h1-proof-and-returns.ts';
import { define_operation } from '../../http/operation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { require_site } from '../../processing/seo/sites.ts';
import { PROOF } from '../../processing/seo/thresholds.ts';

const DAY_MS = 24 * 3600_000;

/** SQL: the keys of the pairs of site `$1` that are set aside at present. */
export const dismissed_keys = (kind: PairKind) =>
  `select pair_key from seo_pair_reviews
   where site_id = $1 and pair_kind = '${kind}' and disposition = 'ecarte' and (expires_at is null or expires_at > now())`;

/** A pair has one review: a new one replaces it. Two documents are the same pair in either order. */
export const review_pair = define_operation({
  ...SEO_H1_PAIR_REVIEW_CALL,
  rights: 'member',
  action: 'seo_h1_pair_review_set',
}).run(async ({ request: { ttl_days = PROOF.review_days, ...review }, identity, headers, tx }) => {
  await require_site(tx, review.site_id);
  // Only a fantome key is put in order, so B|a and a|B both become a|b. For other kinds the key
  // stays as given, since gsc_conflit keys are compared with the query letter for letter.
  const { pair_kind, disposition, note } = review;
  const pair_key =
    pair_kind === 'fantome' ? review.pair_key.toLowerCase().split('|').sort().join('|') : review.pair_key;
  // Read before the upsert, which would overwrite the values to compare. Without an earlier review
  // the check gets an empty object.
  const stored = await tx.row<object>(
    'select disposition, note from seo_pair_reviews where site_id = $1 and pair_kind = $2 and pair_key = $3',
    [review.site_id, pair_kind, pair_key],
  );
  await check_replaced_members(headers, { ...stored }, { disposition, note });
  // Each new review restarts the term: 2 days add 172,800,000 ms to the present time.
  return tx.insert<GscPairReview>(
    'seo_pair_reviews',
    {
      ...review,
      pair_key,
      reviewed_by: identity.user_id,
      expires_at: new Date(Date.now() + ttl_days * DAY_MS).toISOString(),
    },
    {
      on_conflict: `(company_id, site_id, pair_kind, pair_key) do update set disposition = excluded.disposition,
        note = excluded.note, reviewed_by = excluded.reviewed_by, expires_at = excluded.expires_at, created_at = now()`,
    },
  );
});
