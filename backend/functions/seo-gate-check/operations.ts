import {
  SEO_GATE_CHECK_CALL,
  SEO_VERDICT_GET_CALL,
  SEO_VERDICTS_LIST_CALL,
  type StoredGateVerdict,
} from '#contract/seo/gate-and-intentions.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { VERDICT_COLUMNS } from '../../processing/seo/briefs.ts';
import { judge_target, store_verdict } from '../../processing/seo/gate/gate.ts';
import { read_intention } from '../../processing/seo/intentions.ts';
import { require_site } from '../../processing/seo/sites.ts';

const VERDICTS_DEFAULT = 50;

const gate_check = define_operation({ ...SEO_GATE_CHECK_CALL, rights: 'member' })
  .prepare(async (call) => {
    const { site_id, intention_id } = call.request;
    await call.look(async (tx) => {
      await require_site(tx, site_id);
      if (intention_id && (await read_intention(tx, intention_id)).site_id !== site_id) {
        throw refuse('refus_metier', 'Cette intention appartient à un autre site.');
      }
    });
    return judge_target(call, call.request);
  })
  .run(({ request, prepared, tx }) => store_verdict(tx, prepared, request.intention_id));

const list_verdicts = define_operation({
  ...SEO_VERDICTS_LIST_CALL,
  rights: 'member',
  action: 'seo_verdicts_list',
}).run(async ({ request: { site_id, limit = VERDICTS_DEFAULT }, tx }) => {
  await require_site(tx, site_id);
  const verdicts = await tx.rows<StoredGateVerdict>(
    `select ${VERDICT_COLUMNS} from seo_verdicts where site_id = $1 order by created_at desc, id limit $2`,
    [site_id, limit],
  );
  return { site_id, verdicts };
});

const get_verdict = define_operation({
  ...SEO_VERDICT_GET_CALL,
  rights: 'member',
  action: 'seo_verdict_get',
}).run(async ({ request, tx }) => {
  const verdict = await tx.row<StoredGateVerdict>(`select ${VERDICT_COLUMNS} from seo_verdicts where id = $1`, [
    request.verdict_id,
  ]);
  if (!verdict) throw refuse('not_found', 'Ce verdict n’existe plus.');
  return verdict;
});

/** The gate, and the verdicts that it has given. */
export const SEO_GATE: Operation[] = [gate_check, list_verdicts, get_verdict];
