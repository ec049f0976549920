/*
 * Converts between a kind of universal classification and the code stored for it, using what the
 * modules declare. The other functions all build on `universal_classification_code`, and differ in
 * what they make of its null: an error, a kind that can't be found, or an empty list. Callers may
 * pass their own modules; otherwise the whole manifest is searched.
 */
import { MODULE_MANIFEST } from './modules/index.ts';
import {
  type ClassifyingModule,
  UNIVERSAL_CLASSIFICATION_KINDS,
  type UniversalClassificationKind,
} from './types/classification-kinds.ts';

/** The stored code of a classification kind; null if the modules declare none, or several. */
export function universal_classification_code(
  kind: UniversalClassificationKind,
  modules: readonly ClassifyingModule[] = MODULE_MANIFEST,
): string | null {
  const is_hierarchical = kind === 'hierarchique';
  // The two flags must be opposites: a type that is both hierarchical and open to free entry, or
  // neither, belongs to no kind.
  const codes = modules
    .flatMap((module) => module.classification_types)
    .filter((type) => type.owner === 'universal')
    .filter((type) => type.is_hierarchical === is_hierarchical && type.allows_free_entry === !is_hierarchical)
    .map((type) => type.persisted_code);
  // The set merges equal codes from different modules. 'categories' declared twice leaves `others`
  // empty and is returned; adding 'rubriques' puts it in `others`, and the answer is null.
  const [code, ...others] = new Set(codes);
  return others.length === 0 ? (code ?? null) : null;
}

/**
 * For callers that can't go on without a code: no code and several distinct codes both throw the
 * same error.
 */
export function require_universal_classification_code(
  kind: UniversalClassificationKind,
  modules: readonly ClassifyingModule[] = MODULE_MANIFEST,
): string {
  const code = universal_classification_code(kind, modules);
  if (code !== null) return code;
  throw new Error(
    `Type de classification universel « ${kind} » absent ou ambigu (plusieurs codes persistés distincts).`,
  );
}

/**
 * Works backwards by computing the code of each kind and comparing. A code that a module does
 * declare therefore still gives null when its kind is ambiguous, as 'categories' does beside
 * 'rubriques'.
 */
export function classification_kind_of(
  persisted_code: string,
  modules: readonly ClassifyingModule[] = MODULE_MANIFEST,
): UniversalClassificationKind | null {
  const kind = UNIVERSAL_CLASSIFICATION_KINDS.find(
    (candidate) => universal_classification_code(candidate, modules) === persisted_code,
  );
  return kind ?? null;
}

/**
 * Keeps the matching rows in their order, in a new array. Unlike the variant that throws, an
 * absent or ambiguous kind gives an empty list, so a caller can't tell it from a kind without
 * rows.
 */
export function rows_of_universal_classification<T extends { code: string }>(
  kind: UniversalClassificationKind,
  rows: readonly T[],
  modules: readonly ClassifyingModule[] = MODULE_MANIFEST,
): T[] {
  const code = universal_classification_code(kind, modules);
  return rows.filter((row) => row.code === code);
}
