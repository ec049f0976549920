/*
 * Renders benchmark results in three places: a row of indicator cards, the full quality and price
 * table, and the table of one process. The components receive rows and query states from their
 * parent and fetch nothing on their own, except that the retry buttons call back into the query.
 * Verdict dates and ages come from verdict_summary, and the process table narrows the shared rows
 * with process_verdicts. Loading, failure and emptiness are kept apart, so that an absent verdict
 * is not announced before the runs have been read.
 */
import { useMemo } from 'react';
import { BENCHMARK_STALENESS_MS, BENCHMARK_STALENESS_WEEKS } from '#contract/ai/benchmarks-and-costs.ts';
import { format_eur } from '#renderer/app/clients/euro-amounts.ts';
import { settings_table } from '#renderer/core/views/host/single-table.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { StatCard } from '#renderer/core/views/templates/stat-card.tsx';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { WidgetGrid } from '#renderer/ui/widget-grid.tsx';
import { BENCHMARK_RESULT_FIELDS, FIRM_COST_WINDOW_DAYS } from './benchmark-fields.ts';
import {
  type BenchmarkResultRow,
  benchmark_stage_label,
  PROCESS_BENCHMARK_STAGE,
  process_verdicts,
  verdict_summary,
} from './benchmark-verdicts.ts';
import { BENCHMARK_USAGE_ROWS_MAX } from './firm-ai-cost.ts';
import type { Benchmarks } from './use-benchmarks.ts';

/**
 * The length of one week, derived from the threshold so that the displayed age and the staleness
 * limit use the same unit.
 */
const WEEK_MS = BENCHMARK_STALENESS_MS / BENCHMARK_STALENESS_WEEKS;
/**
 * Keeps the YYYY-MM-DD part of an ISO timestamp. The date is cut from the text as written, without
 * conversion to the local time zone.
 */
const ISO_DATE_LENGTH = 10;
/**
 * Shown to the reader in the empty state as the place where runs are published; no read in these
 * components uses it.
 */
const BENCHMARK_TABLE = 'benchmark_runs';

const NEWEST_FIRST = { sorts: [{ key: 'run_at', desc: true }] };
/**
 * Built once at module level, so renders share one object. Its resourceKind also goes to the
 * SettingsDataset that wraps the widget.
 */
const QUALITY_PRICE_TABLE = settings_table(
  'settings:benchmarks-qualite-prix',
  'settings.benchmarks_settings.quality_price_view',
  NEWEST_FIRST,
);
const PROCESS_TABLE = settings_table(
  'settings:modele-utilise-benchmarks',
  'settings.benchmarks_settings.benchmarks',
  NEWEST_FIRST,
);
const PROCESS_COLUMNS = ['stage_label', 'version_evaluee', 'provider', 'model', 'score', 'eur_run', 'run_at'];
/**
 * Filtering keeps the order of BENCHMARK_RESULT_FIELDS, so reordering PROCESS_COLUMNS does not
 * move a column. The descriptors are the same objects as in the full table; changing one in place
 * would affect both.
 */
const PROCESS_FIELDS = BENCHMARK_RESULT_FIELDS.filter(({ key }) => PROCESS_COLUMNS.includes(key));

export function BenchmarkIndicators({ benchmarks }: { benchmarks: Benchmarks }) {
  const t = useTranslate();
  const { rows, runs, cost } = benchmarks;
  // The age is measured up to the time of the last successful read, not the time of rendering, so
  // it does not drift between renders. Before a first read dataUpdatedAt is 0 and the age is null.
  const { last, oldest, oldest_age, without_verdict } = verdict_summary(rows, runs.dataUpdatedAt);
  // An age exactly equal to the threshold is not stale yet. The card shows whole weeks rounded
  // down, so a verdict 2.9 weeks old reads as 2.
  const is_stale = oldest_age !== null && oldest_age > BENCHMARK_STALENESS_MS;
  // That nothing was published can only be said once the runs are read.
  const once_read = (text: string) => (runs.isSuccess ? text : null);
  const cost_detail = cost_detail_key(benchmarks);
  // Null covers both a cost that is not available and one that could not be totalled;
  // cost_detail_key tells them apart. A total of 0 is a real amount and is formatted as such.
  const total = cost?.total ?? null;

  return (
    <WidgetGrid label={t('settings.benchmarks_settings.benchmark_indicators')}>
      <StatCard
        headingLevel="h4"
        title={t('settings.benchmarks_settings.latest_verdict')}
        value={last?.run_at?.slice(0, ISO_DATE_LENGTH) ?? '—'}
        detail={
          last
            ? `${last.stage_label} · ${last.model || '—'}`
            : once_read(t('settings.benchmarks_settings.no_run_published'))
        }
      />
      <StatCard
        headingLevel="h4"
        title={t('settings.benchmarks_settings.oldest_verdict_age')}
        value={
          oldest_age === null
            ? '—'
            : t('settings.benchmarks_settings.weeks_abbreviation', { count: Math.floor(oldest_age / WEEK_MS) })
        }
        detail={
          oldest_age === null
            ? once_read(t('settings.benchmarks_settings.processes_without_verdict', { count: without_verdict }))
            : t(is_stale ? 'settings.benchmarks_settings.beyond_threshold' : 'settings.benchmarks_settings.threshold', {
                count: BENCHMARK_STALENESS_WEEKS,
                stage: oldest?.stage_label,
              })
        }
        tone={is_stale ? 'warning' : 'neutral'}
      />
      <StatCard
        headingLevel="h4"
        title={t('settings.benchmarks_settings.firm_ai_cost', { count: FIRM_COST_WINDOW_DAYS })}
        value={total === null ? '—' : format_eur(total)}
        detail={cost_detail && t(cost_detail, { count: String(BENCHMARK_USAGE_ROWS_MAX) })}
      />
    </WidgetGrid>
  );
}

/**
 * Explains the cost figure, or the dash shown in its place. The order of the tests sets the
 * priority: a member sees the administrator notice whatever the cost state, and a saturated window
 * is reported before an unpriced model when both apply. Null means that there is nothing to
 * explain yet, because no cost has arrived and no failure is known.
 */
function cost_detail_key({ cost, is_member, is_cost_unreadable }: Benchmarks): TextKey | null {
  if (is_member) return 'settings.benchmarks_settings.admin_only';
  if (is_cost_unreadable) return 'settings.benchmarks_settings.cost_unreadable';
  if (!cost) return null;
  if (cost.is_saturated) return 'settings.benchmarks_settings.usage_window_dense';
  if (cost.total === null) return 'settings.benchmarks_settings.model_unpriced';
  return 'settings.benchmarks_settings.all_sources';
}

export function QualityPriceTable({ benchmarks: { rows, runs, is_loading } }: { benchmarks: Benchmarks }) {
  const t = useTranslate();
  // The table name and the emphasis are passed as elements, so the translated sentence decides
  // where they stand.
  const how_to_publish = describe_message('settings.benchmarks_settings.no_benchmark_help', {
    outside: <strong className="font-semibold">{t('settings.benchmarks_settings.outside_application')}</strong>,
    path: <code className="font-mono">{BENCHMARK_TABLE}</code>,
  });
  return (
    <div className="flex flex-col gap-2">
      <SettingsDataset resourceKind={QUALITY_PRICE_TABLE.resourceKind}>
        <ViewWidget
          {...QUALITY_PRICE_TABLE}
          title={t('settings.benchmarks_settings.benchmarks')}
          descriptors={BENCHMARK_RESULT_FIELDS}
          data={rows}
          isLoading={is_loading}
          isError={runs.isError}
          errorMessage={t('settings.benchmarks_settings.verdicts_error')}
          onRetry={() => void runs.refetch()}
          emptyTitle={t('settings.benchmarks_settings.no_benchmark_verdict')}
          emptyDescription={<Message value={how_to_publish} />}
          bodyHeight="auto"
        />
      </SettingsDataset>
      <p data-slot="benchmarks-execution-note" className="text-small text-text-secondary">
        {t('settings.benchmarks_settings.benchmark_execution_note')}
      </p>
    </div>
  );
}

type ProcessBenchmarksProps = {
  processId: string;
  /**
   * Rows of every process and stage; the component filters them itself.
   */
  rows: readonly BenchmarkResultRow[];
  /**
   * Pending and error drive the loading and error displays. Success sets neither, so an empty list
   * then shows the empty state.
   */
  status: Benchmarks['runs']['status'];
  /**
   * The result is discarded, so a function that returns a promise can be passed directly.
   */
  onRetry: () => unknown;
};

/** The verdicts that concern one process, as a tab of its row panel. */
export function ProcessBenchmarks({ processId, rows, status, onRetry }: ProcessBenchmarksProps) {
  const t = useTranslate();
  // Used only to word the empty state: a process with a stage is told that this stage has no
  // verdict, one without a stage that it is not benchmarked.
  const stage = own_entry(PROCESS_BENCHMARK_STAGE, processId);
  // Keeps the same array between renders until the rows or the process change, so the table does
  // not get new data on each render.
  const verdicts = useMemo(() => process_verdicts(rows, processId), [rows, processId]);
  return (
    <div data-slot="modele-utilise-benchmarks" className="flex h-full min-h-0 flex-col">
      <SettingsDataset resourceKind={PROCESS_TABLE.resourceKind}>
        <ViewWidget
          {...PROCESS_TABLE}
          descriptors={PROCESS_FIELDS}
          data={verdicts}
          isLoading={status === 'pending'}
          isError={status === 'error'}
          errorMessage={t('settings.benchmarks_settings.verdicts_error')}
          onRetry={() => void onRetry()}
          emptyTitle={t('settings.benchmarks_settings.no_verdict_published')}
          emptyDescription={
            stage
              ? t('settings.benchmarks_settings.no_verdict_for_stage', { stage: benchmark_stage_label(stage) })
              : t('settings.benchmarks_settings.no_benchmarked_stage')
          }
          bodyHeight="fill"
        />
      </SettingsDataset>
    </div>
  );
}
