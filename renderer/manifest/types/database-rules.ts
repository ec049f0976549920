// Used by `database-table.ts` only, which says what it is for.
import { all_different } from '#contract/kit/distinct.ts';
import { same_list } from '#contract/kit/lists.ts';
import {
  type DatabaseCheckDeclaration,
  type DatabaseCheckExpression,
  type DatabaseColumnDeclaration,
  type DatabaseForeignKey,
  type DatabaseIndex,
  type DatabaseTableParts,
  type DatabaseTablePolicy,
  type DatabaseTrigger,
  REQUEST_ALERTS_ONLY,
  REQUEST_ID_EXPRESSION,
} from './database-parts.ts';

/** A declaration, with derived values that most rules need. */
type Table = DatabaseTableParts & {
  of_firm: boolean;
  /**
   * Gives undefined for a name that the table doesn't declare, which is how the rules test whether
   * a column exists.
   */
  column: (name: string) => DatabaseColumnDeclaration | undefined;
  triggers: readonly DatabaseTrigger[];
  /** Clients may write to it in some way. */
  client_writes: boolean;
};

/**
 * A rule yields its messages one by one, and yields nothing when the table complies.
 */
type Messages = Generator<string, void>;

/** The rules of data governance, in the order in which their messages are given. */
const RULES: readonly ((table: Table) => Messages)[] = [
  columns_are_distinct,
  closed_accesses,
  primary_key,
  history_has_an_actor,
  reads,
  link_to_the_firm,
  lists_without_repeats,
  special_indexes,
  trigger_proofs,
  policy_suits_regime,
  writers,
  recipients,
  writes_are_journaled,
  journal_actions,
  granted_columns,
  index_columns,
  unique_keys,
  checked_columns,
  foreign_keys,
];

/** One message for each thing that breaks a rule. */
export function database_table_faults(parts: DatabaseTableParts): string[] {
  // If a name occurs twice, the map keeps the last column. That is why `columns_are_distinct`
  // reads the list itself rather than this lookup.
  const columns = new Map(parts.columns.map((column) => [column.name, column]));
  const { insert, update } = parts.grants;
  const table: Table = {
    ...parts,
    of_firm: parts.regime === 'tenant',
    column: (name) => columns.get(name),
    triggers: parts.external_triggers ?? [],
    client_writes: insert.length > 0 || update.length > 0 || parts.grants.delete,
  };
  // Every rule runs, even after others have found faults, so rules must cope with missing columns
  // and other broken parts. Messages follow the order of `RULES`, then the order of yields within
  // a rule, and the tests compare that order exactly.
  return RULES.flatMap((rule) => [...rule(table)]);
}

function* columns_are_distinct({ columns }: Table): Messages {
  if (!all_different(columns.map(({ name }) => name))) yield 'colonne système en double';
}

/**
 * Two special accesses are allowed only on tables that are closed to clients. Technical access
 * needs a reference table under `reference_read_rls` with no provenance reader; a provenance
 * reader needs a table that fits its kind.
 */
function* closed_accesses(table: Table): Messages {
  const { policy, grants, provenance_reader_access: reader } = table;
  // Closed means no reading by clients, no writing by clients and no writer access either.
  const closed_to_clients = !grants.select && !table.client_writes && !table.writer_access;

  if (
    table.technical_service_access &&
    !(!table.of_firm && policy === 'reference_read_rls' && closed_to_clients && !reader)
  ) {
    yield 'accès technique réservé aux références fermées avec RLS';
  }
  // For example, the kind `cursor` on `provenance_read_cursors` is still refused if the table has
  // no `actor_id` column.
  if (reader && !(closed_to_clients && PROVENANCE_TABLES[reader](table))) {
    yield 'accès provenance réservé aux preuves fermées et à leurs curseurs';
  }
}

const PROOF_TABLES = ['cell_value_provenance', 'cell_current_provenance', 'process_runs'];

/**
 * Each kind of reader has its own test of the table. Since the keys are spelled out, a kind added
 * to the schema alone won't compile in `closed_accesses`. Only `registry` expects a reference
 * table; the other two expect a firm's.
 */
const PROVENANCE_TABLES: Record<'proof' | 'cursor' | 'registry', (table: Table) => boolean> = {
  proof: ({ of_firm, name }) => of_firm && PROOF_TABLES.includes(name),
  cursor: ({ of_firm, name, column }) =>
    of_firm && name === 'provenance_read_cursors' && column('actor_id') !== undefined,
  registry: ({ of_firm, name, policy }) =>
    !of_firm && name === 'process_version_registry' && policy === 'reference_read',
};

function* primary_key({ primary_key, primary_key_inline, column, of_firm }: Table): Messages {
  if (primary_key.some((name) => !column(name))) yield 'clé primaire hors colonnes';
  // An unknown name gives undefined here, so it is reported by the line above and not a second
  // time as nullable.
  if (primary_key.some((name) => column(name)?.nullable)) yield 'clé primaire nullable interdite';
  if (of_firm && !column('company_id')) yield 'table tenant sans company_id';
  // An inline key is written on its column, so it can't span two.
  if (primary_key_inline && primary_key.length > 1) yield 'clé primaire inline incompatible';
}

function* history_has_an_actor({ policy, column }: Table): Messages {
  // A missing `actor` column has no type either, so absence and a wrong type give the same
  // message.
  if (policy === 'tenant_history' && column('actor')?.type !== 'uuid') yield 'historique sans acteur UUID';
}

const HISTORY_READERS =
  "lecture lectrice refusée : profil historique réservé à l'adoption, droit lecteur réservé à la création";
const SHARED_READERS = 'lecture lectrice refusée : table de référence sans borne tenant';

/** Why column-level readers are not allowed under a policy; null where they are. */
const READER_REFUSALS: Record<DatabaseTablePolicy, string | null> = {
  tenant_admin: null,
  tenant_read: null,
  tenant_recipient: null,
  tenant_history: HISTORY_READERS,
  tenant_token: HISTORY_READERS,
  tenant_common_token: 'lecture lectrice refusée : lecture membre des lignes communes (OR) hors grammaire',
  reference_read: SHARED_READERS,
  reference_read_rls: SHARED_READERS,
};

/**
 * The checks on readers don't exclude one another. Under `tenant_token`, a grant of `reader:
 * ['label']` without `select` yields both the policy's refusal and the message that there is no
 * member access to narrow.
 */
function* reads(table: Table): Messages {
  const { select, select_scope, reader } = table.grants;
  if (select_scope === 'table' && !select) yield 'lecture de table sans droit SELECT';
  if (reader) {
    if (!reader_is_bounded(table, reader)) yield 'lecture lectrice hors colonnes tenant non sensibles';
    const refusal = READER_REFUSALS[table.policy];
    if (refusal) yield refusal;
    if (!select) yield 'lecture lectrice refusée : aucune lecture membre à restreindre';
  }
  // A grant on the whole table can't leave a column out, so one sensitive column is enough to rule
  // out this scope.
  if (select_scope === 'table' && table.columns.some(({ sensitive }) => sensitive)) {
    yield 'lecture de table exposant une colonne sensible';
  }
}

function reader_is_bounded(table: Table, reader: readonly string[]): boolean {
  return (
    table.of_firm &&
    !table.technical_service_access &&
    !table.provenance_reader_access &&
    all_different(reader) &&
    reader.every((name) => table.column(name)?.sensitive === false)
  );
}

/**
 * Ties each row of a firm's table to `companies` through `company_id`, and keeps that column out
 * of reference tables.
 */
function* link_to_the_firm({ of_firm, policy, column, foreign_keys }: Table): Messages {
  const company = column('company_id');
  const may_be_common = policy === 'tenant_common_token';

  if (!of_firm && company) yield 'table de référence avec company_id interdite : RLS tenant requise';
  // A missing column is left to `primary_key`, which has already reported it. A nullable one is
  // accepted only under `tenant_common_token`, where null marks a row common to all firms.
  if (of_firm && company && (company.type !== 'uuid' || (company.nullable && !may_be_common))) {
    yield 'company_id doit être un uuid conforme à sa politique';
  }
  // Under the common policy, null is not just allowed but required to be possible. The message is
  // also given when the column doesn't exist.
  if (may_be_common && !company?.nullable) yield 'politique commune sans company_id nullable';
  if (of_firm && !foreign_keys.some(is_link_to_companies)) yield 'company_id sans référence à companies(id)';
}

function is_link_to_companies({ reference_table, columns, reference_columns }: DatabaseForeignKey): boolean {
  // The key must consist of `company_id` alone, so looking at the first referenced column is
  // enough; `foreign_keys` reports lists of different lengths.
  return reference_table === 'companies' && same_list(columns, ['company_id']) && reference_columns[0] === 'id';
}

function* lists_without_repeats({ primary_key, surface_tables }: Table): Messages {
  if (!all_different(primary_key)) yield 'clé primaire répétée';
  if (!all_different(surface_tables)) yield 'table de surface répétée';
}

function* special_indexes(table: Table): Messages {
  for (const index of table.indexes) {
    // This index must skip both tests below, since it has an expression and its condition begins
    // with `alert_type`, not with a nullable timestamp or UUID. Renamed to `other`, the index of
    // the test's `alerts` table gets both messages.
    if (is_index_of_request_alerts(table, index)) continue;
    if (index.expression) yield "index d'expression incompatible";
    if (index.where && !can_be_left_empty(table, index.where)) {
      yield 'index partiel sans colonne nullable compatible';
    }
  }
}

/** The only expression index allowed: it keeps an assistant's request from alerting a member twice. */
function is_index_of_request_alerts({ name, column }: Table, index: DatabaseIndex): boolean {
  return (
    name === 'alerts' &&
    column('payload')?.type === 'jsonb' &&
    index.name === 'alerts_agent_action_request_unique' &&
    index.expression === REQUEST_ID_EXPRESSION &&
    index.where === REQUEST_ALERTS_ONLY &&
    index.unique &&
    !index.order &&
    same_list(index.columns, ['company_id', 'member_id'])
  );
}

/** Whether the column tested by a partial index (the condition's first word) is a nullable timestamp or UUID. */
function can_be_left_empty({ column }: Table, condition: string): boolean {
  // `deleted_at is null` gives `deleted_at`. The split always returns at least one part, so the
  // fallback only satisfies the type checker.
  const tested = column(condition.split(' ', 1)[0] ?? '');
  // `company_id is null` therefore passes where `company_id` is nullable, and is refused on an
  // ordinary firm's table, where the condition could never hold.
  return tested?.nullable === true && ['timestamptz', 'uuid'].includes(tested.type);
}

/**
 * Every external trigger needs a fingerprint; those that run with their owner's rights, and those
 * on token tables, must prove more.
 */
function* trigger_proofs({ triggers, policy }: Table): Messages {
  for (const trigger of triggers) {
    if (trigger.security_definer && !is_private_system_trigger(trigger)) {
      yield 'trace système sans propriétaire, ACL privée ou empreinte de corps';
    }
    if (!has_fingerprint(trigger)) yield 'empreinte de fonction de déclencheur absente';
    // Token policies need both the owner and the ACL on every trigger, not only on the guard.
    if (is_token_policy(policy) && !(trigger.owner && trigger.acl)) {
      yield 'déclencheur à jeton sans propriétaire ou ACL exactes';
    }
  }
  // A definition fingerprint alone won't do here, although `is_guard` accepts one: the guard must
  // carry `body_md5`. A trigger for `insert` only is no guard, because updates would escape it.
  if (policy === 'tenant_common_token' && !triggers.some((each) => is_guard(each, 'before') && each.body_md5)) {
    yield "politique commune sans garde d'identité attestée";
  }
}

function is_private_system_trigger(trigger: DatabaseTrigger): boolean {
  // Exactly the body is fingerprinted: a `definition_md5` beside it makes the trigger fail, as
  // does any other search path.
  return (
    trigger.owner === 'supabase_admin' &&
    trigger.acl === 'trigger_private' &&
    trigger.body_md5 !== undefined &&
    trigger.definition_md5 === undefined &&
    same_list(trigger.search_path, ['pg_catalog', 'public', 'pg_temp'])
  );
}

/** A trigger that fires for every row written by clients, and whose function is the reviewed one. */
function is_guard(trigger: DatabaseTrigger, timing: DatabaseTrigger['timing']): boolean {
  // Deletes needn't be covered: this is asked of token tables, where `writes_are_journaled`
  // refuses a delete grant, and of guards that check the firm of a written row.
  return (
    trigger.timing === timing &&
    trigger.level === 'row' &&
    trigger.events.includes('insert') &&
    trigger.events.includes('update') &&
    has_fingerprint(trigger) &&
    trigger.owner !== undefined &&
    trigger.acl !== undefined
  );
}

function has_fingerprint({ body_md5, definition_md5 }: DatabaseTrigger): boolean {
  return body_md5 !== undefined || definition_md5 !== undefined;
}

/**
 * The two `reference_` policies belong to reference tables and to no others, so a table gets at
 * most one of these messages.
 */
function* policy_suits_regime({ of_firm, policy }: Table): Messages {
  const is_shared = policy === 'reference_read' || policy === 'reference_read_rls';
  if (!of_firm && !is_shared) yield 'politique de référence invalide';
  if (of_firm && is_shared) yield 'politique tenant invalide';
}

function is_token_policy(policy: DatabaseTablePolicy): boolean {
  return policy === 'tenant_token' || policy === 'tenant_common_token';
}

const CLIENT_WRITE_POLICIES: readonly DatabaseTablePolicy[] = [
  'tenant_admin',
  'tenant_recipient',
  'tenant_history',
  'tenant_token',
  'tenant_common_token',
];

/**
 * Writer access is an alternative to client grants, never an addition to them. The `alerts` table
 * of the tests qualifies: it has a recipient policy, an audit without a delete action, and no
 * client writes.
 */
function* writers({ writer_access, client_writes, policy, audit }: Table): Messages {
  const writer_is_journaled = is_token_policy(policy) || (policy === 'tenant_recipient' && audit);
  if (writer_access && (!writer_is_journaled || client_writes || audit?.actions.delete)) {
    yield 'accès écrivain sans RPC auditée ou avec droit REST';
  }
  if (client_writes && !CLIENT_WRITE_POLICIES.includes(policy)) yield 'écriture sans politique admin';
}

function* recipients({ policy, recipient_column, insert_policy, column, grants, foreign_keys }: Table): Messages {
  // Outside this policy the two parameters must be absent, and the remaining tests don't apply.
  if (policy !== 'tenant_recipient') {
    if (recipient_column || insert_policy) yield 'paramètre destinataire hors politique';
    return;
  }
  const recipient = column(recipient_column ?? '');
  // A column that doesn't exist, isn't a UUID or may be null gives this one message.
  if (recipient?.type !== 'uuid' || recipient.nullable) yield 'destinataire UUID obligatoire absent';
  if (grants.delete) yield 'suppression par destinataire interdite';
  if (!foreign_keys.some((key) => is_link_to_member(key, recipient_column))) {
    yield 'destinataire non lié au cabinet par FK composite';
  }
  // A grant to insert is not enough by itself: `insert_policy` must name who may do it.
  if (grants.insert.length > 0 && !insert_policy) yield 'insertion sans voie contrôlée';
}

/**
 * The key must join firm and member together, so that a row can be addressed only to someone with
 * a role in the same firm. A key on the member alone would accept members of other firms. `set
 * null` is refused, as the recipient is required.
 */
function is_link_to_member(key: DatabaseForeignKey, recipient_column: string | undefined): boolean {
  return (
    key.reference_table === 'companies_roles' &&
    recipient_column !== undefined &&
    same_list(key.columns, ['company_id', recipient_column]) &&
    same_list(key.reference_columns, ['company_id', 'user_id']) &&
    (key.on_delete === 'restrict' || key.on_delete === 'cascade')
  );
}

function* writes_are_journaled({ policy, grants, audit, triggers, client_writes, writer_access }: Table): Messages {
  const is_history = policy === 'tenant_history';
  const reads_whole_table = grants.select && grants.select_scope === 'table';
  // An `after` trigger on each inserted and updated row takes the place of an audit declaration,
  // for token policies only.
  const is_traced = is_token_policy(policy) && triggers.some((trigger) => is_guard(trigger, 'after'));

  if (client_writes && !audit && !is_history && !is_traced) yield 'écriture sans audit';
  if (is_token_policy(policy)) {
    // Writer access counts as both inserting and updating, since `writers` forbids client grants
    // beside it.
    const inserts = grants.insert.length > 0 || writer_access;
    const updates = grants.update.length > 0 || writer_access;
    if (!reads_whole_table || !inserts || !updates || grants.delete) {
      yield 'politique à jeton : lecture de table, insertion et mise à jour seules';
    }
  }
  // History is append-only: clients read the whole table and may insert, but updates, deletes and
  // an audit declaration are all refused.
  if (is_history && (audit || grants.update.length > 0 || grants.delete || !reads_whole_table)) {
    yield 'historique : lecture de table seule, insertion éventuelle sans mutation';
  }
}

function* journal_actions({ name, grants, audit, writer_access }: Table): Messages {
  // A missing audit is the concern of `writes_are_journaled`, so nothing is repeated here.
  if (!audit) return;
  const granted = { insert: grants.insert.length > 0, update: grants.update.length > 0, delete: grants.delete };
  for (const write of ['insert', 'update', 'delete'] as const) {
    const action = audit.actions[write];
    // A granted insert on `reminders` needs exactly `reminders.insert`; `reminders.create` is
    // refused. An action without a grant is accepted only with writer access, which writes without
    // client grants.
    if (granted[write]) {
      if (action !== `${name}.${write}`) yield `action de journal ${write} absente ou incompatible`;
    } else if (action && !writer_access) {
      yield `action de journal ${write} sans écriture`;
    }
  }
}

function* granted_columns({ grants, audit, columns, column }: Table): Messages {
  const written = [...grants.insert, ...grants.update];
  if ([...written, ...(audit?.identity_columns ?? [])].some((name) => !column(name))) {
    yield 'grant ou identité hors colonnes';
  }
  // The schema demands at least one column; on an empty list `every` would be true and give this
  // message wrongly.
  if (grants.select && columns.every(({ sensitive }) => sensitive)) yield 'lecture sans colonne autorisée';
  if (written.some((name) => column(name)?.sensitive)) yield 'colonne sensible en écriture client';
}

function* index_columns({ indexes, column }: Table): Messages {
  for (const { columns, order } of indexes) {
    if (columns.some((name) => !column(name))) yield 'index hors colonnes';
    if (order && order.length !== columns.length) yield "ordre d'index incompatible avec ses colonnes";
  }
}

function* unique_keys({ unique_keys = [], column }: Table): Messages {
  for (const { columns } of unique_keys) {
    if (columns.some((name) => !column(name)) || !all_different(columns)) {
      yield 'contrainte unique hors colonnes ou répétée';
    }
  }
}

function* checked_columns({ checks, column }: Table): Messages {
  // There is one message for each unknown column, not for each check, so a single nested
  // expression can give several.
  for (const name of checks.flatMap(columns_of_check)) {
    if (!column(name)) yield 'CHECK hors colonnes';
  }
}

function columns_of_check(check: DatabaseCheckDeclaration): string[] {
  return 'expression' in check ? columns_of_expression(check.expression) : [check.column];
}

function columns_of_expression(expression: DatabaseCheckExpression): string[] {
  // Nested `all` terms are flattened from left to right. The last return relies on type narrowing:
  // a new kind without a `column` field won't compile until it has a case of its own.
  if (expression.kind === 'all') return expression.terms.flatMap(columns_of_expression);
  if (expression.kind === 'nullable_order') return [expression.from, expression.to];
  return [expression.column];
}

function* foreign_keys(table: Table): Messages {
  for (const key of table.foreign_keys) {
    if (key.columns.some((name) => !table.column(name)) || key.columns.length !== key.reference_columns.length) {
      yield 'FK invalide';
    }
    // Keys to `companies` are left out because `link_to_the_firm` deals with them. Any other key
    // must be shown to stay within the firm.
    if (table.of_firm && key.reference_table !== 'companies' && !stays_within_firm(table, key)) {
      yield 'FK tenant sans company_id à la même position';
    }
    // True when just one of the two is given: a link without its trigger, or a trigger without its
    // link.
    if ((key.tenant_link === undefined) !== (key.guard_trigger === undefined)) {
      yield 'liaison tenant gardée incomplète';
    }
  }
}

/**
 * One of three proofs is enough: the key carries the firm's id itself, a wider key that carries it
 * covers the same columns, or a trigger guards the link.
 */
function stays_within_firm(table: Table, key: DatabaseForeignKey): boolean {
  return (
    carries_firm(key) ||
    table.foreign_keys.some((other) => carries_firm(other) && covers(other, key)) ||
    is_guarded_link(table, key)
  );
}

function carries_firm({ columns, reference_columns }: DatabaseForeignKey): boolean {
  // Position matters: `company_id, label` pointing to `label, company_id` has the firm's id on
  // both sides but pairs it with a label, so it fails.
  return columns.some((name, place) => name === 'company_id' && reference_columns[place] === 'company_id');
}

/** Whether a key joins the same columns to the same ones of the same table, among others. */
function covers(other: DatabaseForeignKey, key: DatabaseForeignKey): boolean {
  // Each pair becomes one string, such as `label label`. Names can't contain spaces, so two
  // different pairs never give the same string.
  const joined = ({ columns, reference_columns }: DatabaseForeignKey) =>
    columns.map((name, place) => `${name} ${reference_columns[place]}`);
  const others = joined(other);
  return other.reference_table === key.reference_table && joined(key).every((pair) => others.includes(pair));
}

function is_guarded_link({ triggers, policy }: Table, { tenant_link, guard_trigger }: DatabaseForeignKey): boolean {
  // A key without `guard_trigger` finds nothing, since every trigger has a name, and is then
  // refused on the next line.
  const guard = triggers.find(({ name }) => name === guard_trigger);
  if (!tenant_link || !guard || !is_guard(guard, 'before')) return false;
  // The two links need different fingerprints: the definition for `common_or_same_company`, the
  // body for `guarded_nullable_company`, which is also limited to the common policy.
  if (tenant_link === 'common_or_same_company') return guard.definition_md5 !== undefined;
  return policy === 'tenant_common_token' && guard.body_md5 !== undefined;
}
