/*
 * Writes one ledger row per model call and reads back which model was called last for the lines of
 * the plan. `SOURCE_LINES` links the two: its keys are the sources that a call may name, and its
 * values group them into lines when reading. Who made the call comes from the transaction's
 * identity, not from the caller.
 */
import { USAGE_SOURCE_STAGES } from '#contract/ai/benchmarks-and-costs.ts';
import type { ProcessModelChoice } from '#contract/ai/process-models.ts';
import type { FirmTransaction } from '../database/transaction.ts';

export type ModelCall = {
  /** The purpose of the call. */
  source: keyof typeof SOURCE_LINES;
  provider: string;
  model: string;
  prompt_tokens: number;
  completion_tokens: number;
  /**
   * Null or left out, it falls back to the run of the transaction's identity.
   */
  run_id?: string | null;
  document_id?: string | null;
  site_id?: string | null;
  /** A call whose answer was unusable or stopped is billed too. */
  statut?: 'success' | 'failed' | 'interrupted';
};

/** The line of the plan that each source belongs to, where it belongs to one. */
const SOURCE_LINES = {
  ingest_structure: 'structure/llm',
  ingest_veto: 'structure/llm',
  ingest_reconcile: 'structure/llm',
  ingest_semantic: null,
  ingest_date_par_modele: 'date_par_modele/llm',
  ingest_classement: 'classement_categories_etiquettes/llm',
  ingest_themes_resume: 'themes_resume/llm',
  document_date_detect: 'date_par_modele/llm',
  ingest_embeddings: 'embeddings/embeddings',
  converse: 'converse/llm',
  converse_condense: 'converse/llm',
  search_expansion: null,
  search_embedding: 'recherche/embeddings',
  seo_intention_extract: 'seo_intentions/llm',
  seo_document_fanout: 'seo_documents/llm',
  seo_rin_audit: 'seo_rin/llm',
} as const;

/** Records a model call in the ledger from which AI usage and costs are computed. */
export async function record_model_call(tx: FirmTransaction, call: ModelCall): Promise<void> {
  const { company_id, user_id, channel, credential, run_id } = tx.identity;
  // The array follows the numbering of the placeholders, so both must change together. `$8` serves
  // twice: as the stored run and, when the identity has no credential, to look one up.
  await tx.run(
    `insert into ai_usage_ledger (company_id, source, stage, provider, model, prompt_tokens, completion_tokens,
       run_id, document_id, site_id, author_id, canal, mcp_identifiant, statut)
     values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, $11, $12,
       -- The worker has no credential: a run counts for the assistant that started it.
       coalesce($13, (select credential from process_runs where id = $8)), $14)`,
    [
      company_id,
      call.source,
      USAGE_SOURCE_STAGES[call.source],
      call.provider,
      call.model,
      call.prompt_tokens,
      call.completion_tokens,
      call.run_id ?? run_id,
      call.document_id,
      call.site_id,
      user_id,
      channel,
      credential,
      call.statut ?? 'success',
    ],
  );
}

type LastCall = NonNullable<ProcessModelChoice['dernier_passage']>;

/** By line of the plan ("converse/llm"), the model that answered last. */
export async function read_last_calls(tx: FirmTransaction): Promise<Map<string | null, LastCall>> {
  // The lateral query takes the newest row of each source; the cross join drops sources that have
  // none.
  const calls = await tx.rows<LastCall & { source: keyof typeof SOURCE_LINES }>(
    `select source, provider, model, created_at as observed_at
     from unnest($1::text[]) as source cross join lateral (
       select provider, model, created_at from ai_usage_ledger
       where ai_usage_ledger.source = source.source order by created_at desc limit 1
     ) as call
     order by created_at`,
    [Object.keys(SOURCE_LINES)],
  );
  // A later entry of a `Map` replaces an earlier one, so the query's ascending order makes the
  // newest call win where sources share a line. With `ingest_date_par_modele` at 9:00 and
  // `document_date_detect` at 10:00, `date_par_modele/llm` keeps the latter. Sources without a
  // line share the key `null`.
  return new Map(calls.map(({ source, ...call }) => [SOURCE_LINES[source], call]));
}
