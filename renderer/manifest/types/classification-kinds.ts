/** The two classifications that every firm has: categories and tags. */
export const UNIVERSAL_CLASSIFICATION_KINDS = ['hierarchique', 'entree_libre'] as const;
export type UniversalClassificationKind = (typeof UNIVERSAL_CLASSIFICATION_KINDS)[number];

/** What the classification lookups read of a module and its classification types. */
export type ClassifyingModule = {
  readonly classification_types: readonly {
    readonly owner: string;
    readonly persisted_code: string;
    readonly is_hierarchical: boolean;
    readonly allows_free_entry: boolean;
  }[];
};

/** The built-in labels, by persisted code. */
export const CLASSIFICATION_TYPE_LABEL_KEYS = {
  categories: 'settings.module_page.classification_categories',
  etiquettes: 'settings.module_page.classification_tags',
} as const;
