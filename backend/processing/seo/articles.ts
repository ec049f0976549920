import type { SeoIntentionStatus } from '#contract/seo/gate-and-intentions.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { add_metadata, move_intention } from './intentions.ts';
import { find_neighbours } from './page-neighbours.ts';
import { read_audited_text, save_audit } from './rin-audit.ts';
import { ARTICLE_WORDS_MIN } from './thresholds.ts';

type Owner = { id: string; site_id: string; statut: SeoIntentionStatus };

/** A new text of an intention's article means that it is being written, even if it was ready for review. */
export async function note_article_text(tx: FirmTransaction, document_id: string): Promise<void> {
  // The last review was that of another text. Its absence tells the page that a review is under way.
  const owner = await tx.row<Owner>(
    `update seo_intentions set metadata = metadata - 'redaction'
     where document_id = $1 and statut in ('briefe', 'en_redaction', 'qa') returning id`,
    [document_id],
  );
  if (owner) await move_intention(tx, owner.id, 'en_redaction');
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

/**
 * An article is ready for review when it is long enough and its present text has no finding. "Spécialiste" doesn't hold
 * it back: the lawyer may well have the certificate.
 */
async function review_article(
  tx: FirmTransaction,
  { id, statut }: Owner,
  { document_id, content_hash, markdown }: { document_id: string; content_hash: string; markdown: string },
): Promise<void> {
  const mots = markdown.split(/\s+/).filter((word) => /[\p{L}\d]/u.test(word)).length;
  const { signalements } = await tx.one<{ signalements: number }>(
    `select count(*)::integer as signalements from seo_rin_findings
     where document_id = $1 and content_hash = $2 and interdit_type <> 'specialiste_sans_certificat'`,
    [document_id, content_hash],
  );
  await add_metadata(tx, id, { redaction: { mots, mots_min: ARTICLE_WORDS_MIN, signalements } });
  if (statut !== 'en_redaction' && statut !== 'qa') return;
  await move_intention(tx, id, mots >= ARTICLE_WORDS_MIN && signalements === 0 ? 'qa' : 'en_redaction');
}
