/*
 * Lists recent pipeline runs in a read-only settings table, with a side panel for the active row.
 * The query result is turned into rows once, and those rows feed the table, the selection and the
 * panel. The role picks one list of fields, which both the columns and the panel use, so the two
 * can't differ in what they reveal. The query's limit also shapes the title and decides whether an
 * export is offered.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import type { PricingStatus } from '#renderer/app/clients/model-prices.ts';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import { settings_table } from '#renderer/core/views/host/single-table.ts';
import { useActiveRow } from '#renderer/core/views/host/use-active-row.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { RowPanelHost } from '#renderer/modules/processes/runs/row-panel-host.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { PROCESSING_FIELDS, PROCESSING_MEMBER_FIELDS } from './usage-fields.ts';
import { PROCESSING_JOURNAL_LIMIT, processing_journal_query } from './usage-ledger.ts';
import { format_run_start, type ProcessingRow, to_processing_row } from './usage-rows.ts';

/**
 * Built once at module level; the newest start comes first.
 */
const TABLE = settings_table('settings:ia-traitements', 'settings.ai_usage_settings.processing', {
  sorts: [{ key: 'demarre_le', desc: true }],
  dateDisplay: 'datetime',
});

/**
 * Kept outside the component so that `useActiveRow` gets the same function on each render.
 */
const row_id = ({ run_id }: ProcessingRow) => run_id;

/** The last runs of the document pipeline; for an administrator, with what each one cost. */
export function ProcessingJournal({ isAdmin, prices }: { isAdmin: boolean; prices: PricingStatus }) {
  const t = useTranslate();
  const journal = useQuery(processing_journal_query(useQueryKeys()));
  const read_state = useReadState(journal);
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows hold costs, and labels of the current language
  const rows = useMemo(() => (journal.data ?? []).map(to_processing_row), [journal.data, prices, t]);
  // Chosen by role before anything is drawn; a field missing from the member list appears neither
  // as a column nor in the panel.
  const fields = isAdmin ? PROCESSING_FIELDS : PROCESSING_MEMBER_FIELDS;

  const { active, selection } = useActiveRow(rows, row_id);
  // Without an active row this is the empty value of `active` itself, so no panel content is
  // built.
  const sheet = useMemo(() => active && <MetaFieldGroups descriptors={fields} row={active} />, [active, fields]);
  const no_document = t('settings.ai_usage_settings.no_document');
  // A run without a document title is named by the translated `no_document` text, followed by its
  // start. The callback changes only with the language.
  const row_name = useCallback(
    (row: ProcessingRow) => `${row.document_titre ?? no_document} — ${format_run_start(row.demarre_le)}`,
    [no_document],
  );

  // Reaching the limit means that older runs may exist. Were it 50, then 49 rows would give a
  // count of 49 and allow an export, while 50 rows would add a "+" and withhold it. Before a
  // successful read the title shows a dash instead of a misleading zero.
  return (
    <SettingsDataset resourceKind={TABLE.resourceKind}>
      <RowPanelHost fitsContent>
        <ViewWidget
          {...TABLE}
          {...read_state}
          {...selection}
          title={t('settings.ai_usage_settings.document_processing_count', {
            count: journal.isSuccess ? rows.length : '—',
            more: journal.isSuccess && rows.length >= PROCESSING_JOURNAL_LIMIT ? '+' : '',
          })}
          descriptors={fields}
          data={rows}
          // A file would not say that earlier runs are missing.
          exportable={rows.length < PROCESSING_JOURNAL_LIMIT}
          rowIdentityLabel={row_name}
          rowPanel={sheet}
          rowPanelTitle={active && (active.document_titre ?? no_document)}
          errorMessage={t('settings.ai_usage_settings.processing_log_error')}
          emptyTitle={t('settings.ai_usage_settings.no_processing')}
          emptyDescription={isAdmin ? t('settings.ai_usage_settings.no_processing_help') : undefined}
        />
      </RowPanelHost>
    </SettingsDataset>
  );
}
