import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import {
  block_label,
  registry_dashboard_entries,
  render_registry_block,
} from '#renderer/core/records/slots/widget-registry.ts';
import { useWidgetCatalogue } from '#renderer/core/records/slots/widget-registry-context.tsx';
import { DASHBOARD_RESOURCE_KIND } from '#renderer/core/views/saved/saved-views.ts';
import { useDashboardLayout } from '#renderer/core/views/saved/use-dashboard-layout.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { GeneratedModule } from '#renderer/manifest/declared-modules.ts';
import { module_label } from '#renderer/manifest/runtime/module-entries.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { DOCUMENTATION_MODULE_ID } from '#renderer/modules/documentation/data/document-tables.ts';
import { documents_list_query } from '#renderer/modules/documentation/data/documents-list.ts';
import {
  DOCUMENTATION_DEFAULT_LAYOUT,
  DOCUMENTATION_OFFERED_BLOCKS,
  documentation_widget_label,
  SAVED_VIEW_BLOCK_ROWS,
  UNRESOLVED_BLOCK_DELETED,
} from '#renderer/modules/documentation/library/dashboard-contributions.ts';
import { failure_text } from '#renderer/modules/tables/sql/failure-text.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import type { BlockSupplements } from './block-model.tsx';
import { useBlockSupplements } from './block-supplements.tsx';
import { DIRECTORY_MODULE_ID, directory_tile_label, LIST_SIZE } from './catalogues.ts';
import { DashboardBlocks } from './dashboard-blocks.tsx';
import { DashboardChrome } from './dashboard-chrome.tsx';
import { DEFAULT_TRANSVERSE_DASHBOARD, DIRECTORY_DEFAULT_LAYOUT, generated_default_layout } from './default-layouts.ts';
import { type DashboardEditState, useDashboardEditState, useDashboardLayoutEdition } from './edit-state.ts';
import { DocumentationBlock, useDocumentViewBlocks } from './view-blocks.tsx';

const DASHBOARD_SLOT = 'dashboard.grid@1';

function grid_props({ layout, editing, changer }: DashboardEditState) {
  return { reference: DASHBOARD_SLOT, layout, editing, onLayoutChange: changer };
}

function placed_blocks({ layout, editing }: DashboardEditState) {
  return { editing, ids: layout.blocks.map(({ id }) => id) };
}

/** The dashboard that gathers the blocks of every active module. */
export function TransverseDashboard() {
  const t = useTranslate();
  const { isActive } = useModules();
  // Renders again when a module registers its blocks.
  useWidgetCatalogue();
  const edition = useDashboardEditState(useDashboardLayout(DASHBOARD_RESOURCE_KIND, DEFAULT_TRANSVERSE_DASHBOARD));
  const placed = placed_blocks(edition);
  const tables = useBlockSupplements(placed);
  const supplements: BlockSupplements = {
    entries: [...registry_dashboard_entries(isActive), ...tables.entries],
    render: (id, size) => tables.render(id, size) ?? render_registry_block(id, size, isActive, placed.ids),
    label: (id) => tables.label(id) || block_label(id, isActive),
    pending: tables.pending,
  };
  const { isPending, isStored } = edition.persistance;
  return (
    <DashboardChrome edition={edition}>
      {isPending ? (
        <PendingState label={t('app.dashboard.loading')} />
      ) : (
        <DashboardBlocks
          {...grid_props(edition)}
          default_layout={DEFAULT_TRANSVERSE_DASHBOARD}
          supplements={supplements}
          label={t('app.dashboard.grid_label')}
          empty={
            !isStored && (
              <EmptyState title={t('app.dashboard.empty_title')} description={t('app.dashboard.empty_description')} />
            )
          }
        />
      )}
    </DashboardChrome>
  );
}

export function DirectoryDashboard() {
  const t = useTranslate();
  const edition = useDashboardLayoutEdition(DIRECTORY_MODULE_ID, DIRECTORY_DEFAULT_LAYOUT);
  const tables = useBlockSupplements({ ...placed_blocks(edition), owner: DIRECTORY_MODULE_ID });
  return (
    <DashboardChrome edition={edition}>
      {edition.persistance.isPending ? (
        <PendingState label={t('directory.dashboard.loading_layout')} />
      ) : (
        <DashboardBlocks
          {...grid_props(edition)}
          owner={DIRECTORY_MODULE_ID}
          default_layout={DIRECTORY_DEFAULT_LAYOUT}
          supplements={{ ...tables, label: (id) => tables.label(id) || directory_tile_label(id) }}
          unresolved_explanation={UNRESOLVED_BLOCK_DELETED}
          label={t('directory.dashboard.blocks')}
        />
      )}
    </DashboardChrome>
  );
}

export function GeneratedModuleDashboard({ module }: { module: GeneratedModule }) {
  const t = useTranslate();
  const default_layout = useMemo(() => generated_default_layout(module), [module]);
  const edition = useDashboardLayoutEdition(module.id, default_layout);
  const tables = useBlockSupplements({ ...placed_blocks(edition), owner: module.id, include_tables: true });
  return (
    <DashboardChrome edition={edition}>
      {edition.persistance.isPending ? (
        <PendingState label={t('app.generated.loading_layout')} />
      ) : (
        <DashboardBlocks
          {...grid_props(edition)}
          owner={module.id}
          default_layout={default_layout}
          supplements={{ ...tables, label: (id) => tables.label(id) || t('app.dashboard.block_hidden') }}
          unresolved_explanation={UNRESOLVED_BLOCK_DELETED}
          label={t('app.generated.dashboard_label', { module: module_label(module.id) })}
        />
      )}
    </DashboardChrome>
  );
}

export function DocumentationDashboard() {
  const t = useTranslate();
  const edition = useDashboardLayoutEdition(DOCUMENTATION_MODULE_ID, DOCUMENTATION_DEFAULT_LAYOUT);
  const documents = useQuery(documents_list_query(useQueryKeys()));
  const supplements = useDocumentationDashboardCatalog();
  const is_loading = edition.persistance.isPending || documents.isPending;

  function body() {
    if (is_loading) return <LoadingBars label={t('documentation.documentation_dashboard.loading')} />;
    if (documents.error) {
      return (
        <ErrorState
          data-slot="dashboard-error"
          message={t('documentation.documentation_dashboard.load_failed_generic')}
          detail={failure_text(documents.error, t)}
          retry={() => void documents.refetch()}
          retryLabel={t('documentation.documentation_dashboard.retry')}
        />
      );
    }
    if (documents.data?.length === 0) {
      return (
        <EmptyState
          title={t('documentation.documentation_dashboard.empty_title')}
          description={t('documentation.documentation_dashboard.empty_description')}
        />
      );
    }
    return (
      <DashboardBlocks
        {...grid_props(edition)}
        owner={DOCUMENTATION_MODULE_ID}
        offer={DOCUMENTATION_OFFERED_BLOCKS}
        default_layout={DOCUMENTATION_DEFAULT_LAYOUT}
        supplements={supplements}
        unresolved_explanation={UNRESOLVED_BLOCK_DELETED}
        label={t('documentation.documentation_dashboard.blocks_label')}
      />
    );
  }

  return (
    <DashboardChrome edition={edition} corpsPresent={!is_loading && !documents.isError}>
      {body()}
    </DashboardChrome>
  );
}

/** The saved views of the documents. While they cannot be read their blocks are pending, not deleted. */
function useDocumentationDashboardCatalog(): BlockSupplements {
  const t = useTranslate();
  const { blocks, vuesResolues } = useDocumentViewBlocks();
  const saved_block = (id: string) => blocks.find((block) => block.id === id);
  return {
    entries: blocks.map(({ id, name }) => ({
      id,
      label: t('documentation.dashboard_catalog.saved_view_label', { name }),
      span: LIST_SIZE.span,
      rows: SAVED_VIEW_BLOCK_ROWS,
    })),
    render: (id) => saved_block(id) && <DocumentationBlock id={id} />,
    label: (id) =>
      documentation_widget_label(id) ?? saved_block(id)?.name ?? t('documentation.dashboard_catalog.unknown_block'),
    pending: (id) => id.startsWith('view:') && !vuesResolues,
  };
}

function LoadingBars({ label }: { label: string }) {
  return (
    <div role="status" aria-label={label} className="flex flex-col gap-3">
      <Skeleton className="h-8" />
      <Skeleton className="h-8" />
      <Skeleton className="h-8" />
    </div>
  );
}
