import type { SeoPublication, SeoPublicationResult, WpPayload } from '#contract/seo/briefs-and-publication.ts';
import { sha256 } from '../../database/sha256.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import { review_text } from '../../processing/seo/articles.ts';
import {
  type Article,
  type Intention,
  keyword_of,
  read_intention_with_article,
} from '../../processing/seo/intentions.ts';
import { find_by_rules, is_blocking } from '../../processing/seo/rin-rules.ts';
import { ARTICLE_WORDS_MIN } from '../../processing/seo/thresholds.ts';
import type { WordPressAccess } from '../../processing/seo/wordpress.ts';
import { build_payload, post_marker, type Schedule } from './payload.ts';
import { find_post, type Post } from './posts.ts';

export const PUBLICATION_COLUMNS = `id, site_id, intention_id, wp_post_id, wp_link, wp_status, dry_run, content_hash,
  published_at, created_at, updated_at`;

export const read_publication = (tx: FirmTransaction, intention_id: string) =>
  tx.row<SeoPublication>(`select ${PUBLICATION_COLUMNS} from seo_publications where intention_id = $1`, [intention_id]);

/** An article that may be sent, and what is known of its earlier sendings. */
export type Draft = { intention: Intention; payload: WpPayload; content_hash: string; stored?: SeoPublication };

/** Refuses unless the intention has passed its review, and its document is an article written for it. */
export async function prepare_draft(tx: FirmTransaction, intention_id: string, schedule: Schedule): Promise<Draft> {
  const { intention, article } = await read_intention_with_article(tx, intention_id);
  if (intention.statut !== 'qa' && intention.statut !== 'deploye') {
    throw refuse('refus_metier', 'Cet article n’est pas prêt à publier : il n’a pas passé sa relecture.');
  }
  if (!article) throw refuse('refus_metier', 'L’article de cette intention est à la corbeille ou n’existe plus.');
  const is_imported = await tx.row('select from documents where id = $1 and content_raw is not null', [article.id]);
  if (is_imported) {
    throw refuse(
      'refus_metier',
      'Un fichier importé ne peut pas être publié : seul l’article rédigé dans zelu le peut.',
    );
  }
  const payload = build_payload({ ...article, intention_id, keyword: keyword_of(intention) }, schedule);
  await check_review(tx, article, payload);
  const content_hash = sha256(JSON.stringify([payload.title, payload.content, payload.meta]));
  return { intention, payload, content_hash, stored: await read_publication(tx, intention_id) };
}

/**
 * The status alone doesn't tell: a deployed article keeps it when it is rewritten, and the title may come from the
 * document's name, which is no part of the reviewed text.
 */
async function check_review(tx: FirmTransaction, { id, markdown }: Article, { title }: WpPayload): Promise<void> {
  const { mots, findings, has_passed } = await review_text(tx, id, markdown);
  const [finding] = [...findings, ...find_by_rules(title).filter(is_blocking)];
  if (finding) {
    throw refuse(
      'refus_metier',
      `Cet article ne peut pas être envoyé : corrigez d’abord ce passage, signalé au regard des règles de la profession : « ${finding.extrait} »`,
    );
  }
  if (!has_passed) {
    throw refuse(
      'refus_metier',
      `Cet article ne peut pas être envoyé : il lui faut au moins ${ARTICLE_WORDS_MIN} mots, et il en compte ${mots}.`,
    );
  }
}

export function find_post_of(access: WordPressAccess, { intention, payload, stored }: Draft, signal?: AbortSignal) {
  const signs = { id: stored?.wp_post_id ?? null, marker: post_marker(intention.id), slug: payload.slug };
  return find_post(access, signs, signal);
}

export const simulated_result = ({ intention, payload, content_hash, stored }: Draft): SeoPublicationResult => ({
  intention_id: intention.id,
  dry_run: true,
  wp_status: 'simulated',
  payload,
  content_hash,
  wp_post_id: stored?.wp_post_id ?? null,
  wp_link: stored?.wp_link ?? null,
  is_update: Boolean(stored?.wp_post_id),
  rank_math: true,
  transitioned: false,
});

/** Writes these columns of the intention's one publication. */
export async function save_publication(
  tx: FirmTransaction,
  { id, site_id }: Intention,
  values: Partial<SeoPublication>,
) {
  const updates = Object.keys(values).map((name) => `${name} = excluded.${name}`);
  await tx.insert(
    'seo_publications',
    { intention_id: id, site_id, ...values },
    { returning: 'id', on_conflict: `(company_id, intention_id) do update set ${updates.join(', ')}` },
  );
}

export const post_columns = ({ id, link, status, date_gmt }: Post) => ({
  wp_post_id: id,
  wp_link: link,
  wp_status: status,
  dry_run: false,
  published_at: status === 'publish' || status === 'future' ? date_gmt : null,
});
