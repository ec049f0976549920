/*
 * Expands a compact list into the dashboard widgets of the documentation module. An entry holds
 * what differs from one widget to the next: its id, view, size and texts. The mapping at the end
 * adds what they share, namely the type, the source table and the dashboard placement. It runs
 * once, at import, and keeps the order of the list.
 */
import type { WidgetDeclaration } from '../../types/module-entry.ts';

/**
 * The short form of a widget, used only here. A property added to it also has to be added to the
 * mapping below, or it is dropped without a type error.
 */
type ViewWidget = {
  id: string;
  /** The slug of a system view of the documents. */
  view: string;
  /**
   * Both members are numbers, so a swapped pair would still compile. `[3, 5]` becomes `span: 3,
   * rows: 5`.
   */
  size: readonly [span: number, rows: number];
  label_key: string;
  title_key: string;
  /**
   * Becomes the single element of `former_ids`. Its middle part is `tile`, `view` or `stat`, so it
   * can't be computed from `id`.
   */
  former_id: string;
  /**
   * When this is left out, the widget gets no `embedded` key at all, rather than one set to
   * `undefined`, because spreading `undefined` adds nothing.
   */
  embedded?: WidgetDeclaration['embedded'];
  empty_state: WidgetDeclaration['empty_state'];
};

/**
 * `failed_documents` and `recent_documents` hold this same object, so a change to a column or a
 * width reaches both.
 */
const TITLE_AND_DATE = {
  columns: [
    { field: 'title', width: 200 },
    { field: 'created_at', width: 130 },
  ],
};

/**
 * `view` is a plain string that the compiler doesn't compare with the declared views, so a
 * misspelled slug goes unnoticed here. Two slugs are close: `echecs` feeds the count of failures,
 * and `echecs-ingestion` the list of failed documents.
 */
const VIEW_WIDGETS: ViewWidget[] = [
  {
    id: 'pending_count',
    view: 'en-attente',
    size: [3, 5],
    label_key: 'documentation.dashboard_catalog.label_pending_count',
    title_key: 'documentation.dashboard_catalog.pending_title',
    former_id: 'documentation:tile:pending',
    empty_state: { title_key: 'documentation.dashboard_catalog.empty_documents' },
  },
  {
    id: 'processed_count',
    view: 'traites',
    size: [3, 5],
    label_key: 'documentation.dashboard_catalog.label_processed_count',
    title_key: 'documentation.dashboard_catalog.processed_title',
    former_id: 'documentation:tile:processed',
    empty_state: { title_key: 'documentation.dashboard_catalog.empty_documents' },
  },
  {
    id: 'failed_count',
    view: 'echecs',
    size: [3, 5],
    label_key: 'documentation.dashboard_catalog.label_failed_count',
    title_key: 'documentation.dashboard_catalog.failed_title',
    former_id: 'documentation:tile:failed',
    empty_state: { title_key: 'documentation.dashboard_catalog.empty_documents' },
  },
  {
    id: 'failed_documents',
    view: 'echecs-ingestion',
    size: [6, 13],
    label_key: 'documentation.dashboard_catalog.label_failed_documents',
    title_key: 'documentation.dashboard_catalog.failed_view_title',
    former_id: 'documentation:view:failed',
    embedded: TITLE_AND_DATE,
    empty_state: {
      title_key: 'documentation.dashboard_catalog.failed_empty',
      description_key: 'documentation.dashboard_catalog.failed_empty_description',
    },
  },
  {
    id: 'recent_documents',
    view: 'derniers-ajouts',
    size: [6, 13],
    label_key: 'documentation.dashboard_catalog.label_recent_documents',
    title_key: 'documentation.dashboard_catalog.recent_title',
    former_id: 'documentation:view:recent',
    embedded: TITLE_AND_DATE,
    empty_state: {
      title_key: 'documentation.dashboard_catalog.empty_documents',
      description_key: 'documentation.dashboard_catalog.recent_empty_description',
    },
  },
  {
    id: 'status_split',
    view: 'repartition-statut',
    size: [3, 9],
    label_key: 'documentation.dashboard_catalog.label_status_split',
    title_key: 'documentation.dashboard_catalog.status_split_title',
    former_id: 'documentation:stat:status',
    empty_state: { title_key: 'documentation.dashboard_catalog.status_split_empty' },
  },
  {
    id: 'category_split',
    view: 'repartition-categorie',
    size: [3, 9],
    label_key: 'documentation.dashboard_catalog.label_category_split',
    title_key: 'documentation.dashboard_catalog.category_split_title',
    former_id: 'documentation:stat:category',
    empty_state: { title_key: 'documentation.dashboard_catalog.category_split_empty' },
  },
];

/** Each shows one system view of the documents on a dashboard. */
export const DOCUMENTATION_WIDGETS: readonly WidgetDeclaration[] = VIEW_WIDGETS.map(
  ({ id, view, size: [span, rows], label_key, title_key, former_id, embedded, empty_state }) => ({
    id,
    type: 'view',
    source: 'documentation.documents',
    emplacements: ['dashboard'],
    view,
    label_key,
    title_key,
    span,
    rows,
    former_ids: [former_id],
    ...(embedded && { embedded }),
    empty_state,
  }),
);
