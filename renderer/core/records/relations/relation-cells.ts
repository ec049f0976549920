import { RELATIONS_PER_CELL_MAX, type RelationRow, type RelationStatus } from '#contract/directory/relation-reads.ts';
import { group_by } from '#contract/kit/lists.ts';
import { compare_french } from '#renderer/core/views/model/french-order.ts';
import { row_extender } from '#renderer/core/views/model/row-identity.ts';
import type { Row, ValueProvenance } from '#renderer/core/views/model/types.ts';
import { is_list, is_record, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { MANIFEST_TABLES, type ManifestTable } from '#renderer/manifest/module-lookups.ts';
import type { AssociationSource } from '#renderer/manifest/types/table.ts';

export type RelationCellType = { libelle: string; relation_id: string | null; status: RelationStatus };

/** One target of a row in one table, with the relation types that lead to it. */
export type RelationCell = {
  cible_id: string;
  libelle: string;
  nature: string;
  types: readonly RelationCellType[];
  status: RelationStatus;
};

/** A cell that has more relations than the back end returned. */
export type IncompleteCell = { ligne_id: string; table_id: string };

/** What a merged row carries besides the texts of its relation columns. The two records are keyed by table id. */
export type RelationFields = {
  relations_lignes: readonly RelationRow[];
  relations_cellules: Readonly<Record<string, readonly RelationCell[]>>;
  relations_limites: Readonly<Record<string, number>>;
};

const TABLE_KEY_PREFIX = 'relation_table_';

export const relation_table_key = (table_id: string) => `${TABLE_KEY_PREFIX}${table_id}`;
export const relation_type_key = (type_code: string) => `relation_type_${type_code}`;

/** The table id of a relation table column; undefined for any other key. */
export function table_of_relation_key(key: string): string | undefined {
  return key.startsWith(TABLE_KEY_PREFIX) ? key.slice(TABLE_KEY_PREFIX.length) : undefined;
}

/** Set when the column is fed by an association table instead of the entity graph. */
export function association_source(
  table_id: string,
  column_key: string,
  tables: readonly ManifestTable[] = MANIFEST_TABLES,
): AssociationSource | null {
  return own_entry(tables.find(({ id }) => id === table_id)?.sources_association, column_key) ?? null;
}

/** The well-formed cells that a row holds for a table. */
export function relation_cells({ relations_cellules }: Row, table_id: string): RelationCell[] {
  const cells = is_record(relations_cellules) ? own_entry(relations_cellules, table_id) : undefined;
  return is_list(cells) ? cells.flatMap((cell) => read_cell(cell) ?? []) : [];
}

function read_cell(cell: unknown): RelationCell | undefined {
  if (!is_record(cell) || !is_list(cell.types)) return undefined;
  const { cible_id, libelle, nature, status = 'approved' } = cell;
  if (typeof cible_id !== 'string' || typeof libelle !== 'string' || typeof nature !== 'string') return undefined;
  const types = cell.types.flatMap((type) => read_cell_type(type) ?? []);
  if (types.length < cell.types.length) return undefined;
  return { cible_id, libelle, nature, types, status: is_status(status) ? status : joint_status(types) };
}

function read_cell_type(type: unknown): RelationCellType | undefined {
  if (!is_record(type)) return undefined;
  const { libelle, relation_id = null, status = 'approved' } = type;
  if (typeof libelle !== 'string' || !is_status(status)) return undefined;
  return relation_id === null || typeof relation_id === 'string' ? { libelle, relation_id, status } : undefined;
}

function is_status(value: unknown): value is RelationStatus {
  return value === 'proposed' || value === 'approved';
}

function joint_status(types: readonly RelationCellType[]): RelationStatus {
  return types.some(({ status }) => status === 'proposed') ? 'proposed' : 'approved';
}

export type CellBadge = {
  cellule: RelationCell;
  /** Empty for an untyped cell. */
  type: string;
  relation_ids: string[];
  ids_proposees: string[];
  status: RelationStatus;
};

/** One badge per type label: two types that share a label are shown, and decided, together. */
export function cell_badges_by_type(cellule: RelationCell): CellBadge[] {
  const { types, status } = cellule;
  if (types.length === 0) return [{ cellule, type: '', relation_ids: [], ids_proposees: [], status }];
  const ids_of = (entries: readonly RelationCellType[]) => entries.flatMap(({ relation_id }) => relation_id ?? []);
  return [...group_by(types, ({ libelle }) => libelle)].map(([type, entries]) => ({
    cellule,
    type,
    relation_ids: ids_of(entries),
    ids_proposees: ids_of(entries.filter((entry) => entry.status === 'proposed')),
    status: joint_status(entries),
  }));
}

/** Carries no operations: the approval context binds them to `ids_en_bloc`. */
export function proposed_relation_provenance(relation_ids: readonly string[]): ValueProvenance | undefined {
  if (relation_ids.length === 0) return undefined;
  return {
    assignation_id: relation_ids[0],
    protegee: false,
    proposee: true,
    detail: translate('core.provenance.relation_proposed'),
    ids_en_bloc: relation_ids,
    refuse_detail: translate('core.provenance.relation_refuse_detail'),
  };
}

/** A relation that a form holds and has not sent yet. */
export type WrittenRelation = {
  table: string;
  target_noeud_id: string;
  type_code: string;
  candidat: {
    designation?: string | null;
    nature_code?: string | null;
    options: readonly { type_code: string; libelle: string }[];
  };
};

export function chosen_type_label({ type_code, candidat }: Pick<WrittenRelation, 'type_code' | 'candidat'>): string {
  return candidat.options.find((option) => option.type_code === type_code)?.libelle ?? type_code;
}

/** One cell per relation, by table id. */
export function optimistic_relation_cells(
  written: readonly WrittenRelation[],
  fallback_label: string,
): Record<string, RelationCell[]> {
  const cell_of = (relation: WrittenRelation): RelationCell => ({
    cible_id: relation.target_noeud_id,
    libelle: relation.candidat.designation ?? fallback_label,
    nature: relation.candidat.nature_code ?? '',
    types: [{ libelle: chosen_type_label(relation), relation_id: null, status: 'approved' }],
    status: 'approved',
  });
  const by_table = [...group_by(written, ({ table }) => table)];
  return Object.fromEntries(by_table.map(([table, relations]) => [table, relations.map(cell_of)]));
}

/** The text of a relation in the column of its type. */
export function relation_text({ cible_libelle, type_libelle, type_code }: RelationRow): string {
  return cible_libelle || type_libelle || type_code;
}

const NO_RELATIONS: RelationFields & Row = { relations_lignes: [], relations_cellules: {}, relations_limites: {} };

// A new page of relations neither copies the whole table again nor redraws rows that did not change.
const with_relations = row_extender();

/** The rows with their relation fields and the texts of their relation columns. */
export function merge_relation_rows<Item extends object>(
  rows: readonly Item[],
  row_id: (row: Item) => string,
  relations: readonly RelationRow[],
  incomplete_cells: readonly IncompleteCell[] = [],
): (Item & RelationFields & Row)[] {
  const relations_by_row = group_by(relations, ({ ligne_id }) => ligne_id);
  const incomplete_by_row = group_by(incomplete_cells, ({ ligne_id }) => ligne_id);
  return rows.map((row) => {
    const id = row_id(row);
    const [own, incomplete] = [relations_by_row.get(id), incomplete_by_row.get(id)];
    return with_relations(row, own || incomplete ? relation_fields(own ?? [], incomplete ?? []) : NO_RELATIONS);
  });
}

function relation_fields(
  relations: readonly RelationRow[],
  incomplete: readonly IncompleteCell[],
): RelationFields & Row {
  const cells = new Map<string, RelationCell[]>(incomplete.map(({ table_id }) => [table_id, []]));
  for (const [table_id, in_table] of group_by(relations, (relation) => relation.table_id)) {
    if (table_id !== null) cells.set(table_id, table_cells(in_table));
  }

  const texts: Record<string, string[]> = {};
  for (const [type_code, of_type] of group_by(relations, (relation) => relation.type_code)) {
    texts[relation_type_key(type_code)] = of_type.map(relation_text);
  }
  for (const [table_id, list] of cells) {
    texts[relation_table_key(table_id)] = list.flatMap(cell_badges_by_type).map(({ cellule }) => cellule.libelle);
  }
  return {
    ...texts,
    relations_lignes: relations,
    relations_cellules: Object.fromEntries(cells),
    relations_limites: Object.fromEntries(incomplete.map(({ table_id }) => [table_id, RELATIONS_PER_CELL_MAX])),
  };
}

function table_cells(relations: readonly RelationRow[]): RelationCell[] {
  const cells = [...group_by(relations, ({ cible_id }) => cible_id)].map(([cible_id, to_target]): RelationCell => {
    const by_type = group_by(to_target, ({ type_code, sens }) => `${type_code}|${sens}`);
    const types = [...by_type.values()].map(([{ type_libelle, type_code, relation_id, status }]) => ({
      libelle: type_libelle || type_code,
      relation_id,
      status,
    }));
    const [first] = to_target;
    const libelle = relation_text(to_target.find(({ cible_libelle }) => cible_libelle) ?? first);
    return { cible_id, libelle, nature: first.cible_nature, types, status: joint_status(types) };
  });
  return cells.sort((a, b) => compare_french(a.libelle, b.libelle) || compare_french(a.cible_id, b.cible_id));
}
