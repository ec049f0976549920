import { useId, useMemo } from 'react';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { FieldDescriptor, ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import type { ModulePage, ModulePageAction } from '#renderer/manifest/declared-modules.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { PrimaryAction } from '#renderer/ui/primary-action.tsx';
import { Widget } from '#renderer/ui/widget.tsx';
import { type FirmTable, useFirmTables } from './firm-tables.ts';

type EmptyModulePageProps = {
  module: ModulePage;
  /** The firm's own tables are kept in this module. */
  hosts_tables: boolean;
  /** Opens the assistant that creates a table. */
  open_create?: () => void;
};

export const FIRM_TABLES_LIST_VIEW: ViewConfig = { ...DEFAULT_VIEW_CONFIG, template: 'table' };
const NO_TABLES: readonly FirmTable[] = [];

export const is_action_unavailable = (action: ModulePageAction) => !action.available;

/** The first page of a module that declares no table of its own. */
export function EmptyModulePage({ module, hosts_tables, open_create }: EmptyModulePageProps) {
  const t = useTranslate();
  const upcoming = module.actions.filter(is_action_unavailable);
  return (
    <section
      aria-label={t('app.generated.dashboard_label', { module: module.label })}
      data-slot="empty-module-page"
      data-module={module.id}
      className="flex flex-col gap-4 p-4"
    >
      {module.summary && <p className="max-w-prose text-body leading-reading text-text-secondary">{module.summary}</p>}
      {hosts_tables && <FirmTablesList moduleId={module.id} onCreate={open_create} />}
      {upcoming.length > 0 && <UpcomingActions actions={upcoming} />}
    </section>
  );
}

function FirmTablesList({ moduleId, onCreate }: { moduleId: string; onCreate?: () => void }) {
  const t = useTranslate();
  const { data = NO_TABLES, isPending, isError, error, refetch } = useFirmTables(moduleId);
  const fields = useMemo(() => firm_tables_list_fields(t), [t]);
  const create_label = t('generated.navigation.new_table');
  return (
    <ViewWidget
      title={t('app.generated.firm_tables')}
      headingLevel="h2"
      config={FIRM_TABLES_LIST_VIEW}
      descriptors={fields}
      data={data}
      isLoading={isPending}
      isError={isError}
      errorMessage={error?.message}
      onRetry={() => void refetch()}
      primaryAction={
        onCreate && (
          <PrimaryAction aria-label={create_label} title={create_label} onClick={onCreate}>
            <Icon.Plus />
          </PrimaryAction>
        )
      }
      emptyTitle={t('app.generated.empty_title')}
      emptyDescription={t('app.generated.empty_description')}
    />
  );
}

function firm_tables_list_fields(t: Translate): FieldDescriptor[] {
  return [
    { key: 'name', label: t('app.generated_fields.name'), type: 'text', group: 'general', editable: false },
    {
      key: 'type',
      label: t('app.generated_fields.kind'),
      type: 'text',
      group: 'general',
      editable: false,
      enumValues: [
        { value: 'simple', label: t('notebook.assistant.simple') },
        { value: 'entity', label: t('notebook.assistant.entity') },
      ],
    },
    {
      key: 'created_at',
      label: t('app.generated_fields.created_on'),
      type: 'timestamp',
      group: 'technical',
      editable: false,
    },
  ];
}

function UpcomingActions({ actions }: { actions: readonly ModulePageAction[] }) {
  const t = useTranslate();
  const reason_id = useId();
  return (
    <Widget title={t('app.generated.upcoming_actions')} headingLevel="h2">
      <ul data-slot="module-actions" className="flex flex-wrap gap-2">
        {actions.map(({ code, labels }) => (
          <li key={code} data-slot="module-action" data-action={code}>
            <Button variant="secondary" size="sm" disabled aria-describedby={reason_id}>
              {(labels && localized(labels)) || t('app.generated.action_unnamed')}
            </Button>
          </li>
        ))}
      </ul>
      <p id={reason_id} data-slot="module-actions-reason" className="mt-3 text-small text-text-secondary">
        {t('app.generated.unavailable_action_reason')}
      </p>
    </Widget>
  );
}
