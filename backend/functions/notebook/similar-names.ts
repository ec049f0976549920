import {
  NOTEBOOK_MATCHES_MAX,
  type NotebookDuplicatesResponse,
  type NotebookMatch,
} from '#contract/notebook/schema.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { FirmTransaction } from '../../database/transaction.ts';

/** The least similarity of two names, from 0 to 1. Singular and plural count as the same; an extra word lowers it. */
const RESEMBLANCE = 0.6;

type KnownName = { kind: string; code: string; label: string; modules: string[]; field: string; name: string };
export type AskedName = { input_field: string; input_value: string };

const in_words = (code: string) => code.replaceAll('_', ' ');

/** The tables, natures and modules of the platform. A table also matches the names of the natures that it lists. */
const PLATFORM_NAMES: readonly KnownName[] = MODULE_MANIFEST.filter(({ group }) => group === 'primary').flatMap(
  ({ id: module_id, label, declared_natures }) => {
    const modules = [module_id];
    const tables = MANIFEST_TABLES.filter((table) => table.module_id === module_id);
    const listed = tables.flatMap(({ natures }) => natures);
    return [
      { kind: 'module', code: module_id, label, modules, field: 'label', name: label },
      ...tables.flatMap((table) => {
        const known = { kind: 'table', code: table.id, label: table.label, modules };
        const codes = table.natures.map((code) => ({ ...known, field: 'code', name: in_words(code) }));
        return [{ ...known, field: 'label', name: table.label }, ...codes];
      }),
      ...declared_natures
        .filter(({ code }) => !listed.includes(code))
        .map(({ code }) => ({
          kind: 'entity_type',
          code,
          label: in_words(code),
          modules,
          field: 'code',
          name: in_words(code),
        })),
    ];
  },
);

/** Finds what has a name similar to one of those given, the closest first, each once. */
export async function find_similar_names(
  tx: FirmTransaction,
  asked: readonly AskedName[],
  except_table_id: string | null = null,
): Promise<NotebookDuplicatesResponse> {
  return tx.rows(
    `with known as (
       select * from jsonb_to_recordset($1)
         as known (kind text, code text, label text, modules jsonb, field text, name text)
       union all
       select 'table', code, label, jsonb_build_array(owner_module), 'label', label from declared_tables
       where deleted_at is null and retired_at is null and id is distinct from $3
     ),
     close as (
       select distinct on (kind, code) kind, code, label, modules, field, input_field, input_value,
         similarity(mots(name), mots(input_value)) as resemblance
       from known cross join jsonb_to_recordset($2) as asked (input_field text, input_value text)
       where similarity(mots(name), mots(input_value)) >= $4
       order by kind, code, resemblance desc
     )
     select kind, code, label, modules, field, input_field, input_value from close
     order by resemblance desc, code limit $5`,
    [PLATFORM_NAMES, asked, except_table_id, RESEMBLANCE, NOTEBOOK_MATCHES_MAX],
  );
}

/** Existing names that resemble a new table's label. Callers acknowledge a match by its key. */
export async function matches_of_label(
  tx: FirmTransaction,
  label: string,
  except_table_id: string | null = null,
): Promise<NotebookMatch[]> {
  const found = await find_similar_names(tx, [{ input_field: 'label', input_value: label }], except_table_id);
  return found.map(({ input_value: _, ...match }) => ({ key: `${match.kind}:${match.code}`, ...match }));
}

export const has_unseen_match = (matches: readonly NotebookMatch[], acknowledged: readonly string[]) =>
  matches.some(({ key }) => !acknowledged.includes(key));
