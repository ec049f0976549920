import type { SeoIntention, SeoIntentionStatus } from '#contract/seo/gate-and-intentions.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import { DOCUMENTS_IN_PROCESS } from './sites.ts';

/** `document_id` is the library document in which the article is written. It is being checked while its run lasts. */
export type Intention = SeoIntention & { document_id: string | null; is_being_checked: boolean };
export type Article = { id: string; title: string; markdown: string; description: string | null };

export const INTENTION_COLUMNS = `id, site_id, source_entree, cible, statut, verdict_id, noeud_id, document_id, metadata,
  (select id from seo_briefs where intention_id = seo_intentions.id) as brief_id, created_at, updated_at,
  coalesce(document_id in ${DOCUMENTS_IN_PROCESS}, false) as is_being_checked,
  (select wp_status from seo_publications where intention_id = seo_intentions.id and not dry_run) as wp_status`;

/** Every change of status that exists, whether a person asks for it or the work on the article brings it. */
const NEXT_STATUSES: Record<SeoIntentionStatus, SeoIntentionStatus[]> = {
  idee: ['briefe', 'abandonne'],
  briefe: ['en_redaction', 'abandonne'],
  en_redaction: ['qa', 'abandonne'],
  qa: ['en_redaction', 'deploye', 'abandonne'],
  deploye: [],
  re_check: ['deploye', 'abandonne'],
  abandonne: ['idee'],
};

const STATUS_NAMES: Record<SeoIntentionStatus, string> = {
  idee: 'Idée',
  briefe: 'Briefé',
  en_redaction: 'En rédaction',
  qa: 'Relecture (QA)',
  deploye: 'Déployé',
  re_check: 'Re-vérification',
  abandonne: 'Abandonné',
};

export async function read_intention(tx: FirmTransaction, id: string): Promise<Intention> {
  const intention = await tx.row<Intention>(`select ${INTENTION_COLUMNS} from seo_intentions where id = $1`, [id]);
  if (!intention) throw refuse('not_found', 'Cette intention n’existe plus.');
  return intention;
}

/** `article` is null before the brief, and while the document is in the trash or purged. */
export async function read_intention_with_article(tx: FirmTransaction, id: string) {
  const intention = await read_intention(tx, id);
  const article = await tx.row<Article>(
    `select id, title, coalesce(content_markdown, '') as markdown, description from documents
     where id = $1 and deleted_at is null`,
    [intention.document_id],
  );
  return { intention, article: article ?? null };
}

/** Changes the status, and returns whether it was another. Refuses a change that doesn't exist. */
export async function move_intention(tx: FirmTransaction, id: string, to: SeoIntentionStatus): Promise<boolean> {
  const { statut } = await read_intention(tx, id);
  if (statut === to) return false;
  if (!NEXT_STATUSES[statut].includes(to)) {
    throw refuse(
      'refus_metier',
      `Une intention ne passe pas de « ${STATUS_NAMES[statut]} » à « ${STATUS_NAMES[to]} ».`,
    );
  }
  await tx.run('update seo_intentions set statut = $2 where id = $1', [id, to]);
  return true;
}

/** The keyword chosen for an idea, else the target itself. */
export function keyword_of({ cible, metadata }: Pick<SeoIntention, 'cible' | 'metadata'>): string {
  const retained = metadata['mot_cle_retenu'];
  return typeof retained === 'string' ? retained : cible;
}

export const add_metadata = (tx: FirmTransaction, id: string, values: Record<string, unknown>) =>
  tx.run('update seo_intentions set metadata = metadata || $2 where id = $1', [id, values]);
