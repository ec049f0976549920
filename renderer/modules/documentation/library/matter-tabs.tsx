import { filter_tree_from_flat } from '#renderer/core/views/model/filter-tree.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import type { InitialView } from '#renderer/modules/tables/sql/sql-table-props.ts';
import type { ExplorerMenuItem } from '#renderer/shell/state/types.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { DOSSIER_IDS_FIELD } from '../data/document-fields.ts';
import { MATTERS_RELATION_KEY } from '../data/document-tables.ts';
import type { Matter } from '../data/matters.ts';

export const LazyDocumentsHome = lazy_component(async () => (await import('./documents-home.tsx')).DocumentsHome);

/** Keyed, so that the screen starts again when the view's configuration changes. */
export function documents_on_view(view: InitialView, matter?: Matter) {
  return <LazyDocumentsHome key={JSON.stringify(view.config)} initial_view={view} matter={matter} />;
}

const matter_filter_id = (id: string) => `dossier-${id}`;

function matter_view_config(id: string): ViewConfig {
  const filterTree = filter_tree_from_flat(
    [{ id: matter_filter_id(id), field: DOSSIER_IDS_FIELD.key, operator: 'has_any_of', value: [id] }],
    'and',
  );
  return { ...DEFAULT_VIEW_CONFIG, filterTree };
}

/** The documents of one matter, under a filter that the user cannot remove. */
export function matter_view({ id, label }: Matter): InitialView {
  return {
    id: `dossier:${id}`,
    name: label,
    source: 'system',
    canDelete: false,
    fixed_filter_ids: [matter_filter_id(id)],
    shown_as: [{ id: `matter-${id}`, field: MATTERS_RELATION_KEY, operator: 'has_any_of', value: [label] }],
    constant_columns: [MATTERS_RELATION_KEY],
    empty_key: 'documentation.document_fields.no_document_in_matter',
    config: matter_view_config(id),
  };
}

export function matter_entry(matter: Matter): ExplorerMenuItem {
  return {
    tabId: `documentation:dossier:${matter.id}`,
    label: matter.label,
    icon: Icon.Folder,
    content: documents_on_view(matter_view(matter), matter),
  };
}
