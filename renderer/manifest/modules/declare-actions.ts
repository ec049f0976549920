import type { ManifestAction, ReadAction, ReadAuditDeclaration, ReadAuditResource } from '../types/module-entry.ts';

type ActionOptions = Partial<Pick<ManifestAction, 'capacite' | 'label_key' | 'labels' | 'read_audit'>>;

/** An action performed by a capability, by default the one with the same code. */
export function capability_action(code: string, description: string, options: ActionOptions = {}): ManifestAction {
  const { capacite = code, ...others } = options;
  return { code, nature: 'action', capacite, description, ...others };
}

export type LabelledActionRow = [code: string, en: string, fr: string];

/** Actions listed on the module's settings page, with a label and no description. */
export function labelled_actions(rows: readonly LabelledActionRow[]): ManifestAction[] {
  return rows.map(([code, en, fr]) => capability_action(code, fr, { labels: { en, fr } }));
}

/** A change to a table that the back end writes to the audit log. */
export function journal_action(code: string, table: string, description: string): ManifestAction {
  return { code, nature: 'action', table, description };
}

const JOURNALED_CHANGES = { insert: 'Ajout', update: 'Modification', delete: 'Suppression' };
type JournaledChange = keyof typeof JOURNALED_CHANGES;
const EVERY_CHANGE: JournaledChange[] = ['insert', 'update', 'delete'];

/** Audit actions for a table's rows; their codes are "<table>.<change>". */
export function journal_actions(table: string, changes: readonly JournaledChange[] = EVERY_CHANGE): ManifestAction[] {
  return changes.map((change) =>
    journal_action(`${table}.${change}`, table, `${JOURNALED_CHANGES[change]} d’une ligne de la table « ${table} ».`),
  );
}

type ReadOptions = { capability?: string; journaled_in_transaction?: true };

/** A read action, and what the read log records about it. */
export function read_action(
  code: string,
  target_kind: ReadAuditDeclaration['target_kind'],
  resource: ReadAuditResource,
  { capability = code, ...audit }: ReadOptions = {},
): ReadAction {
  return { code, capability, read_audit: { target_kind, resource, ...audit } };
}

/** Logs the request without any id; `reason` says why. */
export function request_only(reason: string): ReadAuditResource {
  return { mode: 'request_only', reason };
}

/** Logs the ids at this path of the response; "[]" marks a list. */
export function ids_at(path: string): ReadAuditResource {
  return { mode: 'ids', path };
}
