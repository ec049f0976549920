import type { WidgetDeclaration } from '../../types/module-entry.ts';

const CATALOG = 'documentation.dashboard_catalog';

type ViewWidget = {
  id: string;
  /** The slug of a system view of the documents. */
  view: string;
  size: readonly [span: number, rows: number];
  title: string;
  former_id: string;
  embedded?: WidgetDeclaration['embedded'];
  empty: { readonly title: string; readonly description?: string };
};

const TITLE_AND_DATE = {
  columns: [
    { field: 'title', width: 200 },
    { field: 'created_at', width: 130 },
  ],
};

const VIEW_WIDGETS: ViewWidget[] = [
  {
    id: 'pending_count',
    view: 'en-attente',
    size: [3, 5],
    title: 'pending_title',
    former_id: 'documentation:tile:pending',
    empty: { title: 'empty_documents' },
  },
  {
    id: 'processed_count',
    view: 'traites',
    size: [3, 5],
    title: 'processed_title',
    former_id: 'documentation:tile:processed',
    empty: { title: 'empty_documents' },
  },
  {
    id: 'failed_count',
    view: 'echecs',
    size: [3, 5],
    title: 'failed_title',
    former_id: 'documentation:tile:failed',
    empty: { title: 'empty_documents' },
  },
  {
    id: 'failed_documents',
    view: 'echecs-ingestion',
    size: [6, 13],
    title: 'failed_view_title',
    former_id: 'documentation:view:failed',
    embedded: TITLE_AND_DATE,
    empty: { title: 'failed_empty', description: 'failed_empty_description' },
  },
  {
    id: 'recent_documents',
    view: 'derniers-ajouts',
    size: [6, 13],
    title: 'recent_title',
    former_id: 'documentation:view:recent',
    embedded: TITLE_AND_DATE,
    empty: { title: 'empty_documents', description: 'recent_empty_description' },
  },
  {
    id: 'status_split',
    view: 'repartition-statut',
    size: [3, 9],
    title: 'status_split_title',
    former_id: 'documentation:stat:status',
    empty: { title: 'status_split_empty' },
  },
  {
    id: 'category_split',
    view: 'repartition-categorie',
    size: [3, 9],
    title: 'category_split_title',
    former_id: 'documentation:stat:category',
    empty: { title: 'category_split_empty' },
  },
];

/** Each shows one system view of the documents on a dashboard. */
export const DOCUMENTATION_WIDGETS: readonly WidgetDeclaration[] = VIEW_WIDGETS.map(
  ({ id, view, size: [span, rows], title, former_id, embedded, empty }) => ({
    id,
    type: 'view',
    source: 'documentation.documents',
    emplacements: ['dashboard'],
    view,
    label_key: `${CATALOG}.label_${id}`,
    title_key: `${CATALOG}.${title}`,
    span,
    rows,
    former_ids: [former_id],
    ...(embedded && { embedded }),
    empty_state: {
      title_key: `${CATALOG}.${empty.title}`,
      ...(empty.description && { description_key: `${CATALOG}.${empty.description}` }),
    },
  }),
);
