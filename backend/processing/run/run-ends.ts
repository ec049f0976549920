import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire } from '../../database/write.ts';
import { type ModelSettings, read_model_settings } from '../../providers/model-settings.ts';
import { find_process, ORCHESTRATOR } from '../run-plan.ts';
import type { RunPlan } from '../runs.ts';
import { change_document } from './document-values.ts';
import { type Label, read_labels } from './firm-labels.ts';
import type { RunDocument } from './process.ts';
import { LESSER_ISSUES } from './step-journal.ts';

export type BegunRun = {
  plan: RunPlan;
  document: RunDocument;
  markdown: string;
  labels: Label[];
  settings: ModelSettings;
  /** The rows that earlier tries have made, by process. */
  step_ids: Record<string, string>;
};

/** Marks a run and its document as under way. Returns undefined for a run that has ended. */
export async function begin_run(tx: FirmTransaction, run_id: string): Promise<BegunRun | undefined> {
  const run = await tx.row<Pick<BegunRun, 'plan' | 'step_ids'> & { row_id: string }>(
    `update process_runs set status = 'running', started_at = coalesce(started_at, clock_timestamp())
     where id = $1 and status in ('pending', 'running')
     returning plan, row_id, (
       select coalesce(jsonb_object_agg(process_code, id), '{}') from process_runs as step where parent_run_id = $1
     ) as step_ids`,
    [run_id],
  );
  if (!run) return undefined;
  await ecrire(tx, 'documents', run.row_id, { status: 'processing' });
  const { markdown, ...document } = await tx.one<RunDocument & { markdown: string }>(
    `select id, title, characters, coalesce(content_markdown, '') as markdown, text_hash, page_starts, unread_pages,
       case when semantic_extract ->> 'outline_text_hash' = text_hash then structure_hn end as outline,
       exists (select from documents_chunks where document_id = $1) as has_passages,
       metadata -> 'scan' is not null as is_scan,
       exists (
         select from seo_intentions where document_id = $1 union all select from seo_site_articles where document_id = $1
       ) as is_article
     from documents where id = $1`,
    [run.row_id],
  );
  const labels = run.plan.processes.includes('classement_categories_etiquettes') ? await read_labels(tx) : [];
  return {
    plan: run.plan,
    step_ids: run.step_ids,
    document,
    markdown,
    labels,
    settings: await read_model_settings(tx),
  };
}

type Ended = {
  row_id: string;
  status: string;
  reason_code: string | null;
  finished_at: string;
  is_partial: boolean;
  versions: object;
};

/** Ends a run whose steps are all recorded. `vector_space` is that of the vectors it has written, if any. */
export async function finish_run(tx: FirmTransaction, run_id: string, vector_space: string | undefined): Promise<void> {
  // A step can still be running here only if its model was taken away between two tries.
  const { row_id, status, reason_code, finished_at, is_partial, versions } = await tx.one<Ended>(
    `with abandoned as (delete from process_runs where parent_run_id = $1 and status = 'running')
     update process_runs
     set status = case when reason_code is null then 'success' else 'degraded' end, finished_at = clock_timestamp()
     where id = $1
     returning row_id, status, reason_code, finished_at, (select unread_pages <> '{}' from documents where id = row_id) as is_partial, (
       select coalesce(jsonb_object_agg(process_code, process_version), '{}') from process_runs as step
       where parent_run_id = $1 and process_code = any ($2)
     ) as versions`,
    [run_id, find_process(ORCHESTRATOR)?.enfants],
  );
  // What did not run for want of a model has left the document as it was.
  const is_whole = (status === 'success' || LESSER_ISSUES.includes(reason_code ?? '')) && !is_partial;
  await change_document(tx, row_id, ({ metadata }) => ({
    status: is_whole ? 'processed' : 'degraded',
    processed_at: finished_at,
    metadata: {
      ...(vector_space && { embeddings_version: vector_space }),
      pipeline: {
        version: find_process(ORCHESTRATOR)?.current_version,
        stages: { ...Object(metadata['pipeline']).stages, ...versions },
      },
    },
  }));
}

/** Fails a run and the step that was under way. What the document had before, its passages included, stays. */
export async function fail_run(tx: FirmTransaction, run_id: string, reason_code: string): Promise<void> {
  const [failed] = await tx.rows<{ row_id: string }>(
    `update process_runs set status = 'failed', reason_code = $2, finished_at = clock_timestamp()
     where (id = $1 or parent_run_id = $1) and status in ('pending', 'running') returning row_id`,
    [run_id, reason_code],
  );
  if (!failed || !(await tx.row('select from documents where id = $1', [failed.row_id]))) return;
  const metadata = { pipeline_interruption_code: reason_code };
  await change_document(tx, failed.row_id, () => ({ status: 'failed', metadata }));
}
