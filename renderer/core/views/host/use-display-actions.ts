import { useLayoutEffect, useRef } from 'react';
import type { ObjectAction, ObjectMenuHandler, ViewRef } from '#renderer/manifest/runtime/object-actions.ts';
import { useObjectActions } from '#renderer/manifest/runtime/use-object-actions.ts';
import type { Appearance } from '#renderer/shell/state/appearance.ts';
import { useAppearanceOrNull } from '#renderer/shell/state/shell-accessors.ts';
import { same_date_pattern } from '../model/date-patterns.ts';
import type { TableDisplay, ViewSettings } from '../model/types.ts';
import { BLANK_VIEW_REF } from '../saved/saved-views.ts';
import type { TemplateLibraryProps } from './library-props.ts';
import type { ExportFormat } from './view-export.ts';

export type SettingsScope = 'vue' | 'application';

/** The value that each action of the views menu is run with. */
type ActionValues = {
  'view-density': { scope: SettingsScope } & Pick<ViewSettings, 'density'>;
  'view-dates': { scope: SettingsScope } & Partial<Pick<ViewSettings, 'dateFormat' | 'dateDisplay'>>;
  'view-table': { scope: SettingsScope; tableDisplay: TableDisplay | null };
  'view-icons': readonly string[];
  'view-export': ExportFormat;
};

/** Gives the props that bind a menu entry to one of the actions. */
export type BindAction = (id: keyof ActionValues) => { action: ObjectAction | undefined; entity_ref: ViewRef };

/**
 * The display settings and the export, as object actions: each applies at once, is recorded on the server for a saved
 * view, and is undone when that fails.
 */
export function useDisplayActions(props: TemplateLibraryProps, close: () => void) {
  const { view_ref = BLANK_VIEW_REF, settings, tableDisplay = null, columnIcons } = props;
  const { actionsFor, errorToast } = useObjectActions('view-value-error');
  const appearance = useAppearanceOrNull();
  // An undo runs later, so it must use the owner's latest settings and handlers.
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });

  function send_settings(next: ViewSettings) {
    latest.current = { ...latest.current, settings: next };
    latest.current.onSettingsChange?.(next);
  }

  function change_settings(change: Partial<ViewSettings>) {
    if (!settings) return undefined;
    send_settings({ ...settings, ...change });
    return () => {
      const restored = latest.current.settings && undone_settings(latest.current.settings, settings, change);
      if (restored) send_settings(restored);
      return Boolean(restored);
    };
  }

  function change_appearance(change: Partial<Appearance> | null | undefined) {
    if (change) appearance?.setAppearance(change);
  }

  const handlers: { [Id in keyof ActionValues]: (value: ActionValues[Id]) => unknown } = {
    'view-density': ({ scope, density }) =>
      scope === 'vue' ? change_settings({ density }) : change_appearance(density && { density }),
    'view-dates': ({ scope, ...change }) =>
      scope === 'vue'
        ? change_settings(change)
        : change_appearance(change.dateFormat && { dateFormat: change.dateFormat }),
    'view-table': ({ scope, tableDisplay: next }) => {
      if (scope === 'application') return change_appearance(next && { tableDisplay: next });
      props.onTableDisplayChange?.(next);
      return () => latest.current.onTableDisplayChange?.(tableDisplay);
    },
    'view-icons': (keys) => {
      columnIcons?.onChange(keys);
      return () => latest.current.columnIcons?.onChange(columnIcons?.hiddenKeys ?? []);
    },
    'view-export': (format) => {
      props.onExport?.(format);
      close();
    },
  };

  const object_actions = Object.fromEntries(Object.entries(handlers).map(([id, run]) => [id, as_menu_handler(run)]));
  const actions = actionsFor(view_ref, { object_actions });
  const bind: BindAction = (id) => ({ action: actions.find((action) => action.id === id), entity_ref: view_ref });
  return { bind, errorToast };
}

/** Puts back the keys of `change` that nothing has changed since. Returns undefined when there is none. */
export function undone_settings(
  current: ViewSettings,
  before: ViewSettings,
  change: Partial<ViewSettings>,
): ViewSettings | undefined {
  const { dateFormat: set_format } = change;
  const has_same_format =
    set_format && current.dateFormat
      ? same_date_pattern(set_format, current.dateFormat)
      : set_format === current.dateFormat;
  const undo = {
    ...(change.density === current.density && { density: before.density }),
    ...(change.dateDisplay === current.dateDisplay && { dateDisplay: before.dateDisplay }),
    ...(has_same_format && { dateFormat: before.dateFormat }),
  };
  return Object.keys(undo).length > 0 ? { ...current, ...undo } : undefined;
}

/** Object actions carry their value untyped; here it only ever comes from this menu's own entries. */
function as_menu_handler(run: (value: never) => unknown): ObjectMenuHandler {
  return (_view, _answer, value) => run(value as never);
}
