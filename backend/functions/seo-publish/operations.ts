import {
  PUBLICATIONS_LIST_MAX,
  SEO_PUBLICATION_GET_CALL,
  SEO_PUBLICATION_LIST_CALL,
  SEO_PUBLICATION_PREVIEW_CALL,
  SEO_PUBLISH_CALL,
  type SeoPublication,
} from '#contract/seo/briefs-and-publication.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { read_intention } from '../../processing/seo/intentions.ts';
import { require_site } from '../../processing/seo/sites.ts';
import {
  draft_of,
  PUBLICATION_COLUMNS,
  prepare_article,
  read_publication,
  save_publication,
  simulated_result,
} from './publications.ts';
import { PUBLISH_ACTION, send_article, write_audit_line } from './send.ts';

const preview = define_operation({
  ...SEO_PUBLICATION_PREVIEW_CALL,
  rights: 'member',
  action: 'seo_publication_preview',
})
  .prepare((call) => prepare_article(call, call.request.intention_id))
  .run(async ({ prepared, tx }) => simulated_result(await draft_of(tx, prepared, { status: 'draft' })));

/** A dry run is recorded, unless that would replace the record of a real sending. */
const publish = define_operation({ ...SEO_PUBLISH_CALL, rights: 'member', action: PUBLISH_ACTION }).in_steps(
  async (call) => {
    const { request, change } = call;
    const prepared = await prepare_article(call, request.intention_id);
    if (!request.dry_run) return send_article(call, prepared);
    return change(async (tx) => {
      const draft = await draft_of(tx, prepared, request);
      const { intention, content_hash, stored } = draft;
      if (!stored || stored.dry_run) {
        await save_publication(tx, intention, { wp_status: 'simulated', dry_run: true, content_hash });
      }
      await write_audit_line(tx, draft, { wp_status: 'simulated' });
      return simulated_result(draft);
    });
  },
);

const get = define_operation({ ...SEO_PUBLICATION_GET_CALL, rights: 'member', action: 'seo_publication_get' }).run(
  async ({ request: { intention_id }, tx }) => {
    await read_intention(tx, intention_id);
    return (await read_publication(tx, intention_id)) ?? null;
  },
);

const list = define_operation({ ...SEO_PUBLICATION_LIST_CALL, rights: 'member', action: 'seo_publications_list' }).run(
  async ({ request: { site_id, limit = PUBLICATIONS_LIST_MAX }, tx }) => {
    if (site_id) await require_site(tx, site_id);
    const publications = await tx.rows<SeoPublication>(
      `select ${PUBLICATION_COLUMNS} from seo_publications where $1::uuid is null or site_id = $1
       order by updated_at desc, id limit $2`,
      [site_id ?? null, limit],
    );
    return { publications };
  },
);

export const SEO_PUBLISH: Operation[] = [preview, publish, get, list];
