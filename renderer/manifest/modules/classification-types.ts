/*
 * Holds the settings that categories and tags keep in whichever module uses them. A module spreads
 * one of these objects and adds its own `tables` with their caps, as the directory does for legal
 * persons.
 */
import type { ClassificationTypeDeclaration } from '../types/module-entry.ts';

/**
 * `tables` is left out because it differs by module.
 */
type ClassificationType = Omit<ClassificationTypeDeclaration, 'tables'>;

/** The two classifications of every firm. A module that classifies its tables declares them with those tables. */
export const CATEGORIES_TYPE: ClassificationType = {
  code: 'categories',
  persisted_code: 'categories',
  owner: 'universal',
  label_key: 'classification.categories.label',
  description:
    "The firm's hierarchical classification of its content (documents, matters, deeds, entities), used to find and navigate. A category is never a relationship.",
  is_hierarchical: true,
  allows_free_entry: false,
  value_scope: 'firm',
  cap_hard_max: 10,
  allows_merge: false,
  allows_equivalences: false,
};

/**
 * The code and the persisted code differ here: the directory's table declaration refers to tags as
 * 'etiquettes', while this type's own code is 'tags'.
 */
export const TAGS_TYPE: ClassificationType = {
  code: 'tags',
  persisted_code: 'etiquettes',
  owner: 'universal',
  label_key: 'classification.tags.label',
  description:
    'Free keywords proposed by a person or a model, with a soft cap, merge and same-language equivalences. A tag is never a relationship.',
  is_hierarchical: false,
  allows_free_entry: true,
  value_scope: 'firm',
  cap_hard_max: 10,
  allows_merge: true,
  allows_equivalences: true,
};
