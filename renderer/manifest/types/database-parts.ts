// Used by `database-table.ts` only, which says what it is for.
import { z } from 'zod';
import { closed } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { DOTTED_CODE } from './module-constants.ts';

/**
 * One letter and up to 62 more characters make 63 at most, PostgreSQL's limit for an identifier.
 * Capitals are refused, so a name never needs quotes to keep its case.
 */
export const DATABASE_NAME = text({ pattern: /^[a-z][a-z0-9_]{0,62}$/ });
/**
 * Tables have a tighter limit than other names: one letter and up to 41 more characters, so 42 in
 * all.
 */
const TABLE_NAME = text({ pattern: /^[a-z][a-z0-9_]{0,41}$/ });
/**
 * The list can't be empty, but repeats pass here; where they matter, a rule in `database-rules.ts`
 * looks for them, as for primary and unique keys.
 */
const NAMES = z.array(DATABASE_NAME).min(1);
/** The MD5 digest of a reviewed function's source. */
export const FINGERPRINT = text({ pattern: /^[a-f0-9]{32}$/ });

/** For permissions that are either true or absent. */
const GIVEN = z.literal(true).optional();

/**
 * These are compared as whole strings, so another spacing, another case or an added term makes a
 * different default, which is refused.
 */
const SQL_DEFAULTS: readonly string[] = [
  'gen_random_uuid()',
  'auth.company()',
  'auth.uid()',
  'now()',
  'clock_timestamp()',
  'public.notebook_provenance_via()',
  "case when public.notebook_provenance_via() = 'agent' then public.zelu_mcp_identifiant_du_jeton() else null end",
  "nullif(current_setting('zelu.notebook_source_kind', true), '')",
  "nullif(current_setting('zelu.notebook_source_id', true), '')::uuid",
  'true',
  'false',
];
/**
 * Up to ten digits, then up to four decimals: `12.5` and `-3` pass, while `1e3` and `.5` don't.
 */
const SQL_NUMBER = /^-?\d{1,10}(?:\.\d{1,4})?$/;
/**
 * Inside the quotes, a quote must be doubled, and backslashes, semicolons and dollars are refused.
 * A doubled quote counts once towards the 200, so `'l''acte'::text` holds six units and a
 * permitted cast. The anchors keep further SQL from following the literal.
 */
const SQL_TEXT = /^'(?:[^'\\;$]|''){0,200}'(?:::(?:text|jsonb|text\[\]|uuid\[\]))?$/;

const SQL_DEFAULT = text({
  max: 512,
  rules: [
    {
      // One match is enough: `now()` passes through the list, `12.5` as a number and `'x'::text`
      // as a literal. `now() + interval '1 day'` matches none of them.
      holds: (sql) => SQL_DEFAULTS.includes(sql) || SQL_NUMBER.test(sql) || SQL_TEXT.test(sql),
      message: 'défaut SQL hors catalogue',
    },
  ],
});

/**
 * Both flags are false when left out, so a plain column is required and not sensitive. Parsing
 * fills them in, and `reader_is_bounded` depends on that when it compares `sensitive` with false.
 */
export const DatabaseColumnDeclaration = closed(() => ({
  name: DATABASE_NAME,
  type: z.enum([
    'uuid',
    'text',
    'boolean',
    'integer',
    'bigint',
    'timestamptz',
    'jsonb',
    'text[]',
    'uuid[]',
    'date',
    'double precision',
    'numeric',
    'numeric(3,2)',
    'smallint',
    'tsvector',
    'regclass',
    'name',
    'extensions.vector(1024)',
  ]),
  nullable: z.boolean().default(false),
  default: SQL_DEFAULT.optional(),
  /** Never written by clients, nor read by those who may read only some columns. */
  sensitive: z.boolean().default(false),
}));
/**
 * The type after parsing, in which `nullable` and `sensitive` are always present. Code that writes
 * a declaration by hand needs `z.input` to be allowed to omit them.
 */
export type DatabaseColumnDeclaration = z.infer<typeof DatabaseColumnDeclaration>;

const CHECKED_VALUE = text({ max: 64 });
const CHECKED_PATTERN = text({ max: 128 });

/**
 * `kind` chooses the shape. A new kind must also suit `columns_of_expression`, which expects a
 * `column` field in everything but `all` and `nullable_order`.
 */
export const DatabaseCheckExpression = z.discriminatedUnion('kind', [
  // Zod's own object, because our wrappers don't support recursion.
  z.strictObject({
    kind: z.literal('all'),
    // A getter, so that the constant is read only once it has been initialised; a plain property
    // would refer to it while it is still being defined. Terms may themselves be `all`, to any
    // depth.
    get terms() {
      return z.array(DatabaseCheckExpression).min(2);
    },
  }),
  closed(() => ({
    kind: z.literal('length_between'),
    column: DATABASE_NAME,
    min: z.int().min(0),
    max: z.int().min(1),
  })),
  closed(() => ({ kind: z.literal('not_equal'), column: DATABASE_NAME, value: CHECKED_VALUE })),
  closed(() => ({ kind: z.literal('one_of'), column: DATABASE_NAME, values: z.array(CHECKED_VALUE).min(1) })),
  closed(() => ({ kind: z.enum(['regex', 'regex_or_null']), column: DATABASE_NAME, pattern: CHECKED_PATTERN })),
  closed(() => ({ kind: z.literal('integer_between'), column: DATABASE_NAME, min: z.int(), max: z.int() })),
  closed(() => ({ kind: z.enum(['jsonb_object', 'process_registry']), column: DATABASE_NAME })),
  closed(() => ({ kind: z.literal('max_bytes'), column: DATABASE_NAME, max: z.int().min(1) })),
  closed(() => ({ kind: z.literal('nullable_order'), from: DATABASE_NAME, to: DATABASE_NAME })),
  closed(() => ({
    kind: z.literal('required_unless'),
    column: DATABASE_NAME,
    unless_column: DATABASE_NAME,
    unless_value: CHECKED_VALUE,
  })),
  closed(() => ({
    kind: z.literal('null_when'),
    column: DATABASE_NAME,
    when_column: DATABASE_NAME,
    when_value: CHECKED_VALUE,
  })),
]);
export type DatabaseCheckExpression = z.infer<typeof DatabaseCheckExpression>;

/**
 * A check is either a named shorthand on one column or a full expression. `columns_of_check` tells
 * them apart by the presence of `expression`, so the shorthand must not gain a field of that name.
 */
export const DatabaseCheckDeclaration = z.union([
  closed(() => ({ name: DATABASE_NAME, column: DATABASE_NAME, kind: z.enum(['nonempty_text', 'positive_integer']) })),
  closed(() => ({ name: DATABASE_NAME, expression: DatabaseCheckExpression })),
]);
export type DatabaseCheckDeclaration = z.infer<typeof DatabaseCheckDeclaration>;

/** Which rows of a table clients may read and write. */
export const DatabaseTablePolicy = z.enum([
  'tenant_admin',
  'tenant_read',
  'tenant_recipient',
  'tenant_history',
  'tenant_token',
  'tenant_common_token',
  'reference_read',
  'reference_read_rls',
]);
export type DatabaseTablePolicy = z.infer<typeof DatabaseTablePolicy>;

/**
 * `columns` and `reference_columns` are paired by position, the first with the first and so on.
 * The rules demand equal lengths, and that `tenant_link` and `guard_trigger` are given together or
 * not at all.
 */
export const DatabaseForeignKey = closed(() => ({
  name: DATABASE_NAME,
  columns: NAMES,
  reference_table: TABLE_NAME,
  reference_columns: NAMES,
  on_delete: z.enum(['cascade', 'restrict', 'set null', 'no action']),
  /** How a foreign key without the firm's id is kept within the firm; `guard_trigger` enforces it. */
  tenant_link: z.enum(['common_or_same_company', 'guarded_nullable_company']).optional(),
  guard_trigger: DATABASE_NAME.optional(),
}));
export type DatabaseForeignKey = z.infer<typeof DatabaseForeignKey>;

/** A trigger that the table relies on, and that is made elsewhere. */
export const DatabaseTrigger = closed(() => ({
  name: DATABASE_NAME,
  function: DATABASE_NAME,
  body_md5: FINGERPRINT.optional(),
  definition_md5: FINGERPRINT.optional(),
  owner: z.literal('supabase_admin').optional(),
  security_definer: GIVEN,
  acl: z.enum(['trigger_service', 'trigger_service_writer', 'trigger_private']).optional(),
  search_path: z.array(z.enum(['pg_catalog', 'public', 'extensions', 'pg_temp'])).min(1),
  timing: z.enum(['before', 'after']),
  events: z.array(z.enum(['insert', 'update', 'delete'])).min(1),
  level: z.enum(['row', 'statement']),
}));
export type DatabaseTrigger = z.infer<typeof DatabaseTrigger>;

export const REQUEST_ID_EXPRESSION = "payload ->> 'request_id'";
/**
 * In PostgreSQL, `?` asks whether a JSON object has a key, so alerts without a request id stay out
 * of the index. The rules compare this text and the expression above exactly, so both sides must
 * use these constants.
 */
export const REQUEST_ALERTS_ONLY = "alert_type = 'dashboard.agent_action' and payload ? 'request_id'";

/**
 * `order` gives one direction for each entry of `columns`, in the same positions. A new `where`
 * condition must begin with the column that it tests, because `can_be_left_empty` reads its first
 * word.
 */
export const DatabaseIndex = closed(() => ({
  name: DATABASE_NAME,
  columns: NAMES,
  expression: z.literal(REQUEST_ID_EXPRESSION).optional(),
  unique: z.boolean().default(false),
  order: z.array(z.enum(['asc', 'desc'])).optional(),
  where: z
    .enum([
      'deleted_at is null',
      'deprecated_at is null',
      'company_id is null',
      'company_id is not null',
      REQUEST_ALERTS_ONLY,
    ])
    .optional(),
}));
export type DatabaseIndex = z.infer<typeof DatabaseIndex>;

/** What clients may do. `insert` and `update` list the columns that they may write. */
export const DatabaseGrants = closed(() => ({
  select: z.boolean().default(false),
  select_scope: z.enum(['columns', 'table']).optional(),
  insert: z.array(DATABASE_NAME).default([]),
  update: z.array(DATABASE_NAME).default([]),
  delete: z.boolean().default(false),
  /** The only columns that a reader may read. */
  reader: NAMES.optional(),
}));
export type DatabaseGrants = z.infer<typeof DatabaseGrants>;

/** The audit action for each kind of write. */
export const DatabaseAudit = closed(() => ({
  actions: closed({
    insert: DOTTED_CODE.optional(),
    update: DOTTED_CODE.optional(),
    delete: DOTTED_CODE.optional(),
  }),
  identity_columns: NAMES,
}));
export type DatabaseAudit = z.infer<typeof DatabaseAudit>;

/** The shape of a table declaration, before the cross-field rules. */
export const DatabaseTableParts = closed(() => ({
  name: TABLE_NAME,
  /** Rows of a firm, or rows that all firms share. */
  regime: z.enum(['tenant', 'reference']),
  comment: text({ min: 1, max: 500 }).optional(),
  surface_tables: z.array(TABLE_NAME).default([]),
  columns: z.array(DatabaseColumnDeclaration).min(1),
  primary_key: NAMES,
  primary_key_inline: z.boolean().optional(),
  unique_keys: z.array(closed({ name: DATABASE_NAME, columns: NAMES })).optional(),
  foreign_keys: z.array(DatabaseForeignKey).default([]),
  checks: z.array(DatabaseCheckDeclaration).default([]),
  external_triggers: z.array(DatabaseTrigger).optional(),
  indexes: z.array(DatabaseIndex).default([]),
  grants: DatabaseGrants,
  policy: DatabaseTablePolicy,
  writer_access: GIVEN,
  technical_service_access: GIVEN,
  provenance_reader_access: z.enum(['proof', 'cursor', 'registry']).optional(),
  /** The member to whom a row is addressed. */
  recipient_column: DATABASE_NAME.optional(),
  insert_policy: z.literal('tenant_admin').optional(),
  audit: DatabaseAudit.optional(),
}));
/**
 * Most lists are empty arrays after parsing when left out, but `unique_keys` and
 * `external_triggers` stay undefined, so the rules supply an empty list for those two.
 */
export type DatabaseTableParts = z.infer<typeof DatabaseTableParts>;
