import { randomUUID } from 'node:crypto';
import {
  type RinFinding,
  type RinFindingsRequest,
  SEO_RIN_AUDIT_DOCUMENT_CALL,
  SEO_RIN_AUDIT_SITE_CALL,
  SEO_RIN_FINDINGS_CALL,
} from '#contract/seo/coverage-and-findings.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { add_task } from '../../processing/queue.ts';
import { follow_article_run } from '../../processing/seo/articles.ts';
import {
  find_by_model,
  next_articles,
  RIN_AUDIT,
  read_audited_text,
  review_text,
  save_audit,
} from '../../processing/seo/rin-audit.ts';
import { require_site } from '../../processing/seo/sites.ts';
import { reader_of } from '../../processing/work-on-text.ts';
import { open_model } from '../../providers/model-access.ts';

export const list_findings = define_operation({
  ...SEO_RIN_FINDINGS_CALL,
  rights: 'member',
  action: 'seo_rin_findings_read',
}).run(({ request, tx }) => read_findings(tx, request));

export const audit_site = define_operation({
  ...SEO_RIN_AUDIT_SITE_CALL,
  rights: 'member',
  action: 'seo_rin_enqueue_site_audit',
}).run(async ({ request: { site_id, rerun = false }, backend, tx }) => {
  await require_site(tx, site_id);
  if (await tx.row(`select from taches where genre = $1 and payload ->> 'site_id' = $2`, [RIN_AUDIT, site_id])) {
    return { site_id, queued: false, reason: 'already_running' };
  }
  const audit = { site_id, rerun, scan_run_id: randomUUID() };
  const has_model = (await open_model(tx, backend.secrets, 'seo_rin', 'llm')) !== null;
  if ((await next_articles(tx, audit, has_model)).length === 0) return { site_id, queued: false, reason: 'up_to_date' };
  await add_task(tx, { genre: RIN_AUDIT, payload: audit });
  return { site_id, queued: true };
});

/** Audits one article at once, published or still being written, and returns its findings. */
export const audit_document = define_operation({ ...SEO_RIN_AUDIT_DOCUMENT_CALL, rights: 'member' })
  .prepare(async ({ request: { site_id, document_id }, identity, backend, look, change }) => {
    const { text, model } = await look(async (tx) => {
      const is_article = await tx.row(
        `select from seo_site_articles where site_id = $1 and document_id = $2
         union all select from seo_intentions where site_id = $1 and document_id = $2`,
        [site_id, document_id],
      );
      const text = is_article && (await read_audited_text(tx, document_id));
      if (!text) throw refuse('not_found', 'Ce document n’est pas un article de ce site.');
      return { text, model: text.was_read_by_model ? null : await open_model(tx, backend.secrets, 'seo_rin', 'llm') };
    });
    const turn = { firm: identity.company_id };
    const use = { transact: change, site_id, document_id };
    const by_model = model ? await find_by_model(model, reader_of(text.markdown, turn), use) : undefined;
    return { by_model, review: await review_text(text, turn, by_model) };
  })
  .run(async ({ request, prepared: { by_model, review }, tx }) => {
    await save_audit(tx, review, { site_id: request.site_id, by_model });
    if (by_model?.findings.length) await follow_article_run(tx, review);
    return read_findings(tx, request);
  });

/**
 * The latest first. A sentence that stayed through several versions of a text is listed once. `is_current` is false
 * when the text no longer has it. A site's list is about what it has published: a draft's findings are asked by its id.
 */
async function read_findings(tx: FirmTransaction, { site_id, document_id }: RinFindingsRequest) {
  await require_site(tx, site_id);
  const findings = await tx.rows<RinFinding>(
    `select * from (
       select distinct on (document_id, interdit_type, extrait) finding.id, site_id, document_id, scan_run_id,
         finding.content_hash, interdit_type, detecteur, extrait, localisation, regle_ref, finding.created_at,
         finding.content_hash = text_hash as is_current, title as document_title
       from seo_rin_findings as finding join documents on documents.id = document_id
       where site_id = $1 and (
         document_id = $2
         or $2::uuid is null and document_id in (select document_id from seo_site_articles where site_id = $1)
       )
       order by document_id, interdit_type, extrait, is_current desc, finding.created_at desc
     ) as latest
     order by created_at desc, document_id, localisation -> 'start'`,
    [site_id, document_id ?? null],
  );
  return { findings };
}
