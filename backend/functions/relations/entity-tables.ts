import { RESOURCE_ALIASES, type ResourceAliasWarning } from '#contract/directory/relation-reads.ts';
import { MANIFEST_TABLES, table_has_natures } from '#renderer/manifest/module-lookups.ts';
import { refuse } from '../../http/refusals.ts';

/** The tables whose rows are graph nodes; a row's id is its node's. */
const ENTITY_TABLES = MANIFEST_TABLES.filter(table_has_natures);

/** Natures without a table stay out. */
export const TABLE_OF_NATURE = ENTITY_TABLES.flatMap(({ id, natures }) =>
  natures.map((code) => ({ code, table_id: id })),
);

export function natures_of_table(id: string): readonly string[] {
  const table = ENTITY_TABLES.find((candidate) => candidate.id === id);
  if (table) return table.natures;
  throw refuse('mode_invalide', `La table « ${id} » n’existe pas, ou ses lignes n’ont pas de relations.`);
}

/** The subject of a read: one table, or all tables of a module. */
export type Resource = { natures: readonly string[]; warnings?: ResourceAliasWarning[] };

export function find_resource(id: string): Resource {
  const alias = Object.hasOwn(RESOURCE_ALIASES, id) ? RESOURCE_ALIASES[id] : undefined;
  const tables = ENTITY_TABLES.filter(({ module_id }) => module_id === (alias ?? id));
  const natures = tables.flatMap((table) => table.natures);
  if (alias === undefined) return { natures: natures.length > 0 ? natures : natures_of_table(id) };
  const message = `« ${id} » est un ancien nom : nommez la table que vous lisez.`;
  const replaced_by = tables.map((table) => table.id);
  return { natures, warnings: [{ code: 'resource_alias_deprecated', message, replaced_by }] };
}
