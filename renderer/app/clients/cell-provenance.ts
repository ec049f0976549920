import type { z } from 'zod';
import {
  CELL_PROVENANCE_CALL,
  type CellProvenanceRequest,
  type CellProvenanceResponse,
  type RecordsLatestRead,
  type RunsRead,
} from '#contract/workspace/cell-provenance.ts';
import { post_function } from './function-calls.ts';

type ProvenanceRequest = z.input<typeof CellProvenanceRequest>;
type ReadOptions = {
  signal?: AbortSignal;
  /** The same for all reads of one set of cells. */
  request_id?: string;
};

/** Where values come from, in one of the modes of the request. */
export async function cell_provenance_read(
  request: ProvenanceRequest,
  { signal, request_id }: ReadOptions = {},
): Promise<CellProvenanceResponse> {
  const { data, error } = await post_function(CELL_PROVENANCE_CALL, CELL_PROVENANCE_CALL.request.parse(request), {
    headers: request_id === undefined ? {} : { 'x-read-group-id': request_id },
    signal,
  });
  if (error) throw error;
  return CELL_PROVENANCE_CALL.response.parse(data);
}

export type RunFilters = Omit<Extract<ProvenanceRequest, { mode: 'runs' }>, 'mode'>;

/** The runs of all processes, the latest first. */
export async function read_provenance_runs(request: RunFilters = {}, options: ReadOptions = {}): Promise<RunsRead> {
  const answer = await cell_provenance_read({ ...request, mode: 'runs' }, options);
  if (answer.mode !== 'runs') throw new Error('Réponse runs inattendue');
  return answer;
}

/** The last run of each process for rows of one table. */
export async function read_records_latest_provenance(
  table_id: string,
  row_ids: Iterable<string>,
  signal?: AbortSignal,
): Promise<RecordsLatestRead> {
  const answer = await cell_provenance_read({ mode: 'records_latest', table_id, row_ids: [...row_ids] }, { signal });
  if (answer.mode !== 'records_latest') throw new Error('Réponse records_latest inattendue');
  return answer;
}
