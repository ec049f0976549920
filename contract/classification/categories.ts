/*
 * Declares the contract for managing a firm's categories: creating, updating and deleting them,
 * linking them to one another, and reading the catalogue page by page. Labels and descriptions
 * pass through a shared text schema that refuses control characters before anything is trimmed.
 * Writes answer with the full record or a bare acknowledgement, and the catalogue reuses that
 * record as its row.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { all_different_ids } from '#contract/kit/distinct.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, with_rules } from '#contract/kit/object-modes.ts';
import { text, trimmed_text, without_direction_marks } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/**
 * Inclusive: with pages of 1,000 rows, the last window starts at 20,000 and reaches row 21,000 at
 * most.
 */
export const TAXONOMY_CATALOG_OFFSET_MAX = 20_000;
/** Rows of one page of the catalogue; a shorter page is the last one. */
export const TAXONOMY_CATALOG_PAGE = 1000;

/** A tab or a line break is refused even at the ends, where trimming would hide it. */
export const ControlFreeText = text({
  normalise: without_direction_marks,
  rules: [{ holds: (value) => !/\p{Cc}/u.test(value), message: 'Caractère de contrôle interdit' }],
}).trim();

export const CATEGORY_LABEL_MAX = 120;
export const CATEGORY_DESCRIPTION_MAX = 300;
/** Two blanks look like one. */
const with_single_blanks = (label: string) => label.replace(/\s+/g, ' ');
/**
 * The order matters. Control characters are refused first, since `\s` would otherwise turn an
 * inner tab into a space; then runs of blanks shrink to one, and only then is the length measured.
 * "Baux   ruraux" becomes "Baux ruraux", and a label of blanks alone ends up empty and is refused.
 */
const LABEL = ControlFreeText.overwrite(with_single_blanks).pipe(trimmed_text(1, CATEGORY_LABEL_MAX));
/**
 * Has no minimum, so an empty description is valid, and blanks inside the text are kept as typed.
 */
const DESCRIPTION = ControlFreeText.pipe(text({ max: CATEGORY_DESCRIPTION_MAX }));

/**
 * The texts and dates are plain strings here, without the limits put on input, so a stored row is
 * not refused for its wording or date format.
 */
export const CategoryRecord = closed(() => ({
  id: UUID,
  company_id: UUID,
  label: z.string(),
  description: z.string().nullable(),
  source: z.string(),
  created_at: z.string(),
  updated_at: z.string(),
}));
export type CategoryRecord = z.infer<typeof CategoryRecord>;

export const CategoryAck = closed(() => ({ ok: z.literal(true) }));
export type CategoryAck = z.infer<typeof CategoryAck>;

/**
 * `description` has to be present, even if empty.
 */
export const CategoryCreateRequest = closed(() => ({ label: LABEL, description: DESCRIPTION }));
export type CategoryCreateRequest = z.infer<typeof CategoryCreateRequest>;

export const CATEGORY_CREATE_CALL = define_call({
  path: 'classement/create-category',
  request: CategoryCreateRequest,
  response: CategoryRecord,
  creates: true,
});

/**
 * At least one of the two must be given. The test is against undefined, so an empty description
 * counts as a change.
 */
export const CategoryUpdateRequest = with_rules(
  closed(() => ({ category_id: UUID, label: LABEL.optional(), description: DESCRIPTION.optional() })),
  [{ holds: ({ label, description }) => label !== undefined || description !== undefined }],
);
export type CategoryUpdateRequest = z.infer<typeof CategoryUpdateRequest>;

export const CATEGORY_UPDATE_CALL = define_call({
  path: 'classement/update-category',
  request: CategoryUpdateRequest,
  response: CategoryRecord,
  replaces: true,
});

/**
 * The confirmation is compared exactly: "supprimer" in lower case is refused.
 */
export const CategoryDeleteRequest = closed(() => ({
  category_id: UUID,
  /** The category that takes over from the deleted one. */
  reattach_to_id: UUID.nullish(),
  /** How many records carry it, as the person was told. Another number refuses the deletion. */
  shown_uses: COUNT.optional(),
  confirmation: z.literal('SUPPRIMER'),
}));
export type CategoryDeleteRequest = z.infer<typeof CategoryDeleteRequest>;

export const CATEGORY_DELETE_CALL = define_call({
  path: 'classement/delete-category',
  request: CategoryDeleteRequest,
  response: CategoryAck,
});

/** Links a category to a parent, or unlinks it. */
export const CategoryLinkRequest = with_rules(
  closed(() => ({ parent_id: UUID, child_id: UUID })),
  [{ holds: ({ parent_id, child_id }) => all_different_ids([parent_id, child_id]) }],
);
export type CategoryLinkRequest = z.infer<typeof CategoryLinkRequest>;

export const CATEGORY_ATTACH_CALL = define_call({
  path: 'classement/attach-category-relation',
  request: CategoryLinkRequest,
  response: CategoryAck,
});

/**
 * Takes the same pair as attaching, so the path alone tells the two operations apart, and the
 * order of parent and child matters in both.
 */
export const CATEGORY_DETACH_CALL = define_call({
  path: 'classement/detach-category-relation',
  request: CategoryLinkRequest,
  response: CategoryAck,
});

export const TaxonomyCatalogRequest = closed(() => ({
  projection: z.enum(['categories', 'relations']),
  offset: COUNT.max(TAXONOMY_CATALOG_OFFSET_MAX),
}));
export type TaxonomyCatalogRequest = z.infer<typeof TaxonomyCatalogRequest>;

/**
 * An alias, not a copy: a field added to `CategoryRecord` also becomes part of the catalogue rows.
 */
export const CategoryRow = CategoryRecord;
export type CategoryRow = CategoryRecord;

export const CategoryLinkRow = closed(() => ({
  id: UUID,
  company_id: UUID,
  parent_id: UUID,
  child_id: UUID,
  created_at: z.string(),
}));
export type CategoryLinkRow = z.infer<typeof CategoryLinkRow>;

/** The rows of the requested projection. */
export const TaxonomyCatalogResponse = z.union([
  z.array(CategoryRow).max(TAXONOMY_CATALOG_PAGE),
  z.array(CategoryLinkRow).max(TAXONOMY_CATALOG_PAGE),
]);
/**
 * Nothing in the answer names its projection, and an empty array fits both forms, so a caller has
 * to remember which one it asked for.
 */
export type TaxonomyCatalogResponse = z.infer<typeof TaxonomyCatalogResponse>;

export const TAXONOMY_CATALOG_CALL = define_call({
  path: 'classement/taxonomy-catalog',
  request: TaxonomyCatalogRequest,
  response: TaxonomyCatalogResponse,
});
