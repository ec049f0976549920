/*
 * Shows one record as a sheet and sends each edited cell to the writer that fits it. The displayed
 * row is built in layers: the table's row, the relations, the full name variants, then the
 * classification. The field list is built apart from it and decides which cells can be edited. An
 * edit goes through `commit`, which picks the writer from the field key and then reports to the
 * host through its two callbacks. The host must reread its data after a write, since the panel
 * does not change the row it was given.
 */
import { useQuery } from '@tanstack/react-query';
import { type ComponentProps, useMemo } from 'react';
import { DESIGNATION_MAX } from '#contract/directory/designations.ts';
import { RELATIONS_PER_CELL_MAX } from '#contract/directory/relation-reads.ts';
import type { RequestMarks } from '#contract/kit/request-marks.ts';
import { STANDARD_UUID_FORM } from '#contract/kit/uuid-form.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { entity_attribute_writer_adapters } from '#renderer/app/clients/directory-writers.ts';
import { GraphQuery, graph_query } from '#renderer/app/clients/graph.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { EntityChip } from '#renderer/core/entities/entity-chip.tsx';
import { write_projection_field } from '#renderer/core/processes/field-writers.ts';
import { merge_relation_rows } from '#renderer/core/records/relations/relation-cells.ts';
import { relation_table_descriptors } from '#renderer/core/records/relations/relation-descriptors.ts';
import {
  declared_cell_provenance_targets,
  useCurrentCellProvenance,
} from '#renderer/core/records/sheet/cell-provenance.ts';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import { SlotHost } from '#renderer/core/records/slots/slot-host.tsx';
import { RecordLabelContext } from '#renderer/core/records/slots/slot-widget-frame.tsx';
import { find_field, row_as_seen } from '#renderer/core/views/model/field-descriptor.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { RECORD_PANEL_SLOT } from '#renderer/manifest/record-panels.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { useClassificationColumns } from '../columns/classification-columns.ts';
import type { GeneratedFieldSet } from '../fields/generated-fields.ts';
import { TableAlert, TableNotices } from '../sql/table-frame.tsx';
import { module_of_table } from '../sql/table-view.ts';
import { write_attribute_edit } from './attribute-edits.ts';
import { GraphRelations } from './graph-relations.tsx';
import { variant_names, write_variant_list } from './name-variant-calls.ts';
import { type NameVariantsRead, NameVariantsSection } from './name-variants.tsx';
import type { WrittenAttribute } from './node-writes.ts';
import { type RowRelationSources, useRecordRelations } from './row-relations.ts';
import { generated_row_id, generated_row_label } from './table-view-blocks.ts';

type Fields = readonly FieldDescriptor[];

export type GeneratedRowMetaPanelProps = RowRelationSources & {
  ligne: Row;
  champs: Fields;
  table?: string;
  /**
   * Without it the classification hook gets an empty declaration, and the classification alert has
   * no retry.
   */
  table_declaration?: Pick<TableDeclaration, 'id' | 'classification'>;
  /** Given when the host has read them itself. */
  classification_values?: Row;
  /**
   * Wins over the error of the panel's own read; null or undefined falls back to that one.
   */
  classification_error?: Error | null;
  /** Its fields replace those of `champs` that have the same key. */
  projection_colonnes?: GeneratedFieldSet;
  name_variants?: NameVariantsRead;
  /**
   * Edits of these fields go to the name variant writer. The first key also sets the field after
   * which the variants section is placed.
   */
  name_variant_keys?: ReadonlySet<string>;
  permission_scope?: string;
  /** The panel is read-only unless both callbacks are given. */
  on_ecriture?: (written?: WrittenAttribute) => void;
  on_erreur?: (error: unknown) => void;
};

type RowMetaPanelProps =
  GeneratedRowMetaPanelProps | (ComponentProps<typeof MetaLigneHorsGraphe> & { ligne_hors_graphe: true });

/**
 * Constants at module level keep the same reference between renders. A literal in the component
 * would be new each time, and for the tables it would defeat the memo on the relation fields.
 */
const NO_DECLARATION = { id: '', classification: [] };
const NO_TABLES: readonly never[] = [];
const ATTRIBUTE_PROJECTION = 'entity_attribute_edit';
const DESIGNATION_KEY = 'designation';

export function RowMetaPanel(props: RowMetaPanelProps) {
  // The presence of the key decides, not its value, which is why the type allows nothing but
  // `true` for it.
  return 'ligne_hors_graphe' in props ? <MetaLigneHorsGraphe {...props} /> : <GeneratedRowMetaPanel {...props} />;
}

/** The whole record of one entity: its fields, classification, relations, name variants and the modules' panels. */
export function GeneratedRowMetaPanel(props: GeneratedRowMetaPanelProps) {
  const { ligne, table_declaration, name_variants, on_ecriture, on_erreur, tables = NO_TABLES } = props;
  const t = useTranslate();
  const node_id = generated_row_id(ligne);
  const label = generated_row_label(ligne);
  const nature = String(typeof ligne.nature_code === 'string' ? ligne.nature_code : ligne.nature);
  // The two names have different fallbacks. This one identifies the table for the origins of the
  // cells; the next one selects the module and the context for the record panels. They are equal
  // when `table` is given.
  const cell_table = props.table ?? table_declaration?.id ?? '';
  const owner_table = props.table ?? props.ressource ?? '';
  const can_write = on_ecriture !== undefined && on_erreur !== undefined;

  const node_ids = useMemo(() => [node_id], [node_id]);
  // This hook runs even when the host supplies the values, because the sheet still needs its
  // descriptors and its `save`.
  const classification = useClassificationColumns(table_declaration ?? NO_DECLARATION, node_ids);
  const classification_error = props.classification_error ?? classification.read_query.error;
  const related = useRecordRelations(node_id, label, props);
  const origins = useCurrentCellProvenance(
    declared_cell_provenance_targets(cell_table, node_ids),
    props.permission_scope,
  );
  // An id that is not in standard UUID form sends no request, and the graph then stays without
  // data.
  const graph = useQuery({
    ...graph_query(useQueryKeys(), { rootNoeudId: node_id }),
    enabled: STANDARD_UUID_FORM.test(node_id),
  });

  const variant_keys = [...(props.name_variant_keys ?? [])];
  const variants = name_variants?.data;
  const fields = sheet_fields(props, classification.descriptors, can_write);
  // Maps a field to the attribute that is written. If the designation comes from an attribute
  // `nom`, an edit of `designation` is written to `nom`; any other key is its own attribute.
  const attribute_of = (key: string) => (key === DESIGNATION_KEY && editable_name_source(props)) || key;
  const relation_fields = useMemo(() => relation_table_descriptors(tables), [tables]);
  const is_classification = (key: string) => find_field(classification.descriptors, key) !== undefined;

  const [merged] = merge_relation_rows([ligne], generated_row_id, related.relations, related.incomplete);
  // Later spreads win, so the order matters. Variants that have not been read, or a classification
  // in error, add nothing, and the values from the table's row stay visible.
  const row: Row = {
    ...merged,
    // The editor adds to this list, so it must be whole; the table's copy may be cut.
    ...(variants && Object.fromEntries(variant_keys.map((key) => [key, variant_names(variants.variants, key)]))),
    ...(!classification_error && classification_values(props, classification, node_id)),
  };

  /** Rejects when the write failed: the cell then keeps what was typed. It shows a conflict itself. */
  async function commit(key: string, value: unknown, seen?: unknown): Promise<void> {
    try {
      let written: WrittenAttribute | undefined;
      // The order of these tests decides the writer. The first two leave `written` undefined, so
      // the host learns that something changed but gets no value to show at once.
      if (is_classification(key)) await classification.save(node_id, key, value);
      else if (variant_keys.includes(key)) await write_variant_list(node_id, variants?.variants ?? [], key, value);
      else {
        const field = find_field(fields, key);
        // The field and the attribute code can differ: for the designation, the code names the
        // source attribute while the field stays the one on the sheet. The value reported back
        // therefore belongs to the column that the user edited.
        const write = (whole: unknown, marks: RequestMarks) =>
          write_attribute(node_id, field, attribute_of(key), whole, marks);
        // The edit is built on `ligne`, the row the table read, and not on the merged row shown in
        // the sheet.
        written = await write_attribute_edit(row_as_seen(ligne, key, seen), key, value, write, field);
      }
      on_ecriture?.(written);
    } catch (error) {
      // A conflict means that the stored value has changed, so the host is asked to read again,
      // without a written attribute, and gets no error.
      if (error instanceof ValueConflict) on_ecriture?.();
      else on_erreur?.(error);
      throw error;
    }
  }

  // The strict comparison keeps the list read-only both when it was cut and while it has not been
  // read, when `truncated` is undefined.
  const variant_override = { editable: can_write && variants?.truncated === false, appendOnly: true };
  const incomplete = tables.filter(({ id }) => related.incomplete.some(({ table_id }) => table_id === id));
  const graph_section = {
    titre: t('generated.panel.graph_relations'),
    'data-slot': 'meta-sub-relations-brutes',
    contenu: <GraphRelations nodeId={node_id} graph={graph} />,
  };

  // In the notices at the end, `GraphQuery.parse({})` yields the default node limit, the graph
  // having been requested with just a root. A graph with exactly that many nodes also shows the
  // notice, because it cannot be told from one that was cut.
  return (
    <div data-slot="meta-generee" className="flex min-w-0 flex-col">
      <TableNotices>
        {classification_error && (
          <TableAlert slot="meta-classification-erreur" retry={table_declaration && classification.read_query.refetch}>
            {t('app.errors.database_access')}
          </TableAlert>
        )}
      </TableNotices>
      <div className="flex min-w-0 px-3 py-2">
        <EntityChip nature={nature} designation={label} />
      </div>
      <MetaFieldGroups
        regime="consultation"
        typeDeTable="entites"
        filetHaut={false}
        ficheId={node_id}
        descriptors={[...fields, ...relation_fields]}
        descriptorOverrides={Object.fromEntries(variant_keys.map((key) => [key, variant_override]))}
        row={row}
        cell_table={cell_table}
        cell_origins={origins}
        onCommit={can_write ? commit : undefined}
        relationAjout={related.adding}
        childrenAfterField={variant_keys[0]}
        extras={{ technical: { sousSections: [graph_section] } }}
      >
        {variant_keys.length > 0 && (
          <NameVariantsSection
            node_id={node_id}
            variants={name_variants}
            outcomes={can_write ? { on_saved: () => on_ecriture(), on_error: on_erreur } : undefined}
          />
        )}
      </MetaFieldGroups>
      <RecordLabelContext value={label}>
        <SlotHost
          reference={RECORD_PANEL_SLOT}
          consumer_id={module_of_table(owner_table)}
          context={{ entity_id: node_id, entity_type: nature, table: owner_table }}
        />
      </RecordLabelContext>
      <TableNotices>
        {graph.data && graph.data.nodes.length >= GraphQuery.parse({}).maxNodes && (
          <InlineAlert tone="info" slot="meta-graphe-partiel">
            {t('generated.panel.graph_partial')}
          </InlineAlert>
        )}
        {incomplete.length > 0 && (
          <InlineAlert tone="info" slot="meta-relations-incompletes">
            {t('generated.panel.incomplete_relations', {
              count: RELATIONS_PER_CELL_MAX,
              tables: incomplete.map((entry) => entry.label).join(', '),
            })}
          </InlineAlert>
        )}
        {related.error && (
          <TableAlert slot="meta-relations-erreur">
            {t('generated.panel.relations_unavailable', { detail: related.error.message })}
          </TableAlert>
        )}
      </TableNotices>
    </div>
  );
}

/**
 * Builds the list of fields for the sheet, one per key, with the right to edit already settled.
 */
function sheet_fields(
  props: GeneratedRowMetaPanelProps,
  classification: Fields,
  can_write: boolean,
): FieldDescriptor[] {
  const { champs = [], sensibles = [] } = props.projection_colonnes ?? {};
  const own = props.champs.map((declared) => {
    // The classification's descriptor replaces the declared one of the same key. Value origins
    // that depend on the record are then worked out for this row, on a copy of the field.
    const field = find_field(classification, declared.key) ?? declared;
    const provenance_valeurs = field.provenance_valeurs_pour?.(props.ligne);
    return provenance_valeurs ? { ...field, provenance_valeurs } : field;
  });
  // A map keeps the position of the first entry and the value of the last. With own fields `a, b`
  // and projected fields `b, c`, the sheet shows `a, b, c` and `b` is the projected one.
  const by_key = new Map([...own, ...champs, ...sensibles].map((field) => [field.key, field]));
  // A field must say `true` to be editable; undefined counts as no. The designation is the
  // exception: a whole label with a known source attribute is enough.
  const is_editable = ({ key, editable }: FieldDescriptor) =>
    editable === true || (key === DESIGNATION_KEY && editable_name_source(props) !== null);
  return [...by_key.values()].map((field) => ({ ...field, editable: can_write && is_editable(field) }));
}

/**
 * The attribute that an edit of the designation changes, such as a company's name: it has no field of its own. A
 * designation that may have been cut is not offered, because saving it would lose the rest.
 */
function editable_name_source({ projection_colonnes, ligne }: GeneratedRowMetaPanelProps): string | null {
  // A label of exactly the maximum length may be a longer one that was cut, so it does not count
  // as whole. With a limit of 200, 199 characters pass and 200 do not.
  const is_whole = generated_row_label(ligne).length < DESIGNATION_MAX;
  return is_whole ? (projection_colonnes?.designation_source ?? null) : null;
}

function classification_values(
  props: GeneratedRowMetaPanelProps,
  { descriptors, values_by_node, read_query }: ReturnType<typeof useClassificationColumns>,
  node_id: string,
): Row | undefined {
  // Values from the host win. Until the panel's own read succeeds the result is undefined, which
  // adds nothing to the row. After that, with columns `a` and `b` and an entry for `a` alone, `b`
  // becomes an empty list.
  if (props.classification_values || !read_query.isSuccess) return props.classification_values;
  // A classification that was emptied has no entry, and must not show what the table read earlier.
  return { ...Object.fromEntries(descriptors.map(({ key }) => [key, []])), ...values_by_node.get(node_id) };
}

async function write_attribute(
  noeud_id: string,
  field: FieldDescriptor | undefined,
  code: string,
  value: unknown,
  marks: RequestMarks,
) {
  // The module that owns the projection is looked up in the manifest by the projection's id, so
  // this panel does not name it.
  const owner = MODULE_MANIFEST.find(({ projections }) => projections?.some(({ id }) => id === ATTRIBUTE_PROJECTION));
  const context = { noeud_id, attribut_code: code };
  await write_projection_field(
    owner?.id ?? '',
    ATTRIBUTE_PROJECTION,
    context,
    'valeur',
    value,
    entity_attribute_writer_adapters(marks),
  );
  // Reached once the write has succeeded, as a failure is thrown by the await above. Without a
  // known field the result is undefined, and the host has no value to show ahead of its reread.
  return field && { noeud_id, field, value };
}
