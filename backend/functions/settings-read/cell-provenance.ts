import {
  CELL_PROVENANCE_CALL,
  type CellProvenanceRequest,
  type CellProvenanceResponse,
} from '#contract/workspace/cell-provenance.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { read_current, read_history, read_run } from './provenance/cells.ts';
import { read_process_runs } from './provenance/process-runs.ts';
import { read_filtered_runs, read_record_runs, read_records_latest } from './provenance/record-runs.ts';

const ACTION = 'provenance.cell.read';
/** How many documents of a list of runs the audit log records. */
const NOTED_RECORDS_MAX = 50;

/** Where values come from: who or what wrote them, in which run, with which models. */
export const cell_provenance = define_operation({
  ...CELL_PROVENANCE_CALL,
  rights: 'member',
  action: ACTION,
}).run(async ({ request, backend, tx }) => {
  const answer = await read(tx, request);
  if (answer.mode === 'runs' || answer.mode === 'process_runs') {
    const records = await tx.rows<{ row_id: string }>(
      'select distinct row_id from process_runs where id = any ($1) and row_id is not null order by row_id limit $2',
      [answer.run_rows.map(({ id }) => id), NOTED_RECORDS_MAX],
    );
    const ids = records.map(({ row_id }) => row_id);
    await backend.reads.note_records(tx, ACTION, ids);
  }
  return answer;
});

function read(tx: FirmTransaction, request: CellProvenanceRequest): Promise<CellProvenanceResponse> {
  switch (request.mode) {
    case 'current':
      return read_current(tx, request);
    case 'history':
      return read_history(tx, request);
    case 'run':
      return read_run(tx, request);
    case 'record_runs':
      return read_record_runs(tx, request);
    case 'process_runs':
      return read_process_runs(tx, request);
    case 'runs':
      return read_filtered_runs(tx, request);
    case 'records_latest':
      return read_records_latest(tx, request);
  }
}
