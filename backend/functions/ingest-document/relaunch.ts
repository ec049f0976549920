import { PIPELINE_STAGE } from '#contract/documents/document-fields.ts';
import {
  INTERRUPT_RUNS_CALL,
  type InterruptRunsDocument,
  REPROCESS_BULK_CALL,
  type ReprocessBulkDocument,
} from '#contract/documents/reprocessing.ts';
import { DOCUMENT_REPROCESS_CALL, DOCUMENT_REPROCESS_FROM_CALL } from '#contract/documents/versions-and-lots.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { ORCHESTRATOR } from '../../processing/run-plan.ts';
import { interrupt_runs } from '../../processing/runs.ts';
import { launch, plan_selection, relaunch_refusal } from './relaunch-plan.ts';

async function relaunch_one(tx: FirmTransaction, document_id: string, process_id: string) {
  const outcome = (await plan_selection(tx, [{ document_id, process_id }])).planned[0]?.outcome;
  if (!outcome) throw refuse('not_found', 'Ce document n’existe plus.');
  if ('status' in outcome) throw relaunch_refusal(outcome.reason_code);
  const stages_invalidated = PIPELINE_STAGE.options.filter((stage) => outcome.processes.includes(stage));
  return {
    document_id,
    run_id: await launch(tx, document_id, outcome, [process_id]),
    status: 'pending',
    queued: true,
    stages_invalidated,
  };
}

export const relaunch_from = define_operation({
  ...DOCUMENT_REPROCESS_FROM_CALL,
  when: (body) => 'reprocess' in body && ('from_stage' in body || 'process_id' in body),
  rights: 'member',
  action: 'reprocess_document_from_stage',
}).run(async ({ request: { document_id, from_stage, process_id }, tx }) => ({
  ...(await relaunch_one(tx, document_id, from_stage ?? process_id ?? ORCHESTRATOR)),
  from_stage,
  process_id,
}));

export const relaunch_whole = define_operation({
  ...DOCUMENT_REPROCESS_CALL,
  when: (body) => 'reprocess' in body,
  rights: 'member',
  action: 'reprocess_document_from_stage',
}).run(({ request, tx }) => relaunch_one(tx, request.document_id, ORCHESTRATOR));

export const relaunch_selection = define_operation({
  ...REPROCESS_BULK_CALL,
  when: (body) => 'reprocess_bulk' in body,
  rights: 'member',
  action: 'reprocess_documents_bulk',
}).run(async ({ request, tx }) => {
  const { planned, not_found } = await plan_selection(tx, request.items);
  const documents: ReprocessBulkDocument[] = [];
  for (const { document, requested, outcome } of planned) {
    const asked = { document_id: document.id, requested };
    if ('status' in outcome) documents.push({ ...asked, ...outcome });
    else
      documents.push({
        ...asked,
        ...outcome,
        status: 'queued',
        run_id: await launch(tx, document.id, outcome, requested),
      });
  }
  const queued = documents.filter(({ status }) => status === 'queued').length;
  return { documents, not_found, queued, refused: documents.length - queued };
});

export const interrupt_selection = define_operation({
  ...INTERRUPT_RUNS_CALL,
  when: (body) => 'interrupt_runs' in body,
  rights: 'member',
  action: 'interrupt_document_runs',
}).run(async ({ request, tx }) => {
  const ids = [...new Set(request.document_ids)];
  const rows = await tx.rows<{ id: string }>('select id from documents where id = any ($1)', [ids]);
  const known = ids.filter((id) => rows.some((row) => row.id === id));
  const runs = await interrupt_runs(tx, known);
  const documents = known.map((document_id): InterruptRunsDocument => {
    const run_id = runs.get(document_id);
    return run_id
      ? { document_id, status: 'interrupted', run_id }
      : { document_id, status: 'refused', reason_code: 'RUN_NOT_ACTIVE' };
  });
  const not_found = ids.filter((id) => !known.includes(id));
  return { documents, not_found, interrupted: runs.size, refused: known.length - runs.size };
});
