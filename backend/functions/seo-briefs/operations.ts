import {
  SEO_BRIEF_CREATE_CALL,
  SEO_BRIEF_GET_CALL,
  SEO_BRIEF_UPDATE_CALL,
  SEO_BRIEFS_LIST_CALL,
  type SeoBrief,
} from '#contract/seo/briefs-and-publication.ts';
import { identifier } from '../../database/transaction.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { BRIEF_COLUMNS, create_brief, read_brief, read_last_verdict } from '../../processing/seo/briefs.ts';
import { read_intention } from '../../processing/seo/intentions.ts';

const BRIEFS_DEFAULT = 200;

/** As following the verdict. Overriding a conflict is a decision of its own, taken by routing the intention. */
const create = define_operation({
  ...SEO_BRIEF_CREATE_CALL,
  rights: 'member',
  action: 'seo_brief_create',
}).run(async ({ request: { intention_id, overrides }, tx }) => {
  const intention = await read_intention(tx, intention_id);
  if (intention.brief_id) throw refuse('refus_metier', 'Cette intention a déjà son brief.');
  const verdict = await read_last_verdict(tx, intention);
  if (verdict.verdict === 'conflit') {
    throw refuse(
      'refus_metier',
      'Plusieurs pages se disputent cette intention : tranchez le conflit dans son routage.',
    );
  }
  return create_brief(tx, intention, verdict, { overrides });
});

/** An empty text clears its column. */
const update = define_operation({
  ...SEO_BRIEF_UPDATE_CALL,
  rights: 'member',
  action: 'seo_brief_update',
}).run(async ({ request: { brief_id, patch }, headers, tx }) => {
  await check_replaced_members(headers, await read_brief(tx, brief_id), patch);
  const given = Object.entries(patch).filter(([, value]) => value !== undefined);
  const assignments = given.map(([name], index) => `${identifier(name)} = $${index + 2}`);
  const values = given.map(([, value]) => (value === '' ? null : value));
  await tx.run(`update seo_briefs set ${assignments.join(', ')} where id = $1`, [brief_id, ...values]);
  return read_brief(tx, brief_id);
});

const get = define_operation({
  ...SEO_BRIEF_GET_CALL,
  rights: 'member',
  action: 'seo_brief_get',
}).run(({ request, tx }) => read_brief(tx, request.brief_id));

const list = define_operation({
  ...SEO_BRIEFS_LIST_CALL,
  rights: 'member',
  action: 'seo_briefs_list',
}).run(async ({ request: { site_id = null, intention_id = null, limit = BRIEFS_DEFAULT }, tx }) => ({
  briefs: await tx.rows<SeoBrief>(
    `select ${BRIEF_COLUMNS} from seo_briefs
     where ($1::uuid is null or site_id = $1) and ($2::uuid is null or intention_id = $2)
     order by created_at desc, id limit $3`,
    [site_id, intention_id, limit],
  ),
}));

export const SEO_BRIEFS: Operation[] = [create, update, get, list];
