import { randomUUID } from 'node:crypto';
import { type RinFindingInput, RinModelOutput } from '#contract/seo/coverage-and-findings.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { chat_json } from '../../providers/chat.ts';
import { type Model, open_model } from '../../providers/model-access.ts';
import type { ModelUse } from '../../providers/model-use.ts';
import { ProviderError } from '../../providers/provider-error.ts';
import type { ReaderTurn } from '../extract/reader-pool.ts';
import { add_task, remove_task, type TaskHandler } from '../queue.ts';
import { reader_of, type TextReader, TextTooHeavy, work_on_text } from '../work-on-text.ts';
import type { EarlierFinding } from './review-claims.ts';
import { RIN_REFERENCES } from './rin-rules.ts';
import { SITE_ARTICLES } from './search-data.ts';

/** The `genre` of the task that audits a slice of a site's articles, and queues the next. */
export const RIN_AUDIT = 'seo_rin_audit';

const ARTICLES_A_SLICE = 10;
const FIRST_ID = '00000000-0000-0000-0000-000000000000';

const INSTRUCTIONS = `Tu relis une page du site d’un cabinet d’avocats français au regard de ses règles de publicité. Relève
seulement deux choses : une promesse de résultat, même déguisée ("promesse_resultat"), et le témoignage d’un client que l’on
peut reconnaître, même sans son nom ("temoignage_nominatif"). Exposer le droit ou une décision de justice n’est ni l’un ni
l’autre. Recopie chaque extrait mot pour mot. Dans le doute, ne relève rien.`;

/** `is_whole` unless the model gave an extract that isn't in the text: what it meant is lost, so the next audit asks again. */
export type ModelReview = { findings: RinFindingInput[]; is_whole: boolean };

export type AuditedText = {
  document_id: string;
  content_hash: string;
  markdown: string;
  was_read_by_model: boolean;
  /** What a model has found in earlier versions. */
  earlier: EarlierFinding[];
};

/** What was found in a text, and how many words it has. */
export type Review = { document_id: string; content_hash: string; findings: RinFindingInput[]; words: number };

export const read_audited_text = (tx: FirmTransaction, document_id: string) =>
  tx.row<AuditedText>(
    `select id as document_id, text_hash as content_hash, content_markdown as markdown, exists (
       select from seo_rin_audits where document_id = $1 and content_hash = text_hash and par_modele
     ) as was_read_by_model, (
       select coalesce(jsonb_agg(distinct jsonb_build_object(
         'interdit_type', interdit_type, 'detecteur', detecteur, 'extrait', extrait, 'regle_ref', regle_ref)), '[]')
       from seo_rin_findings where document_id = $1 and detecteur = 'llm'
     ) as earlier
     from documents where id = $1 and deleted_at is null and text_hash is not null and content_markdown is not null`,
    [document_id],
  );

/** Applies the rules, outside any transaction. */
export async function review_text(
  { document_id, content_hash, markdown, earlier }: AuditedText,
  turn: ReaderTurn,
  by_model?: ModelReview,
): Promise<Review> {
  const review = await work_on_text(turn, 'review_claims', markdown, earlier, by_model?.findings);
  return { document_id, content_hash, ...review };
}

type Audit = { site_id: string; scan_run_id?: string; by_model?: ModelReview };

/** Stores the findings of a text. Nothing is added twice or removed. */
export async function save_audit(
  tx: FirmTransaction,
  { document_id, content_hash, findings }: Review,
  { site_id, scan_run_id = randomUUID(), by_model }: Audit,
): Promise<void> {
  await tx.run(
    `insert into seo_rin_findings (company_id, site_id, document_id, scan_run_id, content_hash,
       interdit_type, detecteur, extrait, localisation, regle_ref)
     select auth.company(), $1, $2, $3, $4, finding.* from jsonb_to_recordset($5)
       as finding (interdit_type text, detecteur text, extrait text, localisation jsonb, regle_ref text)
     on conflict do nothing`,
    [site_id, document_id, scan_run_id, content_hash, findings],
  );
  await tx.insert(
    'seo_rin_audits',
    { document_id, content_hash, par_modele: by_model?.is_whole ?? false },
    {
      returning: 'document_id',
      on_conflict: `(company_id, document_id, content_hash)
        do update set par_modele = seo_rin_audits.par_modele or excluded.par_modele`,
    },
  );
}

type Use = Pick<ModelUse, 'transact' | 'signal' | 'site_id' | 'document_id'>;

/** The model's findings, limited to those whose extract really is in the text. */
export async function find_by_model(model: Model, read: TextReader, use: Use): Promise<ModelReview> {
  const { text: data } = await read('read_opening');
  const places_of = ({ findings }: RinModelOutput) =>
    read(
      'find_excerpts',
      findings.map(({ extrait }) => extrait),
    );
  const missing = async (answer: RinModelOutput) =>
    (await places_of(answer)).every(Boolean) ? undefined : 'un extrait n’est pas dans le texte, mot pour mot';
  const request = { instructions: INSTRUCTIONS, data, contract: RinModelOutput, missing };
  const answer = await chat_json(model, request, { ...use, source: 'seo_rin_audit' });
  const places = await places_of(answer);
  const findings = answer.findings.flatMap(({ interdit_type }, index) => {
    const found = places[index];
    if (!found) return [];
    return {
      interdit_type,
      detecteur: 'llm' as const,
      regle_ref: RIN_REFERENCES[interdit_type],
      extrait: found.words,
      localisation: found.place,
    };
  });
  return { findings, is_whole: places.every(Boolean) };
}

/** `rerun` applies the rules again to texts that were audited; a model doesn't read the same text again. */
export type SiteAudit = { site_id: string; scan_run_id: string; rerun: boolean; after?: string };

/** The next articles to audit, in the order of their ids. */
export async function next_articles(tx: FirmTransaction, audit: SiteAudit, has_model: boolean): Promise<string[]> {
  const articles = await tx.rows<{ document_id: string }>(
    `select document_id from ${SITE_ARTICLES} as article
     where site_id = $1 and document_id > $2 and ($3 or not exists (
       select from seo_rin_audits as audit
       where audit.document_id = article.document_id and content_hash = text_hash and (par_modele or not $4)
     ))
     order by document_id limit $5`,
    [audit.site_id, audit.after ?? FIRST_ID, audit.rerun, has_model, ARTICLES_A_SLICE],
  );
  return articles.map(({ document_id }) => document_id);
}

/** Such an article stays without an audit, and the others get theirs. */
function unless_too_heavy(error: unknown): undefined {
  if (!(error instanceof TextTooHeavy)) throw error;
}

/** Works in slices, so that deposits get their turn. If the model fails permanently, only the rules are applied. */
export const rin_audit: TaskHandler = {
  async run({ task, backend, signal, transact, is_last_try }) {
    const audit = task.payload as SiteAudit & { rules_only?: boolean };
    let model = audit.rules_only ? null : await transact((tx) => open_model(tx, backend.secrets, 'seo_rin', 'llm'));
    const document_ids = await transact((tx) => next_articles(tx, audit, model !== null));
    for (const document_id of document_ids) {
      const text = await transact((tx) => read_audited_text(tx, document_id));
      if (!text) continue;
      const turn = { firm: task.company_id, patient: true };
      const use = { transact, signal, site_id: audit.site_id, document_id };
      let by_model: ModelReview | undefined;
      try {
        if (model && !text.was_read_by_model) {
          by_model = await find_by_model(model, reader_of(text.markdown, turn), use).catch(unless_too_heavy);
        }
      } catch (error) {
        if (!(error instanceof ProviderError) || (error.is_transient && !is_last_try())) throw error;
        console.warn(`audit of ${document_id}: going on without a model (${error.kind})`);
        if (error.kind !== 'nonsense') model = null;
      }
      const review = await review_text(text, turn, by_model).catch(unless_too_heavy);
      if (!review) continue;
      await transact(async (tx) => {
        if (!(await tx.row('select from documents where id = $1', [document_id]))) return;
        await save_audit(tx, review, { ...audit, by_model });
      });
    }
    if (document_ids.length < ARTICLES_A_SLICE) return;
    await transact(async (tx) => {
      await remove_task(tx, task);
      await add_task(tx, { genre: RIN_AUDIT, payload: { ...audit, after: document_ids.at(-1), rules_only: !model } });
    });
  },
  // Articles that weren't reached stay unmarked, and the next audit takes them.
  give_up: async () => {},
};
