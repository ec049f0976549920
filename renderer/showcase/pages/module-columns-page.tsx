/*
 * Renders the column settings screen once per case, each over its own seeded query cache, so that
 * its states can be viewed side by side. The module and table come from the real manifest and are
 * checked once at import; the seed then turns the table's declared layout into a stored firm
 * setting. Each case writes that setting, or an empty list, under the view key before the screen
 * mounts. The state name alone decides the cached views, the table's fields and the administrator
 * flag.
 */
import { useMemo } from 'react';
import type { ColumnLayoutConfig } from '#contract/firm/column-defaults.ts';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { relation_types_query } from '#renderer/core/records/relations/relation-reads.ts';
import { declared_key } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { module_columns_key } from '#renderer/modules/tables/columns/default-layouts.ts';
import { ModuleColumnsSettings } from '#renderer/settings/firm/module-columns-page.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { make_seeded_client } from '../fixture-cache.ts';
import { FixtureScope } from '../fixture-scope.tsx';
import { PAGE_CLASSES } from '../showcase-section.tsx';

const COMPANY_ID = 'showcase-colonnes-local';
/**
 * Must equal the key that module_columns_key builds for this module and table. showcased_table
 * compares the two and throws on a difference, because a setting seeded under another key would
 * not be the one looked up.
 */
const VIEW_KEY = 'module_columns:documentation:documents';

const CASES = [
  { state: 'admin', heading: 'settings.module_columns.label' },
  { state: 'member', heading: 'settings.module_columns.label' },
  { state: 'empty', heading: 'settings.module_columns.module_default' },
  { state: 'reset', heading: 'settings.module_columns.reset' },
] as const;

/**
 * Runs at import, before the declaration below it, which works because function declarations are
 * hoisted. A manifest that no longer matches fails the whole module load, not one render.
 */
const { module: MODULE, table: TABLE } = showcased_table();

function showcased_table() {
  const module = MODULE_MANIFEST.find(({ id }) => id === 'documentation');
  const table = module?.tables?.find(({ id }) => id === 'documents');
  // The colonnes test also covers a missing table, since undefined differs from 'sql'.
  if (!module || table?.colonnes !== 'sql') throw new Error('Table de vitrine absente du manifeste');
  if (module_columns_key(module.id, table.id) !== VIEW_KEY) throw new Error('Clé de vue de la vitrine divergente');
  return { module, table };
}

/** A firm's setting that is the table's declared layout, with its dates shown as text. */
function module_columns_seed(t: Translate): ColumnLayoutConfig {
  const { champs_sql: fields = [], disposition_colonnes, vue_par_defaut } = TABLE;
  const is_date = (column: string) => fields.some(({ key, type }) => key === column && type === 'date');
  const column_layout = (disposition_colonnes?.layout ?? []).flatMap((item): ColumnLayoutConfig['column_layout'] => {
    const format = item.format ?? 'default';
    // A lone date column becomes 'text' whatever format it declares; other columns keep theirs, or
    // 'default'.
    if (!('group' in item)) return [{ column: item.column, format: is_date(item.column) ? 'text' : format }];
    if (item.columns.length === 0) return [];
    // A group keeps its own format even when it holds date columns. The column list is copied, so
    // the seed shares no array with the manifest.
    return [{ group: item.group, label: t(declared_key(item.label_key)), columns: [...item.columns], format }];
  });
  // Hidden fields get no entry. With a declared default list of ['a'], a maps to true and b to
  // false; with no list, the fallback makes both true.
  const visibility = fields
    .filter(({ hidden }) => !hidden)
    .map(({ key }) => [key, vue_par_defaut?.colonnes?.includes(key) ?? true]);
  return { column_layout, columnVisibility: Object.fromEntries(visibility), relation_mode: 'entity_type' };
}

export function ModuleColumnsSettingsShowcase() {
  return (
    <Tooltip.Provider>
      <div className={PAGE_CLASSES}>
        {CASES.map((props) => (
          <ModuleColumnsCase key={props.state} {...props} />
        ))}
      </div>
    </Tooltip.Provider>
  );
}

/** Saving and restoring are not stubbed: they go to the back-end client, and its failure shows in the screen. */
function ModuleColumnsCase({ state, heading }: (typeof CASES)[number]) {
  const t = useTranslate();
  // Without the memo each render would build a new cache and drop what the screen had stored in
  // it. A new t rebuilds it because the labels are translated inside.
  const { client, module } = useMemo(() => {
    const view = {
      id: `showcase-columns-${state}`,
      name: 'module_columns',
      scope: 'tenant',
      author_id: null,
      config: module_columns_seed(t),
      updated_at: '2026-10-26T00:00:00.000Z',
    };
    const client = make_seeded_client();
    const keys = make_query_keys(COMPANY_ID);
    client.setQueryData(keys.uiViews(VIEW_KEY), state === 'empty' ? [] : [view]);
    client.setQueryData(relation_types_query(keys, TABLE.natures).queryKey, []);
    const label = t('documentation.documentation_home.documents');
    // Spreading false adds nothing, so champs_sql is replaced only in the 'empty' state.
    const table = { ...TABLE, label, ...(state === 'empty' && { champs_sql: [] }) };
    return { client, module: { ...MODULE, tables: [table] } };
  }, [state, t]);

  return (
    <section data-slot={`module-columns-${state}`} className="flex flex-col gap-2">
      <h2 className="font-semibold text-h3">{t(heading)}</h2>
      <FixtureScope client={client} company_id={COMPANY_ID}>
        <ModuleColumnsSettings module={module} is_admin={state !== 'member'} />
      </FixtureScope>
    </section>
  );
}
