import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { usePricingGridStatus } from '#renderer/app/clients/model-prices.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { benchmark_runs_query, window_usage_query } from './ai-queries.ts';
import { benchmark_rows, latest_runs, scores_by_scope } from './benchmark-verdicts.ts';
import { firm_ai_cost } from './firm-ai-cost.ts';

export type Benchmarks = ReturnType<typeof useBenchmarks>;

/** The published verdicts and, for an administrator, what the firm's own calls have cost. */
export function useBenchmarks() {
  const keys = useQueryKeys();
  const locale = useLocale();
  const role = useQuery(role_query(keys));
  const is_admin = role.isSuccess && role.data === 'admin';
  const runs = useQuery(benchmark_runs_query(keys));
  const usage = useQuery({ ...window_usage_query(keys), enabled: is_admin });
  const prices = usePricingGridStatus(is_admin);

  // Null until both the calls and their prices are read: a sum over nothing would show as a cost of 0.
  const calls = is_admin && usage.isSuccess && prices === 'ready' ? usage.data : null;
  const cost = useMemo(() => calls && firm_ai_cost(calls), [calls]);
  const latest = useMemo(() => runs.data && latest_runs(runs.data), [runs.data]);
  const scores = useMemo(() => scores_by_scope(latest ?? []), [latest]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows hold texts of the current language
  const rows = useMemo(() => (latest ? benchmark_rows(latest, cost) : []), [latest, cost, locale]);

  return {
    runs,
    rows,
    scores,
    cost,
    prices,
    is_member: role.isSuccess && !is_admin,
    is_cost_unreadable: is_admin && (usage.isError || prices === 'unavailable'),
    is_loading: runs.isPending || role.isPending || (is_admin && usage.isPending),
  };
}
