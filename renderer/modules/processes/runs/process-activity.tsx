/*
 * Draws what is known of one process: its models, its activity and its runs. A single read is made
 * at the top and shared by the three sections, which turn their part of the answer into table
 * rows. The current version found in the summary goes both to the caller and to the rows of the
 * runs. Selecting a run opens its cells below the table, and changing page closes them.
 */
import { useContext, useEffect, useMemo, useState } from 'react';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { benchmarks_settings_declaration, settings_section_slug } from '#renderer/manifest/settings-lookups.ts';
import { ShellActionsContext } from '#renderer/shell/state/shell-contexts.ts';
import { Button } from '#renderer/ui/button.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { table_pagination } from './cursor-paging.ts';
import { activity_run_row, average_row, model_line_row, summary_row } from './process-page-rows.ts';
import { useProcessActivity } from './process-reads.ts';
import { ProcessRunCells } from './process-run-cells.tsx';
import { ProcessTable } from './process-table.tsx';

const SECTION_CLASSES = 'flex min-w-0 flex-col gap-2';

type ProcessActivityProps = {
  process_id: string;
  /**
   * Receives null as long as the version is unknown, including while the read is pending.
   */
  on_current_version?: (version: string | null) => void;
  /** The registry no longer declares the process. */
  retired?: boolean;
};

/** The models that a process really uses, its activity in the firm and its latest runs. */
export function ProcessActivity({ process_id, on_current_version, retired = false }: ProcessActivityProps) {
  const t = useTranslate();
  const read = useProcessActivity(process_id);
  const summary = read.data?.process_summary;
  // A summary in another state carries no usable version, so it counts as unknown.
  const version = summary?.state === 'available' ? summary.current_version : null;
  // The callback is a dependency: one that is created anew at each render is called again each
  // time, even with the same version.
  useEffect(() => on_current_version?.(version), [on_current_version, version]);

  // This replaces all the sections, the heading included. It has to stay below the hooks, which
  // React needs in the same order at each render.
  if (read.is_unavailable) return <EmptyState title={t('settings.process_page.unavailable')} headingLevel="h2" />;
  // The heading needs both a retired process and an attested id in the answer; otherwise this
  // value is falsy and nothing is drawn.
  const attested_id = retired && read.data?.attested_process_id;
  // The identity key on the runs section remounts it when the identity changes, which drops the
  // run that was open under the previous one.
  return (
    <div data-slot="process-activity" className="flex min-w-0 flex-col gap-4">
      {attested_id && <ProcessHeading>{`${t('settings.process_page.retired')} · ${attested_id}`}</ProcessHeading>}
      <ModelsSection process_id={process_id} read={read} />
      <SummarySection process_id={process_id} read={read} />
      <RunsSection key={read.identity_key} read={read} version={version} />
    </div>
  );
}

export function ProcessHeading({ children }: { children: string }) {
  return <h1 className="font-semibold text-h3 text-text-primary leading-heading">{children}</h1>;
}

type SectionProps = { process_id: string; read: ReturnType<typeof useProcessActivity> };

function ModelsSection({ process_id, read: { models, is_admin } }: SectionProps) {
  const t = useTranslate();
  const shell = useContext(ShellActionsContext);
  const [chosen_usage, set_chosen_usage] = useState<string | null>(null);
  const { lines } = models;
  // Lines in another state give an empty table. For `unsupported`, the empty text is the model
  // error message rather than the one for a process without models.
  const rows = useMemo(
    () => (lines?.state === 'available' ? lines.lines.map((line) => model_line_row(line, t)) : []),
    [lines, t],
  );
  // The settings link needs a usage even before a choice is made, so it falls back to the first
  // row. If `b` was chosen and the rows are now `a` and `c`, the link opens on `a`. Without rows
  // there is no usage and no link.
  const usage = (rows.find(({ id }) => id === chosen_usage) ?? rows[0])?.id;
  const settings = benchmarks_settings_declaration();
  const title = t('settings.process_page.models_title');
  const error_text = t('settings.process_page.model_error');
  const denied_text = t('settings.process_page.settings_denied');
  // Someone who is not an administrator sees the link disabled. The reason is in its tooltip and
  // also in a notice, which can be read without pointing at the button.
  return (
    <section aria-label={title} className={SECTION_CLASSES}>
      <ProcessTable
        projection="process_page_models"
        title={title}
        headingLevel="h2"
        data={rows}
        activeRowId={chosen_usage}
        onActiveRowChange={(row) => set_chosen_usage(row?.id ?? null)}
        isLoading={models.is_pending}
        isError={models.is_error}
        errorMessage={error_text}
        onRetry={models.retry}
        emptyTitle={lines?.state === 'unsupported' ? error_text : t('settings.process_page.models_empty')}
      />
      {settings && usage && (
        <div className="self-start">
          <Tooltip.Root>
            <Tooltip.Trigger>
              <Button
                variant="tertiary"
                size="sm"
                className="text-accent"
                disabled={!is_admin}
                onClick={() =>
                  shell?.openSettings(settings_section_slug(settings.section), {
                    kind: 'process_model',
                    process_id,
                    usage,
                  })
                }
              >
                {t('settings.process_page.settings_link')}
              </Button>
            </Tooltip.Trigger>
            {!is_admin && <Tooltip.Content>{denied_text}</Tooltip.Content>}
          </Tooltip.Root>
        </div>
      )}
      {!is_admin && usage && (
        <InlineAlert tone="info" icon={false} slot="process-page-settings-rights">
          {denied_text}
        </InlineAlert>
      )}
    </section>
  );
}

function SummarySection({ process_id, read }: SectionProps) {
  const t = useTranslate();
  const locale = useLocale();
  const answer = read.data?.process_summary;
  // Any other state leaves the table without a row. It then shows the unsupported text, except for
  // `error`, which `read_state` reports as a failure.
  const summary = answer?.state === 'available' ? answer : undefined;
  const rows = useMemo(() => (summary ? [summary_row(process_id, summary, t)] : []), [process_id, summary, t]);
  // Missing averages hide the cost table altogether, while an empty list still shows it with the
  // unknown cost text.
  const averages = useMemo(() => summary?.averages?.map((average) => average_row(average, locale)), [summary, locale]);
  const title = t('settings.process_page.activity_title');
  return (
    <section aria-label={title} className={SECTION_CLASSES}>
      <ProcessTable
        projection="process_page_summary"
        title={title}
        headingLevel="h2"
        data={rows}
        {...read_state(read)}
        emptyTitle={t('settings.process_page.unsupported')}
      />
      <InlineAlert tone="info" icon={false} slot="process-page-coverage">
        {t('settings.process_page.coverage')}
      </InlineAlert>
      {averages && (
        <ProcessTable
          projection="process_page_costs"
          title={t('settings.process_page.estimate')}
          headingLevel="h3"
          data={averages}
          emptyTitle={t('settings.process_page.unknown_cost')}
        />
      )}
    </section>
  );
}

function RunsSection({ read, version }: Pick<SectionProps, 'read'> & { version: string | null }) {
  const t = useTranslate();
  const locale = useLocale();
  // The open run belongs to the page on screen, so both paging and restarting clear it.
  const [run_id, set_run_id] = useState<string | null>(null);
  const runs = read.data?.run_rows;
  // Stays undefined until the runs arrive, which is not the same as an empty list. The version is
  // a dependency because the rows are built against it.
  const rows = useMemo(() => runs?.map((run) => activity_run_row(run, version, t, locale)), [runs, version, t, locale]);
  const title = t('settings.process_page.runs_title');

  // Offered when a read fails past the first page, as a way out other than trying again.
  function restart() {
    set_run_id(null);
    read.restart();
  }
  // The cells of a run are hidden while the read is in error. They are keyed by the run, so
  // selecting another one mounts them afresh.
  return (
    <section aria-label={title} className={SECTION_CLASSES}>
      <ProcessTable
        projection="process_page_runs"
        title={title}
        headingLevel="h2"
        data={rows}
        {...read_state(read)}
        emptyTitle={t('settings.process_page.runs_empty')}
        activeRowId={run_id}
        onActiveRowChange={(row) => set_run_id(row?.id ?? null)}
        serverPagination={table_pagination(read.pagination, t('settings.process_page.order'), () => set_run_id(null))}
      />
      {run_id && !read.is_error && (
        <ProcessRunCells key={run_id} process_run_id={run_id} identity_key={read.identity_key} />
      )}
      {read.is_error && read.pagination.hasPrevious && (
        <Button variant="tertiary" size="sm" className="self-start" onClick={restart}>
          {t('settings.process_page.reset_read')}
        </Button>
      )}
    </section>
  );
}

/**
 * A read can fail as a whole, or succeed with a summary whose state is `error`. Both count as a
 * failure here, so a summary in error also marks the table of runs as failed.
 */
function read_state({ is_pending, is_error, data, retry }: SectionProps['read']) {
  return { isLoading: is_pending, isError: is_error || data?.process_summary.state === 'error', onRetry: retry };
}
