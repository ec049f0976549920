/*
 * Shows what the latest AI calls consumed and cost, above and below the journal of processing
 * runs. The role decides first: only for an administrator are the ledger read and the totals and
 * tables rendered. The ledger rows are aggregated once per change of data, language or price
 * status, and the totals and tables share that result. The journal is rendered for either role and
 * told which one it serves.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { format_eur } from '#renderer/app/clients/euro-amounts.ts';
import { type PricingStatus, usePricingGridStatus } from '#renderer/app/clients/model-prices.ts';
import { StatCard } from '#renderer/core/views/templates/stat-card.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { WidgetGrid } from '#renderer/ui/widget-grid.tsx';
import { ProcessingJournal } from './processing-journal.tsx';
import { USAGE_CALLS_SHOWN, usage_ledger_query } from './usage-ledger.ts';
import { aggregate_usage, type UsageTotals } from './usage-rows.ts';
import { UsageTables } from './usage-tables.tsx';

const NO_VALUE = '—';

/** What the firm's last AI calls consumed and cost. A member sees the processing journal only. */
export function AiUsageSettings() {
  const t = useTranslate();
  const keys = useQueryKeys();
  const role = useQuery(role_query(keys));
  // False while the role is loading or when its read fails, so the page starts in the member's
  // form and the ledger query stays disabled until the role is confirmed.
  const is_admin = role.isSuccess && role.data === 'admin';
  const prices = usePricingGridStatus(is_admin);
  const ledger = useQuery({ ...usage_ledger_query(keys), enabled: is_admin });
  // Undefined before the first successful read. The aggregation then runs on an empty list and
  // gives totals of 0, which is why Totals receives null unless the ledger read has succeeded.
  const { data } = ledger;
  // biome-ignore lint/correctness/useExhaustiveDependencies: costs are computed again once the prices are loaded
  const usage = useMemo(() => aggregate_usage(data?.rows ?? [], data?.rattachement ?? true, t), [data, t, prices]);

  return (
    <div data-slot="ai-usage-settings" className="flex flex-col gap-4">
      {is_admin && <Totals totals={ledger.isSuccess ? usage.totals : null} prices={prices} />}
      <ProcessingJournal isAdmin={is_admin} prices={prices} />
      {is_admin && <UsageTables ledger={ledger} usage={usage} prices={prices} />}
    </div>
  );
}

function Totals({ totals, prices }: { totals: UsageTotals | null; prices: PricingStatus }) {
  const t = useTranslate();
  const calls = { count: USAGE_CALLS_SHOWN };
  // While prices are loading, calls may lack a cost only for that reason, so the warning waits
  // until the status is no longer 'pending'.
  const is_partial = totals?.unpriced === true && prices !== 'pending';
  // Calls of which none has a price have an unknown cost, not a cost of 0.
  const has_cost = totals !== null && (totals.eur > 0 || !totals.unpriced);
  // With a sum of 9 and some unpriced calls, the cost tile shows 9 € with the warning. With a sum
  // of 0 it shows a dash if a call is unpriced, but an amount of 0 if there are no calls at all.
  return (
    <div className="flex flex-col gap-2">
      <WidgetGrid label={t('settings.ai_usage_settings.total_usage')} minColumn="19rem">
        <StatCard
          headingLevel="h4"
          title={t('settings.ai_usage_settings.input_tokens')}
          value={totals?.prompt ?? NO_VALUE}
          detail={t('settings.ai_usage_settings.last_calls', calls)}
        />
        <StatCard
          headingLevel="h4"
          title={t('settings.ai_usage_settings.output_tokens')}
          value={totals?.completion ?? NO_VALUE}
          detail={t('settings.ai_usage_settings.output_detail', calls)}
        />
        <StatCard
          headingLevel="h4"
          title={t('settings.ai_usage_settings.estimated_cost')}
          value={has_cost ? format_eur(totals.eur) : NO_VALUE}
          detail={t(
            is_partial ? 'settings.ai_usage_settings.partial_cost' : 'settings.ai_usage_settings.cost_disclaimer',
            calls,
          )}
          tone={is_partial ? 'warning' : 'neutral'}
        />
      </WidgetGrid>
      <InlineAlert tone="info" slot="ai-journaux-indicatifs">
        {t('settings.ai_usage_settings.audit_limit')}
      </InlineAlert>
    </div>
  );
}
