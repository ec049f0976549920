/*
 * Gathers the operations of this folder into one list, spreading the modules that export several
 * and adding directly the three that export a single one.
 */
import type { Operation } from '../../http/operation.ts';
import { ALIASES } from './aliases.ts';
import { ASSIGNMENTS } from './assignments.ts';
import { CATEGORIES } from './categories.ts';
import { classification_data } from './classification-data.ts';
import { classification_limits } from './limits.ts';
import { lister } from './lister.ts';
import { MERGE_PROPOSALS } from './merge-proposals.ts';
import { TAGS } from './tags.ts';

export const CLASSEMENT: Operation[] = [
  ...CATEGORIES,
  ...ASSIGNMENTS,
  lister,
  classification_data,
  classification_limits,
  ...TAGS,
  ...ALIASES,
  ...MERGE_PROPOSALS,
];
