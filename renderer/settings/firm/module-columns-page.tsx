import { useMutation } from '@tanstack/react-query';
import { type ReactNode, useMemo, useState } from 'react';
import { sorted_json } from '#contract/kit/request-marks.ts';
import { relation_table_descriptors } from '#renderer/core/records/relations/relation-descriptors.ts';
import { useRelationsLignes } from '#renderer/core/records/relations/relation-rows.ts';
import { useColumnsPanelController } from '#renderer/core/views/columns/columns-controller.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { is_changed_refusal } from '#renderer/core/views/saved/saved-view-calls.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import {
  layout_view_config,
  type ModuleColumnsDraft,
  useModuleColumns,
} from '#renderer/modules/tables/columns/default-layouts.ts';
import { useGeneratedTable } from '#renderer/modules/tables/generated/use-generated-table.ts';
import { has_relation_columns } from '#renderer/modules/tables/sql/sql-columns.ts';
import { useAnnouncer } from '#renderer/ui/announcer.ts';
import { Button } from '#renderer/ui/button.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { ReadFailure } from '#renderer/ui/read-failure.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import { Widget } from '#renderer/ui/widget.tsx';
import { module_default_columns, sql_table_descriptors } from './module-columns.ts';

/** The columns that a module's tables show by default, for the whole firm. */
export function ModuleColumnsSettings({ module, is_admin }: { module: ModuleManifestEntry; is_admin: boolean }) {
  return (
    <div data-slot="module-columns-settings" className="flex flex-col gap-4">
      {module.tables?.map((table) => {
        const props = { module_id: module.id, table, is_admin };
        if (table.colonnes === 'attributs') return <AttributeTableColumns key={table.id} {...props} />;
        return table.colonnes === 'sql' && <SqlTableColumns key={table.id} {...props} />;
      })}
    </div>
  );
}

const NO_NATURES: readonly string[] = [];

type TableProps = { module_id: string; table: TableDeclaration; is_admin: boolean };

function SqlTableColumns(props: TableProps) {
  const { table } = props;
  const locale = useLocale();
  const natures = has_relation_columns(table) ? table.natures : NO_NATURES;
  const relations = useRelationsLignes(table.id, natures, relation_table_descriptors, 'table', undefined);
  const { applicabilite, descriptors: columns } = relations;
  const descriptors = useMemo(() => sql_table_descriptors(table, locale, columns), [table, locale, columns]);
  if (applicabilite.error) {
    return (
      <TableFrame table={table}>
        <ReadFailure read={applicabilite} message="settings.module_columns.load_failed" />
      </TableFrame>
    );
  }
  const ready = natures.length === 0 || applicabilite.data !== undefined;
  return <ModuleColumnsTablePanel {...props} descriptors={descriptors} catalogue_ready={ready} />;
}

function AttributeTableColumns(props: TableProps) {
  const { table } = props;
  const fields = useGeneratedTable(table, { load_lines: false });
  const relations = useRelationsLignes(table.id, table.natures, relation_table_descriptors, 'table', undefined);
  const { applicabilite, catalogue } = relations;
  const descriptors = useMemo(() => {
    const all = [...fields.descriptors, ...catalogue.par_type_entite, ...catalogue.par_type_relation];
    return all.filter((column) => all.find(({ key }) => key === column.key) === column);
  }, [fields.descriptors, catalogue]);

  const error = fields.lignes.error ?? applicabilite.error;
  if (error) {
    const refetch = () => {
      if (fields.lignes.error) fields.retry();
      void applicabilite.refetch();
    };
    return (
      <TableFrame table={table}>
        <ReadFailure read={{ error, refetch }} message="settings.module_columns.load_failed" />
      </TableFrame>
    );
  }
  const ready = !fields.lignes.isLoading && applicabilite.data !== undefined;
  return <ModuleColumnsTablePanel {...props} descriptors={descriptors} catalogue_ready={ready} />;
}

function TableFrame({ table, children }: { table: TableDeclaration; children: ReactNode }) {
  useLocale();
  return (
    <Widget title={localized(table.labels)} headingLevel="h4">
      <section data-slot="module-columns-table" data-table={table.id} className="flex flex-col gap-2">
        {children}
      </section>
    </Widget>
  );
}

type PanelProps = TableProps & {
  descriptors: readonly FieldDescriptor[];
  /** False while `descriptors` is incomplete: the firm's default would lose the missing columns. */
  catalogue_ready?: boolean;
};

/** Edits the default columns of one table. Changes stay here until they are saved, and survive a failed save. */
export function ModuleColumnsTablePanel({ module_id, table, descriptors, is_admin, catalogue_ready }: PanelProps) {
  const t = useTranslate();
  const stored = useModuleColumns(module_id, table.id, descriptors, catalogue_ready);
  const module_default = useMemo(() => module_default_columns(table, descriptors), [table, descriptors]);
  const [unsaved, set_unsaved] = useState<ModuleColumnsDraft | null>(null);
  /** The firm's layout from which the unsaved changes started. */
  const [begun_with, set_begun_with] = useState<unknown>();
  const working = unsaved ?? stored.config ?? module_default;
  useUnsavedInput(unsaved !== null && sorted_json(unsaved) !== sorted_json(stored.config ?? module_default));
  const begin_again = () => set_begun_with(stored.last_read());
  function change(changes: Partial<ModuleColumnsDraft>) {
    if (unsaved === null) begin_again();
    set_unsaved((current) => ({ ...(current ?? working), ...changes }));
  }

  const write = useMutation({
    mutationFn: ({ action }: { action: 'save' | 'reset'; draft: ModuleColumnsDraft | null }) =>
      action === 'save'
        ? stored.save(working, begun_with)
        : stored.reset(unsaved === null ? stored.last_read() : begun_with),
    // A change made while the request ran is still unsaved.
    onSuccess: (_, { draft }) => {
      begin_again();
      set_unsaved((current) => (current === draft ? null : current));
    },
    onError: (error) => is_changed_refusal(error) && begin_again(),
  });
  const failure_text =
    write.variables?.action === 'save' ? 'settings.module_columns.save_failed' : 'settings.module_columns.reset_failed';

  const { panel } = useColumnsPanelController({
    ...layout_view_config(working),
    descriptors,
    column_catalogue: descriptors,
    onColumnVisibilityChange: (columnVisibility) => change({ columnVisibility }),
    on_column_layout_change: (column_layout) => change({ column_layout }),
    on_relation_mode_change: (relation_mode) => change({ relation_mode }),
    announce: useAnnouncer(),
    read_only: !is_admin,
    read_only_message: t('settings.module_columns.read_only'),
  });

  if (stored.isError || stored.isPending) {
    return (
      <TableFrame table={table}>
        <ReadFailure read={stored} message="settings.module_columns.load_failed" />
        {!stored.isError && <PendingState label={t('settings.module_columns.loading')} />}
      </TableFrame>
    );
  }
  const is_untouched = is_admin && !stored.has_default && unsaved === null;
  return (
    <TableFrame table={table}>
      {stored.repaired && (
        <InlineAlert tone="warning" slot="module-columns-repaired">
          {t('settings.module_columns.removed_columns')}
        </InlineAlert>
      )}
      {write.error && (
        <InlineAlert tone="error" slot="module-columns-error">
          {write.error.message || t(failure_text)}
        </InlineAlert>
      )}
      {is_untouched ? (
        <EmptyState
          title={t('settings.module_columns.module_default')}
          description={t('settings.module_columns.module_default_description')}
          headingLevel="h5"
          density="band"
          cta={
            <Button size="sm" onClick={() => change(module_default)}>
              {t('settings.module_columns.change')}
            </Button>
          }
        />
      ) : (
        <div
          data-slot="module-columns-panel"
          className="max-h-[24rem] overflow-y-auto rounded-sm bg-surface-structure p-1"
        >
          {panel}
        </div>
      )}
      {is_admin && !is_untouched && (
        <div className="flex gap-2">
          <Button
            variant="primary"
            size="sm"
            disabled={write.isPending || unsaved === null}
            onClick={() => write.mutate({ action: 'save', draft: unsaved })}
          >
            {t('settings.module_columns.save')}
          </Button>
          {stored.has_default && (
            <Button
              variant="tertiary"
              size="sm"
              disabled={write.isPending}
              onClick={() => write.mutate({ action: 'reset', draft: unsaved })}
            >
              {t('settings.module_columns.reset')}
            </Button>
          )}
        </div>
      )}
    </TableFrame>
  );
}
