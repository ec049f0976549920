import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { strip_unmaskable_visibility } from '../model/field-descriptor.ts';
import { with_shown_keys } from '../model/templates-and-pivots.ts';
import type { FieldDescriptor, ViewConfig } from '../model/types.ts';
import { clone_view_config } from '../model/view-config.ts';
import { type Criteria, followed_criteria } from '../saved/followed-criteria.ts';
import { is_changed_refusal } from '../saved/saved-view-calls.ts';
import { find_view, type SavedViewDescriptor, view_configs_differ, view_ref_of } from '../saved/saved-views.ts';
import { useSavedViews } from '../saved/use-saved-views.ts';
import {
  begun_id,
  read_view_state,
  remove_view_state,
  useViewStateIdentity,
  type ViewStateIdentity,
  write_view_state,
} from '../saved/view-state.ts';
import type { TemplateLibraryProps, ViewDisplayProps } from './library-props.ts';
import { TemplateLibrary } from './template-library.tsx';

export type SavedViewsMenuProps = ViewDisplayProps &
  Pick<TemplateLibraryProps, 'activeViewId' | 'note' | 'onOpenLibrary'> & {
    /** Without it the menu offers only the export and the display settings. */
    resourceKind?: string;
    /** Required with `resourceKind`. */
    descriptors?: readonly FieldDescriptor[];
    /**
     * Whose working state is cleared when the saved definition must win again; the signed-in user by default. Null where
     * none is kept: that of the table's own screen stays.
     */
    session_identity?: ViewStateIdentity | null;
    state: ViewConfig;
    onApply: (config: ViewConfig, view?: SavedViewDescriptor) => void;
    /** Called when what the active view looks for has another name by now. */
    onFollow?: (criteria: Criteria) => void;
    systemViews?: readonly SavedViewDescriptor[];
    /** Applied to the active view's configuration before it is compared with the state. */
    adapter_config?: (config: ViewConfig) => ViewConfig;
    /** Turns the state into what a new view holds; by default they are the same. */
    saved_as?: (config: ViewConfig) => ViewConfig;
  };

export function SavedViewsMenu({ resourceKind, descriptors, ...props }: SavedViewsMenuProps) {
  if (!resourceKind) {
    const { settings, onSettingsChange, tableDisplay, onTableDisplayChange, columnIcons, onOpenAppearance, onExport } =
      props;
    const display = { settings, onSettingsChange, tableDisplay, onTableDisplayChange, columnIcons };
    return <TemplateLibrary {...display} onOpenAppearance={onOpenAppearance} onExport={onExport} />;
  }
  if (!descriptors) throw new Error('SavedViewsMenu : descriptors requis avec resourceKind');
  return <ResourceSavedViewsMenu {...props} resourceKind={resourceKind} descriptors={descriptors} />;
}

type ResourceMenuProps = SavedViewsMenuProps & Required<Pick<SavedViewsMenuProps, 'resourceKind' | 'descriptors'>>;

function ResourceSavedViewsMenu(props: ResourceMenuProps) {
  const {
    resourceKind,
    descriptors,
    session_identity,
    state,
    onApply,
    onFollow,
    systemViews,
    adapter_config,
    saved_as,
    ...passed
  } = props;
  const saved = useSavedViews(resourceKind);
  const own_identity = useViewStateIdentity();
  const [last_applied_id, set_last_applied_id] = useState<string | null>(null);
  const [saved_over_id, set_saved_over_id] = useState<string | null>(null);

  const views = useMemo(
    () => [...(systemViews ?? []), ...saved.savedDescriptors],
    [systemViews, saved.savedDescriptors],
  );
  const active = find_view(views, props.activeViewId ?? last_applied_id);
  // A saved chart names its fields: a dashboard, which knows less about them, would choose others.
  const current = useMemo(
    () => ({
      ...with_shown_keys(clone_view_config(state), descriptors),
      columnVisibility: strip_unmaskable_visibility(descriptors, state.columnVisibility),
    }),
    [state, descriptors],
  );
  const is_dirty = useMemo(() => {
    if (!active) return false;
    const defined = adapter_config?.(active.config) ?? active.config;
    return view_configs_differ(current, with_shown_keys(defined, descriptors));
  }, [current, active, adapter_config, descriptors]);
  const identity = session_identity === undefined ? own_identity : session_identity;
  /** The active view as it was when its working state began, which may have been at an earlier visit. */
  const [begun, set_begun] = useState<Pick<SavedViewDescriptor, 'id' | 'config'>>();
  if (begun?.id !== active?.id) {
    const read = (id: string) => read_view_state(resourceKind, id, identity);
    const kept = active && read(active.id) && read(begun_id(active.id));
    set_begun(active && { id: active.id, config: kept || active.config });
  }
  const is_saved_view = active !== undefined && active.source !== 'system';
  useEffect(() => {
    if (begun && is_saved_view) write_view_state(resourceKind, begun_id(begun.id), begun.config, identity);
  }, [begun, is_saved_view, resourceKind, identity]);
  useEffect(() => {
    if (!active || begun?.id !== active.id) return;
    const followed = followed_criteria(current, begun.config, active.config);
    if (!followed) return;
    onFollow?.(followed.shown);
    set_begun({ id: active.id, config: { ...begun.config, ...followed.begun } });
  }, [active, begun, current, onFollow]);
  function begin_again(id = active?.id) {
    if (id) remove_view_state(resourceKind, begun_id(id), identity);
    set_begun(undefined);
  }

  const latest = useRef(current);
  useLayoutEffect(() => {
    latest.current = current;
  });

  const forget_state = (id: string) => remove_view_state(resourceKind, id, identity);

  // The working state is the only copy of the changes until the server has them, and of any made in the meantime.
  const save_changes = async ({ id, config }: SavedViewDescriptor) => {
    set_saved_over_id(id);
    await saved.updateViewConfig(id, current, begun?.config ?? config).catch((error: unknown) => {
      if (is_changed_refusal(error)) begin_again();
      throw error;
    });
    begin_again();
    if (!view_configs_differ(latest.current, current)) forget_state(id);
  };

  return (
    <TemplateLibrary
      {...passed}
      view_ref={active && view_ref_of(active, resourceKind)}
      views={views}
      activeViewId={active?.id}
      isDirty={is_dirty}
      canCreateTenant={saved.canCreateTenant}
      isLoading={saved.isLoading}
      isError={saved.isError}
      errorMessage={saved.errorMessage}
      onApply={(view) => {
        onApply(view.config, view);
        begin_again(view.id);
        set_last_applied_id(view.id);
      }}
      onSaveCurrent={(scope, name, marks) => saved.saveView(scope, name, saved_as?.(current) ?? current, marks)}
      saveError={saved.saveError}
      onRenameView={saved.renameView}
      renameError={saved.renameError}
      // A failure is shown through `updateError`.
      onSaveChanges={active && active.source !== 'system' ? () => void save_changes(active).catch(() => {}) : undefined}
      onRevertChanges={
        active &&
        (() => {
          forget_state(active.id);
          onApply(active.config, active);
          begin_again();
        })
      }
      // The failure concerns one view's unsaved changes: it is not shown under another view, nor once they are gone.
      updateError={is_dirty && active?.id === saved_over_id ? saved.updateError : undefined}
      onDeleteView={(id) =>
        saved.deleteView(id, () => {
          set_last_applied_id((last) => (last === id ? null : last));
          forget_state(id);
          const home = systemViews?.[0];
          if (home && id === active?.id) onApply(home.config, home);
        })
      }
      deleteError={saved.deleteError}
    />
  );
}
