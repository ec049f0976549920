/*
 * Describes the table columns that show relations, either one per target table or one per relation
 * type. A descriptor holds functions of the row and not values, so chips, limits and add controls
 * are worked out when a view asks for a given row. Columns per table can be editable through a
 * provider, while columns per type are read-only. Both kinds start from the same fixed settings,
 * which rule out sorting, filtering, grouping and export.
 */
import type { RelationApplicableType } from '#contract/directory/relation-reads.ts';
import { group_by } from '#contract/kit/lists.ts';
import { FIELD_FAMILIES } from '#renderer/core/views/model/field-families.ts';
import type { EnumOption, FieldDescriptor, RelationAdder, Row } from '#renderer/core/views/model/types.ts';
import { is_list, is_record, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { MANIFEST_TABLES, table_has_natures } from '#renderer/manifest/module-lookups.ts';
import { declared_icon } from '#renderer/manifest/runtime/declared-icon.ts';
import { nature_icon } from '#renderer/manifest/runtime/natures.ts';
import {
  cell_badges_by_type,
  proposed_relation_provenance,
  type RelationFields,
  relation_cells,
  relation_table_key,
  relation_text,
  relation_type_key,
} from './relation-cells.ts';

/** A table that the relations of a row can point into. */
export type RelationTableEntry = {
  id: string;
  label: string;
  natures: readonly string[];
  types_relations?: readonly Pick<RelationApplicableType, 'label_forward' | 'label_reverse'>[];
};

export type RelationAddProvider<Table = RelationTableEntry> = {
  /** Null when the row cannot take a relation into that table. */
  ajout_pour(table: Table, row: Row): RelationAdder | null;
};

const RELATION_COLUMN = {
  type: 'text_array',
  group: FIELD_FAMILIES.relations.groupe,
  sortable: false,
  filterable: false,
  groupable: false,
  exportable: false,
} as const;

/** One column per target table; read-only without a provider. */
export function relation_table_descriptors<Table extends RelationTableEntry>(
  tables: readonly Table[],
  provider?: RelationAddProvider<Table>,
): FieldDescriptor[] {
  const read_only = translate('core.relation_fields.read_only');
  // Keeps the first entry of each id. When a table is listed twice, the later entry is dropped
  // together with its relation types.
  return [...group_by(tables, ({ id }) => id).values()].map(([table]): FieldDescriptor => {
    // A table that the manifest does not know, or that has no natures, gets a column without an
    // icon.
    const declared = MANIFEST_TABLES.find(({ id }) => id === table.id);
    const column: FieldDescriptor = {
      ...RELATION_COLUMN,
      key: relation_table_key(table.id),
      label: table.label,
      chipTitle: table.label,
      icon: declared && table_has_natures(declared) ? declared_icon(declared.icone) : undefined,
      dynamicOptionsFor: (row) => table_chips(row, table.id),
      ordre_types_relations: table.types_relations?.flatMap((type) => [type.label_forward, type.label_reverse]),
      chipsLimiteFor: (row) => chip_limit(row, table.id),
    };
    if (!provider) return { ...column, editable: false, lockedReason: read_only };
    return {
      ...column,
      ajoutRelationFor: (row) => provider.ajout_pour(table, row),
      // Asks the provider a second time for the same row, so `ajout_pour` must give consistent
      // answers: null here has to go with no add control above.
      lockedFor: (row) => (provider.ajout_pour(table, row) === null ? read_only : null),
    };
  });
}

/**
 * Cells are split by relation type, so one target can give several chips. The key joins target and
 * type, as in "42|cite" and "42|loue", to keep them distinct; the prefix and the title tell the
 * reader which is which.
 */
function table_chips(row: Row, table_id: string): EnumOption[] {
  return relation_cells(row, table_id)
    .flatMap(cell_badges_by_type)
    .map(({ cellule: { cible_id, libelle, nature }, type, ids_proposees }) => ({
      key: `${cible_id}|${type}`,
      value: libelle,
      label: libelle,
      icon: nature_icon(nature) ?? undefined,
      prefixe: type || undefined,
      title: type ? `${type} · ${libelle}` : libelle,
      provenance: proposed_relation_provenance(ids_proposees),
    }));
}

/**
 * The limit is checked before use because nothing guarantees its shape in the row. 20 is kept,
 * while 0, 2.5, "20" or a missing entry give undefined, that is no limit to show.
 */
function chip_limit({ relations_limites }: Row, table_id: string): number | undefined {
  const limit = is_record(relations_limites) ? own_entry(relations_limites, table_id) : undefined;
  return typeof limit === 'number' && Number.isInteger(limit) && limit >= 1 ? limit : undefined;
}

/** One read-only column per relation type. A type that applies in both directions is listed twice and counts once. */
export function relation_type_descriptors(
  types: readonly Pick<RelationApplicableType, 'type_code' | 'label_forward'>[],
): FieldDescriptor[] {
  // The label is the forward one of the first entry with that code; labels of later entries are
  // ignored.
  return [...group_by(types, ({ type_code }) => type_code)].map(([type_code, [{ label_forward }]]) => ({
    ...RELATION_COLUMN,
    key: relation_type_key(type_code),
    label: label_forward,
    editable: false,
    dynamicOptionsFor: (row: Partial<RelationFields>) => type_chips(row, type_code),
  }));
}

/**
 * Draws one chip per relation of that type. A row that carries no list of relations gives an empty
 * cell and no error.
 */
function type_chips({ relations_lignes }: Partial<RelationFields>, type_code: string): EnumOption[] {
  if (!is_list(relations_lignes)) return [];
  return relations_lignes
    .filter((relation) => relation.type_code === type_code)
    .map((relation) => {
      const { relation_id, cible_id, sens, status } = relation;
      // Without a relation id, the key joins target and direction, so that links both ways to one
      // target stay distinct. The id is also needed for the provenance: a proposed relation
      // without one passes an empty list, just as an approved one does.
      return {
        key: relation_id ?? `${cible_id}|${sens}`,
        value: relation_text(relation),
        label: relation_text(relation),
        icon: nature_icon(relation.cible_nature) ?? undefined,
        provenance: proposed_relation_provenance(status === 'proposed' && relation_id ? [relation_id] : []),
      };
    });
}
