import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, open } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { ISO_TIMESTAMP_PATTERN, UUID } from '#contract/kit/text-patterns.ts';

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
  z.array(open(() => ({}))).max(1000),
  closed(() => ({
    rows: z.array(open({})).max(200),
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
