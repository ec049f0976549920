import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { read_value_list } from '#renderer/app/clients/value-lists.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import type { CreationFieldSources, LegalPlace } from '../creation/use-creation-fields.ts';
import {
  type AttributeProfileRow,
  best_profile_rows,
  read_nature_attribute_profile,
} from '../fields/attribute-profiles.ts';
import {
  build_generated_fields,
  fixed_generated_fields,
  nature_field,
  profile_fields_with,
} from '../fields/generated-fields.ts';
import { read_applicable_legal_systems, resolve_legal_system_for_payload } from '../fields/legal-systems.ts';
import type { GeneratedTableData } from './use-generated-table.ts';

/** The editable fields of an entity table, with the choices of their value lists, and what its creation form needs. */
export function useNodeFields(table: TableDeclaration, data: GeneratedTableData) {
  const { field_inputs } = data;
  const { chain, profils_par_nature } = field_inputs;
  const t = useTranslate();
  const locale = useLocale();
  const company_id = useCompanyId();

  const referentiels_par_nature = useMemo(
    () => new Map(profils_par_nature.map(({ nature, lignes }) => [nature, value_lists_of(lignes, chain)])),
    [profils_par_nature, chain],
  );
  const codes = [...new Set([...referentiels_par_nature.values()].flatMap((lists) => [...lists.values()]))];
  const value_lists = useQuery({
    queryKey: [company_id, 'vocabulaires-table-generee', codes.join(','), locale],
    queryFn: async ({ signal }) =>
      Object.fromEntries(
        await Promise.all(codes.map(async (code) => [code, await read_value_list(code, signal)] as const)),
      ),
    enabled: codes.length > 0,
  });

  const field_set = useMemo(
    () =>
      build_generated_fields({
        ...field_inputs,
        regime: 'liste',
        ecriture: true,
        valeurs_vocabulaires: value_lists.data,
      }),
    [field_inputs, value_lists.data],
  );
  const nature_labels = data.natures.data;
  const descriptors = useMemo(() => {
    const fixed = fixed_generated_fields(t);
    const nature = table.natures.length > 1 ? [nature_field(t, nature_labels, table.natures)] : [];
    return profile_fields_with(field_set, [...fixed.slice(0, 1), ...nature], fixed.slice(1));
  }, [field_set, table, nature_labels, t]);

  const champs_par_nature = useMemo(
    () => new Map(profils_par_nature.map(({ nature, lignes }) => [nature, creation_fields(lignes, chain)])),
    [profils_par_nature, chain],
  );
  const charger_champs = useCallback(
    async (nature: string, place: LegalPlace, signal: AbortSignal) => {
      const system = await resolve_legal_system_for_payload(place, signal);
      const packs = await read_applicable_legal_systems(system, signal);
      return creation_fields(await read_nature_attribute_profile(nature, system, signal, packs, locale), packs);
    },
    [locale],
  );
  const country = data.profil_cabinet.data?.country;
  const creation: CreationFieldSources = { country, champs_par_nature, referentiels_par_nature, charger_champs };

  return { field_set, descriptors, creation, value_lists, lists_pending: codes.length > 0 && !value_lists.data };
}

/** By attribute code: the code of its value list. */
function value_lists_of(rows: readonly AttributeProfileRow[], chain: readonly string[]): Map<string, string> {
  return new Map(
    best_profile_rows(rows, chain).flatMap(({ attribut_code, type_champ, referentiel }) =>
      type_champ === 'enum' && referentiel ? [[attribut_code, referentiel]] : [],
    ),
  );
}

function creation_fields(lignes: readonly AttributeProfileRow[], chain: readonly string[]) {
  return build_generated_fields({ lignes, chain, regime: 'creation' }).tous;
}
