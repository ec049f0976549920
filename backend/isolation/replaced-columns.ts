import type { Transaction } from '#backend/database/transaction.ts';

/** Statements that have the database note each filled column of an existing row that is overwritten. */
export const note_replaced_columns = (for_each_firm_table: (statement: string) => string) => [
  'create table saved.replaced (name text unique)',
  `create function saved.note_replaced() returns trigger language plpgsql security definer as $$
   begin
     -- A row that the same transaction has made holds nobody's work.
     if old.xmin::text = (txid_current() % (2^32)::bigint)::text then return null; end if;
     insert into saved.replaced
       select tg_table_name || '.' || former.key
       from jsonb_each(to_jsonb(old)) as former join jsonb_each(to_jsonb(new)) as later using (key)
       where former.value <> later.value and former.value not in ('null', '""', '[]', '{}')
     on conflict do nothing;
     return null;
   end $$`,
  for_each_firm_table(
    'create trigger replaced after update on %1$I for each row execute function saved.note_replaced()',
  ),
];

/** What the application keeps up to date by itself. */
const MAINTAINED =
  /^(?:(?:cell_value_provenance|documents_chunks|facettes|frequences|revisions)\.|documents\.(?:characters|locator|lot_id)$)/;
/** A state is moved on by a decision, which says itself from which state it starts. */
const STATES = /\.(?:\w+_at|\w+_by|annulation_lot|\w+_le|\w*status|statut|etat|revision|schema_version)$/;

/** The columns with values of people that were overwritten since the last call. */
export async function take_replaced_columns(tx: Transaction): Promise<string[]> {
  const rows = await tx.rows<{ name: string }>('delete from saved.replaced returning name');
  return rows
    .map(({ name }) => name)
    .filter((name) => !MAINTAINED.test(name) && !STATES.test(name))
    .sort();
}

/** Operations that overwrite a filled column without being declared as replacing a value, and why nobody loses work. */
export const UNMARKED: Readonly<Record<string, string>> = {
  'classement/delete-category': 'the records move to the category that the dialog has asked for',
  'invite-user invitation_create': 'a new invitation stands in for the former one',
  'invite-user invitation_replace': 'a new link replaces the former one',
  'invite-user invitation_revoke': 'a new link replaces the former one',
  'notebook/add-column': 'the columns behind the new one move on by one place',
  'seo-gate-check': 'each check of an intention has a verdict of its own, and all are kept',
  'seo-intentions resolve': 'each check of an intention has a verdict of its own, and all are kept',
  'seo-ontology membership_set': 'a subject is primary or secondary: whoever changes that has seen the other',
  'settings-write/installation-declare': 'an installation tells its own version',
  // A switch has two positions: whoever changes it has seen the other
  'process-models chat_modele': 'a switch',
  set_module_active: 'a switch',
  set_cle_plateforme_ia: 'a switch',
  'set_cle_plateforme_ia set_cle_plateforme_ia': 'a switch',
};
