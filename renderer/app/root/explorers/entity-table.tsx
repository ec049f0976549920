/*
 * Shows a generated table in a tab and links it with the list of its saved views. The table opens
 * the library in a separate tab, and applying a view there opens the table's tab again, with the
 * view id passed through a handoff instead of a prop. The two components refer to each other only
 * inside event handlers, so neither renders the other endlessly.
 */
import { useCallback } from 'react';
import { set_fullscreen_handoff } from '#renderer/core/views/host/fullscreen-handoff.ts';
import { useSavedViews } from '#renderer/core/views/saved/use-saved-views.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { GeneratedTable } from '#renderer/manifest/declared-modules.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import { module_menu_tab } from '#renderer/shell/state/module-explorers.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { LazyGeneratedTable } from '../lazy-table.tsx';
import { entity_table_entry } from './menu-entries.ts';
import type { GeneratedTableOpening } from './screens.tsx';

const ViewLibrary = lazy_component(
  async () => (await import('#renderer/core/views/host/view-library.tsx')).ViewLibrary,
);

/**
 * Finds the owner by table id and gives an empty string when no manifest table matches.
 */
const module_id_of = ({ id }: GeneratedTable) => MANIFEST_TABLES.find((table) => table.id === id)?.module_id ?? '';

/** A table of a generated module. Its "Vues" menu leads to the list in which saved views are pinned. */
export function EntityTable({ table, vocabularies, view, creating }: GeneratedTableOpening) {
  const t = useTranslate();
  const { openTab } = useShellActions();
  // The tab id contains the table id, so that each table has a library tab of its own.
  const open_library = useCallback(
    () =>
      openTab({
        id: `views:library:${table.id}`,
        moduleId: module_id_of(table),
        title: `${t('documentation.documentation_home.views_tab_title')} · ${localized(table.labels)}`,
        icon: 'save',
        content: <EntityViewsLibrary table={table} vocabularies={vocabularies} />,
      }),
    [openTab, t, table, vocabularies],
  );
  return (
    <LazyGeneratedTable
      table={table}
      vocabulaires_declares={vocabularies}
      initial_view={view}
      initial_creation_open={creating}
      ouvrir_bibliotheque={open_library}
    />
  );
}

type LibraryProps = { table: GeneratedTable; vocabularies: ReadonlySet<string> };

/** The saved views of one table; applying one opens the table on it. */
function EntityViewsLibrary({ table, vocabularies }: LibraryProps) {
  const { openTab } = useShellActions();
  const saved = useSavedViews(table.id);

  function apply(view_id: string) {
    // Must come before openTab: the element built next carries no view, so the table can learn the
    // chosen one only from this handoff.
    set_fullscreen_handoff({ resourceKind: table.id, viewId: view_id });
    const content = <EntityTable table={table} vocabularies={vocabularies} />;
    // Built from the table's menu entry, so the tab takes that entry's identity and not one per
    // view, unlike a pinned favourite.
    openTab(module_menu_tab(entity_table_entry(table, content), module_id_of(table)));
  }

  return (
    <ViewLibrary
      views={saved.savedDescriptors}
      onApply={(_config, view) => apply(view.id)}
      onDelete={saved.deleteView}
      onTogglePin={saved.togglePin}
      isLoading={saved.isLoading}
      isError={saved.isError}
      errorMessage={saved.errorMessage}
      deleteError={saved.deleteError}
      pinError={saved.pinError}
    />
  );
}
