import type { SeoIntentionStatus } from '#contract/seo/gate-and-intentions.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { add_metadata, move_intention } from './intentions.ts';
import { find_neighbours } from './page-neighbours.ts';
import { type AuditedText, find_all, read_audited_text, save_audit } from './rin-audit.ts';
import { is_blocking } from './rin-rules.ts';
import { ARTICLE_WORDS_MIN } from './thresholds.ts';

type Owner = { id: string; site_id: string; statut: SeoIntentionStatus };

/** A new text of an intention's article means that it is being written, even if it was ready for review. */
export async function note_article_text(tx: FirmTransaction, document_id: string): Promise<void> {
  // The last review was that of another text.
  const owner = await tx.row<Owner>(
    `update seo_intentions set metadata = metadata - 'redaction'
     where document_id = $1 and statut in ('briefe', 'en_redaction', 'qa', 'deploye') returning id, statut`,
    [document_id],
  );
  if (owner && owner.statut !== 'deploye') await move_intention(tx, owner.id, 'en_redaction');
}

/** What follows the run of a document that is a site's article, or an intention's. Does nothing for any other. */
export async function follow_article_run(tx: FirmTransaction, document_id: string): Promise<void> {
  const uses = await tx.rows<Owner | { id: null; site_id: string }>(
    `select id, site_id, statut from seo_intentions where document_id = $1 and statut not in ('idee', 'abandonne')
     union all select null, site_id, null from seo_site_articles where document_id = $1`,
    [document_id],
  );
  for (const use of uses) {
    const text = await read_audited_text(tx, use.site_id, document_id);
    if (text) await save_audit(tx, text);
    if (use.id === null) await find_neighbours(tx, use.site_id, document_id);
    else if (text) await review_article(tx, use, text);
  }
}

/** An article passes its review when it is long enough and its text has no blocking finding. Writes nothing. */
export async function review_text(tx: FirmTransaction, document_id: string, markdown: string) {
  const mots = markdown.split(/\s+/).filter((word) => /[\p{L}\d]/u.test(word)).length;
  const findings = (await find_all(tx, document_id, markdown)).filter(is_blocking);
  return { mots, findings, has_passed: mots >= ARTICLE_WORDS_MIN && findings.length === 0 };
}

async function review_article(tx: FirmTransaction, { id, statut }: Owner, text: AuditedText): Promise<void> {
  const { mots, findings, has_passed } = await review_text(tx, text.document_id, text.markdown);
  await add_metadata(tx, id, { redaction: { mots, mots_min: ARTICLE_WORDS_MIN, signalements: findings.length } });
  if (statut === 'en_redaction' || statut === 'qa') await move_intention(tx, id, has_passed ? 'qa' : 'en_redaction');
}
