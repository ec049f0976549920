/*
 * Fixed sample data for charts and data views: computed curves, and literal categories, rows and
 * tree nodes. Nothing is random or read from the clock, so each load gives the same pictures. The
 * pieces are tied together by string keys: segment ids name the entries of each category's values,
 * field keys name the properties of the rows, and the source ids serve both the bars and the enum
 * field. Renaming a key in one place without the others breaks that link. Gaps are written as
 * null, apart from real zeros.
 */
import type {
  BarCategory,
  BarSegment,
  HeatmapRow,
  LinePoint,
  LineSeries,
  TreemapNode,
} from '#renderer/core/views/charts/types.ts';
import type { FieldDescriptor, ViewConfig, ViewTemplate } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';

/** A wave that differs with `series`, with a gap at every seventeenth point. */
export function demo_series_points(series: number, count = 130): LinePoint[] {
  // The index starts at 0, so the first point is already a gap, then J18, J35 and so on. The
  // series number shifts the level, the phase and the height of the wave: series 1 swings around
  // 62 by 22, so its values stay within 40 and 84. Its J2 is 62 + sin(4/9) × 22, about 71.46,
  // rounded to 71.
  return Array.from({ length: count }, (_, index) => ({
    x: `J${index + 1}`,
    y: index % 17 === 0 ? null : Math.round(50 + 12 * series + Math.sin((index + 3 * series) / 9) * (18 + 4 * series)),
  }));
}

const FIRST_SITE = 'cabinet-aubrac.example';
/**
 * Exported because the charts page hides a series by this id. The series below must keep using the
 * same constant for its id.
 */
export const SECOND_SITE = 'avocats-du-port.example';

/**
 * The third series repeats the label of the first, so its id takes a `#n-1` suffix to stay
 * distinct. It is built from series 0, which runs lower, between 32 and 68, and carries the
 * comparison flag.
 */
export const DEMO_SITE_SERIES: readonly LineSeries[] = [
  { id: FIRST_SITE, label: FIRST_SITE, points: demo_series_points(1) },
  { id: SECOND_SITE, label: SECOND_SITE, points: demo_series_points(2) },
  { id: `${FIRST_SITE}#n-1`, label: FIRST_SITE, comparison: true, points: demo_series_points(0) },
];

/**
 * The same wave as the first site's series, cut to its first thirty points, so its gaps fall at J1
 * and J18.
 */
export const TREND_SERIES: LineSeries = { id: FIRST_SITE, label: 'Clics 30 j', points: demo_series_points(1, 30) };

/**
 * These ids are used three times: as keys of the monthly values, as the enum values of the source
 * field, and as the source of each demo row. Change them together.
 */
export const SOURCE_SEGMENTS: readonly BarSegment[] = [
  { id: 'organique', label: 'Organique' },
  { id: 'direct', label: 'Direct' },
  { id: 'referent', label: 'Référent' },
];

/**
 * June has null for direct, which means no value and not zero: its other two segments add up to
 * 212, against 185 for April with all three.
 */
export const MONTH_CATEGORIES: readonly BarCategory[] = [
  { id: 'avr', label: 'Avril', values: { organique: 120, direct: 45, referent: 20 } },
  { id: 'mai', label: 'Mai', values: { organique: 150, direct: 40, referent: 35 } },
  { id: 'juin', label: 'Juin', values: { organique: 170, direct: null, referent: 42 } },
  { id: 'juil', label: 'Juillet', values: { organique: 210, direct: 61, referent: 39 } },
];

/**
 * One table feeds both the daily bars and the heatmap, so the two charts keep the same days in the
 * same order. Monday's 0 documents is a true zero, while Wednesday's fourth hour is a missing
 * value.
 */
const DAYS = [
  { id: 'lun', label: 'Lundi', documents: 0, hours: [9, 21, 44, 63, 38] },
  { id: 'mar', label: 'Mardi', documents: 1, hours: [12, 25, 51, 70, 42] },
  { id: 'mer', label: 'Mercredi', documents: 3, hours: [7, 18, 39, null, 33] },
  { id: 'jeu', label: 'Jeudi', documents: 2, hours: [14, 28, 55, 74, 46] },
];

export const COUNT_SEGMENTS: readonly BarSegment[] = [{ id: 'documents', label: 'Documents' }];
/**
 * The shorthand property makes the key `documents`, which has to equal the id in COUNT_SEGMENTS.
 * Renaming the field in DAYS would cut the bars off from their segment.
 */
export const DAY_CATEGORIES: readonly BarCategory[] = DAYS.map(({ id, label, documents }) => ({
  id,
  label,
  values: { documents },
}));
/**
 * Columns are named from the position in `hours`, starting at 9: index 3 becomes `12h`, so Tuesday
 * shows 70 there and Wednesday null. Each day needs the same number of hours for the columns to
 * line up.
 */
export const HEATMAP_ROWS: readonly HeatmapRow[] = DAYS.map(({ id, label, hours }) => ({
  id,
  label,
  cells: hours.map((value, index) => ({ column: `${9 + index}h`, value })),
}));

/**
 * Only the leaves carry a value; a branch has children instead. Doctrine therefore weighs 34 + 22
 * = 56 through its children, out of 121 for the whole tree.
 */
export const LIBRARY_TREE: TreemapNode = {
  id: 'fonds',
  label: 'Fonds documentaire',
  children: [
    {
      id: 'doctrine',
      label: 'Doctrine',
      children: [
        { id: 'bail', label: 'Bail commercial', value: 34 },
        { id: 'credit', label: 'Droit du crédit', value: 22 },
      ],
    },
    { id: 'jurisprudence', label: 'Jurisprudence', value: 48 },
    { id: 'legislation', label: 'Législation', value: 17 },
  ],
};

/**
 * The counts add up to 44, a total the charts page repeats by hand in the footnote of its stat
 * block.
 */
export const STATUS_BUCKETS = [
  { key: 'Traité', count: 34 },
  { key: 'En cours', count: 8 },
  { key: 'En échec', count: 2 },
];

/**
 * Each key names a property of DEMO_ROWS. The row id has no descriptor, since it identifies the
 * row and is not a field to show.
 */
export const DEMO_DESCRIPTORS: readonly FieldDescriptor[] = [
  { key: 'jour', label: 'Jour', type: 'date' },
  { key: 'page', label: 'Page', type: 'text' },
  { key: 'clics', label: 'Clics', type: 'number' },
  { key: 'impressions', label: 'Impressions', type: 'number' },
  {
    key: 'source',
    label: 'Source',
    type: 'enum',
    enumValues: SOURCE_SEGMENTS.map(({ id, label }) => ({ value: id, label })),
  },
];

/**
 * Ids must stay unique, because the table demo edits and deletes rows by id. Rows 3 and 12 have
 * null clics, both under direct, so the clics that exist add up to 238 for organique, 74 for
 * direct and 108 for referent.
 */
export const DEMO_ROWS = [
  { id: '1', jour: '2026-07-06', page: '/accueil', clics: 42, impressions: 900, source: 'organique' },
  { id: '2', jour: '2026-07-07', page: '/honoraires', clics: 55, impressions: 1100, source: 'organique' },
  { id: '3', jour: '2026-07-08', page: '/equipe', clics: null, impressions: 850, source: 'direct' },
  { id: '4', jour: '2026-07-09', page: '/contact', clics: 61, impressions: 1250, source: 'organique' },
  { id: '5', jour: '2026-07-10', page: '/blog/bail-commercial', clics: 48, impressions: 1000, source: 'referent' },
  { id: '6', jour: '2026-07-13', page: '/blog/droit-du-credit', clics: 30, impressions: 600, source: 'direct' },
  { id: '7', jour: '2026-07-14', page: '/mentions-legales', clics: 22, impressions: 500, source: 'referent' },
  { id: '8', jour: '2026-07-15', page: '/accueil', clics: 51, impressions: 1180, source: 'organique' },
  { id: '9', jour: '2026-07-16', page: '/honoraires', clics: 44, impressions: 970, source: 'direct' },
  { id: '10', jour: '2026-07-17', page: '/blog/rgpd', clics: 38, impressions: 820, source: 'referent' },
  { id: '11', jour: '2026-07-20', page: '/equipe', clics: 29, impressions: 640, source: 'organique' },
  { id: '12', jour: '2026-07-21', page: '/contact', clics: null, impressions: 710, source: 'direct' },
];

/**
 * The defaults are spread first so that the three chart keys below win over them. Those keys must
 * exist in DEMO_DESCRIPTORS.
 */
export const DEMO_VIEW_CONFIG: ViewConfig = {
  ...DEFAULT_VIEW_CONFIG,
  chartXKey: 'jour',
  chartCategoryKey: 'source',
  chartMeasureKeys: ['clics', 'impressions'],
};

/**
 * A filter for the charts page, which keeps the templates found in this list. Its order has no
 * effect on the order in which they are offered.
 */
export const DEMO_TEMPLATES: readonly ViewTemplate[] = ['table', 'line', 'bars'];
