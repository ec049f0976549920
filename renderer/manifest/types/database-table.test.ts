/*
 * Checks which table declarations are accepted and which messages the others get, by parsing them
 * with `DatabaseTableDeclaration`. A few valid declarations serve as bases, and each case spreads
 * one of them and changes only what it is about, so an edit to a base reaches many cases. Messages
 * are compared as complete ordered lists, which also fixes the order of the rules. The last tests
 * cover the SQL defaults of columns and the column privileges in a catalogue snapshot.
 */
import { describe, expect, test } from 'vitest';
import type { z } from 'zod';
import { DatabaseColumnDeclaration, type DatabaseForeignKey, type DatabaseTrigger } from './database-parts.ts';
import { DatabaseCatalogSnapshot, DatabaseTableDeclaration } from './database-table.ts';

/**
 * The type before parsing, so the fixtures may omit whatever has a default.
 */
type Declaration = z.input<typeof DatabaseTableDeclaration>;

/**
 * Has the form of a digest, 32 hexadecimal digits, which is all that the schema tests.
 */
const MD5 = 'a'.repeat(32);
const TO_FIRM: DatabaseForeignKey = {
  name: 'company',
  columns: ['company_id'],
  reference_table: 'companies',
  reference_columns: ['id'],
  on_delete: 'cascade',
};
/**
 * `as const` keeps `'uuid'` a literal; widened to a string, it wouldn't fit the list of column
 * types.
 */
const ID = { name: 'id', type: 'uuid' } as const;
const COMPANY = { name: 'company_id', type: 'uuid' } as const;
const SECRET = { name: 'secret', type: 'text', sensitive: true } as const;

/**
 * A valid table of a firm. The insert grant needs the audit beside it, with an action made of the
 * table's name and the write. The nullable `deleted_at` is there for the partial index.
 */
const TABLE: Declaration = {
  name: 'reminders',
  regime: 'tenant',
  columns: [ID, COMPANY, { name: 'label', type: 'text' }, { name: 'deleted_at', type: 'timestamptz', nullable: true }],
  primary_key: ['id'],
  foreign_keys: [TO_FIRM],
  grants: { select: true, insert: ['label'] },
  policy: 'tenant_admin',
  audit: { actions: { insert: 'reminders.insert' }, identity_columns: ['id'] },
};
/**
 * The audit has to go along with the insert grant; its insert action would otherwise be reported
 * as an action without a write.
 */
const READ_ONLY: Declaration = { ...TABLE, grants: { select: true }, audit: undefined };
/**
 * It has no `company_id`, which a reference table must not have.
 */
const REFERENCE: Declaration = {
  name: 'countries',
  regime: 'reference',
  columns: [{ name: 'code', type: 'text' }],
  primary_key: ['code'],
  grants: { select: true },
  policy: 'reference_read',
};

/**
 * Meets all that `is_guard` asks of a `before` trigger. It carries the body's fingerprint because
 * the common policy and `guarded_nullable_company` both insist on that one.
 */
const GUARD: DatabaseTrigger = {
  name: 'guard',
  function: 'check_company',
  body_md5: MD5,
  owner: 'supabase_admin',
  acl: 'trigger_service',
  search_path: ['public'],
  timing: 'before',
  events: ['insert', 'update'],
  level: 'row',
};
/**
 * With no audit in `SHARED`, this trigger is what makes its writes count as traced.
 */
const TRACE: DatabaseTrigger = { ...GUARD, name: 'trace', timing: 'after' };
/**
 * The parts depend on each other: the common policy needs a nullable `company_id`, a guard, a
 * select on the whole table, and both inserts and updates. Without `TRACE` it would get `écriture
 * sans audit`.
 */
const SHARED: Declaration = {
  ...TABLE,
  columns: [ID, { ...COMPANY, nullable: true }, { name: 'label', type: 'text' }],
  policy: 'tenant_common_token',
  grants: { select: true, select_scope: 'table', insert: ['label'], update: ['label'] },
  external_triggers: [GUARD, TRACE],
  audit: undefined,
};

/**
 * Clients may only read it; the audited inserts and updates are allowed because of
 * `writer_access`. Its key to `companies_roles` proves that the recipient belongs to the firm, and
 * its index is the one expression index that the rules accept.
 */
const ALERTS: Declaration = {
  name: 'alerts',
  regime: 'tenant',
  columns: [ID, COMPANY, { name: 'member_id', type: 'uuid' }, { name: 'payload', type: 'jsonb' }],
  primary_key: ['id'],
  foreign_keys: [
    TO_FIRM,
    {
      name: 'member',
      columns: ['company_id', 'member_id'],
      reference_table: 'companies_roles',
      reference_columns: ['company_id', 'user_id'],
      on_delete: 'cascade',
    },
  ],
  indexes: [
    {
      name: 'alerts_agent_action_request_unique',
      columns: ['company_id', 'member_id'],
      expression: "payload ->> 'request_id'",
      unique: true,
      where: "alert_type = 'dashboard.agent_action' and payload ? 'request_id'",
    },
  ],
  grants: { select: true },
  policy: 'tenant_recipient',
  recipient_column: 'member_id',
  writer_access: true,
  audit: { actions: { insert: 'alerts.insert', update: 'alerts.update' }, identity_columns: ['id'] },
};

/**
 * Doesn't carry the firm's id, so on a firm's table it needs either a wider key or a guard.
 */
const TO_MATTER: DatabaseForeignKey = {
  name: 'matter',
  columns: ['label'],
  reference_table: 'matters',
  reference_columns: ['label'],
  on_delete: 'restrict',
};
/**
 * Contains the pair `label` to `label` of `TO_MATTER` as well as the firm's id, and so covers that
 * key.
 */
const WITHIN_FIRM: DatabaseForeignKey = {
  ...TO_MATTER,
  name: 'matter_of_firm',
  columns: ['company_id', 'label'],
  reference_columns: ['company_id', 'label'],
};
/**
 * Valid only in a table like `SHARED`, which has both the trigger named `guard` and the common
 * policy.
 */
const GUARDED: DatabaseForeignKey = { ...TO_MATTER, tenant_link: 'guarded_nullable_company', guard_trigger: 'guard' };

/**
 * `safeParse` returns its error instead of throwing, and a valid declaration gives an empty list.
 * Faults of shape would appear here too, so a mistyped fixture fails its test rather than passing
 * unnoticed.
 */
function messages_of(declaration: Declaration): string[] {
  return DatabaseTableDeclaration.safeParse(declaration).error?.issues.map(({ message }) => message) ?? [];
}

// Each row uses something that the rules allow under conditions, so a rule made too strict shows
// up here.
test.each<[string, Declaration]>([
  ["a firm's table", TABLE],
  ['a shared list', REFERENCE],
  [
    'one that only a service reads',
    { ...REFERENCE, policy: 'reference_read_rls', grants: {}, technical_service_access: true },
  ],
  ['rows that are common or of a firm', SHARED],
  ['messages to a member', ALERTS],
  ['single columns for readers', { ...READ_ONLY, grants: { select: true, reader: ['id', 'label'] } }],
  [
    'an index on what is not in the trash',
    { ...TABLE, indexes: [{ name: 'live', columns: ['id'], where: 'deleted_at is null' }] },
  ],
  ["a link covered by one with the firm's id", { ...TABLE, foreign_keys: [TO_FIRM, TO_MATTER, WITHIN_FIRM] }],
  ['a guarded link', { ...SHARED, foreign_keys: [TO_FIRM, GUARDED] }],
])('%s keeps the rules', (_, declaration) => {
  expect(messages_of(declaration)).toEqual([]);
});

describe('a declaration that breaks rules is told each of them, in order', () => {
  // Only the name differs from the accepted index, which shows that the exception depends on the
  // exact name.
  const expression_index = ALERTS.indexes?.map((index) => ({ ...index, name: 'other' }));

  // The expected messages come first because `%j` prints the first value as the test's title. In
  // the second row, the policy's message precedes the one about writing because
  // `policy_suits_regime` runs before `writers`.
  test.each<[messages: string[], Declaration]>([
    [['politique tenant invalide'], { ...READ_ONLY, policy: 'reference_read' }],
    [['politique tenant invalide', 'écriture sans politique admin'], { ...TABLE, policy: 'reference_read' }],
    [
      ['colonne système en double', 'clé primaire hors colonnes', 'clé primaire répétée'],
      { ...TABLE, columns: [...TABLE.columns, ID], primary_key: ['key', 'key'] },
    ],
    [
      ['table tenant sans company_id', 'company_id sans référence à companies(id)'],
      { ...TABLE, columns: [ID, { name: 'label', type: 'text' }], foreign_keys: [] },
    ],
    [
      ['company_id doit être un uuid conforme à sa politique'],
      { ...TABLE, columns: [ID, { ...COMPANY, nullable: true }, { name: 'label', type: 'text' }] },
    ],
    [
      ['accès technique réservé aux références fermées avec RLS'],
      { ...REFERENCE, policy: 'reference_read_rls', technical_service_access: true },
    ],
    [
      ['accès provenance réservé aux preuves fermées et à leurs curseurs'],
      { ...READ_ONLY, name: 'provenance_read_cursors', grants: {}, provenance_reader_access: 'cursor' },
    ],
    [
      [
        "lecture lectrice refusée : profil historique réservé à l'adoption, droit lecteur réservé à la création",
        'lecture lectrice refusée : aucune lecture membre à restreindre',
        'politique à jeton : lecture de table, insertion et mise à jour seules',
      ],
      { ...READ_ONLY, policy: 'tenant_token', grants: { reader: ['label'] } },
    ],
    [
      ['lecture lectrice hors colonnes tenant non sensibles'],
      { ...READ_ONLY, columns: [...TABLE.columns, SECRET], grants: { select: true, reader: ['secret'] } },
    ],
    [
      ['lecture de table exposant une colonne sensible', 'colonne sensible en écriture client'],
      {
        ...TABLE,
        columns: [...TABLE.columns, SECRET],
        grants: { select: true, select_scope: 'table', insert: ['secret'] },
      },
    ],
    [
      ["index d'expression incompatible", 'index partiel sans colonne nullable compatible'],
      { ...ALERTS, indexes: expression_index },
    ],
    [
      ['index partiel sans colonne nullable compatible', "ordre d'index incompatible avec ses colonnes"],
      { ...TABLE, indexes: [{ name: 'live', columns: ['id'], order: ['asc', 'desc'], where: 'company_id is null' }] },
    ],
    [
      ["politique commune sans garde d'identité attestée", 'écriture sans audit'],
      { ...SHARED, external_triggers: [{ ...GUARD, events: ['insert'] }] },
    ],
    [
      ['trace système sans propriétaire, ACL privée ou empreinte de corps'],
      { ...TABLE, external_triggers: [{ ...TRACE, security_definer: true }] },
    ],
    [
      ['accès écrivain sans RPC auditée ou avec droit REST', 'destinataire non lié au cabinet par FK composite'],
      { ...ALERTS, foreign_keys: [TO_FIRM], audit: undefined },
    ],
    [
      ['action de journal insert absente ou incompatible', 'action de journal delete sans écriture'],
      {
        ...TABLE,
        audit: { actions: { insert: 'reminders.create', delete: 'reminders.delete' }, identity_columns: ['id'] },
      },
    ],
    [
      ['historique sans acteur UUID', 'historique : lecture de table seule, insertion éventuelle sans mutation'],
      { ...TABLE, policy: 'tenant_history' },
    ],
    [
      ['CHECK hors colonnes', 'CHECK hors colonnes'],
      {
        ...TABLE,
        checks: [
          {
            name: 'dates',
            expression: {
              kind: 'all',
              terms: [
                { kind: 'nullable_order', from: 'deleted_at', to: 'archived_at' },
                {
                  kind: 'all',
                  terms: [
                    { kind: 'jsonb_object', column: 'payload' },
                    { kind: 'max_bytes', column: 'label', max: 9 },
                  ],
                },
              ],
            },
          },
        ],
      },
    ],
    [
      ['FK tenant sans company_id à la même position', 'liaison tenant gardée incomplète'],
      { ...TABLE, foreign_keys: [TO_FIRM, { ...TO_MATTER, guard_trigger: 'guard' }] },
    ],
    [
      ['FK invalide', 'FK tenant sans company_id à la même position'],
      { ...TABLE, foreign_keys: [TO_FIRM, { ...WITHIN_FIRM, reference_columns: ['label', 'company_id', 'id'] }] },
    ],
  ])('%j', (messages, declaration) => {
    // Exact equality, so an extra, missing or moved message fails the case. Changing the order of
    // `RULES` therefore means changing these lists.
    expect(messages_of(declaration)).toEqual(messages);
  });
});

// The refused ones fail for different reasons: the first adds a term to a listed default, the
// second has a semicolon inside its quotes, and the third uses an exponent.
test.each([
  ['now()', true],
  ['12.5', true],
  ["'l''acte'::text", true],
  ["now() + interval '1 day'", false],
  ["'a;b'", false],
  ['1e3', false],
])('the SQL default %s is known: %s', (sql, known) => {
  const { error } = DatabaseColumnDeclaration.safeParse({ name: 'c', type: 'text', default: sql });
  // An accepted default must give no message at all, and a refused one exactly this message.
  expect(error?.issues.map(({ message }) => message) ?? []).toEqual(known ? [] : ['défaut SQL hors catalogue']);
});

test('a snapshot of the catalogue lets readers select single columns only', () => {
  // Only the privilege varies, so the difference between the two results below can come from
  // nothing else.
  const snapshot = (privilege: string) => ({
    name: 'reminders',
    catalog: {
      rls: true,
      rls_forced: true,
      owner: 'postgres',
      comment: null,
      columns: [
        { name: 'id', type: 'uuid', comment: null, default: null, identity: '', not_null: true, generated: '' },
      ],
      constraints: null,
      indexes: null,
      policies: null,
      table_grants: null,
      column_grants: [{ grantee: 'zelu_reader', privilege, column: 'id' }],
      triggers: null,
    },
    functions: [
      {
        signature: 'public.mots(text, extensions.vector[])',
        definition_md5: MD5,
        body_md5: MD5,
        owner: 'postgres',
        language: 'sql',
        security_definer: false,
        config: null,
      },
    ],
    operations: ['select'],
  });
  expect(DatabaseCatalogSnapshot.safeParse(snapshot('SELECT')).error).toBeUndefined();
  // `toMatchObject` ignores the other fields of an issue, but the arrays must have the same
  // length, so exactly one issue is expected.
  expect(DatabaseCatalogSnapshot.safeParse(snapshot('UPDATE')).error?.issues).toMatchObject([
    { message: 'zelu_reader : SELECT de colonne seulement' },
  ]);
});
