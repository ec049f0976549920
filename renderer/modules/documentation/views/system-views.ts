import { type SavedViewDescriptor, views_by_ids } from '#renderer/core/views/saved/saved-views.ts';
import { system_view_id } from '#renderer/core/views/saved/view-pins.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { declared_system_views } from '#renderer/modules/tables/columns/declared-system-views.ts';
import { DOCUMENTS_SQL_TABLE, DOCUMENTS_TABLE_ID } from '../data/document-tables.ts';
import { DOCUMENTS_TABLE_DEFAULT_VIEW } from './documents-view-config.ts';

export const DEFAULT_PINNED_VIEWS: readonly string[] = DOCUMENTS_SQL_TABLE.default_pinned_views ?? [];

/** The system views under their declared names, which follow the language. */
export const DECLARED_DOCUMENT_VIEWS = declared_system_views(DOCUMENTS_SQL_TABLE, DOCUMENTS_TABLE_DEFAULT_VIEW);

/** By slug: the names in the library of views. The other views keep their declared name. */
const LIBRARY_NAMES: Readonly<Record<string, () => string>> = {
  table: () => 'Documents',
  'kanban-status': () => 'Kanban par statut',
  gallery: () => 'Galerie',
  'calendar-date': () => 'Calendrier par date du document',
  'timeline-created': () => 'Frise par date de création',
  'echecs-ingestion': () => 'Documents à reprendre',
  'derniers-ajouts': () => 'Derniers documents ajoutés',
  'en-attente': () => 'Documents en attente',
  traites: () => 'Documents traités',
  echecs: () => 'À reprendre',
  'repartition-statut': () => 'Répartition par statut',
  'repartition-categorie': () => translate('documentation.documentation_dashboard.category_view'),
};

const view_id = (slug: string) => system_view_id(DOCUMENTS_TABLE_ID, slug);

export const DOCUMENTS_SYSTEM_VIEWS: readonly SavedViewDescriptor[] = DECLARED_DOCUMENT_VIEWS.map((view) => {
  const library_name = Object.entries(LIBRARY_NAMES).find(([slug]) => view_id(slug) === view.id)?.[1];
  return {
    ...view,
    get name() {
      return library_name?.() ?? view.name;
    },
  };
});

/** The view that the table switches to once the documents of a batch exist. */
export const INGESTION_IN_PROGRESS_VIEW =
  DOCUMENTS_SYSTEM_VIEWS.find(({ id }) => id === view_id('ingestion-in-progress')) ?? null;

export function system_view_by_slug(slug: string): SavedViewDescriptor {
  const view = DOCUMENTS_SYSTEM_VIEWS.find(({ id }) => id === view_id(slug));
  if (!view) throw new Error(`Vue système inconnue : ${view_id(slug)}`);
  return view;
}

// A view that is named here or pinned by default, but not declared, stops the load.
for (const slug of Object.keys(LIBRARY_NAMES)) system_view_by_slug(slug);
views_by_ids(DEFAULT_PINNED_VIEWS, DOCUMENTS_SYSTEM_VIEWS);
