import { createHash } from 'node:crypto';
import {
  type CatalogueAttributeApplicability,
  type CatalogueAttributeSystemRule,
  type CatalogueEntityType,
  type CatalogueEntryBase,
  type CatalogueRelationshipApplicability,
  type CatalogueRelationshipCategory,
  type CatalogueRelationshipType,
  type CatalogueValueList,
  VOCABULARY_CATALOGUE_CALL,
} from '#contract/directory/vocabulary-catalogue.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { platform_id } from '../../database/seed/vocabulary-rows.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { read_concept_labels } from '../../database/vocabulary/concept-labels.ts';
import { UNIVERSAL_SYSTEM } from '../../database/vocabulary/legal-systems.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import {
  ATTRIBUTE_APPLICABILITY,
  ATTRIBUTE_SYSTEM_RULES,
  type Collection,
  ENTITY_TYPES,
  RELATIONSHIP_APPLICABILITY,
  RELATIONSHIP_CATEGORIES,
  RELATIONSHIP_TYPES,
  VALUE_LISTS,
} from './collections.ts';

/** The whole vocabulary of the firm's graph, in one language. */
const describe = define_operation({
  ...VOCABULARY_CATALOGUE_CALL,
  rights: 'member',
  action: 'graph_contract.describe',
}).run(async ({ request: { language }, tx }) => {
  const read = <E extends CatalogueEntryBase>(collection: Collection) => read_window<E>(tx, collection, language);
  const types =
    await read<Omit<CatalogueRelationshipType, 'label_reverse' | 'label_reverse_fallback'>>(RELATIONSHIP_TYPES);
  const from_target = types.items.map(({ id }) => ({ kind: 'relation_reverse', source_id: id, system: null }));
  const reverse = await read_concept_labels(tx, from_target, language);
  const catalogue = {
    entity_types: await read<CatalogueEntityType>(ENTITY_TYPES),
    attribute_applicability: await read<CatalogueAttributeApplicability>(ATTRIBUTE_APPLICABILITY),
    attribute_system_rules: await read<CatalogueAttributeSystemRule>(ATTRIBUTE_SYSTEM_RULES),
    value_lists: await read<CatalogueValueList>(VALUE_LISTS),
    relationship_categories: await read<CatalogueRelationshipCategory>(RELATIONSHIP_CATEGORIES),
    relationship_types: {
      ...types,
      items: types.items.map((type, index) => {
        const label = reverse[index]?.label ?? null;
        return { ...type, label_reverse: label, label_reverse_fallback: fallback_of(label) };
      }),
    },
    relationship_applicability: await read<CatalogueRelationshipApplicability>(RELATIONSHIP_APPLICABILITY),
  };
  return { ...catalogue, fingerprint: createHash('md5').update(JSON.stringify(catalogue)).digest('hex') };
});

type Row<E> = {
  entry: Omit<E, keyof CatalogueEntryBase>;
  concept_id: string;
  company_id: string | null;
  module_id: string | null;
  /** What attribute profiles call a legal system. */
  pack: string | null;
  natures: string[];
  attributes: string[];
  /** The firm's own tables that use a value list. Their columns are not among the graph's attributes. */
  own_tables?: CatalogueEntryBase['used_by'] | null;
  total: number;
};

async function read_window<E extends CatalogueEntryBase>(
  tx: FirmTransaction,
  { concept_kind, max, sql }: Collection,
  language: string,
) {
  const rows = await tx.rows<Row<E>>(sql, [max]);
  const systems = rows.map(({ pack }) => (pack === 'universel' ? UNIVERSAL_SYSTEM : pack));
  const labels = await read_concept_labels(
    tx,
    rows.map(({ concept_id }, index) => ({
      kind: concept_kind,
      source_id: concept_id,
      system: systems[index] ?? null,
    })),
    language,
  );
  const known_systems = [...new Set(systems)].filter((system) => system !== null);
  const system_labels = await read_concept_labels(
    tx,
    known_systems.map((code) => ({ kind: 'legal_system', source_id: code, system: null })),
    language,
  );
  const label_of_system = new Map(known_systems.map((code, index) => [code, system_labels[index]?.label ?? code]));

  const items = rows.map((row, index) => {
    const legal_system = systems[index] ?? null;
    const label = labels[index]?.label ?? null;
    const base: CatalogueEntryBase = {
      origin: row.company_id === null ? 'system' : 'firm',
      legal_system,
      legal_system_label: legal_system && (label_of_system.get(legal_system) ?? null),
      label: label ?? '',
      label_fallback: fallback_of(label),
      declared_by: declared_by(row),
      used_by: used_by(row),
    };
    return { ...row.entry, ...base };
  });
  const total = rows[0]?.total ?? 0;
  return { items, total, truncated: total > items.length };
}

/** Tells the page to show the code in place of a missing label. */
const fallback_of = (label: string | null) => (label ? 'none' : 'missing_generic');

type Owner = Pick<Row<CatalogueEntryBase>, 'company_id' | 'module_id'>;

function declared_by({ company_id, module_id }: Owner): CatalogueEntryBase['declared_by'] {
  if (company_id !== null) return { kind: 'firm', module_id: null };
  return module_id === null ? { kind: 'base_contract', module_id: null } : { kind: 'module', module_id };
}

type Uses = Pick<Row<CatalogueEntryBase>, 'natures' | 'attributes' | 'own_tables'>;

/** The tables that show these natures, or the attributes and own tables that take their values from the entry. */
function used_by({ natures, attributes, own_tables }: Uses): CatalogueEntryBase['used_by'] {
  const tables = MANIFEST_TABLES.filter((table) => table.natures.some((nature) => natures.includes(nature)));
  return [
    ...tables.map(({ id, label, module_id }) => ({
      kind: 'table' as const,
      table_id: platform_id('tables', id),
      table_code: id,
      table_label: label,
      module_id,
    })),
    ...attributes.map((attribute_id) => ({ kind: 'attribute' as const, attribute_id })),
    ...(own_tables ?? []),
  ];
}

export const GRAPH_CONTRACT: Operation[] = [describe];
