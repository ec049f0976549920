/*
 * Shows the column tools of a table and a library of saved views, with a button that switches the
 * language. The columns example holds the layout, the visibility and the relation mode, and hands
 * them to both a toolbar that edits them and a table that follows them. The library example keeps
 * its own list of views. Labels are translated at render time, so both examples follow a change of
 * language.
 */
import { useMemo, useRef, useState } from 'react';
import { useInView } from '#renderer/core/views/host/use-in-view.ts';
import { ViewLibrary } from '#renderer/core/views/host/view-library.tsx';
import { ViewToolbar } from '#renderer/core/views/host/view-toolbar.tsx';
import type {
  ColumnLayoutItem,
  ColumnVisibility,
  FieldDescriptor,
  RelationMode,
  Row,
} from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import type { SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import { TableView } from '#renderer/core/views/table/table-view.tsx';
import { LOCALE_NAMES, set_locale } from '#renderer/i18n/locale.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { type Translate, useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { do_nothing, fixture_row_id, PAGE_CLASSES } from '../showcase-section.tsx';

/**
 * Identifies the group in the layout whatever its label says, which lets the label be translated
 * or renamed.
 */
const MIXED_GROUP = 'mixte';

/**
 * Carries a text key in place of a name, so that the list can stay in state while its names follow
 * the language.
 */
type ExampleView = Omit<SavedViewDescriptor, 'name'> & { name_key: TextKey };

const EXAMPLE_VIEWS: readonly ExampleView[] = [
  {
    id: 'showcase:table',
    name_key: 'core.columns_menu_grouping.example_view_table',
    source: 'system',
    config: { ...DEFAULT_VIEW_CONFIG, template: 'table' },
    canDelete: false,
    pinned: false,
  },
  {
    id: 'showcase:gallery',
    name_key: 'core.columns_menu_grouping.example_view_gallery',
    source: 'perso',
    config: { ...DEFAULT_VIEW_CONFIG, template: 'gallery' },
    canDelete: true,
    pinned: true,
    savedAt: '2026-07-01T10:00:00Z',
  },
];

/**
 * Builds 13 columns: five named ones and eight extras. Extras 0 to 2 hold lists and extras 3 to 7
 * hold text. The rows fill only the first three extras, so the others have no value to show.
 */
function example_columns(t: Translate): FieldDescriptor[] {
  return [
    { key: 'title', label: t('core.columns_menu_grouping.example_title'), type: 'text' },
    {
      key: 'status',
      label: t('core.columns_menu_grouping.example_status'),
      type: 'text',
      group: t('core.columns_menu_grouping.example_classification'),
    },
    { key: 'date', label: t('core.columns_menu_grouping.example_date'), type: 'date_precision' },
    { key: 'relation_entity', label: t('core.columns_menu_grouping.mode_entity'), type: 'text' },
    { key: 'relation_type', label: t('core.columns_menu_grouping.mode_relation'), type: 'text' },
    ...Array.from(
      { length: 8 },
      (_, index): FieldDescriptor => ({
        key: `extra_${index}`,
        label: t('core.columns_menu_grouping.example_extra', { number: index + 1 }),
        type: index < 3 ? 'text_array' : 'text',
      }),
    ),
  ];
}

/** The first row's date is malformed on purpose. */
function example_rows(t: Translate): Row[] {
  // The same list goes into three columns, which the layout sets to the default, chips and text
  // formats, so that the formats can be compared side by side.
  const list = ['A', 'B'];
  return ['invalid', { date: '2024-03-01', precision: 'jour' }].map((date, index) => ({
    id: `showcase-${index + 1}`,
    title: t('core.columns_menu_grouping.example_title'),
    status: t('core.columns_menu_grouping.example_status_value'),
    date,
    relation_entity: 'A',
    relation_type: 'B',
    extra_0: list,
    extra_1: list,
    extra_2: list,
  }));
}

/** The columns panel, the table that follows it and the library of saved views, in both languages. */
export function ViewLibraryShowcase() {
  // The button carries the name of the language it switches to, not of the current one.
  const other_locale = useLocale() === 'en' ? 'fr' : 'en';
  return (
    <Tooltip.Provider>
      <div className={PAGE_CLASSES}>
        <Button variant="tertiary" size="sm" className="self-start" onClick={() => set_locale(other_locale)}>
          {LOCALE_NAMES[other_locale]}
        </Button>
        <ColumnsExample />
        <LibraryExample />
      </div>
    </Tooltip.Provider>
  );
}

function ColumnsExample() {
  const t = useTranslate();
  const locale = useLocale();
  const group_label = t('core.columns_menu_grouping.example_group');
  // The gallery starts under a dialog, which would close the columns panel: it opens when it comes into view.
  const section = useRef<HTMLElement>(null);
  const is_seen = useInView(section);
  const [relation_mode, set_relation_mode] = useState<RelationMode>('entity_type');
  // Starts empty, and a column with no entry counts as visible: only an explicit false hides it
  // from the table. The title column stays in the table even then.
  const [visibility, set_visibility] = useState<ColumnVisibility>({});
  // The group label last written into the layout. It can differ from the current translation only
  // between a change of language and the update below.
  const [applied_label, set_applied_label] = useState(group_label);
  const [layout, set_layout] = useState<readonly ColumnLayoutItem[]>([
    { column: 'title' },
    { group: MIXED_GROUP, label: group_label, columns: ['status', 'date'] },
    { column: 'relation_entity' },
    { column: 'relation_type' },
    { column: 'extra_0', format: 'default' },
    { column: 'extra_1', format: 'chips' },
    { column: 'extra_2', format: 'text' },
  ]);

  // The group follows the language, unless the user has renamed it.
  if (applied_label !== group_label) {
    // Compares with the previous label, not the new one: a group that still carries it was left
    // alone, while a renamed group no longer matches and keeps the user's text.
    const is_untouched = (item: ColumnLayoutItem) =>
      'group' in item && item.group === MIXED_GROUP && item.label === applied_label;
    // Setting state during render makes React render again at once with the new layout, so the old
    // label is not shown in the new language.
    set_layout(layout.map((item) => (is_untouched(item) ? { ...item, label: group_label } : item)));
    // Ends the update. Without it the condition would hold on every render and React would stop
    // with an error about too many renders.
    set_applied_label(group_label);
  }

  const catalogue = useMemo(() => example_columns(t), [t]);
  const rows = useMemo(() => example_rows(t), [t]);
  // The two relation columns are alternatives. In entity_type mode relation_type is left out, so
  // 12 of the 13 columns remain; in another mode relation_entity is left out. The toolbar still
  // receives the full catalogue.
  const other_mode_key = relation_mode === 'entity_type' ? 'relation_type' : 'relation_entity';
  const descriptors = catalogue.filter(({ key }) => key !== other_mode_key);

  // The toolbar's key joins the language and the in-view flag, so a change in either mounts it
  // afresh with new initial values for the search and the open panel. What the user has set
  // survives because it is held here, not in the toolbar.
  return (
    <section ref={section} aria-label={group_label} className="border border-border-subtle">
      <ViewToolbar
        key={`${locale} ${is_seen}`}
        descriptors={descriptors}
        column_catalogue={catalogue}
        column_layout={layout}
        on_column_layout_change={set_layout}
        relation_mode={relation_mode}
        on_relation_mode_change={set_relation_mode}
        initial_column_search={t('core.columns_menu_grouping.example_extra', { number: '' }).trim()}
        initial_columns_open={is_seen}
        template="table"
        availableTemplates={['table']}
        onTemplateChange={do_nothing}
        globalFilter=""
        onGlobalFilterChange={do_nothing}
        columnVisibility={visibility}
        onColumnVisibilityChange={set_visibility}
      />
      <TableView
        descriptors={descriptors.filter(({ key }) => key === 'title' || visibility[key] !== false)}
        data={rows}
        getRowId={fixture_row_id}
        column_layout={layout}
      />
    </section>
  );
}

function LibraryExample() {
  const t = useTranslate();
  // Pinning and deleting build new arrays, so the example list of the module stays intact and
  // returns on the next mount.
  const [views, set_views] = useState(EXAMPLE_VIEWS);
  return (
    <ViewLibrary
      views={views.map(({ name_key, ...view }) => ({ ...view, name: t(name_key) }))}
      onApply={do_nothing}
      onDelete={(id) => set_views(views.filter((view) => view.id !== id))}
      onTogglePin={(id) => set_views(views.map((view) => (view.id === id ? { ...view, pinned: !view.pinned } : view)))}
    />
  );
}
