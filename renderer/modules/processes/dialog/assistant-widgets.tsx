/*
 * Stacks the processes that an import will run above its files, with one active row shared by the
 * two tables. The caller holds that row as a widget name and an id; it comes in as active, is
 * resolved against the current rows at each render, and changes through onActivate. Edits in the
 * file table and in its side panel meet in one commit function, which also remembers the fields
 * typed by hand.
 */
import { useMemo, useState } from 'react';
import { LocalFilePreview } from '#renderer/core/files/local-file-preview.tsx';
import { preview_kind } from '#renderer/core/files/local-file-slices.ts';
import { PROCESS_FIELD_DESCRIPTORS, process_row_id } from '#renderer/core/processes/process-fields.ts';
import { is_filled_text } from '#renderer/core/processes/writer-adapters.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { ProcessRecordPanel, process_catalog_config, process_catalog_rows } from '../catalogue/process-catalogue.tsx';
import { AssistantRowPanel } from './assistant-row-panel.tsx';
import {
  assistant_columns,
  assistant_rows,
  commit_decision,
  DECISION_KEY,
  default_active_row,
  row_key,
} from './assistant-rows.ts';
import { is_row_locked, type RowsForm, type VisibleRow } from './form-rows.ts';
import { apply_menu_items } from './rows-table.tsx';
import { type CollapseProps, WidgetStack } from './widget-stack.tsx';

/** Null when the user has left the rows; undefined until they choose, and then the default row is active. */
export type ActiveRow = { widget: 'traitements' | 'fichiers'; id: string } | null | undefined;

type AssistantWidgetsProps = { form: RowsForm; active: ActiveRow; onActivate: (active: ActiveRow) => void };

/** The processes that an import will run, above its files. The inspector shows the one active row of the two. */
export function AssistantWidgets({ form, active, onActivate: set_active }: AssistantWidgetsProps) {
  const t = useTranslate();
  const { isActive } = useModules();
  // The rows are rebuilt only when the translator or the module test changes, not at each edit of
  // a file.
  const processes = useMemo(() => process_catalog_rows(t, isActive), [t, isActive]);
  const { process_labels, processus_table } = form.creation ?? {};
  const first = process_labels?.title ?? t('core.processes.title');
  const second = process_labels?.files ?? t('core.processes.files');

  const rows = assistant_rows(form);
  const process = active?.widget === 'traitements' ? processes.find(({ id }) => id === active.id) : undefined;
  const chosen = rows.find(({ row_index }) => active?.widget === 'fichiers' && row_key(form, row_index) === active.id);
  // Null keeps every file inactive, and an active process excludes a file. In the other cases,
  // including an id that no longer matches a row, the default row takes over.
  const file = active === null || process ? undefined : (chosen ?? default_active_row(form, rows));

  // A function and not an element, because the collapse properties have to be passed down into the
  // widget.
  const processes_widget = (collapse: CollapseProps) => (
    <ViewWidget
      {...collapse}
      title={first}
      largeurs_adaptatives
      config={process_catalog_config(processus_table)}
      persistSession={false}
      descriptors={PROCESS_FIELD_DESCRIPTORS}
      data={processes}
      getRowId={process_row_id}
      bodyHeight="fill"
      activeRowId={process?.id ?? null}
      onActiveRowChange={(row) => set_active(row && { widget: 'traitements', id: row.id })}
      rowPanelTitle={process?.libelle}
      rowPanel={
        process && (
          <ProcessRecordPanel
            row={process}
            orchestrateur={process.nature === 'orchestrateur'}
            reuse_note={process_labels?.reuse_note}
          />
        )
      }
    />
  );
  // Leaving a row passes null on as it is. Undefined would mean that nothing was chosen yet and
  // would bring the default row back.
  const files_widget = (
    <FilesWidget
      form={form}
      title={second}
      rows={rows}
      active={file}
      onActivate={(row) => set_active(row && { widget: 'fichiers', id: row_key(form, row.row_index) })}
    />
  );

  // The default sizes, 40 and 60, share the whole height, and only the upper panel can be
  // collapsed.
  return (
    <WidgetStack
      className="min-h-64 flex-1"
      handleLabel={t('core.processes.resize_both', { first, second })}
      panels={[
        { key: 'traitements', defaultSize: 40, minSize: 15, collapsible: true, children: processes_widget },
        { key: 'fichiers', defaultSize: 60, minSize: 25, slot: `${form.slot}-table`, children: files_widget },
      ]}
    />
  );
}

type FilesWidgetProps = {
  form: RowsForm;
  title: string;
  rows: VisibleRow[];
  active: VisibleRow | undefined;
  onActivate: (row: VisibleRow | null) => void;
};

function FilesWidget({ form, title, rows, active, onActivate }: FilesWidgetProps) {
  const { rows_input, creation } = form;
  // Maps each row key to the fields typed in that row. It is held here and not in the side panel
  // so that the marks remain when another row is opened.
  const [typed, set_typed] = useState<Readonly<Record<string, readonly string[]>>>({});

  function commit(index: number, key: string, value: unknown) {
    // The table cells and the side panel both end here, so this one test keeps a locked row from
    // being changed or marked by either.
    if (is_row_locked(form, index)) return;
    const row = row_key(form, index);
    // A row without marks starts from an empty set, and a repeated key is stored once: after
    // title, title and tags the list is title, tags. Working from the previous marks keeps commits
    // that arrive close together.
    set_typed((marks) => ({ ...marks, [row]: [...new Set(marks[row]).add(key)] }));
    rows_input.onCommit(index, key, value);
  }

  const file = active && rows_input.files?.[active.row_index];
  // The preview of such a file comes once it was added, which a refused one never is.
  const is_refused = active && rows_input.decisions?.[active.row_index]?.state === 'refused';
  // A refused file keeps its preview only if its kind can be previewed locally. Other files always
  // get the preview area, even when nothing can be shown yet.
  const has_preview = !is_refused || preview_kind(file) !== 'unavailable';
  // The form names the field that titles the preview. If that field holds no filled text, the
  // source label is used.
  const typed_title = active?.[creation?.preview_title_field ?? ''];
  // Changes in the decision column go to commit_decision, so they are neither marked as typed nor
  // sent to onCommit as field values. A row without a source label is named by its position
  // counted from one, so index 0 reads as 1.
  return (
    <ViewWidget<VisibleRow>
      title={title}
      config={DEFAULT_VIEW_CONFIG}
      persistSession={false}
      descriptors={assistant_columns(form)}
      data={rows}
      getRowId={({ row_index }) => row_key(form, row_index)}
      rowIdentityLabel={({ row_index, source_label }) => source_label || String(row_index + 1)}
      relation_inputs={rows_input.relations}
      bodyHeight="fill"
      activeRowId={active ? row_key(form, active.row_index) : null}
      onActiveRowChange={onActivate}
      onSelectionChange={rows_input.table?.onSelectionChange}
      selectionActions={rows_input.table?.selection_actions}
      columnMenuExtras={(key, shown) => apply_menu_items(form, key, shown)}
      onCommitCell={({ row_index }, key, value) =>
        key === DECISION_KEY ? commit_decision(form, row_index, value) : commit(row_index, key, value)
      }
      rowPanelTitle={active?.source_label}
      rowPanel={
        active && (
          <AssistantRowPanel
            form={form}
            index={active.row_index}
            typedKeys={typed[row_key(form, active.row_index)] ?? []}
            onCommit={(key, value) => commit(active.row_index, key, value)}
          />
        )
      }
      rowPanelPreview={
        file &&
        has_preview && (
          <LocalFilePreview file={file} title={is_filled_text(typed_title) ? typed_title : active.source_label} />
        )
      }
      rowPanelGraph={active && rows_input.graphs?.[active.row_index]}
    />
  );
}
