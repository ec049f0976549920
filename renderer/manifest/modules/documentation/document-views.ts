/*
 * Declares the system views of documents as plain data: a slug, a label, and where needed a
 * template, filters and sorts. Fields used for pivots, charts, filters and sorts are keys of
 * `DOCUMENT_FIELDS`. The status filters split the work between tiles, and the ingestion view takes
 * the statuses of the pending and failed tiles together, which leaves out `processed`.
 */
import type { SystemViewDeclaration, SystemViewFilter } from '../../types/table.ts';

const NEWEST_FIRST = [{ field: 'created_at', desc: true }];

/**
 * Gathers the statuses into one filter: `status_among('tile-pending', 'pending', 'processing')`
 * gives an array holding a single filter whose value is `['pending', 'processing']`. The operator
 * `is` takes one string instead, as in the `traites` view.
 */
const status_among = (id: string, ...value: string[]): SystemViewFilter[] => [
  { id, field: 'status', operator: 'is_any_of', value },
];

/**
 * The `ingestion-in-progress` view doesn't use this helper, because it shares its message key with
 * the layout variant in another namespace.
 */
const label = (name: string) => `documentation.system_views.${name}`;

/** The views that every firm has on its documents; dashboards show seven of them. */
export const DOCUMENT_VIEWS: readonly SystemViewDeclaration[] = [
  { slug: 'table', label_key: label('table'), columns: 'default_view' },
  { slug: 'kanban-status', label_key: label('kanban_status'), template: 'kanban', pivot_field: 'status' },
  { slug: 'gallery', label_key: label('gallery'), template: 'gallery' },
  {
    slug: 'calendar-date',
    label_key: label('calendar_date'),
    template: 'calendar',
    pivot_field: 'document_date',
    calendar_grain: 'month',
  },
  { slug: 'timeline-created', label_key: label('timeline_created'), template: 'timeline', pivot_field: 'created_at' },
  {
    slug: 'echecs-ingestion',
    label_key: label('failed_ingestion'),
    filters: status_among('dash-failed', 'failed', 'degraded'),
    sorts: NEWEST_FIRST,
  },
  { slug: 'derniers-ajouts', label_key: label('latest_added'), sorts: NEWEST_FIRST },
  {
    slug: 'en-attente',
    label_key: label('pending'),
    template: 'stat',
    filters: status_among('tile-pending', 'pending', 'processing'),
  },
  {
    slug: 'traites',
    label_key: label('processed'),
    template: 'stat',
    filters: [{ id: 'tile-processed', field: 'status', operator: 'is', value: 'processed' }],
  },
  {
    slug: 'echecs',
    label_key: label('to_review'),
    template: 'stat',
    filters: status_among('tile-failed', 'failed', 'degraded'),
  },
  {
    slug: 'repartition-statut',
    label_key: label('split_status'),
    template: 'bars',
    chart_category_field: 'status',
  },
  {
    slug: 'repartition-categorie',
    label_key: label('split_category'),
    template: 'bars',
    chart_category_field: 'categories_primary',
  },
  {
    slug: 'ingestion-in-progress',
    label_key: 'documentation.document_fields.variant_ingestion_in_progress',
    columns: { variant: 'ingestion_in_progress' },
    empty_key: 'documentation.document_fields.no_ingestion_in_progress',
    filters: status_among('ingestion-in-progress-status', 'pending', 'processing', 'failed', 'degraded'),
    sorts: NEWEST_FIRST,
  },
];
