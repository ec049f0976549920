import { useQueries, useQuery } from '@tanstack/react-query';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { firm_profile_query } from '#renderer/app/clients/firm-profile.ts';
import { saved_views_list_query } from '#renderer/core/views/saved/saved-view-calls.ts';
import { type SavedViewDescriptor, saved_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';
import { DEFAULT_LOCALE, normalise_locale } from '#renderer/i18n/locale.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import type { GeneratedTable } from '#renderer/manifest/declared-modules.ts';
import {
  generated_table_natures_query,
  generated_table_profile_query,
} from '#renderer/modules/tables/fields/attribute-profiles.ts';
import { build_generated_fields } from '#renderer/modules/tables/fields/generated-fields.ts';
import { legal_system_chain_query } from '#renderer/modules/tables/fields/legal-systems.ts';
import { module_auto_widgets } from '#renderer/modules/tables/generated/auto-widgets.ts';

export type TableWidgetViews = {
  pending: boolean;
  error: Error | null;
  /** The table's automatic views, then its saved ones. */
  vues: SavedViewDescriptor[];
};

const NO_PINS: ReadonlySet<string> = new Set();

/** The same query as the revision check of a table's own screen, so that the two share one read. */
function revision_read<Query extends { queryKey: readonly unknown[] }>(query: Query, enabled = true) {
  return { ...query, queryKey: [...query.queryKey, 'revision'], staleTime: QUERY_FRESHNESS.libelles, enabled };
}

/** The views that can be placed as blocks, by table id. All tables are read at once. */
export function useGeneratedTablesWidgetViews(tables: readonly GeneratedTable[]): Map<string, TableWidgetViews> {
  const t = useTranslate();
  const keys = useQueryKeys();
  const language = normalise_locale(useLocale()) ?? DEFAULT_LOCALE;
  const is_needed = tables.length > 0;
  const firm = useQuery({ ...firm_profile_query(keys), enabled: is_needed });
  const country = firm.data?.country ?? null;
  const chain = useQuery({ ...legal_system_chain_query(keys, country), enabled: is_needed && firm.isSuccess });

  const natures = useQueries({
    queries: tables.map((table) => revision_read(generated_table_natures_query(keys, table, language))),
  });
  const profiles = useQueries({
    queries: tables.map((table) =>
      revision_read(generated_table_profile_query(keys, table, country, language, chain.data), chain.isSuccess),
    ),
  });
  const saved = useQueries({ queries: tables.map(({ id }) => saved_views_list_query(keys, id)) });

  return new Map(
    tables.map((table, index) => {
      const reads = [firm, chain, natures[index], profiles[index], saved[index]];
      const error = reads.find((read) => read?.error)?.error ?? null;
      const profile = profiles[index]?.data ?? [];
      const { champs } = build_generated_fields({
        lignes: profile.flat(),
        chain: chain.data ?? [],
        regime: 'liste',
        colonnes_defaut: table.vue_par_defaut?.colonnes,
        profils_par_nature: table.natures.map((nature, position) => ({ nature, lignes: profile[position] ?? [] })),
      });
      const vues = [
        ...module_auto_widgets(table, champs, t, natures[index]?.data),
        ...saved_view_descriptors(table.id, saved[index]?.data, { pinnedIds: NO_PINS }),
      ];
      return [table.id, { error, pending: !error && reads.some((read) => read?.isPending), vues }];
    }),
  );
}
