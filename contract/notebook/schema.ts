/*
 * Declares, as zod schemas, what each notebook call takes and returns: describing the schema,
 * searching for duplicates, and creating or changing tables, columns, value lists and their
 * values. `define_call` ties each request schema to its response schema under a path. The row
 * schemas come first, and later responses derive from them with `pick`, `omit` and `extend`, so a
 * new required field in a row schema also becomes required in the responses that embed it whole.
 * Those derivations run when the module loads, so a row schema must stay above its users.
 * Responses with several outcomes are unions told apart by `status`, or by `module_active` for the
 * schema description.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { all_different } from '#contract/kit/distinct.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, with_rules } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/**
 * `as const` keeps the literal strings, which both the union type below and the `z.enum` in the
 * add-column request depend on. Only that request is held to this list: `field_type` in a returned
 * column is a plain string, so a column with another type still parses.
 */
export const NOTEBOOK_FIELD_TYPES = [
  'text',
  'text_multiline',
  'text_array',
  /** Its values come from a value list. */
  'enum',
  'number',
  'boolean',
  'date',
  'timestamp',
  'date_precision',
] as const;
export type NotebookFieldType = (typeof NOTEBOOK_FIELD_TYPES)[number];

/**
 * Bounds the classification codes in a create request as well as the classification entries in
 * responses, so lowering it also makes responses with more entries fail to parse.
 */
export const NOTEBOOK_CLASSIFICATION_TYPES_MAX = 2;
/**
 * Bounds the acknowledged keys that a request may carry and the length of the duplicates response.
 */
export const NOTEBOOK_MATCHES_MAX = 50;

/**
 * Create requests and table rows accept both kinds, while the creation preview and the
 * `table_kinds` of the schema description accept only `simple`.
 */
const TABLE_KIND = z.enum(['simple', 'entity']);
const CARDINALITY = z.enum(['unique', 'multiple']);
/**
 * Shared by tables, columns and value lists. The label of a list value has its own bound of 200.
 */
const LABEL = trimmed_text(1, 120);
/**
 * The lower bound of 0 lets an empty description through. Creating a table doesn't use this
 * constant, because a description is mandatory there and needs at least one character.
 */
const DESCRIPTION = trimmed_text(0, 2000);
/**
 * For the optional names of a duplicate search, which may be empty, unlike the search's `label`.
 */
const SEARCHED_NAME = trimmed_text(0, 256);
/**
 * One letter, then up to 39 letters or digits, so 40 characters at most: `FileText2` passes,
 * `file-text` fails on its hyphen and `2Files` on its first character.
 */
const ICON = text({ pattern: /^[A-Za-z][A-Za-z0-9]{0,39}$/ });
/** The kind of a match, a colon and its code. */
const ACKNOWLEDGED_MATCHES = z.array(text({ pattern: /^[a-z_]+:[a-z0-9_.]+$/ })).max(NOTEBOOK_MATCHES_MAX);

/** The document or conversation that prompted an action. */
export const NotebookSource = closed(() => ({ kind: z.enum(['document', 'conversation']), id: UUID }));
/**
 * The type shares the schema's name, which TypeScript allows because values and types live in
 * separate namespaces. Being inferred, it follows any change to the schema.
 */
export type NotebookSource = z.infer<typeof NotebookSource>;

/** The public identifier of the credential with which an outside assistant signs in. */
export const MCP_CREDENTIAL_IDENTIFIER = text({ pattern: /^[a-z]{4}_[0-9a-f]{16}$/ });
export const WRITTEN_VIA = z.enum(['person', 'agent']);

/** Who created a table, a column, a list or a row, and from what. */
export const PROVENANCE_FIELDS = {
  created_via: WRITTEN_VIA.nullable(),
  created_credential: MCP_CREDENTIAL_IDENTIFIER.nullable(),
  source_kind: NotebookSource.shape.kind.nullable(),
  source_id: UUID.nullable(),
};

/** Dry run: returns what the action would do and the quota that it would use. */
const PREVIEW = z.boolean().default(false);

/**
 * The rule compares two fields, so it sits on the whole object. A default of 3 with a maximum of 2
 * fails, and 2 with 2 passes. `obligatoire` accepts only `false`, so an entry with `true` makes
 * the whole response fail.
 */
export const NotebookClassificationType = with_rules(
  closed(() => ({
    code: z.string(),
    plafond_defaut: z.int().min(1),
    plafond_max: z.int().min(1),
    obligatoire: z.literal(false),
    description: z.string(),
  })),
  [{ holds: ({ plafond_defaut, plafond_max }) => plafond_defaut <= plafond_max }],
);
export type NotebookClassificationType = z.infer<typeof NotebookClassificationType>;

/**
 * The field may be missing, but null is refused, since `.optional()` admits only undefined.
 */
const CLASSIFICATION = z.array(NotebookClassificationType).max(NOTEBOOK_CLASSIFICATION_TYPES_MAX).optional();

/** An existing item of the firm or the platform whose name resembles the requested one. */
export const NotebookMatch = closed(() => ({
  key: z.string(),
  kind: z.string(),
  code: z.string(),
  label: z.string().nullable(),
  modules: z.array(z.string()),
  /** Which field matched, in the existing item and in the request. */
  field: z.string(),
  input_field: z.string(),
}));
export type NotebookMatch = z.infer<typeof NotebookMatch>;

/**
 * These entries keep their `key`, unlike those of the duplicates response.
 */
const MATCHES = z.array(NotebookMatch);

/**
 * The spread provenance fields are nullable but not optional: a row with `created_via: null`
 * parses, one without the key doesn't. Dates are plain strings whose format isn't checked here.
 */
export const NotebookTable = closed(() => ({
  id: UUID,
  code: z.string(),
  label: z.string(),
  description: z.string().nullable(),
  icon: z.string().nullable(),
  table_kind: TABLE_KIND,
  schema_version: z.int(),
  created_at: z.string(),
  updated_at: z.string(),
  /** Set while the table is in the trash. */
  deleted_at: z.string().nullable(),
  ...PROVENANCE_FIELDS,
  classification: CLASSIFICATION,
}));
export type NotebookTable = z.infer<typeof NotebookTable>;

/**
 * `attribute_id` can't be null: a column rests on an attribute, whether reused or new.
 * `cardinality` is a plain string here, though the request limits it to two values.
 */
export const NotebookColumn = closed(() => ({
  id: UUID,
  table_id: UUID,
  attribute_id: UUID,
  code: z.string(),
  label: z.string(),
  description: z.string().nullable(),
  field_type: z.string(),
  cardinality: z.string(),
  value_list_id: UUID.nullable(),
  is_required: z.boolean(),
  position: z.int(),
  /** The column created a new attribute instead of reusing one. */
  new_attribute: z.boolean(),
  ...PROVENANCE_FIELDS,
}));
export type NotebookColumn = z.infer<typeof NotebookColumn>;

/**
 * Holds no values. The schema description adds them with `extend`, along with `values_truncated`.
 */
export const NotebookValueList = closed(() => ({
  id: UUID,
  code: z.string(),
  label: z.string(),
  description: z.string().nullable(),
  ...PROVENANCE_FIELDS,
}));
export type NotebookValueList = z.infer<typeof NotebookValueList>;

/**
 * `value_list_id` is dropped where values are nested in their list, since the list's own `id`
 * gives it.
 */
export const NotebookListValue = closed(() => ({
  id: UUID,
  value_list_id: UUID,
  code: z.string(),
  label: z.string(),
  description: z.string().nullable(),
  position: z.int(),
  is_active: z.boolean(),
}));
export type NotebookListValue = z.infer<typeof NotebookListValue>;

/**
 * With no default, an omitted flag stays undefined after parsing instead of becoming false.
 */
export const NotebookSchemaRequest = closed(() => ({ include_classification: z.boolean().optional() }));
export type NotebookSchemaRequest = z.infer<typeof NotebookSchemaRequest>;

/**
 * These ceilings arrive with the schema description, and only in the branch where `module_active`
 * is true, so their values can change without touching this contract.
 */
export const NotebookLimits = closed(() => ({
  tables: z.number(),
  trashed_tables: z.number(),
  agent_daily_tables: z.number(),
  agent_daily_creations: z.number(),
  columns_per_table: z.number(),
  value_lists: z.number(),
  values_per_list: z.number(),
  rows_per_table: z.number(),
}));
export type NotebookLimits = z.infer<typeof NotebookLimits>;

/**
 * A column is nested in its table here, so `table_id` would be redundant. `deprecated_at` must be
 * present, and may be null.
 */
export const NotebookSchemaColumn = NotebookColumn.omit({ table_id: true, new_attribute: true }).extend({
  deprecated_at: z.string().nullable(),
  is_notebook_attribute: z.boolean(),
});
export type NotebookSchemaColumn = z.infer<typeof NotebookSchemaColumn>;

/** All of the firm's tables and value lists. While the module is off, the items of the lists are not validated. */
export const NotebookSchema = z.discriminatedUnion('module_active', [
  closed(() => ({
    module_active: z.literal(false),
    tables: z.array(z.unknown()),
    trashed_tables: z.array(z.unknown()).optional(),
    value_lists: z.array(z.unknown()),
  })),
  closed(() => ({
    module_active: z.literal(true),
    classification_types: CLASSIFICATION,
    field_types: z.array(z.string()),
    table_kinds: z.array(z.literal('simple')),
    limits: NotebookLimits,
    tables: z.array(NotebookTable.extend({ columns: z.array(NotebookSchemaColumn) })),
    trashed_tables: z.array(NotebookTable.pick({ id: true, code: true, label: true, deleted_at: true })),
    value_lists: z.array(
      NotebookValueList.extend({
        is_notebook_list: z.boolean(),
        values_truncated: z.boolean(),
        values: z.array(NotebookListValue.omit({ value_list_id: true })),
      }),
    ),
  })),
]);
/**
 * Check `module_active` before reading the rest: when it is false, `limits` and `field_types`
 * don't exist, the items of `tables` are `unknown`, and `trashed_tables` may be missing.
 */
export type NotebookSchema = z.infer<typeof NotebookSchema>;

export const NOTEBOOK_SCHEMA_CALL = define_call({
  path: 'notebook/describe-schema',
  request: NotebookSchemaRequest,
  response: NotebookSchema,
});

/** Checks whether the firm already has something with a similar name. */
export const NotebookDuplicatesRequest = closed(() => ({
  label: trimmed_text(1, 256),
  code: SEARCHED_NAME.nullish(),
  synonyms: z.array(SEARCHED_NAME).max(20).default([]),
  exclude_table_id: UUID.nullish(),
}));
/**
 * One request searches at most 22 names: the label, a code and 20 synonyms. Omitted synonyms
 * become an empty array.
 */
export type NotebookDuplicatesRequest = z.infer<typeof NotebookDuplicatesRequest>;

/**
 * A bare array with no `status`. More than 50 entries make the parse fail; they aren't cut to 50.
 */
export const NotebookDuplicatesResponse = z
  .array(NotebookMatch.omit({ key: true }).extend({ input_value: z.string() }))
  .max(NOTEBOOK_MATCHES_MAX);
export type NotebookDuplicatesResponse = z.infer<typeof NotebookDuplicatesResponse>;

export const NOTEBOOK_DUPLICATES_CALL = define_call({
  path: 'notebook/check-duplicates',
  request: NotebookDuplicatesRequest,
  response: NotebookDuplicatesResponse,
});

/**
 * A caller that gets `duplicate_warning` can send the request again with the accepted keys in
 * `acknowledged_matches`. A key such as `table:clients_2` fits the pattern, while `Table:clients`
 * fails on its capital. Classification codes are optional, but must differ from one another.
 */
export const NotebookCreateTableRequest = closed(() => ({
  table_kind: TABLE_KIND,
  classification_types: with_rules(z.array(text({ min: 1, max: 64 })).max(NOTEBOOK_CLASSIFICATION_TYPES_MAX), [
    { holds: all_different },
  ]).default([]),
  include_classification: z.boolean().optional(),
  label: LABEL,
  description: trimmed_text(1, 2000),
  icon: ICON.nullish(),
  /** The resembling names that the user has seen and accepted. */
  acknowledged_matches: ACKNOWLEDGED_MATCHES.default([]),
  preview: PREVIEW,
  source: NotebookSource.optional(),
}));
/**
 * `z.infer` gives the type after parsing, so fields with a default, such as `preview` and
 * `acknowledged_matches`, are required in it even though a caller may leave them out of the body.
 */
export type NotebookCreateTableRequest = z.infer<typeof NotebookCreateTableRequest>;

/**
 * Shared by creation and renaming, so that callers can handle the warning the same way in both. It
 * carries the matches but no table.
 */
const DUPLICATE_WARNING = closed(() => ({ status: z.literal('duplicate_warning'), matches: MATCHES }));

/**
 * The previewed table has no `id` or dates, and its `description` can't be null because the
 * request demands one. `matches` is in all three outcomes, so a successful creation can report
 * resembling names too.
 */
export const NotebookCreateTableResponse = z.discriminatedUnion('status', [
  closed(() => ({
    status: z.literal('preview'),
    table: closed({
      code: z.string(),
      label: z.string(),
      description: z.string(),
      icon: z.string().nullable(),
      table_kind: z.literal('simple'),
      classification: CLASSIFICATION,
    }),
    matches: MATCHES,
    quota: closed({ tables_used: z.number(), tables_limit: z.number() }),
  })),
  DUPLICATE_WARNING,
  closed(() => ({ status: z.literal('created'), table: NotebookTable, matches: MATCHES })),
]);
export type NotebookCreateTableResponse = z.infer<typeof NotebookCreateTableResponse>;

/**
 * Among the notebook calls, the four that add something set `creates` and the two renames set
 * `replaces`. Trashing, restoring, deprecating and the two reads set neither.
 */
export const NOTEBOOK_CREATE_TABLE_CALL = define_call({
  path: 'notebook/create-table',
  request: NotebookCreateTableRequest,
  response: NotebookCreateTableResponse,
  creates: true,
});

/**
 * `label` is required, so a change of icon alone must still send the label.
 */
export const NotebookRenameTableRequest = closed(() => ({
  table_id: UUID,
  label: LABEL,
  description: DESCRIPTION.nullish(),
  icon: ICON.nullish(),
  acknowledged_matches: ACKNOWLEDGED_MATCHES.default([]),
  preview: PREVIEW,
}));
export type NotebookRenameTableRequest = z.infer<typeof NotebookRenameTableRequest>;

/**
 * The table already exists, so even the preview returns a full row, and no quota comes with it.
 */
export const NotebookRenameTableResponse = z.discriminatedUnion('status', [
  closed(() => ({ status: z.literal('preview'), table: NotebookTable, matches: MATCHES })),
  DUPLICATE_WARNING,
  closed(() => ({ status: z.literal('renamed'), table: NotebookTable, matches: MATCHES })),
]);
export type NotebookRenameTableResponse = z.infer<typeof NotebookRenameTableResponse>;

export const NOTEBOOK_RENAME_TABLE_CALL = define_call({
  path: 'notebook/rename-table',
  request: NotebookRenameTableRequest,
  response: NotebookRenameTableResponse,
  replaces: true,
});

/**
 * A request that omits `confirmed` parses as unconfirmed.
 */
export const NotebookTrashTableRequest = closed(() => ({ table_id: UUID, confirmed: z.boolean().default(false) }));
export type NotebookTrashTableRequest = z.infer<typeof NotebookTrashTableRequest>;

/**
 * `trashed` is the only outcome declared. `rows_trashed` may be 0, for an empty table.
 */
export const NotebookTrashTableResponse = closed(() => ({
  status: z.literal('trashed'),
  table: NotebookTable,
  rows_trashed: z.int(),
}));
export type NotebookTrashTableResponse = z.infer<typeof NotebookTrashTableResponse>;

export const NOTEBOOK_TRASH_TABLE_CALL = define_call({
  path: 'notebook/trash-table',
  request: NotebookTrashTableRequest,
  response: NotebookTrashTableResponse,
});

export const NotebookRestoreTableRequest = closed(() => ({ table_id: UUID }));
export type NotebookRestoreTableRequest = z.infer<typeof NotebookRestoreTableRequest>;

/**
 * Mirrors the trash response, with the count of rows brought back.
 */
export const NotebookRestoreTableResponse = closed(() => ({
  status: z.literal('restored'),
  table: NotebookTable,
  rows_restored: z.int(),
}));
export type NotebookRestoreTableResponse = z.infer<typeof NotebookRestoreTableResponse>;

export const NOTEBOOK_RESTORE_TABLE_CALL = define_call({
  path: 'notebook/restore-table',
  request: NotebookRestoreTableRequest,
  response: NotebookRestoreTableResponse,
});

/**
 * `label` and `field_type` may be missing or null, which leaves room for a request that names an
 * existing attribute through `attribute_id`. The schema doesn't tie these fields together: `{
 * table_id }` alone parses, and so does the `enum` type without a `value_list_id`. `position` goes
 * up to 10,000.
 */
export const NotebookAddColumnRequest = closed(() => ({
  table_id: UUID,
  label: LABEL.nullish(),
  field_type: z.enum(NOTEBOOK_FIELD_TYPES).nullish(),
  description: DESCRIPTION.nullish(),
  cardinality: CARDINALITY.default('unique'),
  value_list_id: UUID.nullish(),
  is_required: z.boolean().default(false),
  position: COUNT.max(10_000).nullish(),
  /** Reuses an existing attribute. */
  attribute_id: UUID.nullish(),
  preview: PREVIEW,
  source: NotebookSource.optional(),
}));
export type NotebookAddColumnRequest = z.infer<typeof NotebookAddColumnRequest>;

/**
 * The previewed column has no `id`, `table_id` or `attribute_id`; the table comes beside it. The
 * `created` outcome returns the column without its table. Adding a column has no
 * `duplicate_warning` outcome.
 */
export const NotebookAddColumnResponse = z.discriminatedUnion('status', [
  closed(() => ({
    status: z.literal('preview'),
    table: NotebookTable,
    column: NotebookColumn.pick({
      code: true,
      label: true,
      field_type: true,
      cardinality: true,
      value_list_id: true,
      is_required: true,
      position: true,
      new_attribute: true,
    }),
    quota: closed({ columns_used: z.number(), columns_limit: z.number() }),
  })),
  closed(() => ({ status: z.literal('created'), column: NotebookColumn })),
]);
export type NotebookAddColumnResponse = z.infer<typeof NotebookAddColumnResponse>;

export const NOTEBOOK_ADD_COLUMN_CALL = define_call({
  path: 'notebook/add-column',
  request: NotebookAddColumnRequest,
  response: NotebookAddColumnResponse,
  creates: true,
});

export const NotebookRenameColumnRequest = closed(() => ({
  column_id: UUID,
  label: LABEL,
  description: DESCRIPTION.nullish(),
}));
export type NotebookRenameColumnRequest = z.infer<typeof NotebookRenameColumnRequest>;

/**
 * Only six fields come back, without the type or position, so a caller should merge them into the
 * column it holds instead of replacing it.
 */
export const NotebookRenameColumnResponse = closed(() => ({
  status: z.literal('renamed'),
  column: NotebookColumn.pick({
    id: true,
    table_id: true,
    attribute_id: true,
    code: true,
    label: true,
    description: true,
  }),
}));
export type NotebookRenameColumnResponse = z.infer<typeof NotebookRenameColumnResponse>;

export const NOTEBOOK_RENAME_COLUMN_CALL = define_call({
  path: 'notebook/rename-column',
  request: NotebookRenameColumnRequest,
  response: NotebookRenameColumnResponse,
  replaces: true,
});

/** Takes the column out of use; its values stay in the rows. */
export const NotebookDeprecateColumnRequest = closed(() => ({
  column_id: UUID,
  confirmed: z.boolean().default(false),
}));
export type NotebookDeprecateColumnRequest = z.infer<typeof NotebookDeprecateColumnRequest>;

/**
 * Only the `deprecated` outcome has a date, so check `status` before reading `deprecated_at`.
 */
export const NotebookDeprecateColumnResponse = z.discriminatedUnion('status', [
  closed(() => ({ status: z.literal('unchanged'), column_id: UUID })),
  closed(() => ({ status: z.literal('deprecated'), column_id: UUID, deprecated_at: z.string() })),
]);
export type NotebookDeprecateColumnResponse = z.infer<typeof NotebookDeprecateColumnResponse>;

export const NOTEBOOK_DEPRECATE_COLUMN_CALL = define_call({
  path: 'notebook/deprecate-column',
  request: NotebookDeprecateColumnRequest,
  response: NotebookDeprecateColumnResponse,
});

/**
 * The request takes no `code` and no values: the code is learnt from the response, and values are
 * added one per call with `notebook/add-list-value`.
 */
export const NotebookCreateValueListRequest = closed(() => ({
  label: LABEL,
  description: DESCRIPTION.nullish(),
  preview: PREVIEW,
  source: NotebookSource.optional(),
}));
export type NotebookCreateValueListRequest = z.infer<typeof NotebookCreateValueListRequest>;

export const NotebookCreateValueListResponse = z.discriminatedUnion('status', [
  closed(() => ({
    status: z.literal('preview'),
    value_list: NotebookValueList.pick({ code: true, label: true, description: true }),
    quota: closed({ value_lists_used: z.number(), value_lists_limit: z.number() }),
  })),
  closed(() => ({ status: z.literal('created'), value_list: NotebookValueList })),
]);
export type NotebookCreateValueListResponse = z.infer<typeof NotebookCreateValueListResponse>;

export const NOTEBOOK_CREATE_VALUE_LIST_CALL = define_call({
  path: 'notebook/create-value-list',
  request: NotebookCreateValueListRequest,
  response: NotebookCreateValueListResponse,
  creates: true,
});

/**
 * The bounds are wider than for tables and columns: 200 for the label and 4000 for the
 * description. The request has no position; the response gives it.
 */
export const NotebookAddListValueRequest = closed(() => ({
  value_list_id: UUID,
  label: trimmed_text(1, 200),
  description: trimmed_text(0, 4000).nullish(),
  preview: PREVIEW,
  source: NotebookSource.optional(),
}));
export type NotebookAddListValueRequest = z.infer<typeof NotebookAddListValueRequest>;

/**
 * The preview omits `id` and `is_active` but keeps `value_list_id` and `position`, which show
 * where the value would go.
 */
export const AddListValueResponse = z.discriminatedUnion('status', [
  closed(() => ({
    status: z.literal('preview'),
    value: NotebookListValue.omit({ id: true, is_active: true }),
    quota: closed({ values_used: z.number(), values_limit: z.number() }),
  })),
  closed(() => ({ status: z.literal('created'), value: NotebookListValue })),
]);
export type AddListValueResponse = z.infer<typeof AddListValueResponse>;

export const NOTEBOOK_ADD_LIST_VALUE_CALL = define_call({
  path: 'notebook/add-list-value',
  request: NotebookAddListValueRequest,
  response: AddListValueResponse,
  creates: true,
});
