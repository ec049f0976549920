import { declared_enum_options, projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { merge_column_presentations } from '#renderer/manifest/runtime/declared-projections.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';

type Presentation = Partial<FieldDescriptor>;

const COUNT: Presentation = { icon: Icon.FileText, editable: false, group: 'counts', metaCategory: 'classification' };
const DATE: Presentation = { editable: false, group: 'dates', metaCategory: 'admin' };
const HIERARCHY: Presentation = { group: 'hierarchy', metaCategory: 'classification' };

/** The reason is a getter, so that it follows the language. */
function locked(reason: TextKey, presentation: Presentation): () => Presentation {
  return () => ({
    ...presentation,
    editable: false,
    get lockedReason() {
      return translate(reason);
    },
  });
}

export const TAG_FIELDS = merge_column_presentations<FieldDescriptor>(
  projection_column_descriptors('settings', 'tags'),
  {
    libelle: locked('settings.tag_fields.rename_locked', { metaCategory: 'general' }),
    doc_count: () => COUNT,
    premiere_utilisation: () => DATE,
    derniere_utilisation: () => DATE,
  },
);

export const CATEGORY_USAGE_FIELDS = merge_column_presentations<FieldDescriptor>(
  projection_column_descriptors('settings', 'category_usage'),
  {
    label: () => ({ metaCategory: 'general' }),
    source: locked('settings.category_fields.provenance_locked', {
      metaCategory: 'admin',
      enumValues: declared_enum_options([
        { value: 'cnb', label_key: 'settings.category_fields.bar_council', tone: 'neutral' },
        { value: 'custom', label_key: 'settings.category_fields.custom', tone: 'neutral' },
      ]),
    }),
    description: () => ({ metaCategory: 'contenu' }),
    doc_count: () => COUNT,
    rollup_count: () => ({ ...COUNT, icon: Icon.ListTree, defaultHidden: true }),
    parents: locked('settings.category_fields.hierarchy_locked', { ...HIERARCHY, icon: Icon.Group }),
    children: locked('settings.category_fields.hierarchy_locked', { ...HIERARCHY, icon: Icon.List }),
  },
);

/** For the sheet of a category, whose hierarchy has a panel of its own. */
export const CATEGORY_LIST_FIELDS = CATEGORY_USAGE_FIELDS.filter(({ key }) => key !== 'parents' && key !== 'children');
