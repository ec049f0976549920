/*
 * Lists the declared processes in a settings table and opens a side panel for the selected one.
 * Rows come from the local catalogue and the module flags, without a query of their own in this
 * component. The models in effect are a separate read that starts when the panel mounts its
 * EffectiveModels element, so browsing the list does not request them for each process.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import {
  PROCESS_FIELD_DESCRIPTORS,
  PROVIDER_USAGE_LABELS,
  process_row_id,
} from '#renderer/core/processes/process-fields.ts';
import { useActiveRow } from '#renderer/core/views/host/use-active-row.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { system_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { ProcessRecordPanel, process_catalog_rows } from '../catalogue/process-catalogue.tsx';
import { ProcessModelsList } from '../catalogue/run-status-badge.tsx';
import { read_model_lines } from './process-reads.ts';
import { RowPanelHost } from './row-panel-host.tsx';

/**
 * Ties the dataset, the table and the system view together: all three must use the same resource
 * kind.
 */
const RESOURCE_KIND = 'settings:processus';
const PROCESSES_DEFAULT_VIEW_SLUG = 'defaut-v3';
/**
 * Used both as the system view's configuration and as the table's own, so the table looks the same
 * before and after that view applies.
 */
const PROCESSES_VIEW_CONFIG: ViewConfig = { ...DEFAULT_VIEW_CONFIG, template: 'table' };

/**
 * Takes the translator because the view's name is worded in the user's language, so the result is
 * memoized on it by the caller.
 */
function processes_system_views(t: Translate) {
  const name = t('settings.process_settings.view_name');
  return system_view_descriptors(RESOURCE_KIND, [
    { slug: PROCESSES_DEFAULT_VIEW_SLUG, name, config: PROCESSES_VIEW_CONFIG },
  ]);
}

/** The register of all declared processes. */
export function ProcessusSettings() {
  const t = useTranslate();
  const { isActive } = useModules();
  // Depends on isActive as well as the translator, so the rows are rebuilt when the activation of
  // modules changes.
  const rows = useMemo(() => process_catalog_rows(t, isActive), [t, isActive]);
  const system_views = useMemo(() => processes_system_views(t), [t]);
  // The active row is found through process_row_id, and the selection props are spread into the
  // table so that both sides share one selection.
  const { active: selected, selection } = useActiveRow(rows, process_row_id);
  // With no selected row the value is empty and the panel has nothing to show. The memo keeps the
  // same element while the selected row is unchanged.
  const panel = useMemo(
    () =>
      selected && (
        <ProcessRecordPanel
          row={selected}
          orchestrateur={selected.nature === 'orchestrateur'}
          resolved_models={<EffectiveModels process_id={selected.id} />}
        />
      ),
    [selected],
  );
  return (
    <section data-slot="processus-settings">
      <SettingsDataset resourceKind={RESOURCE_KIND}>
        <RowPanelHost>
          <ViewWidget
            title={t('settings.process_settings.title', { count: String(rows.length) })}
            headingLevel="h4"
            resourceKind={RESOURCE_KIND}
            viewId={system_views[0]?.id}
            config={PROCESSES_VIEW_CONFIG}
            systemViews={system_views}
            descriptors={PROCESS_FIELD_DESCRIPTORS}
            data={rows}
            {...selection}
            rowPanel={panel}
            rowPanelTitle={selected?.libelle}
            bodyHeight="fill"
            largeurs_adaptatives
          />
        </RowPanelHost>
      </SettingsDataset>
    </section>
  );
}

/** The models that the back end resolves for a process in this firm. */
function EffectiveModels({ process_id }: { process_id: string }) {
  const t = useTranslate();
  // The company comes first in the key, so one firm's resolved models are not shown for another.
  // Retries are off, so a failure appears at once.
  const { data, isError, isPending } = useQuery({
    queryKey: [useCompanyId(), 'settings', 'processes', process_id, 'models'],
    queryFn: ({ signal }) => read_model_lines(process_id, signal),
    staleTime: QUERY_FRESHNESS.temps_reel,
    retry: false,
  });
  if (isPending) return t('settings.process_page.loading');
  // Two failures share this message: the request failed, or it succeeded but the lines are not
  // available. The pending test above has to come first, because data is undefined until then.
  if (isError || data.state !== 'available') return t('settings.process_page.model_error');
  // An empty list is a valid answer, meaning that the process uses no model, and is kept apart
  // from the error.
  if (data.lines.length === 0) return t('settings.process_page.no_model');
  // One block per usage, which is also the React key, so a usage should occur once. The reason is
  // read only when there is no effective model: "provider_not_configured" has its own text, and
  // any other reason, null included, gives the "no model available" one.
  return data.lines.map(({ usage, effective, reason }) => (
    <div key={usage} className="py-0_5">
      <p className="font-semibold">{PROVIDER_USAGE_LABELS[usage]}</p>
      {effective ? (
        <ProcessModelsList models={[effective]} process_code={process_id} />
      ) : (
        t(
          reason === 'provider_not_configured'
            ? 'settings.process_page.provider_not_configured'
            : 'settings.process_page.no_model_available',
        )
      )}
    </div>
  ));
}
