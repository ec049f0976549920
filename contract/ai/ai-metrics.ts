import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, open } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { ISO_TIMESTAMP_PATTERN, UUID } from '#contract/kit/text-patterns.ts';

/** The ledger is the firm's last calls only, and this many. */
export const LEDGER_CALLS_MAX = 200;
/** The most rows of the other projections. A list of this length may be cut. */
export const METRICS_ROWS_MAX = 1000;

/** What the firm's models used and cost, how they compare, and the price list. */
export const MetricsRequest = z.discriminatedUnion('projection', [
  closed(() => ({ projection: z.literal('document_usage'), document_id: UUID })),
  closed(() => ({ projection: z.literal('ledger') })),
  closed(() => ({ projection: z.literal('benchmark_runs') })),
  closed(() => ({ projection: z.literal('pricing_grid') })),
  closed(() => ({
    projection: z.literal('benchmark_usage'),
    since: text({ max: 64, pattern: ISO_TIMESTAMP_PATTERN }),
  })),
]);
export type MetricsRequest = z.infer<typeof MetricsRequest>;

export const MetricsResponse = z.union([
  z.array(open(() => ({}))).max(METRICS_ROWS_MAX),
  closed(() => ({
    rows: z.array(open({})).max(LEDGER_CALLS_MAX),
    rattachement: z.boolean(),
    attribution: z.boolean(),
  })),
]);
export type MetricsResponse = z.infer<typeof MetricsResponse>;

export const METRICS_CALL = define_call({
  path: 'settings-read/metrics',
  request: MetricsRequest,
  response: MetricsResponse,
});
