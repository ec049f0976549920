/*
 * Declares the operations that compare a site's verdicts with its search data, and gathers them
 * with those for reviews and article returns into one list. Each operation here checks the site
 * first, then hands the work to read_conflicts or read_phantom_pairs. The two lists are cut to
 * size only after the full result is read, whereas the counters use the full results. A counter
 * can therefore be higher than the number of lines a list shows.
 */
import {
  type GscCounters,
  SEO_H1_CONFRONTATION_CALL,
  SEO_H1_COUNTERS_CALL,
  SEO_H1_PHANTOM_CALL,
} from '#contract/seo/h1-proof-and-returns.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { require_site } from '../../processing/seo/sites.ts';
import { PROOF } from '../../processing/seo/thresholds.ts';
import { article_return } from './article-return.ts';
import { read_conflicts, read_foreseen } from './conflicts.ts';
import { read_phantom_pairs } from './phantom-pairs.ts';
import { review_pair } from './reviews.ts';

// The manifest counts the next two among the writes. They read in `prepare`, so that the firm's writers don't wait.

const confrontation = define_operation({
  ...SEO_H1_CONFRONTATION_CALL,
  rights: 'member',
  action: 'seo_h1_confrontation',
})
  .prepare(({ request, look }) =>
    look((tx) => require_site(tx, request.site_id).then(() => read_conflicts(tx, request))),
  )
  .run(async ({ prepared }) => ({ conflicts: prepared.slice(0, PROOF.conflicts_max) }));

/**
 * The cut to top_k comes after the pairs with a common query are dropped, so those don't use up
 * places.
 */
const phantom = define_operation({
  ...SEO_H1_PHANTOM_CALL,
  rights: 'member',
  action: 'seo_h1_phantom',
})
  .prepare(({ request, look }) =>
    look((tx) => require_site(tx, request.site_id).then(() => read_phantom_pairs(tx, request))),
  )
  .run(async ({ request, prepared }) => ({ pairs: prepared.slice(0, request.top_k ?? PROOF.phantom_top_k) }));

/** `serp_exploitabilite` is the share of the verdicts that reached the second stage and found search data there. */
const counters = define_operation({
  ...SEO_H1_COUNTERS_CALL,
  rights: 'member',
  action: 'seo_h1_counters',
}).run(async ({ request: { site_id, window_days = PROOF.window_days }, tx }) => {
  // This one reads in the operation's own transaction, without a prepare step.
  await require_site(tx, site_id);
  const conflicts = await read_conflicts(tx, { site_id, window_days });
  // avg skips nulls, so a row without the key counts on neither side: serp_pages_count of 0, 5 and
  // absent gives 0.5. With no row to count, the share is null.
  const shares = await tx.one<Pick<GscCounters, 'taux_forcage' | 'serp_exploitabilite'>>(
    `select (select avg((verdict_ref -> 'force' = 'true')::integer) from seo_briefs where site_id = $1) as taux_forcage,
       (select avg((signaux -> 'serp_pages_count' <> '0')::integer) from seo_verdicts where site_id = $1)
         as serp_exploitabilite`,
    [site_id],
  );
  // The window limits conflits_reels, faux_negatifs and phantom_count. The two shares and
  // conflits_anticipes cover all dates.
  return {
    site_id,
    window_days,
    ...shares,
    conflits_anticipes: (await read_foreseen(tx, site_id)).length,
    conflits_reels: conflicts.length,
    faux_negatifs: conflicts.filter(({ is_faux_negatif }) => is_faux_negatif).length,
    phantom_count: (await read_phantom_pairs(tx, { site_id, window_days })).length,
  };
});

export const SEO_H1: Operation[] = [confrontation, phantom, counters, review_pair, article_return];
