/*
 * Shows the direct parents and children of one category, as editors when the host grants writing
 * and as a locked list otherwise. Categories and links come from two queries, and the ids found in
 * the links are turned into labels for display. An edit travels from the field through the panel's
 * onCommit guard to one shared commit, whose outcome goes to the host's on_result or, without one,
 * to a local toast.
 */
import { useQuery } from '@tanstack/react-query';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import type { CategoryEdge } from '#renderer/core/entities/category-hierarchy.ts';
import { MetaFieldList } from '#renderer/core/records/sheet/field-list.tsx';
import type { RecordPanelHost } from '#renderer/core/records/slots/record-panel-entry.ts';
import { FieldCell } from '#renderer/core/views/cells/field-cell.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useOutcomeToast } from '#renderer/ui/outcome-toast.tsx';
import { categories_query, category_links_query } from './assignments/category-queries.ts';
import { CATEGORY_USAGE_FIELDS } from './assignments/classification-fields.ts';
import { type HierarchySide, hierarchy_link_options, linked_ids, type NamedCategory } from './category-rows.ts';
import { useLinkChange } from './use-link-change.ts';

const SIDES = ['parents', 'children'] as const;
/**
 * The property names double as a filter: the read-only list keeps the usage fields whose key is
 * parents or children.
 */
const SIDE_FIELDS = {
  parents: { key: 'taxonomie_parents', label: 'settings.categories_settings.parent_categories' },
  children: { key: 'taxonomie_children', label: 'settings.categories_settings.child_categories' },
} as const;

type CategoryHierarchyPanelProps = { category_id: string; host?: RecordPanelHost };

/** The parents and children of one category. They are editable only when the host says so. */
export function CategoryHierarchyPanel({ category_id, host }: CategoryHierarchyPanelProps) {
  const t = useTranslate();
  const keys = useQueryKeys();
  const categories = useQuery(categories_query(keys)).data ?? [];
  // While the links load, the empty default looks like a category without links, so the ready flag
  // is what tells the two apart.
  const { data: links = [], isSuccess: ready } = useQuery(category_links_query(keys));
  const { report, toast } = useOutcomeToast();
  const { commit, pending } = useLinkChange(categories, host?.on_result ?? report);

  const category = categories.find(({ id }) => id === category_id);
  if (!category) return null;

  const labels = new Map(categories.map(({ id, label }) => [id, label]));
  // An id without a known category is dropped, as flatMap flattens the empty array to nothing: ids
  // a and x, with only a known as Fret, give just Fret.
  const to_labels = (ids: readonly string[]) => ids.flatMap((id) => labels.get(id) ?? []);
  const lock = host?.edit_permission?.locked_reason ?? t('settings.categories_settings.read_only');

  return (
    <section
      data-slot="taxonomie-hierarchy"
      aria-label={t('settings.categories_settings.hierarchy_of', { category: category.label })}
    >
      {host?.edit_permission?.writable === true ? (
        <div className="flex flex-col gap-3 p-3">
          {SIDES.map((side) => (
            <CategoryLinkEditor
              key={side}
              category={category}
              side={side}
              relations={links}
              categories={categories}
              ready={ready}
              pending={pending}
              toLabels={to_labels}
              onCommit={(before, chosen) => {
                // Repeats the editor's own condition at the moment of the commit, so that an edit
                // made without loaded links or during a write is dropped.
                if (ready && !pending) commit({ category_id, side, before, labels: chosen });
              }}
            />
          ))}
          <p role="note" className="text-small text-text-secondary">
            {t('settings.categories_settings.rename_help')}
          </p>
        </div>
      ) : (
        <MetaFieldList
          descriptors={CATEGORY_USAGE_FIELDS.filter(({ key }) => Object.hasOwn(SIDE_FIELDS, key)).map((field) => ({
            ...field,
            editable: false,
            lockedReason: lock,
          }))}
          row={Object.fromEntries(SIDES.map((side) => [side, to_labels(linked_ids(links, category_id, side))]))}
        />
      )}
      {toast}
    </section>
  );
}

type CategoryLinkEditorProps = {
  category: NamedCategory;
  side: HierarchySide;
  relations: readonly CategoryEdge[];
  categories: readonly NamedCategory[];
  /** The links are loaded. */
  ready: boolean;
  /**
   * One write locks both sides, since the panel passes the same flag to both editors.
   */
  pending: boolean;
  toLabels: (ids: readonly string[]) => string[];
  /**
   * The ids are those the editor was rendered with; the panel hands them on as the state before
   * the change.
   */
  onCommit: (current_ids: readonly string[], labels: unknown) => void;
};

export function CategoryLinkEditor(props: CategoryLinkEditorProps) {
  const { category, side, relations, categories, ready, pending } = props;
  const t = useTranslate();
  const current_ids = linked_ids(relations, category.id, side);
  const editable = ready && !pending;
  // A running write is named first, even if the links are not loaded either.
  const lock = pending ? 'settings.categories_settings.saving' : 'settings.categories_settings.hierarchy_unavailable';
  // The options stay undefined until the links are loaded: computed from an empty list, they would
  // exclude nothing but the category itself and could offer a link that closes a cycle. Options
  // and value are both labels, so that they match.
  const descriptor: FieldDescriptor = {
    key: SIDE_FIELDS[side].key,
    label: t(SIDE_FIELDS[side].label),
    type: 'text_array',
    dynamicOptions: ready ? hierarchy_link_options(relations, categories, category.id, side) : undefined,
    editable,
    lockedReason: editable ? undefined : t(lock),
  };
  return (
    <div data-slot={`category-links-${side}`} className="flex flex-col gap-1">
      <span className="text-meta font-medium text-text-secondary">{descriptor.label}</span>
      <FieldCell
        place="inspector"
        descriptor={descriptor}
        value={props.toLabels(current_ids)}
        onCommit={(labels) => props.onCommit(current_ids, labels)}
      />
    </div>
  );
}
