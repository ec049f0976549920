import {
  BRIEF_KEYWORD_MAX,
  BRIEF_SECONDARY_MAX,
  type BriefOverrides,
  type SeoBrief,
} from '#contract/seo/briefs-and-publication.ts';
import type { GatePage, StoredGateVerdict } from '#contract/seo/gate-and-intentions.ts';
import type { SeoPositioning } from '#contract/seo/ideas-and-site-reads.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { inserer } from '../../database/write.ts';
import { refuse } from '../../http/refusals.ts';
import { text_columns, typed_text } from '../document-text.ts';
import { INVISIBLE_TEXT } from '../extract/blocks.ts';
import { tidy } from '../run/words.ts';
import { follow_article_run, note_article_text } from './articles.ts';
import { type Intention, keyword_of, move_intention } from './intentions.ts';
import { MAP_NODES, MAP_RELATIONS } from './map-nodes.ts';
import type { Review } from './rin-audit.ts';

export const BRIEF_COLUMNS = `id, site_id, intention_id, primary_keyword as "primary", secondary, pages_en_cause, volumetrie,
  verdict_ref, relations, profondeur_cible, positionnement, priorite, notes, created_at, updated_at`;

export const VERDICT_COLUMNS = `id, site_id, cible, verdict, etage_decisionnaire, pages, preuves, signaux, cross_site,
  latence_ms, created_at`;

const TITLE_MAX = 200;
/** With this many secondary subjects and relations, a subject calls for a long article. */
const RICH_SUBJECT = 4;

export async function read_brief(tx: FirmTransaction, id: string): Promise<SeoBrief> {
  const brief = await tx.row<SeoBrief>(`select ${BRIEF_COLUMNS} from seo_briefs where id = $1`, [id]);
  if (!brief) throw refuse('not_found', 'Ce brief n’existe plus.');
  return brief;
}

/** The verdict on which an intention is routed. Refuses an intention that can't get a brief. */
export async function read_last_verdict(tx: FirmTransaction, intention: Intention): Promise<StoredGateVerdict> {
  const verdict = await tx.row<StoredGateVerdict>(`select ${VERDICT_COLUMNS} from seo_verdicts where id = $1`, [
    intention.verdict_id,
  ]);
  if (!verdict) throw refuse('refus_metier', 'Faites d’abord traverser la porte à cette intention.');
  return verdict;
}

/** Fills a brief from the verdict and the site's map, and opens the document in which the article will be written. */
export async function create_brief(
  tx: FirmTransaction,
  intention: Intention,
  { id: verdict_id, verdict, etage_decisionnaire, pages }: StoredGateVerdict,
  { force = false, overrides = {} }: { force?: boolean; overrides?: BriefOverrides } = {},
): Promise<SeoBrief> {
  const { subjects, relations } = await read_surroundings(tx, intention.noeud_id);
  const primary_keyword = keyword_of(intention);
  const candidates = intention.metadata['mots_cles_candidats'];
  const keywords = [...subjects, ...(Array.isArray(candidates) ? candidates.map(String) : [])];
  const secondary = [...new Set(keywords.map((keyword) => tidy(keyword, BRIEF_KEYWORD_MAX)))]
    .filter((keyword) => keyword !== primary_keyword)
    .slice(0, BRIEF_SECONDARY_MAX);
  const is_rich = subjects.length + relations.length >= RICH_SUBJECT;
  const positionings = { creer: is_rich ? 'avantage' : 'gap', enrichir: 'parite', conflit: 'cannibalisation' } as const;
  const { id } = await tx.insert('seo_briefs', {
    intention_id: intention.id,
    site_id: intention.site_id,
    primary_keyword,
    secondary,
    relations,
    pages_en_cause: pages,
    volumetrie: intention.metadata['volumetrie'],
    verdict_ref: { verdict_id, verdict, etage_decisionnaire, force },
    positionnement: positionings[verdict] satisfies SeoPositioning,
    priorite: { creer: 'haute', enrichir: 'moyenne', conflit: 'basse' }[verdict],
    profondeur_cible: is_rich ? 'article de fond, 1 500 mots environ' : 'article ciblé, 800 mots environ',
    ...overrides,
  });
  await start_writing(tx, intention, { page: verdict === 'enrichir' ? pages[0] : undefined });
  return read_brief(tx, id);
}

/**
 * Makes an intention `briefe`, with a document to write in. One that was abandoned and taken up again finds its article
 * as it was left, with the `review` of its text. A new one starts from the text of the page to enrich, if there is one.
 */
export async function start_writing(
  tx: FirmTransaction,
  intention: Intention,
  { page, review }: { page?: GatePage; review?: Review } = {},
): Promise<void> {
  await move_intention(tx, intention.id, 'briefe');
  const article = await tx.row<{ id: string; was_written: boolean }>(
    `select id, exists (select from documents_versions where document_id = documents.id) as was_written
     from documents where id = $1 and deleted_at is null`,
    [intention.document_id],
  );
  if (!article) return open_article(tx, intention, await text_on_site(tx, page));
  if (!article.was_written) return;
  await note_article_text(tx, article.id);
  if (review) await follow_article_run(tx, review);
}

/** Undefined for a page that the library doesn't have, and for an article that a colleague is still writing. */
async function text_on_site(tx: FirmTransaction, page: GatePage | undefined): Promise<string | undefined> {
  const stored = await tx.row<{ markdown: string }>(
    `select content_markdown as markdown from documents
     where id = $1 and deleted_at is null and content_markdown is not null
       and id in (select document_id from seo_site_articles)`,
    [page?.document_id],
  );
  // Nobody could see it on the page, nor must anybody on the next one.
  return stored?.markdown.replace(INVISIBLE_TEXT, '').trimEnd();
}

/** Without a text, the document holds its heading only. It gets no run before it is edited: there is nothing new in it. */
async function open_article(tx: FirmTransaction, intention: Intention, text?: string): Promise<void> {
  const { channel, credential, user_id } = tx.identity;
  const target = tidy(keyword_of(intention), TITLE_MAX);
  const heading = `# ${target.replace(/^./u, (letter) => letter.toUpperCase())}\n`;
  const document_id = await inserer(tx, 'documents', {
    title: `Article : ${target}`,
    status: 'processed',
    modules: ['documentation', 'seo'],
    ...text_columns(typed_text(text ?? heading)),
    ingestion_origin: channel === 'mcp' ? 'mcp' : 'app',
    ingestion_actor: credential ?? user_id,
  });
  await tx.run('update seo_intentions set document_id = $2 where id = $1', [intention.id, document_id]);
}

/** The secondary subjects of the cluster of which a subject is the primary one, and the relations to put into words. */
async function read_surroundings(tx: FirmTransaction, noeud_id: string | null) {
  const members = await tx.rows<{ noeud_id: string; label: string }>(
    `select noeud_id, label from seo_memberships as member join ${MAP_NODES} as node on noeud_id = entite_id
     where role = 'secondary' and cluster_id = (
       select cluster_id from seo_memberships where entite_id = $1 and role = 'primary'
     )
     order by label_norm`,
    [noeud_id],
  );
  const relations = await tx.rows(
    `select source_noeud_id, target_noeud_id, relation_type, verbalisation from ${MAP_RELATIONS} as relation
     where source_noeud_id = any ($1) or target_noeud_id = any ($1) order by created_at, id`,
    [[noeud_id ?? [], members.map((member) => member.noeud_id)].flat()],
  );
  return { subjects: members.map(({ label }) => label), relations };
}
