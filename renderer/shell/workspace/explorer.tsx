/*
 * Renders the side navigation of the module found from the route's path: a header band, then lists
 * for the pinned views, the menu and the tree, as far as the module has them. Their content comes
 * from a map keyed by module id, and choosing an entry turns it into a workspace tab. The route
 * and the active tab can belong to different modules, and the header then offers a way back to the
 * tab's module.
 */
import { useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { MODULE_ENTRIES, type ModuleEntry, module_by_path } from '#renderer/manifest/runtime/module-entries.ts';
import { module_has_settings_page } from '#renderer/manifest/settings-lookups.ts';
import { frame_band_classes } from '#renderer/manifest/types/frame-band.ts';
import { module_menu_tab, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { active_tab } from '#renderer/shell/state/pane-tab-reducer.ts';
import { useShellActions, useWorkspaceTabs } from '#renderer/shell/state/shell-accessors.ts';
import { unique_tab_entry_id } from '#renderer/shell/state/tab-ids.ts';
import type { ExplorerMenuItem, ModuleExplorer } from '#renderer/shell/state/types.ts';
import { Button, type ButtonProps, icon_button_classes } from '#renderer/ui/button.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { ExplorerInlineCreate } from './explorer-inline-create.tsx';
import { ExplorerList } from './explorer-sections.tsx';

/**
 * Stands in for a module that has no entry in the map; its empty menu leads to the `no_item`
 * message.
 */
const NO_EXPLORER: ModuleExplorer = { menu: [] };

/** The left panel: the navigation of the module that the current route belongs to. */
export function Explorer() {
  const t = useTranslate();
  // Undefined when the path belongs to no module; the header then falls back to the general label
  // and the body asks the user to choose a module.
  const module = module_by_path(useLocation().pathname);
  const explorers = useModuleExplorers();
  return (
    <aside
      data-slot="explorer"
      aria-label={t('core.explorer.label')}
      className="flex h-full flex-col bg-surface-sidebar"
    >
      <ExplorerHeader module={module} />
      <div data-slot="explorer-tree" className="flex min-h-0 flex-1 flex-col gap-2 overflow-y-auto p-2">
        {module ? (
          <ExplorerSections moduleId={module.id} explorer={explorers.get(module.id) ?? NO_EXPLORER} />
        ) : (
          <EmptyState
            className="px-2"
            title={t('core.explorer.no_open_module')}
            description={t('core.explorer.choose_module')}
          />
        )}
      </div>
    </aside>
  );
}

function ExplorerHeader({ module }: { module: ModuleEntry | undefined }) {
  const t = useTranslate();
  const navigate = useNavigate();
  const { openSettings } = useShellActions();
  const tab_module_id = active_tab(useWorkspaceTabs())?.moduleId;
  // With the route in module `a` and the active tab in module `b`, this is `b` and the return
  // button appears. It is undefined when both are the same or when the tab has no known module.
  // With no module in the route, any known module of the tab counts as another one.
  const other_module = MODULE_ENTRIES.find(({ id }) => id === tab_module_id && id !== module?.id);
  return (
    <div data-band="frame" className={merge_classes(frame_band_classes({ tone: 'sidebar' }), 'gap-0 ps-3 pe-1')}>
      <h2 className="min-w-0 flex-1 truncate font-semibold">{module?.label ?? t('core.explorer.label')}</h2>
      {module?.group === 'primary' && module_has_settings_page(module.id) && (
        <LabelledButton
          data-slot="module-settings-open"
          label={t('settings.module_page.open', { module: module.label })}
          onClick={() => openSettings(`module:${module.id}`)}
        >
          <Icon.Sliders />
        </LabelledButton>
      )}
      {other_module && (
        <LabelledButton
          data-slot="explorer-reveal-active"
          label={t('core.explorer.return_to_tab_menu', { label: other_module.label })}
          onClick={() => navigate(other_module.path)}
        >
          <Icon.Origin />
        </LabelledButton>
      )}
    </div>
  );
}

function ExplorerSections({ moduleId, explorer }: { moduleId: string; explorer: ModuleExplorer }) {
  const t = useTranslate();
  const { activeTabId, openTab, openTabInPlace } = useWorkspaceTabs();
  // The component keeps its state when the route moves to another module, so the flag can outlive
  // `favoritesCreate`. The uses below therefore test both.
  const [is_creating, set_creating] = useState(false);
  const { menu, favorites = [], favoritesCreate, tree } = explorer;
  // The section is shown without any favorite if one can be created, because its header holds the
  // add button.
  const has_favorites = favorites.length > 0 || favoritesCreate !== undefined;

  // A tree counts even when it has no entries, since its section shows an empty label of its own.
  if (!has_favorites && menu.length === 0 && !tree) {
    return (
      <EmptyState
        className="px-2"
        title={t('core.explorer.no_item')}
        description={t('core.explorer.module_navigation_soon')}
      />
    );
  }

  const list_props = {
    activeTabId,
    // Opening in place uses the tab just as `module_menu_tab` makes it. A new tab gets a unique id
    // instead, so that one entry can be open several times, while its `key` still carries the
    // entry's `tabId`.
    onOpen: (entry: ExplorerMenuItem) => openTabInPlace(module_menu_tab(entry, moduleId)),
    onOpenNewTab: (entry: ExplorerMenuItem) =>
      openTab({ ...module_menu_tab(entry, moduleId), id: unique_tab_entry_id(entry), key: entry.tabId }),
  };
  // Names both the add button and the field that it opens.
  const create_label = favoritesCreate?.createLabel ?? t('core.explorer.create');
  return (
    <>
      {has_favorites && (
        <ExplorerList
          {...list_props}
          label={t('core.explorer.pinned_views')}
          entries={favorites}
          forceOpen={is_creating && favoritesCreate !== undefined}
          headerAction={
            favoritesCreate && (
              <AddButton label={create_label} aria-expanded={is_creating} onClick={() => set_creating(!is_creating)} />
            )
          }
        >
          {favoritesCreate && is_creating && (
            <ExplorerInlineCreate
              label={create_label}
              onCreate={favoritesCreate.onCreate}
              onClose={() => set_creating(false)}
            />
          )}
        </ExplorerList>
      )}
      {menu.length > 0 && <ExplorerList {...list_props} label={t('core.explorer.navigation')} entries={menu} />}
      {tree && (
        <ExplorerList
          {...list_props}
          label={tree.title}
          entries={tree.entries}
          headerAction={
            tree.onOpenCreate && (
              <AddButton label={tree.createLabel ?? t('core.explorer.create')} onClick={() => tree.onOpenCreate?.()} />
            )
          }
        >
          {tree.entries.length === 0 && (
            <p data-slot="explorer-tree-empty" className="px-2 py-1 text-small text-text-secondary">
              {tree.emptyLabel ?? t('core.explorer.no_item_period')}
            </p>
          )}
        </ExplorerList>
      )}
    </>
  );
}

type LabelledButtonProps = ButtonProps & { label: string };

/**
 * An icon has no text, so the label serves as accessible name and as tooltip. The other props are
 * spread last, so a caller can replace the variant or the tooltip.
 */
function LabelledButton({ label, ...props }: LabelledButtonProps) {
  return <Button variant="icon" aria-label={label} tooltip={label} {...props} />;
}

/**
 * The caller's props replace the defaults and are not merged with them: a `className` passed here
 * would drop the row sizing. The plus icon stays, since children written in the element win over
 * spread ones.
 */
function AddButton(props: LabelledButtonProps) {
  return (
    <LabelledButton
      data-slot="explorer-tree-add"
      className={icon_button_classes({ row: true, row_hit: true })}
      {...props}
    >
      <Icon.Plus />
    </LabelledButton>
  );
}
