import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { ENTERED_DATE, UUID } from '#contract/kit/text-patterns.ts';
import { DOCUMENT_TITLE } from './document-fields.ts';

export const DOCUMENT_MODULES_MAX = 16;
export const DOCUMENT_MODULE_CODE_MAX = 64;

export const DATE_PRECISION = z.enum(['jour', 'mois', 'annee']);

/** Writes only the given fields; a null date clears the date. */
export const DocumentMetadataEditRequest = with_rules(
  closed(() => ({
    document_id: UUID,
    title: DOCUMENT_TITLE.optional(),
    document_date: ENTERED_DATE.nullish(),
    document_date_precision: DATE_PRECISION.nullish(),
  })),
  [
    { holds: ({ title, document_date }) => title !== undefined || document_date !== undefined },
    {
      holds: ({ document_date, document_date_precision }) =>
        document_date_precision === undefined || document_date !== undefined,
    },
  ],
);
export type DocumentMetadataEditRequest = z.infer<typeof DocumentMetadataEditRequest>;

export const DocumentMetadataEditResponse = closed(() => ({ modifie: z.literal(true) }));
export type DocumentMetadataEditResponse = z.infer<typeof DocumentMetadataEditResponse>;

export const DOCUMENT_METADATA_EDIT_CALL = define_call({
  path: 'documentation/modifier-metadata',
  request: DocumentMetadataEditRequest,
  response: DocumentMetadataEditResponse,
  replaces: true,
});

/** Sets the date with its precision; both are null to clear it. */
export const DocumentDateEditRequest = with_rules(
  closed(() => ({ document_id: UUID, date: ENTERED_DATE.nullable(), precision: DATE_PRECISION.nullable() })),
  [{ holds: ({ date, precision }) => (date === null) === (precision === null) }],
);
export type DocumentDateEditRequest = z.infer<typeof DocumentDateEditRequest>;

export const DOCUMENT_DATE_EDIT_CALL = define_call({
  path: 'documentation/modifier-date',
  request: DocumentDateEditRequest,
  response: DocumentMetadataEditResponse,
  replaces: true,
});

/** Replaces the set of modules that a document belongs to. */
export const DocumentModulesSetRequest = closed(() => ({
  document_id: UUID,
  modules: z
    .array(text({ trim: true, lower: true, min: 1, max: DOCUMENT_MODULE_CODE_MAX }))
    .min(1)
    .max(DOCUMENT_MODULES_MAX),
}));
export type DocumentModulesSetRequest = z.infer<typeof DocumentModulesSetRequest>;

export const DocumentModulesSetResponse = stripping(() => ({ document_id: UUID, modules: z.array(z.string()) }));
export type DocumentModulesSetResponse = z.infer<typeof DocumentModulesSetResponse>;

export const DOCUMENT_MODULES_SET_CALL = define_call({
  path: 'document-modules-set',
  request: DocumentModulesSetRequest,
  response: DocumentModulesSetResponse,
  replaces: true,
});
