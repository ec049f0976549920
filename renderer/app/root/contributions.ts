import { createElement } from 'react';
import type { WidgetContribution } from '#renderer/core/records/slots/widget-contribution.ts';
import { register_widget_contribution, registered_module_ids } from '#renderer/core/records/slots/widget-registry.ts';
import { register_record_opener } from '#renderer/core/views/cells/record-openers.ts';
import { generated_modules } from '#renderer/manifest/declared-modules.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { RECORD_PANELS } from '#renderer/modules/documentation/reader/record-panels.tsx';
import { DOCUMENTATION_CONTEXTUAL_ACTIONS } from '#renderer/modules/documentation/search/contextual-actions.tsx';
import { DIRECTORY_RECORD_PANELS } from '#renderer/modules/tables/directory/directory-panels.tsx';
import { register_document_tab } from '#renderer/shell/state/document-tabs.ts';
import { DocumentRecordOpener } from '#renderer/shell/workspace/document-opener.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';

const DocumentView = lazy_component(
  async () => (await import('#renderer/modules/documentation/reader/document-view.tsx')).DocumentView,
);

const NO_BLOCKS: WidgetContribution = { entries: [], render: () => null };

/**
 * Registers the code behind what the modules declare: dashboard blocks, slot widgets, record panels and contextual
 * actions. Runs once, before the signed-in screens render. Import components with `lazy_component` here, so that a
 * module's code is only fetched when it is shown.
 */
export function register_module_contributions(): void {
  register_document_tab(({ id, title, tabKey }) => createElement(DocumentView, { documentId: id, title, tabKey }));
  register_record_opener('document', DocumentRecordOpener);
  register_widget_contribution('documentation', {
    ...NO_BLOCKS,
    record_panels: RECORD_PANELS,
    contextual_actions: DOCUMENTATION_CONTEXTUAL_ACTIONS,
  });
  register_widget_contribution('annuaire', { ...NO_BLOCKS, slot_widgets: DIRECTORY_RECORD_PANELS });
  register_widget_contribution('settings', { ...NO_BLOCKS });
  for (const module of without_ids(generated_modules(MODULE_MANIFEST), registered_module_ids())) {
    register_widget_contribution(module.id, { ...NO_BLOCKS });
  }
}

export function without_ids<Module extends { id: string }>(
  modules: readonly Module[],
  ids: readonly string[],
): Module[] {
  return modules.filter(({ id }) => !ids.includes(id));
}
