import { type UseQueryResult, useQuery } from '@tanstack/react-query';
import { type ReactNode, useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import type { PricingStatus } from '#renderer/app/clients/model-prices.ts';
import { firm_directory_query } from '#renderer/app/clients/team.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { settings_table } from '#renderer/core/views/host/single-table.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { useResolveMessage, useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { BY_MODEL_FIELDS, BY_USE_FIELDS, BY_USER_FIELDS, RECENT_USAGE_FIELDS } from './usage-fields.ts';
import { USAGE_CALLS_SHOWN, type UsageLedger } from './usage-ledger.ts';
import { type aggregate_usage, aggregate_usage_by_user } from './usage-rows.ts';

const LARGEST_FIRST = { sorts: [{ key: 'prompt_tokens', desc: true }] };
const BY_USER = settings_table('settings:ia-par-utilisateur', 'settings.ai_usage_settings.by_user', LARGEST_FIRST);
const BY_USE = settings_table('settings:ia-par-usage', 'settings.ai_usage_settings.by_use', LARGEST_FIRST);
const BY_MODEL = settings_table('settings:ia-par-modele', 'settings.ai_usage_settings.by_model', LARGEST_FIRST);
const RECENT = settings_table(
  'settings:ia-detail-recent',
  'settings.ai_usage_settings.recent_detail',
  { sorts: [{ key: 'created_at', desc: true }], dateDisplay: 'datetime' },
  'defaut-v2',
);

type LedgerRead = UseQueryResult<UsageLedger>;
type UsageTablesProps = { ledger: LedgerRead; usage: ReturnType<typeof aggregate_usage>; prices: PricingStatus };

/** The firm's last calls by user, by use, by model, and one by one. Administrators only. */
export function UsageTables({ ledger, usage, prices }: UsageTablesProps) {
  return (
    <>
      <ByUserTable ledger={ledger} prices={prices} />
      <UsageTable view={BY_USE} ledger={ledger} fields={BY_USE_FIELDS} rows={usage.by_source} />
      <UsageTable view={BY_MODEL} ledger={ledger} fields={BY_MODEL_FIELDS} rows={usage.by_model} />
      <UsageTable view={RECENT} ledger={ledger} fields={RECENT_USAGE_FIELDS} rows={usage.recent} />
    </>
  );
}

function ByUserTable({ ledger, prices }: Omit<UsageTablesProps, 'usage'>) {
  const t = useTranslate();
  const resolve_message = useResolveMessage();
  const directory = useQuery(firm_directory_query(useQueryKeys()));
  const members = directory.data?.members;
  // biome-ignore lint/correctness/useExhaustiveDependencies: costs are computed again once the prices are loaded
  const rows = useMemo(() => {
    const emails = new Map(members?.map(({ user_id, email }) => [user_id, email]));
    return aggregate_usage_by_user(ledger.data?.rows ?? [], emails, t);
  }, [ledger.data, members, t, prices]);

  const notice = (
    <div className="flex flex-col gap-2 px-3 py-2">
      {ledger.data?.attribution === false && (
        <InlineAlert tone="warning" slot="ia-attribution-illisible">
          {t('settings.ai_usage_settings.channel_unavailable')}
        </InlineAlert>
      )}
      {directory.isError && (
        <InlineAlert tone="error" slot="ia-annuaire-illisible">
          {t('settings.ai_usage_settings.directory_error', {
            error: resolve_message(error_user_message(directory.error)),
          })}
        </InlineAlert>
      )}
      {directory.isSuccess && members?.length === 0 && (
        <InlineAlert tone="info" slot="ia-annuaire-admin-seul">
          {t('settings.ai_usage_settings.directory_admin_only')}
        </InlineAlert>
      )}
      <p className="text-small text-text-secondary">{t('settings.ai_usage_settings.unassigned_explanation')}</p>
    </div>
  );
  return <UsageTable view={BY_USER} ledger={ledger} fields={BY_USER_FIELDS} rows={rows} notice={notice} />;
}

type UsageTableProps = {
  view: ReturnType<typeof settings_table>;
  ledger: LedgerRead;
  fields: readonly FieldDescriptor[];
  rows: readonly Row[];
  notice?: ReactNode;
};

function UsageTable({ view, ledger, fields, rows, notice }: UsageTableProps) {
  const t = useTranslate();
  const read_state = useReadState(ledger);
  return (
    <SettingsDataset resourceKind={view.resourceKind}>
      <ViewWidget
        {...view}
        {...read_state}
        title={view.systemViews[0]?.name}
        descriptors={fields}
        data={rows}
        // A file would not say that earlier calls are missing.
        exportable={(ledger.data?.rows.length ?? 0) < USAGE_CALLS_SHOWN}
        sourceNotice={notice}
        errorMessage={t('settings.ai_usage_settings.usage_log_error')}
        emptyTitle={t('settings.ai_usage_settings.no_usage')}
        emptyDescription={t('settings.ai_usage_settings.journal_description')}
      />
    </SettingsDataset>
  );
}
