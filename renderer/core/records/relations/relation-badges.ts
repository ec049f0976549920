import type { RelationStatus } from '#contract/directory/relation-reads.ts';
import { group_by } from '#contract/kit/lists.ts';
import { field_value } from '#renderer/core/views/model/field-descriptor.ts';
import { compare_french } from '#renderer/core/views/model/french-order.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import { relation_cells, table_of_relation_key } from './relation-cells.ts';

/** One chip among the relations of a record: one target, with one or several relation types. */
export type RelationBadge = {
  cle: string;
  cible_id: string;
  libelle: string;
  nature: string;
  table_id?: string;
  /** Type labels: all those of an approved target, one for a proposal, none for an untyped relation. */
  types: readonly string[];
  relation_ids: readonly string[];
  ids_proposees: readonly string[];
  status: RelationStatus;
  /** A plain value of the row, such as a document's matter, and not a relation of the graph. */
  source_non_arete: boolean;
};

export type RelationBadgeGroup = { cle: string; libelle: string; badges: readonly RelationBadge[] };
export type RelationFieldGroup = RelationBadgeGroup & { descriptor: FieldDescriptor; source_non_arete: boolean };

export type RelationBadgeGrouping = {
  /** Plain values, then proposals, then approved targets. */
  badges: readonly RelationBadge[];
  par_type_relation: readonly RelationBadgeGroup[];
  par_type_entite: readonly RelationFieldGroup[];
};

/** `fields` are the fields of the relations family, in order. */
export function group_relation_badges(fields: readonly FieldDescriptor[], row: Row): RelationBadgeGrouping {
  const edges = edge_badges(
    fields.filter((field) => !is_non_edge(field)),
    row,
  );
  const groups = [...fields.filter(is_non_edge), ...fields.filter((field) => !is_non_edge(field))].map((descriptor) => {
    const table_id = table_of_relation_key(descriptor.key);
    const source_non_arete = is_non_edge(descriptor);
    const badges = source_non_arete
      ? value_badges(descriptor, row)
      : edges.filter((edge) => edge.table_id === table_id);
    return { cle: descriptor.key, libelle: descriptor.label, descriptor, source_non_arete, badges };
  });
  return {
    badges: [...groups.flatMap((group) => (group.source_non_arete ? group.badges : [])), ...edges],
    par_type_relation: groups_by_type(edges, fields),
    par_type_entite: groups,
  };
}

export function count_relation_badges(fields: readonly FieldDescriptor[], row: Row): number {
  return group_relation_badges(fields, row).badges.length;
}

/** A relation column that was resolved for a row has `dynamicOptions` too; its chip function tells it apart. */
function is_non_edge({ dynamicOptions, dynamicOptionsFor }: FieldDescriptor): boolean {
  return dynamicOptions !== undefined && dynamicOptionsFor === undefined;
}

const NO_RELATION = { types: [], relation_ids: [], ids_proposees: [] } as const;

function value_badges(field: FieldDescriptor, row: Row): RelationBadge[] {
  const { key } = field;
  const values = field_value(field, row);
  const common = { ...NO_RELATION, nature: '', table_id: table_of_relation_key(key), source_non_arete: true };
  return (is_list(values) ? values : []).flatMap((libelle, index) => {
    if (typeof libelle !== 'string' || libelle.trim() === '') return [];
    return { ...common, cle: `${key}:${index}`, cible_id: `${key}:${index}`, libelle, status: 'approved' };
  });
}

/** Each proposal has a badge of its own, so that it is decided alone; approved relations share that of their target. */
function edge_badges(fields: readonly FieldDescriptor[], row: Row): RelationBadge[] {
  const proposed: RelationBadge[] = [];
  const approved = new Map<string, RelationBadge>();
  const met = new Set<string>();
  const is_new = (cle: string) => !met.has(cle) && Boolean(met.add(cle));

  for (const { key } of fields) {
    const table_id = table_of_relation_key(key);
    for (const { types, ...cell } of table_id === undefined ? [] : relation_cells(row, table_id)) {
      const entry = `${table_id}:${cell.cible_id}`;
      const untyped_key = `${key}:${cell.cible_id}:sans-type`;
      const untyped: RelationBadge = { ...cell, ...NO_RELATION, cle: untyped_key, table_id, source_non_arete: false };
      if (types.length === 0 && is_new(untyped_key)) {
        if (cell.status === 'proposed') proposed.push(untyped);
        else approved.set(entry, untyped);
      }

      for (const [index, { libelle, relation_id, status }] of types.entries()) {
        const cle = relation_id ?? `${key}:${cell.cible_id}:${libelle}:${index}`;
        if (!is_new(cle)) continue;
        const ids = relation_id === null ? [] : [relation_id];
        if (status === 'proposed') {
          proposed.push({ ...untyped, cle, status, types: [libelle], relation_ids: ids, ids_proposees: ids });
          continue;
        }
        const held = approved.get(entry) ?? untyped;
        const merged = { types: [...new Set([...held.types, libelle])], relation_ids: [...held.relation_ids, ...ids] };
        approved.set(entry, { ...untyped, ...merged, cle: entry, status });
      }
    }
  }
  return [...proposed, ...approved.values()];
}

function groups_by_type(edges: readonly RelationBadge[], fields: readonly FieldDescriptor[]): RelationBadgeGroup[] {
  const declared = [...new Set(fields.flatMap((field) => field.ordre_types_relations ?? []))];
  const rank = (label: string) => (declared.includes(label) ? declared.indexOf(label) : declared.length);
  const single_typed = edges.flatMap((badge) =>
    badge.types.map((label) => ({ label, badge: badge.types.length === 1 ? badge : { ...badge, types: [label] } })),
  );
  return [...group_by(single_typed, ({ label }) => label)]
    .sort(([a], [b]) => rank(a) - rank(b) || compare_french(a, b))
    .map(([label, entries]) => ({ cle: label, libelle: label, badges: entries.map(({ badge }) => badge) }));
}
