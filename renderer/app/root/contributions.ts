/*
 * Connects the modules' declarations to the components that draw them, by filling the registries
 * of document tabs, record openers and widget contributions. The hand-written modules are
 * registered first and the generated ones afterwards, under the ids still free. The registries
 * keep render functions, so an element is created only when a screen asks for a block by its id.
 * The larger views are loaded lazily at that point.
 */
import { createElement } from 'react';
import { declare_slot_widgets, type WidgetContribution } from '#renderer/core/records/slots/widget-contribution.ts';
import { register_widget_contribution, registered_module_ids } from '#renderer/core/records/slots/widget-registry.ts';
import { register_record_opener } from '#renderer/core/views/cells/record-openers.ts';
import { SETTINGS_RECORD_PANELS } from '#renderer/modules/classification/record-panels.tsx';
import {
  DIRECTORY_TILES,
  directory_tile_signature,
  find_block_table,
  GENERATED_MODULES,
  is_saved_view_block_id,
  recent_table_entries,
  SETTINGS_WIDGETS,
} from '#renderer/modules/dashboard/catalogues.ts';
import { DOCUMENTATION_WIDGETS } from '#renderer/modules/documentation/library/dashboard-contributions.ts';
import { RECORD_PANELS } from '#renderer/modules/documentation/reader/record-panels.tsx';
import { DOCUMENTATION_CONTEXTUAL_ACTIONS } from '#renderer/modules/documentation/search/contextual-actions.tsx';
import { DIRECTORY_RECORD_PANELS } from '#renderer/modules/tables/directory/directory-panels.tsx';
import { register_document_tab } from '#renderer/shell/state/document-tabs.ts';
import { DocumentRecordOpener } from '#renderer/shell/workspace/document-opener.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';

/**
 * The import stands inside the function so that it runs on first use. A static import of the same
 * file from here would pull it into the initial load.
 */
const DocumentView = lazy_component(
  async () => (await import('#renderer/modules/documentation/reader/document-view.tsx')).DocumentView,
);
const DocumentationBlock = lazy_component(
  async () => (await import('#renderer/modules/dashboard/view-blocks.tsx')).DocumentationBlock,
);
const DirectoryTileWidget = lazy_component(
  async () => (await import('#renderer/modules/dashboard/module-blocks.tsx')).DirectoryTileWidget,
);
const GeneratedModuleBlock = lazy_component(
  async () => (await import('#renderer/modules/dashboard/module-blocks.tsx')).GeneratedModuleBlock,
);
const PassageCountWidget = lazy_component(
  async () => (await import('#renderer/modules/dashboard/passage-count.tsx')).PassageCountWidget,
);

/**
 * A base to spread for modules that contribute no dashboard blocks of their own; the properties
 * written after the spread are added to it.
 */
const NO_BLOCKS: WidgetContribution = { entries: [], render: () => null };

/** Makes a reference to a document open that document when it is clicked. */
function register_document_opener(): void {
  register_record_opener('document', DocumentRecordOpener);
}

/**
 * Registers the code behind what the modules declare: dashboard blocks, slot widgets, record panels and contextual
 * actions. Runs once, before the signed-in screens render. Import components with `lazy_component` here, so that a
 * module's code is only fetched when it is shown.
 */
export function register_module_contributions(): void {
  register_document_tab(({ id, title, tabKey }) => createElement(DocumentView, { documentId: id, title, tabKey }));
  register_document_opener();
  register_widget_contribution('documentation', {
    entries: [],
    // No entries are listed, yet ids of saved views still have to be drawn; any other id gives
    // null.
    render: (id) => (is_saved_view_block_id(id) ? createElement(DocumentationBlock, { id }) : null),
    slot_widgets: declare_slot_widgets('documentation', DOCUMENTATION_WIDGETS, (id) =>
      createElement(DocumentationBlock, { id }),
    ),
    record_panels: RECORD_PANELS,
    contextual_actions: DOCUMENTATION_CONTEXTUAL_ACTIONS,
  });
  const tiles = declare_slot_widgets(
    'annuaire',
    DIRECTORY_TILES,
    (id) => createElement(DirectoryTileWidget, { id }),
    directory_tile_signature,
  );
  // The directory's record panels are passed as slot widgets here, whereas the other two modules
  // hand theirs over as `record_panels`.
  register_widget_contribution('annuaire', { ...NO_BLOCKS, slot_widgets: [...tiles, ...DIRECTORY_RECORD_PANELS] });
  register_widget_contribution('settings', {
    ...NO_BLOCKS,
    slot_widgets: declare_slot_widgets('settings', SETTINGS_WIDGETS, () => createElement(PassageCountWidget)),
    record_panels: SETTINGS_RECORD_PANELS,
  });
  // Has to stay after the registrations above, because the ids are read once, just before the
  // loop. A generated module called 'annuaire' is thereby left out and the hand-written one
  // remains.
  for (const module of without_ids(GENERATED_MODULES, registered_module_ids())) {
    register_widget_contribution(module.id, {
      entries: recent_table_entries(module),
      // An id that belongs to none of the module's tables draws nothing.
      render: (id) => find_block_table(module, id) && createElement(GeneratedModuleBlock, { module, id }),
    });
  }
}

/**
 * Keeps the order and returns a new array: modules a, b and c without the ids b and x give a and
 * c. Duplicates within `modules` are not removed.
 */
export function without_ids<Module extends { id: string }>(
  modules: readonly Module[],
  ids: readonly string[],
): Module[] {
  return modules.filter(({ id }) => !ids.includes(id));
}
