import { useMemo } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { EditableTitle } from '#renderer/ui/editable-title.tsx';
import { column_menu_entries } from '../model/family-columns.ts';
import { SavedViewsMenu } from './saved-views-menu.tsx';
import { useViewExport } from './use-view-export.ts';
import { ViewToolbar } from './view-toolbar.tsx';
import { value_options_over, type WidgetDerived } from './widget-derived.ts';
import type { ViewWidgetProps } from './widget-props.ts';
import type { WidgetState } from './widget-state.ts';

const UNTITLED_EXPORT = 'Vue';
const DECLARED_VALUE_OPTIONS = value_options_over([]);

type WidgetToolbarProps = {
  widget: ViewWidgetProps;
  state: WidgetState;
  derived: WidgetDerived;
  serverMode: boolean;
  /** Given where no frame shows the title. */
  viewName?: string;
};

/** Connects the toolbar and the views menu to a widget's state. */
export function WidgetToolbar({ widget, state, derived, serverMode, viewName }: WidgetToolbarProps) {
  const { serverFilter } = widget;
  const t = useTranslate();
  const reason = t('core.view_widget.rename_from_views_menu');
  const common = {
    ...derived.candidates,
    ...derived.shown,
    ...state.handlers.toolbar,
    descriptors: widget.descriptors,
    typeDeTable: widget.typeDeTable,
    globalFilter: state.config.globalFilter,
    viewName: viewName && <EditableTitle value={viewName} readOnly readOnlyReason={reason} truncate />,
  };

  if (serverMode && serverFilter) {
    return (
      <ViewToolbar
        {...common}
        filterOnly
        filterCandidates={serverFilter.fields}
        filterTree={serverFilter.tree}
        onFilterTreeChange={serverFilter.onTreeChange}
        filterValueOptions={DECLARED_VALUE_OPTIONS}
      />
    );
  }
  const menu = <WidgetViewsMenu widget={widget} state={state} derived={derived} />;
  return <ViewToolbar {...common} directActions={menu} primaryAction={widget.primaryAction} />;
}

function WidgetViewsMenu({ widget, state, derived }: Pick<WidgetToolbarProps, 'widget' | 'state' | 'derived'>) {
  const { data, descriptors, evaluateFilters, typeDeTable, exportable = true, persistSession = true } = widget;
  const { config } = state;
  const { columnVisibility, columnOrder, unmergedFieldKeys, hiddenIconFieldKeys } = config;
  const { onSettingsChange, onTableDisplayChange, onHiddenIconsChange } = state.handlers.menu;
  const title = typeof widget.title === 'string' && widget.title.trim() !== '' ? widget.title : UNTITLED_EXPORT;
  const { readAllRows } = widget;
  const export_view = useViewExport({ data, descriptors, state: config, title, evaluateFilters, readAllRows });
  const columns = useMemo(
    () => column_menu_entries({ descriptors, columnVisibility, columnOrder, typeDeTable, unmergedFieldKeys }),
    [descriptors, columnVisibility, columnOrder, typeDeTable, unmergedFieldKeys],
  );
  const is_table = config.template === 'table';
  return (
    <SavedViewsMenu
      resourceKind={widget.resourceKind}
      session_identity={persistSession === true ? state.identity : null}
      descriptors={descriptors}
      state={config}
      onApply={state.apply}
      onFollow={state.handlers.merge}
      systemViews={widget.systemViews}
      activeViewId={state.view_id}
      onExport={exportable && !widget.isLoading && !widget.isError ? export_view : undefined}
      settings={derived.settings}
      onSettingsChange={onSettingsChange}
      tableDisplay={config.tableDisplay}
      onTableDisplayChange={is_table ? onTableDisplayChange : undefined}
      columnIcons={is_table ? { columns, hiddenKeys: hiddenIconFieldKeys, onChange: onHiddenIconsChange } : undefined}
    />
  );
}
