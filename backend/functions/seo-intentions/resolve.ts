import { NO_KEYWORD_PROVIDER, SEO_INTENTION_RESOLVE_CALL } from '#contract/seo/gate-and-intentions.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { add_metadata, keyword_of, read_intention } from '../../processing/seo/intentions.ts';

/**
 * This back end asks no provider of keyword data: a volume is known only where the site's stored figures hold it. The
 * chosen keyword is kept either way, since the gate and the brief go by it.
 */
export const resolve_keyword = define_operation({
  ...SEO_INTENTION_RESOLVE_CALL,
  rights: 'member',
  action: 'seo_intention_resolve_keyword',
}).run(async ({ request: { intention_id, preflight, mot_cle }, tx }) => {
  const intention = await read_intention(tx, intention_id);
  const keyword = mot_cle ?? keyword_of(intention);
  const stored = await tx.row<{ mesures: Record<string, unknown> }>(
    'select mesures from seo_keyword_metrics where site_id = $1 and lower(keyword) = lower($2) order by fetched_at desc',
    [intention.site_id, keyword],
  );
  if (!preflight && keyword !== keyword_of(intention)) {
    if (intention.statut !== 'idee') throw refuse('refus_metier', 'Le mot-clé ne se choisit qu’au stade de l’idée.');
    // The verdict and the volume were those of another keyword.
    await tx.run(`update seo_intentions set verdict_id = null, metadata = metadata - 'volumetrie' where id = $1`, [
      intention_id,
    ]);
    await add_metadata(tx, intention_id, { mot_cle_retenu: keyword });
  }
  const answer = {
    intention_id,
    mode: preflight ? 'preflight' : 'execute',
    checked_at: new Date().toISOString(),
  } as const;
  if (!stored) {
    // A missing key is not the reason: none would help.
    return { ...answer, ok: false, reason: NO_KEYWORD_PROVIDER };
  }
  if (preflight) return { ...answer, ok: true, estimated_cost: 0 };
  await add_metadata(tx, intention_id, { volumetrie: stored.mesures });
  return { ...answer, ok: true, volumetrie: stored.mesures };
});
