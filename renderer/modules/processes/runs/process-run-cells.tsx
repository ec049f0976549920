/*
 * Shows the detail of one run in steps: its models, the cells it wrote, then the past versions of
 * the cell the user picks. The run's read supplies both tables and the quota notice, while the
 * history makes its own read from the target of the chosen cell. Each level scrolls itself into
 * view when it mounts.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import type { CellProvenanceTarget, ProvenanceCell } from '#contract/workspace/cell-provenance.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { table_pagination } from './cursor-paging.ts';
import { process_model_row, written_cell_id, written_cell_row } from './process-page-rows.ts';
import { useCellVersionsRead, useProcessRunRead } from './process-reads.ts';
import { ProcessTable } from './process-table.tsx';
import { ProviderQuotaNotice } from './provider-quota-notice.tsx';

/** The models that one run called and the cells that it wrote. */
export function ProcessRunCells({ process_run_id, identity_key }: { process_run_id: string; identity_key: string }) {
  const t = useTranslate();
  const section = useRevealed();
  const { query, pagination } = useProcessRunRead(process_run_id, identity_key);
  const { data } = query;
  // Holds the source cell and not its table row, because the row has only display texts and the
  // history needs the target. A selected row is matched back to its cell by written_cell_id. The
  // pagination callback clears the choice, as the cell may not be on the next page.
  const [chosen, set_chosen] = useState<ProvenanceCell | null>(null);
  // The answer indexes runs by id. A run that is absent from it gives undefined, not an empty
  // list. Memoizing keeps the same array between renders until new data arrives.
  const models = useMemo(() => data?.runs[process_run_id]?.models.map(process_model_row), [data, process_run_id]);
  const cells = useMemo(() => data?.cells.map(written_cell_row), [data]);
  // This return has to stay below the hooks, which React requires in the same order on every
  // render. A failed read replaces the whole section, since both tables depend on it.
  if (query.isError) return <ErrorState message={t('settings.process_page.read_error')} retry={query.refetch} />;

  const title = t('settings.process_page.detail');
  // Undefined while loading or when the resource is unavailable; the notice is given that value as
  // it is.
  const run = data?.resource === 'available' ? data.run_rows.find(({ id }) => id === process_run_id) : undefined;
  return (
    <section ref={section} aria-label={title} className="flex flex-col gap-2">
      <ProviderQuotaNotice run={run} />
      <InlineAlert tone="info" icon={false} slot="process-page-historical-countries">
        {t('settings.process_page.country_registry')}
      </InlineAlert>
      <ProcessTable
        projection="process_page_run_models"
        title={t('settings.process_page.models_text')}
        headingLevel="h3"
        data={models}
        isLoading={query.isPending}
        emptyTitle={t('settings.process_page.models_unknown')}
      />
      <ProcessTable
        projection="cell_provenance_cells"
        title={title}
        headingLevel="h3"
        data={cells}
        isLoading={query.isPending}
        emptyTitle={t('settings.process_page.runs_empty')}
        serverPagination={table_pagination(pagination, title, () => set_chosen(null))}
        activeRowId={chosen && written_cell_id(chosen)}
        onActiveRowChange={(row) => set_chosen(data?.cells.find((cell) => written_cell_id(cell) === row?.id) ?? null)}
      />
      {chosen && (
        <ProcessCellHistory key={JSON.stringify(chosen.target)} target={chosen.target} identity_key={identity_key} />
      )}
    </section>
  );
}

/**
 * Lists the versions of one cell with the same columns and row builder as the cells of a run. The
 * parent keys it by the serialized target, so picking another cell mounts it again and its paging
 * starts over. Unlike the parent, it leaves a read error to the table, which keeps the explanation
 * above it visible.
 */
export function ProcessCellHistory({ target, identity_key }: { target: CellProvenanceTarget; identity_key: string }) {
  const t = useTranslate();
  const section = useRevealed();
  const { query, pagination } = useCellVersionsRead(target, identity_key);
  const versions = useMemo(() => query.data?.cells.map(written_cell_row), [query.data]);
  const title = t('settings.process_page.history');
  return (
    <section ref={section} aria-label={title} className="flex flex-col gap-2">
      <InlineAlert tone="info" icon={false} slot="process-page-history">
        {t('settings.process_page.old_values')}
      </InlineAlert>
      <ProcessTable
        projection="cell_provenance_cells"
        title={title}
        headingLevel="h3"
        data={versions}
        isLoading={query.isPending}
        isError={query.isError}
        onRetry={() => void query.refetch()}
        emptyTitle={t('settings.process_page.runs_empty')}
        serverPagination={table_pagination(pagination, title)}
      />
    </section>
  );
}

/** Scrolls to a section when it appears: it opens under a long table, where the user would not see it. */
function useRevealed() {
  const section = useRef<HTMLElement>(null);
  useEffect(() => {
    // "nearest" moves the page as little as possible and not at all if the section is already in
    // view. The empty dependency list limits this to the mount, so later refetches do not move the
    // user's scroll position.
    section.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  return section;
}
