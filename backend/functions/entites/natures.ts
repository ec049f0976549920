import { DEDUPLICATABLE_NATURES } from '#contract/directory/entity-creation.ts';
import { DEFAULT_LANGUAGE, NATURES_CALL } from '#contract/directory/natures-and-labels.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { read_concept_labels } from '../../database/vocabulary/concept-labels.ts';
import { define_operation } from '../../http/operation.ts';

/** Lists the natures of entities and the tables that show them. */
export const natures = define_operation({
  ...NATURES_CALL,
  rights: 'member',
  action: 'entites.natures',
}).run(async ({ request, tx }) => {
  const rows = await tx.rows<{ id: string; code: string; description: string | null }>(
    'select id, code, description from types_entites order by code',
  );
  const queries = rows.map(({ id }) => ({ kind: 'entity_nature', source_id: id, system: null }));
  const labels = await read_concept_labels(tx, queries, request.language ?? DEFAULT_LANGUAGE);
  const known = rows.map(({ id, code, description }, index) => ({
    description,
    entry: {
      source_id: id,
      code,
      label: labels[index]?.label ?? code,
      revision_fingerprint: labels[index]?.fingerprint ?? '',
    },
  }));
  return {
    dictionary: known.map(({ entry }) => entry),
    tables: MANIFEST_TABLES.filter((table) => table.natures.length > 0).map((table) => ({
      module_id: table.module_id,
      table_id: table.id,
      natures: known
        .filter(({ entry }) => table.natures.includes(entry.code))
        .map(({ description, entry }) => ({
          ...entry,
          description,
          moteur_doublons: DEDUPLICATABLE_NATURES.includes(entry.code) ? 'applique' : 'hors_perimetre',
        })),
    })),
  };
});
