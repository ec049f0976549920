import type { ManifestAction, ReadAction, ReadAuditDeclaration, ReadAuditResource } from '../types/module-entry.ts';

type ActionOptions = Partial<Pick<ManifestAction, 'capacite' | 'label_key' | 'labels' | 'read_audit'>>;

/** An action that a capability performs: the one of the same code, unless another is named. */
export function capability_action(code: string, description: string, options: ActionOptions = {}): ManifestAction {
  const { capacite = code, ...others } = options;
  return { code, nature: 'action', capacite, description, ...others };
}

export type LabelledActionRow = [code: string, en: string, fr: string];

/** Actions that the module's settings page lists; the label says all that they do. */
export function labelled_actions(rows: readonly LabelledActionRow[]): ManifestAction[] {
  return rows.map(([code, en, fr]) => capability_action(code, fr, { labels: { en, fr } }));
}

/** A change of a table that the back end writes down in the firm's journal. */
export function journal_action(code: string, table: string, description: string): ManifestAction {
  return { code, nature: 'action', table, description };
}

const JOURNALED_CHANGES = { insert: 'Ajout', update: 'Modification', delete: 'Suppression' };
type JournaledChange = keyof typeof JOURNALED_CHANGES;
const EVERY_CHANGE: JournaledChange[] = ['insert', 'update', 'delete'];

/** The journal actions of plain rows: their codes are the table's name, a point and the change. */
export function journal_actions(table: string, changes: readonly JournaledChange[] = EVERY_CHANGE): ManifestAction[] {
  return changes.map((change) =>
    journal_action(`${table}.${change}`, table, `${JOURNALED_CHANGES[change]} d’une ligne de la table « ${table} ».`),
  );
}

type ReadOptions = { capability?: string; journaled_in_transaction?: true };

/** A read, and what the read journal keeps of it. */
export function read_action(
  code: string,
  target_kind: ReadAuditDeclaration['target_kind'],
  resource: ReadAuditResource,
  { capability = code, ...audit }: ReadOptions = {},
): ReadAction {
  return { code, capability, read_audit: { target_kind, resource, ...audit } };
}

/** Journals no identifier, for this reason. */
export function request_only(reason: string): ReadAuditResource {
  return { mode: 'request_only', reason };
}

/** Journals the identifiers at this path of the answer; "[]" marks a list. */
export function ids_at(path: string): ReadAuditResource {
  return { mode: 'ids', path };
}
