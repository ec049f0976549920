import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { settings_table } from '#renderer/core/views/host/single-table.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { lire_captures_structure, structure_fields, structure_rows } from './structure-runs.ts';

const BY_DOCUMENT = { key: 'document', desc: false };
const RUNS_VIEWS = settings_table('settings:structure-runs', 'settings.structure_regex_settings.runs_name', {
  dateDisplay: 'datetime',
  sorts: [{ key: 'started_at', desc: true }],
});
const PATTERNS_VIEWS = settings_table('settings:structure-motifs', 'settings.structure_regex_settings.patterns_name', {
  sorts: [{ key: 'level', desc: false }, BY_DOCUMENT],
});
const VETOED_VIEWS = settings_table('settings:structure-veto', 'settings.structure_regex_settings.vetoed_name', {
  sorts: [BY_DOCUMENT],
});

const TABLES = [
  {
    id: 'runs',
    view: RUNS_VIEWS,
    empty_title: 'settings.structure_regex_settings.empty_runs',
    empty_description: 'settings.structure_regex_settings.empty_runs_description',
  },
  {
    id: 'patterns',
    view: PATTERNS_VIEWS,
    empty_title: 'settings.structure_regex_settings.empty_patterns',
    empty_description: 'settings.structure_regex_settings.empty_patterns_description',
  },
  {
    id: 'vetoed',
    view: VETOED_VIEWS,
    empty_title: 'settings.structure_regex_settings.empty_vetoed',
    empty_description: 'settings.structure_regex_settings.empty_vetoed_description',
  },
] as const;

/** How outlines were detected in recent documents: the runs, their heading patterns, and the headings rejected. */
export function StructureRegexSettings() {
  const t = useTranslate();
  const captures = useQuery({
    queryKey: useQueryKeys().structureRegexCaptures,
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: lire_captures_structure,
  });
  const read_state = useReadState(captures);
  const rows = useMemo(() => structure_rows(captures.data ?? [], t), [captures.data, t]);
  const fields = useMemo(() => structure_fields(t), [t]);
  return (
    <div data-slot="structure-regex-settings" className="flex flex-col gap-4">
      {TABLES.map(({ id, view, empty_title, empty_description }) => (
        <SettingsDataset key={id} resourceKind={view.resourceKind}>
          <ViewWidget
            {...view}
            {...read_state}
            title={view.systemViews[0]?.name}
            descriptors={fields[id]}
            data={rows[id]}
            emptyTitle={t(empty_title)}
            emptyDescription={t(empty_description)}
          />
        </SettingsDataset>
      ))}
    </div>
  );
}
