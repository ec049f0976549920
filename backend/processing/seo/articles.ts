import type { SeoIntentionStatus } from '#contract/seo/gate-and-intentions.ts';
import type { Work } from '../../database/open.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { ReaderTurn } from '../extract/reader-pool.ts';
import { add_metadata, move_intention } from './intentions.ts';
import { find_neighbours } from './page-neighbours.ts';
import { type Review, read_audited_text, review_text, save_audit } from './rin-audit.ts';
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

/** The review of an article's present text. Undefined while it has none. */
export async function review_article(
  look: <T>(work: Work<FirmTransaction, T>) => Promise<T>,
  document_id: string | null,
  turn: ReaderTurn,
): Promise<Review | undefined> {
  const text = document_id && (await look((tx) => read_audited_text(tx, document_id)));
  return text ? review_text(text, turn) : undefined;
}

/**
 * What follows the run of a document that is a site's article, or an intention's. Does nothing for any other, nor when the
 * text has changed since its review: it gets a run of its own.
 */
export async function follow_article_run(tx: FirmTransaction, review: Review): Promise<void> {
  const { document_id, content_hash } = review;
  const uses = await tx.rows<Owner | { id: null; site_id: string }>(
    `select use.* from documents, (
       select id, site_id, statut from seo_intentions where document_id = $1 and statut not in ('idee', 'abandonne')
       union all select null, site_id, null from seo_site_articles where document_id = $1
     ) as use
     where documents.id = $1 and deleted_at is null and text_hash = $2`,
    [document_id, content_hash],
  );
  for (const use of uses) {
    await save_audit(tx, review, use);
    if (use.id === null) await find_neighbours(tx, use.site_id, document_id);
    else await settle_review(tx, use, review);
  }
}

/** An article passes its review when it is long enough and its text has no blocking finding. */
export function judge_review({ words, findings }: Pick<Review, 'words' | 'findings'>) {
  const blocking = findings.filter(is_blocking);
  return { blocking, has_passed: words >= ARTICLE_WORDS_MIN && blocking.length === 0 };
}

async function settle_review(tx: FirmTransaction, { id, statut }: Owner, review: Review): Promise<void> {
  const { blocking, has_passed } = judge_review(review);
  const redaction = { mots: review.words, mots_min: ARTICLE_WORDS_MIN, signalements: blocking.length };
  await add_metadata(tx, id, { redaction });
  if (statut === 'en_redaction' || statut === 'qa') await move_intention(tx, id, has_passed ? 'qa' : 'en_redaction');
}
