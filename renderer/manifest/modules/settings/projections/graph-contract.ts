/*
 * Describes the firm's graph as a set of read-only tables, one for each collection returned by the
 * capacity `graph_contract.describe`. Rows shared by several tables are constants, and a small
 * builder turns an id and its rows into a full projection. Some rows open a record whose panels
 * lead to another of these tables, for instance from a relationship category to its types.
 */
import type { ProjectionDeclaration } from '../../../types/projection.ts';
import { ALWAYS_SHOWN, type ColumnRow, columns, READ_ONLY } from '../../declare-columns.ts';
import { LABEL_VARIANTS_PANEL, linked_panel } from './record-panels.ts';

/**
 * Shared first row of these tables. It is marked as always shown, so that a line can still be
 * recognised when other columns are hidden.
 */
const LABEL: ColumnRow = ['label', 'text', 'label', ALWAYS_SHOWN];
/**
 * For collections whose own key is `code`. Others show a code held under another name, such as
 * `attribute_code`, and write their own row with the same label.
 */
const CODE: ColumnRow = ['code', 'text', 'code'];
const DESCRIPTION: ColumnRow = ['description', 'text_multiline', 'description'];
const LEGAL_SYSTEM: ColumnRow = ['legal_system_label', 'text', 'legal_system_label'];
/** Where a declaration comes from, and what relies on it. */
const ORIGIN: ColumnRow[] = [
  ['origin', 'text', 'origin'],
  ['declared_by', 'text', 'declared_by'],
  ['used_by', 'text', 'used_by'],
];

/**
 * Borrows the type of the panels from the projection itself, so the builder follows any change
 * made to it.
 */
type GraphProjection = Pick<ProjectionDeclaration, 'record_panels'> & {
  /**
   * Used three times by the builder: as the projection's id, as the selector and inside the label
   * key. `value_lists` gives the label `settings.graph.value_lists_view`.
   */
  id: string;
  rows: ColumnRow[];
  /** The record that a row represents. Without it, a row opens no panel. */
  record?: Omit<NonNullable<ProjectionDeclaration['record_context']>, 'kind' | 'key'>;
};

/** A projection of one collection of the firm's graph description. */
function graph_projection({ id, rows, record, record_panels }: GraphProjection): ProjectionDeclaration {
  // The two conditional spreads leave the property out entirely when nothing is given, because
  // spreading undefined adds no key. `kind` and `key` are fixed here and omitted from the type of
  // `record`, so an entry states only its table and, where it has one, its concept kind.
  return {
    id,
    label_key: `settings.graph.${id}_view`,
    source: { kind: 'capacity', name: 'graph_contract.describe', selector: id },
    columns: columns('settings.graph', rows, READ_ONLY),
    ...(record && { record_context: { kind: 'table', key: 'id', ...record } }),
    ...(record_panels && { record_panels }),
  };
}

/**
 * The first argument of `linked_panel` repeats the id of another projection of this list, so
 * renaming an id means updating the panels that name it. The panel of label variants appears on
 * the three entries that give a `concept_kind`, and on no other. The system rules and the
 * relationship applicability have no `record`, so their rows open nothing.
 */
export const GRAPH_CONTRACT_PROJECTIONS: readonly ProjectionDeclaration[] = [
  graph_projection({
    id: 'entity_types',
    rows: [LABEL, CODE, DESCRIPTION, ...ORIGIN, LEGAL_SYSTEM],
    record: { table: 'types_entites' },
    record_panels: [linked_panel('attribute_applicability', 'entity_type_id')],
  }),
  graph_projection({
    id: 'attribute_applicability',
    rows: [
      LABEL,
      ['attribute_code', 'text', 'code'],
      ['entity_type_code', 'text', 'entity_type_id'],
      ['required', 'boolean', 'required'],
      ['position', 'number', 'position'],
      ['condition_value', 'text', 'condition_value'],
      ['value_list', 'text', 'value_list'],
      ...ORIGIN,
      LEGAL_SYSTEM,
    ],
    record: { table: 'profils_attributs', concept_kind: 'attribute_applicability' },
    record_panels: [LABEL_VARIANTS_PANEL],
  }),
  graph_projection({
    id: 'attribute_system_rules',
    rows: [
      LABEL,
      ['attribute_code', 'text', 'code'],
      LEGAL_SYSTEM,
      ['required', 'boolean', 'required'],
      ['format', 'text', 'format'],
      ...ORIGIN,
    ],
  }),
  graph_projection({
    id: 'value_lists',
    rows: [LABEL, CODE, DESCRIPTION, ...ORIGIN, LEGAL_SYSTEM],
    record: { table: 'lists_referentiels', concept_kind: 'list' },
    record_panels: [LABEL_VARIANTS_PANEL, linked_panel('attribute_applicability', 'value_list_id')],
  }),
  graph_projection({
    id: 'relationship_categories',
    rows: [LABEL, CODE, DESCRIPTION, ['parent_label', 'text', 'parent_label'], ...ORIGIN, LEGAL_SYSTEM],
    record: { table: 'categories_relations', concept_kind: 'relation_category' },
    record_panels: [LABEL_VARIANTS_PANEL, linked_panel('relationship_types', 'category_id')],
  }),
  graph_projection({
    id: 'relationship_types',
    rows: [
      LABEL,
      ['label_reverse', 'text', 'label_reverse'],
      CODE,
      DESCRIPTION,
      ['category_label', 'text', 'category_label'],
      ['category_root', 'text', 'category_root'],
      ...ORIGIN,
      LEGAL_SYSTEM,
    ],
    record: { table: 'types_relations' },
    record_panels: [linked_panel('relationship_applicability', 'relationship_type_id')],
  }),
  graph_projection({
    id: 'relationship_applicability',
    rows: [
      LABEL,
      ['relationship_type_code', 'text', 'code'],
      ['source_entity_type', 'text', 'source_entity_type'],
      ['target_entity_type', 'text', 'target_entity_type'],
      ...ORIGIN,
      LEGAL_SYSTEM,
    ],
  }),
];
