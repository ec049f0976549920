import {
  INTENTIONS_LIST_DEFAULT,
  SEO_INTENTION_GET_CALL,
  SEO_INTENTIONS_LIST_CALL,
} from '#contract/seo/gate-and-intentions.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { INTENTION_COLUMNS, type Intention, read_intention } from '../../processing/seo/intentions.ts';
import { coverage_plan, fanout } from './coverage.ts';
import { create_intention } from './create.ts';
import { check_gate, route, transition } from './decisions.ts';
import { audit_document, audit_site, list_findings } from './findings.ts';
import { resolve_keyword } from './resolve.ts';

const list = define_operation({
  ...SEO_INTENTIONS_LIST_CALL,
  rights: 'member',
  action: 'seo_intentions_list',
}).run(async ({ request: { site_id = null, statut = null, limit = INTENTIONS_LIST_DEFAULT }, tx }) => ({
  intentions: await tx.rows<Intention>(
    `select ${INTENTION_COLUMNS} from seo_intentions
     where ($1::uuid is null or site_id = $1) and ($2::text is null or statut = $2)
     order by created_at desc, cible, id limit $3`,
    [site_id, statut, limit],
  ),
}));

const get = define_operation({
  ...SEO_INTENTION_GET_CALL,
  rights: 'member',
  action: 'seo_intention_get',
}).run(({ request, tx }) => read_intention(tx, request.intention_id));

export const SEO_INTENTIONS: Operation[] = [
  ...[list, get, create_intention, resolve_keyword, check_gate, transition, route],
  ...[fanout, coverage_plan, audit_site, audit_document, list_findings],
];
