import { SEO_INTENTION_ROUTE_CALL, type SeoRoute, type SeoRouteOutcome } from '#contract/seo/briefs-and-publication.ts';
import { SEO_INTENTION_CHECK_GATE_CALL, SEO_INTENTION_TRANSITION_CALL } from '#contract/seo/gate-and-intentions.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { journaliser } from '../../database/write.ts';
import { type Call, define_operation, type WithTransactions } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_value } from '../../http/replaced-value.ts';
import { review_article } from '../../processing/seo/articles.ts';
import { create_brief, read_brief, read_last_verdict, start_writing } from '../../processing/seo/briefs.ts';
import { judge_target, store_verdict } from '../../processing/seo/gate/gate.ts';
import { type Intention, keyword_of, move_intention, read_intention } from '../../processing/seo/intentions.ts';
import type { Review } from '../../processing/seo/rin-audit.ts';
import { is_covered } from './create.ts';

export const check_gate = define_operation({
  ...SEO_INTENTION_CHECK_GATE_CALL,
  rights: 'member',
  action: 'seo_intention_check_gate',
  writes: true,
})
  .prepare(async (call) => {
    const { intention_id } = call.request;
    const intention = await call.look((tx) => read_intention(tx, intention_id));
    return judge_target(call, { site_id: intention.site_id, cible: keyword_of(intention), intention_id });
  })
  .run(async ({ request: { intention_id }, prepared, tx }) => {
    if (keyword_of(await read_intention(tx, intention_id)) !== prepared.cible) {
      throw refuse('content_conflict', 'Quelqu’un vient de choisir un autre mot-clé. Relancez la vérification.');
    }
    // A declared read is only counted; this one stores a verdict, so it gets a line of its own.
    await journaliser(tx, 'seo_intention_check_gate', { intention_id }, { id: tx.audit_id });
    return store_verdict(tx, prepared, intention_id);
  });

export const transition = define_operation({
  ...SEO_INTENTION_TRANSITION_CALL,
  rights: 'member',
  action: 'seo_intention_transition',
})
  .prepare(review_of_article)
  .run(async ({ request: { intention_id, to_statut }, headers, prepared: review, tx }) => {
    const intention = await read_intention(tx, intention_id);
    // Whoever abandons an idea has not seen the brief that a colleague has written for it since.
    await check_replaced_value(headers, intention.statut, to_statut);
    if (intention.statut === to_statut) return intention;
    if (to_statut === 'idee' && intention.statut === 'abandonne' && (await is_covered(tx, intention.noeud_id))) {
      throw refuse('refus_metier', 'Une autre intention couvre désormais ce sujet : abandonnez-la d’abord.');
    }
    if (to_statut === 'briefe' && !intention.brief_id) {
      throw refuse('refus_metier', 'Cette intention n’a pas de brief : routez-la pour le créer.');
    }
    if (to_statut === 'briefe') await start_writing(tx, intention, { review });
    else await move_intention(tx, intention_id, to_statut);
    return read_intention(tx, intention_id);
  });

export const route = define_operation({
  ...SEO_INTENTION_ROUTE_CALL,
  rights: 'member',
  action: 'seo_intention_route',
})
  .prepare(review_of_article)
  .run(async ({ request: { intention_id, route }, prepared: review, tx }) => {
    const outcome = await take_route(tx, await read_intention(tx, intention_id), route, review);
    const intention = await read_intention(tx, intention_id);
    return { route, outcome, intention, brief: intention.brief_id ? await read_brief(tx, intention.brief_id) : null };
  });

/** An intention that is taken up again after it was abandoned may have its article already. */
async function review_of_article({ request, look, identity }: Call<{ intention_id: string }> & WithTransactions) {
  const { statut, document_id } = await look((tx) => read_intention(tx, request.intention_id));
  return statut === 'idee' ? review_article(look, document_id, { firm: identity.company_id }) : undefined;
}

async function take_route(
  tx: FirmTransaction,
  intention: Intention,
  route: SeoRoute,
  review: Review | undefined,
): Promise<SeoRouteOutcome> {
  if (route === 'abandonner') {
    await move_intention(tx, intention.id, 'abandonne');
    return 'abandoned';
  }
  if (intention.statut === 'abandonne')
    throw refuse('refus_metier', 'Cette intention est abandonnée : réactivez-la d’abord.');
  if (intention.statut !== 'idee') return 'already_briefed';
  const verdict = await read_last_verdict(tx, intention);
  const is_conflict = verdict.verdict === 'conflit';
  if (is_conflict && route === 'suivre') return 'no_op';
  if (intention.brief_id) {
    await start_writing(tx, intention, { review });
    return 'already_briefed';
  }
  await create_brief(tx, intention, verdict, { force: route === 'forcer' });
  return 'brief_created';
}
