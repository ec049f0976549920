/*
 * Takes an article from the database to something that may be sent, and records what came of it.
 * `prepare_article` does the slow work, rendering and review, outside any transaction; `draft_of`
 * then reads the article again inside one, refuses if it has changed meanwhile, and joins payload,
 * hash and stored publication in a `Draft`. That draft serves both the simulated answer and the
 * search for the post on the site. The result goes to the intention's single row in
 * `seo_publications`.
 */
import type { SeoPublication, SeoPublicationResult, WpPayload } from '#contract/seo/briefs-and-publication.ts';
import { sha256 } from '../../database/sha256.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { Call, WithTransactions } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import type { ReaderTurn } from '../../processing/extract/reader-pool.ts';
import { judge_review } from '../../processing/seo/articles.ts';
import {
  type Article,
  type Intention,
  keyword_of,
  read_intention_with_article,
} from '../../processing/seo/intentions.ts';
import type { RenderedArticle } from '../../processing/seo/render-article.ts';
import { type Review, read_audited_text } from '../../processing/seo/rin-audit.ts';
import { ARTICLE_WORDS_MIN } from '../../processing/seo/thresholds.ts';
import type { WordPressAccess } from '../../processing/seo/wordpress.ts';
import { reader_of, work_on_text } from '../../processing/work-on-text.ts';
import { is_still_article } from './edited-post.ts';
import { build_payload, check_article_length, post_marker, type Schedule } from './payload.ts';
import { find_post, type Post } from './posts.ts';

export const PUBLICATION_COLUMNS = `id, site_id, intention_id, wp_post_id, wp_link, wp_status, dry_run, content_hash,
  published_at, created_at, updated_at`;

export const read_publication = (tx: FirmTransaction, intention_id: string) =>
  tx.row<SeoPublication>(`select ${PUBLICATION_COLUMNS} from seo_publications where intention_id = $1`, [intention_id]);

/** An article as it would be sent, with the review of its text. Made outside any transaction. */
export type PreparedArticle = {
  intention_id: string;
  article: Article;
  rendered: RenderedArticle;
  review: Pick<Review, 'findings' | 'words'>;
};

/** An article that may be sent, and what is known of its earlier sendings. */
export type Draft = {
  intention: Intention;
  payload: WpPayload;
  content_hash: string;
  stored?: SeoPublication;
  turn: ReaderTurn;
};

type Context = Pick<Call<unknown>, 'identity'> & Pick<WithTransactions, 'look'>;

/** Refuses as `draft_of` does. */
export async function prepare_article({ look, identity }: Context, intention_id: string): Promise<PreparedArticle> {
  // Article and earlier audit are read in one transaction, which is over before the rendering and
  // the review begin.
  const { intention, article, audited } = await look(async (tx) => {
    const found = await read_article(tx, intention_id);
    return { ...found, audited: await read_audited_text(tx, found.article.id) };
  });
  // Comes before the text is handed over for rendering, so that an article over the limit costs no
  // such work.
  check_article_length(article.markdown);
  const read = reader_of(article.markdown, { firm: identity.company_id });
  const rendered = await read('render_article', {
    marker: post_marker(intention_id),
    title: article.title,
    keyword: keyword_of(intention),
  });
  // Findings of an earlier audit go in with the text, so that the review can take them into
  // account as well as what it finds itself.
  const { findings, words } = await read('review_claims', audited?.earlier ?? []);
  // The title may come from the document's name, which is no part of the reviewed text.
  const of_title = await work_on_text({ firm: identity.company_id }, 'review_claims', rendered.title, []);
  // Findings of the title count like those of the text, but its words don't: only the text has to
  // reach the minimum.
  return { intention_id, article, rendered, review: { findings: [...findings, ...of_title.findings], words } };
}

/** Refuses unless the intention has passed its review, and its document is an article written for it. */
async function read_article(tx: FirmTransaction, intention_id: string) {
  const { intention, article } = await read_intention_with_article(tx, intention_id);
  // 'deploye' is let through too, or an article could never be sent a second time.
  if (intention.statut !== 'qa' && intention.statut !== 'deploye') {
    throw refuse('refus_metier', 'Cet article n’est pas prêt à publier : il n’a pas passé sa relecture.');
  }
  if (!article) throw refuse('refus_metier', 'L’article de cette intention est à la corbeille ou n’existe plus.');
  // The query selects no column: whether a row comes back is the whole answer.
  const is_imported = await tx.row('select from documents where id = $1 and content_raw is not null', [article.id]);
  if (is_imported) {
    throw refuse(
      'refus_metier',
      'Un fichier importé ne peut pas être publié : seul l’article rédigé dans zelu le peut.',
    );
  }
  return { intention, article };
}

export async function draft_of(tx: FirmTransaction, prepared: PreparedArticle, schedule: Schedule): Promise<Draft> {
  const { intention_id, rendered, review } = prepared;
  const { intention, article } = await read_article(tx, intention_id);
  // The rendering and the review hold only for the text they were made from. Comparing text and
  // title here keeps a change saved in between from being sent unreviewed, or from being silently
  // left out.
  if (article.markdown !== prepared.article.markdown || article.title !== prepared.article.title) {
    throw refuse('content_conflict', 'Cet article vient d’être modifié. Relisez-le avant de l’envoyer.');
  }
  const payload = build_payload(rendered, schedule);
  check_review(review);
  // Slug, status and date are left out: the same text sent as a draft, then published, keeps its
  // hash.
  const content_hash = sha256(JSON.stringify([payload.title, payload.content, payload.meta]));
  const turn = { firm: tx.identity.company_id };
  return { intention, payload, content_hash, stored: await read_publication(tx, intention_id), turn };
}

/** The status alone doesn't tell: a deployed article keeps it when it is rewritten. */
function check_review(review: PreparedArticle['review']): void {
  const { blocking, has_passed } = judge_review(review);
  // One passage is shown at a time: with three blocking findings, the second appears only once the
  // first is corrected. The word count is reported last, when nothing blocks.
  const [finding] = blocking;
  if (finding) {
    throw refuse(
      'refus_metier',
      `Cet article ne peut pas être envoyé : corrigez d’abord ce passage, signalé au regard des règles de la profession : « ${finding.extrait} »`,
    );
  }
  if (!has_passed) {
    throw refuse(
      'refus_metier',
      `Cet article ne peut pas être envoyé : il lui faut au moins ${ARTICLE_WORDS_MIN} mots, et il en compte ${review.words}.`,
    );
  }
}

/** `sent_texts` are those of the earlier sendings. */
export function find_post_of(
  access: WordPressAccess,
  draft: Draft,
  sent_texts: readonly string[],
  signal?: AbortSignal,
) {
  const { intention, stored } = draft;
  const resembles = (post: Post) => is_still_article(post, draft, sent_texts);
  // The id is null when nothing was sent or only simulated; the search then goes by the marker
  // alone.
  return find_post(access, { id: stored?.wp_post_id ?? null, marker: post_marker(intention.id), resembles }, signal);
}

/**
 * Built from the draft and the stored row without asking the site: `is_update` only tells that a
 * post id is known, not that the post still exists.
 */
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
  // Only the columns in `values` are overwritten on conflict; the others keep what an earlier
  // sending stored. `values` must name at least one column, since an empty `set` list isn't valid
  // SQL.
  const updates = Object.keys(values).map((name) => `${name} = excluded.${name}`);
  await tx.insert(
    'seo_publications',
    { intention_id: id, site_id, ...values },
    { returning: 'id', on_conflict: `(company_id, intention_id) do update set ${updates.join(', ')}` },
  );
}

/**
 * A scheduled post gets its coming date in `published_at`. Any other status than these two clears
 * it, so a post put back to draft doesn't keep an old date.
 */
export const post_columns = ({ id, link, status, date_gmt }: Post) => ({
  wp_post_id: id,
  wp_link: link,
  wp_status: status,
  dry_run: false,
  published_at: status === 'publish' || status === 'future' ? date_gmt : null,
});
