import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { DESIGNATION_KEYS } from '#contract/directory/designations.ts';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { make_query_keys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { firm_profile_query } from '#renderer/app/clients/firm-profile.ts';
import { useRevisionedRead } from '#renderer/core/entities/use-revisioned-read.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { system_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';
import { DEFAULT_LOCALE, normalise_locale } from '#renderer/i18n/locale.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import { useRefreshOnReturn } from '#renderer/shell/state/refresh-on-return.ts';
import {
  generated_table_natures_query,
  generated_table_profile_query,
  label_map_fingerprint,
  profiles_fingerprint,
} from '../fields/attribute-profiles.ts';
import {
  build_generated_fields,
  fixed_generated_fields,
  nature_field,
  profile_fields_with,
  proposed_status_condition,
} from '../fields/generated-fields.ts';
import { read_generated_rows } from '../fields/generated-rows.ts';
import { legal_system_chain_query } from '../fields/legal-systems.ts';
import { module_auto_widgets } from './auto-widgets.ts';
import { name_variant_list } from './name-variant-calls.ts';
import { approved_rows_filter } from './table-view-blocks.ts';

export type GeneratedTableOptions = {
  vocabulaires_declares?: ReadonlySet<string>;
  /** False: only the fields and the views are loaded. */
  load_lines?: boolean;
  /** The node whose name variants are read. */
  selected_node_id?: string | null;
};

export type GeneratedTableData = ReturnType<typeof useGeneratedTable>;

type DefaultColumns = Pick<TableDeclaration, 'vue_par_defaut'>;

const NO_PACKS: readonly string[] = [];

export const generated_rows_key = (company_id: string, table_id: string) => [
  ...make_query_keys(company_id).generatedRowsRoot,
  table_id,
];
export const name_variants_key = (company_id: string) => [company_id, 'name-variants'];

/** The approved rows, the last changed first. */
export function default_generated_view({ vue_par_defaut }: DefaultColumns): ViewConfig {
  return {
    ...DEFAULT_VIEW_CONFIG,
    template: 'table',
    sorts: [{ key: 'updated_at', desc: true }],
    filterTree: approved_rows_filter(),
    columnOrder: [...(vue_par_defaut?.colonnes ?? [])],
  };
}

export function generated_system_views(table: DefaultColumns & { id: string }) {
  const approved = default_generated_view(table);
  const proposed = { ...approved, filterTree: { ...approved.filterTree, children: [proposed_status_condition()] } };
  return system_view_descriptors(table.id, [
    {
      slug: 'approved',
      get name() {
        return translate('generated.views.approved');
      },
      config: approved,
    },
    {
      slug: 'proposed',
      get name() {
        return translate('generated.views.proposed');
      },
      config: proposed,
    },
  ]);
}

/** The rows, fields and views of an entity table, which follow from the firm's legal system and its natures' profiles. */
export function useGeneratedTable(table: TableDeclaration, options: GeneratedTableOptions = {}) {
  const { vocabulaires_declares, load_lines = true, selected_node_id = null } = options;
  const t = useTranslate();
  const company_id = useCompanyId();
  const { natures, profil_cabinet, system_chain, profil, failed } = useTableProfile(table);
  const chain = system_chain.data ?? NO_PACKS;

  /** What every field set of the table is built from. */
  const field_inputs = useMemo(
    () => ({
      lignes: profil.data?.flat() ?? [],
      chain,
      colonnes_defaut: table.vue_par_defaut?.colonnes,
      vocabulaires_declares,
      profils_par_nature: table.natures.map((nature, index) => ({ nature, lignes: profil.data?.[index] ?? [] })),
    }),
    [profil.data, chain, table, vocabulaires_declares],
  );
  const profile_rows = field_inputs.lignes;

  const derived = useMemo(() => {
    const field_set = build_generated_fields({ ...field_inputs, regime: 'liste' });
    const nature_fields = table.natures.length > 1 ? [nature_field(t, natures.data, table.natures)] : [];
    const variants = field_inputs.lignes.filter(({ stockage }) => stockage === 'name_variant');
    return {
      field_set,
      descriptors: profile_fields_with(field_set, fixed_generated_fields(t), nature_fields),
      widget_views: module_auto_widgets(table, field_set.champs, t, natures.data),
      name_variant_keys: new Set(variants.map(({ attribut_code }) => attribut_code)),
    };
  }, [field_inputs, table, natures.data, t]);
  const { field_set, ...shown } = derived;
  const system_views = useMemo(() => generated_system_views(table), [table]);

  const rows = useQuery({
    queryKey: [
      ...generated_rows_key(company_id, table.id),
      table.natures.join(','),
      field_set.codes_lisibles.join(','),
      profile_rows.map(({ attribut_code }) => attribut_code).join(','),
    ],
    queryFn: ({ signal }) => {
      const is_readable = (key: string) => profile_rows.some((row) => row.attribut_code === key && !row.sensible);
      const named = { natures: table.natures, label: localized(table.labels) };
      return read_generated_rows(named, field_set.champs, company_id, signal, DESIGNATION_KEYS.filter(is_readable));
    },
    enabled: load_lines && profil.data !== undefined,
    // Rows come in the order of their last change, so comparing two reads by position would only copy them all.
    structuralSharing: false,
  });

  useRefreshOnReturn(rows);

  const name_variants = useQuery({
    queryKey: [...name_variants_key(company_id), selected_node_id],
    queryFn: () => name_variant_list({ node_id: selected_node_id ?? '' }),
    enabled: selected_node_id !== null && shown.name_variant_keys.size > 0,
  });

  const is_preparing = !failed && (profil.data === undefined || natures.data === undefined);
  const error = failed?.error ?? (is_preparing ? null : rows.error);
  const lignes = {
    data: is_preparing ? undefined : rows.data,
    error,
    isError: error !== null,
    isPending: !failed && (is_preparing || rows.isPending),
    isLoading: !failed && (is_preparing || rows.isLoading),
  };
  const retry = () => void (failed?.retry ?? rows.refetch)();
  return {
    ...shown,
    lignes,
    system_views,
    retry,
    profil_cabinet,
    system_chain,
    profil,
    natures,
    name_variants,
    field_inputs,
  };
}

function useTableProfile(table: TableDeclaration) {
  const keys = useQueryKeys();
  const language = normalise_locale(useLocale()) ?? DEFAULT_LOCALE;
  const nature_codes = table.natures.join(',');

  const natures = useRevisionedRead({
    key: (fingerprint) => keys.generatedTableNatures(nature_codes, language, fingerprint),
    read: (signal) => generated_table_natures_query(keys, table, language).queryFn({ signal }),
    fingerprint: label_map_fingerprint,
  });
  const profil_cabinet = useQuery(firm_profile_query(keys));
  const country = profil_cabinet.data?.country ?? null;
  const system_chain = useQuery({ ...legal_system_chain_query(keys, country), enabled: profil_cabinet.isSuccess });
  const profil = useRevisionedRead({
    key: (fingerprint) => keys.generatedTableProfile(table.id, nature_codes, country, language, fingerprint),
    read: (signal) =>
      generated_table_profile_query(keys, table, country, language, system_chain.data).queryFn({ signal }),
    fingerprint: profiles_fingerprint,
    enabled: system_chain.isSuccess,
  });

  const failed = [
    { error: profil_cabinet.error, retry: profil_cabinet.refetch },
    { error: system_chain.error, retry: system_chain.refetch },
    { error: profil.failure, retry: profil.retry },
    { error: natures.failure, retry: natures.retry },
  ].find(({ error }) => error !== null);
  return { natures, profil_cabinet, system_chain, profil, failed };
}
