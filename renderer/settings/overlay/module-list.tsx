import { useMemo } from 'react';
import { single_table } from '#renderer/core/views/host/single-table.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import type { ModuleList } from './module-page-data.ts';

/** Nothing for a list without rows. */
export function ModuleListView({ list: { resource_kind, title, columns, rows } }: { list: ModuleList }) {
  const t = useTranslate();
  const view = useMemo(() => single_table(resource_kind, 'defaut', () => title), [resource_kind, title]);
  const descriptors = useMemo(
    () =>
      Object.entries(columns).map<FieldDescriptor>(([key, label]) => ({
        key,
        label: t(label),
        type: 'text',
        readOnly: true,
        defaultHidden: key === 'id',
        cellTitleFor: (row) => (typeof row.title === 'string' ? row.title : undefined),
      })),
    [columns, t],
  );

  if (rows.length === 0) return null;
  return (
    <SettingsDataset resourceKind={resource_kind}>
      <ViewWidget
        title={title}
        headingLevel="h4"
        {...view}
        descriptors={descriptors}
        data={rows}
        emptyTitle={title}
        largeurs_adaptatives
        renderAllRows
      />
    </SettingsDataset>
  );
}
