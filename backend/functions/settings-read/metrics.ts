import { LEDGER_CALLS_MAX, METRICS_CALL, METRICS_ROWS_MAX, type MetricsRequest } from '#contract/ai/ai-metrics.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

type Row = Record<string, unknown>;
type Projection = MetricsRequest['projection'];

/** Only administrators may read what the firm's calls cost. */
const FOR_ADMINS: readonly Projection[] = ['ledger', 'document_usage', 'benchmark_usage'];

const CALL_COLUMNS = `id, created_at, source, stage, provider, model, prompt_tokens, completion_tokens, author_id,
  nullif(canal, 'system') as canal, run_id, document_id`;

export const metrics = define_operation({
  ...METRICS_CALL,
  rights: 'member',
  action: 'metrics_read',
}).run(async ({ request, identity, tx }) => {
  if (FOR_ADMINS.includes(request.projection) && identity.role !== 'admin') {
    throw refuse('forbidden', 'La consommation d’IA est réservée aux administrateurs du cabinet.');
  }
  if (request.projection !== 'ledger') return read_rows(tx, request);
  const rows = await tx.rows<Row>(`select ${CALL_COLUMNS} from ai_usage_ledger order by created_at desc, id limit $1`, [
    LEDGER_CALLS_MAX,
  ]);
  return { rows, rattachement: true, attribution: true };
});

function read_rows(tx: FirmTransaction, request: Exclude<MetricsRequest, { projection: 'ledger' }>): Promise<Row[]> {
  switch (request.projection) {
    case 'pricing_grid':
      return tx.rows(
        `select provider, model, prompt_per_1m, completion_per_1m, verifie_le from ai_pricing_grid
         order by provider, model limit $1`,
        [METRICS_ROWS_MAX],
      );
    case 'benchmark_runs':
      return tx.rows(
        `select stage, process_id, process_version, stage_version, provider, model, run_at, metrics, cost,
           dataset_version, git_commit
         from benchmark_runs order by run_at desc, id limit $1`,
        [METRICS_ROWS_MAX],
      );
    case 'document_usage':
      return tx.rows(
        `select ${CALL_COLUMNS} from ai_usage_ledger where document_id = $1 order by created_at desc, id limit $2`,
        [request.document_id, METRICS_ROWS_MAX],
      );
    // Summed here: a busy firm makes more calls in a month than one answer may hold.
    case 'benchmark_usage':
      return tx.rows(
        `select source, provider, model, sum(prompt_tokens)::float8 as prompt_tokens,
           sum(completion_tokens)::float8 as completion_tokens
         from ai_usage_ledger where created_at >= $1 group by source, provider, model
         order by source, provider, model limit $2`,
        [request.since, METRICS_ROWS_MAX],
      );
  }
}
