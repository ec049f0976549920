import { PIPELINE_LOGS_CALL } from '#contract/documents/document-reads.ts';
import { PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';
import { define_operation } from '../../http/operation.ts';

const LOGS_MAX = 60;

/** The pipeline step in which each sub-process runs. */
const STAGES = new Map(PROCESS_REGISTRY.map(({ id, parent }) => [id, parent ?? id]));

type Log = { process_id: string };

/** The latest runs, of one document or of the detection of outlines. Each belongs to a processing of its document. */
export const pipeline_logs = define_operation({
  ...PIPELINE_LOGS_CALL,
  rights: 'member',
  action: 'pipeline_logs_read',
}).run(async ({ request, tx }) => {
  const [condition, value] =
    request.scope === 'document' ? ['row_id', request.document_id] : ['process_code', 'structure'];
  const logs = await tx.rows<Log>(
    `with run as materialized (
       select * from process_runs where ${condition} = $1 order by created_at desc limit $2
     )
     select run.id, run.process_code as process_id, coalesce(run.parent_run_id, run.id) as run_id, true as has_process_run,
       coalesce(run.started_at, run.created_at) as started_at, run.finished_at, run.metrics, run.reason_code,
       case run.status when 'running' then 'in_progress' when 'interrupted' then 'failed' else run.status end as status,
       documents.id as document_id,
       case when documents.id is not null then jsonb_build_object('title', documents.title) end as documents
     from run left join documents on documents.id = run.row_id
     order by run.created_at desc, run.id`,
    [value, LOGS_MAX],
  );
  return logs.map((log) => ({ ...log, stage: STAGES.get(log.process_id) ?? log.process_id }));
});
