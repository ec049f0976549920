import { z } from 'zod';
import { closed, with_rules } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { DATABASE_NAME, DatabaseTableParts, FINGERPRINT } from './database-parts.ts';
import { database_table_faults } from './database-rules.ts';

/**
 * A back-end table: its structure, who may read and write it, and what is audited. The application validates nothing
 * with the contracts of this file, `database-parts.ts` and `database-rules.ts`: they are there for a hosted back end.
 */
export const DatabaseTableDeclaration = with_rules(DatabaseTableParts, [
  { faults_of: (table) => database_table_faults(table).map((message) => ({ message })) },
]);
export type DatabaseTableDeclaration = z.infer<typeof DatabaseTableDeclaration>;

const FILLED = text({ min: 1 });
const DEFINITION = { name: z.string(), def: z.string() };
const CLIENT_ROLES = ['anon', 'authenticated', 'service_role', 'zelu_writer'] as const;

const ColumnGrant = with_rules(
  closed(() => ({ grantee: z.enum([...CLIENT_ROLES, 'zelu_reader']), privilege: z.string(), column: z.string() })),
  [
    {
      holds: ({ grantee, privilege }) => grantee !== 'zelu_reader' || privilege === 'SELECT',
      message: 'zelu_reader : SELECT de colonne seulement',
    },
  ],
);

/** A schema, a function's name and the types of its arguments. */
const SIGNATURE = text({
  pattern:
    /^[a-z_][a-z0-9_]*\.[a-z_][a-z0-9_]*\((?:[a-z_][a-z0-9_. ]*(?:\[\])*(?:, *[a-z_][a-z0-9_. ]*(?:\[\])*)*)?\)$/,
});

/** A table as the database itself describes it, to be compared with its declaration. */
export const DatabaseCatalogSnapshot = closed(() => ({
  name: DATABASE_NAME,
  catalog: closed({
    rls: z.boolean(),
    rls_forced: z.boolean(),
    owner: FILLED,
    comment: z.string().nullable(),
    columns: z
      .array(
        closed({
          name: z.string(),
          type: z.string(),
          comment: z.string().nullable(),
          default: z.string().nullable(),
          identity: z.string(),
          not_null: z.boolean(),
          generated: z.string(),
        }),
      )
      .min(1),
    constraints: z.array(closed({ ...DEFINITION, type: z.string() })).nullable(),
    indexes: z.array(closed(DEFINITION)).nullable(),
    policies: z
      .array(
        closed({
          name: z.string(),
          cmd: z.string(),
          roles: z.array(z.string()),
          using: z.string().nullable(),
          check: z.string().nullable(),
          permissive: z.boolean(),
        }),
      )
      .nullable(),
    table_grants: z.array(closed({ grantee: z.enum(CLIENT_ROLES), privilege: z.string() })).nullable(),
    column_grants: z.array(ColumnGrant).nullable(),
    triggers: z.array(closed({ ...DEFINITION, enabled: z.string() })).nullable(),
  }),
  functions: z
    .array(
      closed({
        signature: SIGNATURE,
        definition_md5: FINGERPRINT,
        body_md5: FINGERPRINT,
        owner: FILLED,
        language: FILLED,
        security_definer: z.boolean(),
        config: z.array(z.string()).nullable(),
        acl: z.array(z.string()).nullish(),
      }),
    )
    .default([]),
  operations: z.array(FILLED).min(1),
}));
export type DatabaseCatalogSnapshot = z.infer<typeof DatabaseCatalogSnapshot>;
