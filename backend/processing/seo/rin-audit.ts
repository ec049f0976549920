import { randomUUID } from 'node:crypto';
import { type RinFindingInput, RinModelOutput } from '#contract/seo/coverage-and-findings.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { chat_json } from '../../providers/chat.ts';
import { type Model, open_model } from '../../providers/model-access.ts';
import type { ModelUse } from '../../providers/model-use.ts';
import { ProviderError } from '../../providers/provider-error.ts';
import { add_task, remove_task, type TaskHandler } from '../queue.ts';
import { analysed_text } from '../run/analysed-text.ts';
import { find_excerpt } from '../run/words.ts';
import { find_by_rules, RIN_REFERENCES } from './rin-rules.ts';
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

export type AuditedText = { site_id: string; document_id: string; content_hash: string; markdown: string };

export const read_audited_text = (tx: FirmTransaction, site_id: string, document_id: string) =>
  tx.row<AuditedText & { was_read_by_model: boolean }>(
    `select $1::uuid as site_id, id as document_id, text_hash as content_hash, content_markdown as markdown, exists (
       select from seo_rin_audits where document_id = $2 and content_hash = text_hash and par_modele
     ) as was_read_by_model
     from documents where id = $2 and deleted_at is null and text_hash is not null and content_markdown is not null`,
    [site_id, document_id],
  );

/**
 * Combines the findings of the rules with those of a model, from this or an earlier version. A model's finding is kept
 * as long as its extract is still in the text.
 */
export async function find_all(
  tx: FirmTransaction,
  document_id: string,
  markdown: string,
  by_model: RinFindingInput[] = [],
): Promise<RinFindingInput[]> {
  const earlier = await tx.rows<Omit<RinFindingInput, 'localisation'>>(
    `select distinct interdit_type, detecteur, extrait, regle_ref from seo_rin_findings
     where document_id = $1 and detecteur = 'llm'`,
    [document_id],
  );
  const still_valid = earlier.flatMap((finding) => {
    const start = markdown.indexOf(finding.extrait);
    return start === -1 ? [] : { ...finding, localisation: { start, end: start + finding.extrait.length } };
  });
  const findings = find_by_rules(markdown);
  for (const finding of [...still_valid, ...by_model]) {
    if (!findings.some((known) => is_same_claim(known, finding))) findings.push(finding);
  }
  return findings;
}

/** Stores the findings of a text, with the model's if it has read it. Nothing is added twice or removed. */
export async function save_audit(
  tx: FirmTransaction,
  { site_id, document_id, content_hash, markdown }: AuditedText,
  { scan_run_id = randomUUID(), by_model }: { scan_run_id?: string; by_model?: ModelReview } = {},
): Promise<void> {
  await tx.run(
    `insert into seo_rin_findings (company_id, site_id, document_id, scan_run_id, content_hash,
       interdit_type, detecteur, extrait, localisation, regle_ref)
     select auth.company(), $1, $2, $3, $4, finding.* from jsonb_to_recordset($5)
       as finding (interdit_type text, detecteur text, extrait text, localisation jsonb, regle_ref text)
     on conflict do nothing`,
    [site_id, document_id, scan_run_id, content_hash, await find_all(tx, document_id, markdown, by_model?.findings)],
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

const is_same_claim = (one: RinFindingInput, other: RinFindingInput) =>
  one.interdit_type === other.interdit_type &&
  one.localisation.start < other.localisation.end &&
  other.localisation.start < one.localisation.end;

/** The model's findings, limited to those whose extract really is in the text. */
export async function find_by_model(
  model: Model,
  { site_id, document_id, markdown }: AuditedText,
  use: Pick<ModelUse, 'transact' | 'signal'>,
): Promise<ModelReview> {
  const { text: data } = analysed_text(markdown);
  const is_lost = ({ extrait }: { extrait: string }) => find_excerpt(markdown, extrait) === undefined;
  const missing = ({ findings }: RinModelOutput) =>
    findings.some(is_lost) ? 'un extrait n’est pas dans le texte, mot pour mot' : undefined;
  const request = { instructions: INSTRUCTIONS, data, contract: RinModelOutput, missing };
  const answer = await chat_json(model, request, { ...use, source: 'seo_rin_audit', site_id, document_id });
  const findings = answer.findings.flatMap(({ interdit_type, extrait }) => {
    const place = find_excerpt(markdown, extrait);
    if (!place) return [];
    return {
      interdit_type,
      detecteur: 'llm' as const,
      regle_ref: RIN_REFERENCES[interdit_type],
      extrait: markdown.slice(place.start, place.end),
      localisation: place,
    };
  });
  return { findings, is_whole: !answer.findings.some(is_lost) };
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

/** Works in slices, so that deposits get their turn. If the model fails permanently, only the rules are applied. */
export const rin_audit: TaskHandler = {
  async run({ task, backend, signal, transact, is_last_try }) {
    const audit = task.payload as SiteAudit & { rules_only?: boolean };
    let model = audit.rules_only ? null : await transact((tx) => open_model(tx, backend.secrets, 'seo_rin', 'llm'));
    const document_ids = await transact((tx) => next_articles(tx, audit, model !== null));
    for (const document_id of document_ids) {
      const text = await transact((tx) => read_audited_text(tx, audit.site_id, document_id));
      if (!text) continue;
      let by_model: ModelReview | undefined;
      try {
        if (model && !text.was_read_by_model) by_model = await find_by_model(model, text, { transact, signal });
      } catch (error) {
        if (!(error instanceof ProviderError) || (error.is_transient && !is_last_try())) throw error;
        console.warn(`audit of ${document_id}: going on without a model (${error.kind})`);
        if (error.kind !== 'nonsense') model = null;
      }
      await transact(async (tx) => {
        if (!(await tx.row('select from documents where id = $1', [document_id]))) return;
        await save_audit(tx, text, { scan_run_id: audit.scan_run_id, by_model });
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
