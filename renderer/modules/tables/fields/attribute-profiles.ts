import {
  ATTRIBUTE_PROFILE_CALL,
  type AttributeProfileLine,
  type AttributeProfileRequest,
  type AttributeProfileResponse,
  DERIVED_ATTRIBUTE_ORDER,
} from '#contract/directory/attribute-profile.ts';
import {
  type AttributeConstraints,
  LOCALIZED_PROFILE_PROCEDURE,
  LocalizedProfileResponse,
} from '#contract/directory/legal-systems.ts';
import type { VocabularyLanguage } from '#contract/directory/natures-and-labels.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { entites_natures } from '#renderer/app/clients/directory.ts';
import { invoke_function } from '#renderer/app/clients/function-calls.ts';
import { compare_french } from '#renderer/core/views/model/french-order.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import { call_procedure, read_applicable_legal_systems, UNIVERSAL_PACK } from './legal-systems.ts';

/** One attribute of a nature, as one pack of the platform or of the firm declares it. */
export type AttributeProfileRow = AttributeProfileLine & { contraintes?: AttributeConstraints };

type ProfileRows = readonly AttributeProfileRow[];
type ProfiledTable = Pick<TableDeclaration, 'id' | 'natures'>;

/** A chain of packs in order of precedence, or the code of a single legal system. */
export type PackScope = readonly string[] | string | null;

const INVALID_OUTPUT = 'CAPABILITY_INVALID_OUTPUT';

export function read_attribute_profile(
  request: AttributeProfileRequest,
  signal?: AbortSignal,
): Promise<AttributeProfileResponse> {
  return invoke_function(ATTRIBUTE_PROFILE_CALL, request, signal);
}

export async function read_sensitive_codes(signal?: AbortSignal): Promise<Set<string>> {
  const answer = await read_attribute_profile({ mode: 'sensitive_codes' }, signal);
  if (answer.mode !== 'sensitive_codes') throw new Error(INVALID_OUTPUT);
  return new Set(answer.codes);
}

/** The rows of every pack of the chain, with their labels and constraints in the given language. */
export async function read_nature_attribute_profile(
  nature_code: string,
  system: string | null = null,
  signal?: AbortSignal,
  chain?: readonly string[],
  language = 'fr',
): Promise<AttributeProfileRow[]> {
  const packs = [...(chain ?? (await read_applicable_legal_systems(system, signal)))];
  const [profile, localized] = await Promise.all([
    read_attribute_profile({ mode: 'profile', nature_code, packs }, signal),
    call_procedure(
      LOCALIZED_PROFILE_PROCEDURE,
      { p_nature_code: nature_code, p_category_code: null, p_system: system ?? '', p_language: language },
      signal,
    ),
  ]);
  if (profile.mode !== 'profile') throw new Error(INVALID_OUTPUT);
  const texts = new Map(LocalizedProfileResponse.parse(localized).map((row) => [row_identity(row.code, row), row]));
  return profile.lignes.map((row) => {
    const text = texts.get(row_identity(row.attribut_code, row));
    return text ? { ...row, label: text.label, obligatoire: text.obligatoire, contraintes: text.contraintes } : row;
  });
}

/** The rows of the address fields that depend on no other. A country's row may be there to leave a field out. */
export async function fetch_attributs_adresse(
  system: string | null,
  language: string,
  signal?: AbortSignal,
): Promise<AttributeProfileRow[]> {
  const rows = await read_nature_attribute_profile('adresse', system, signal, undefined, language);
  return rows.filter((row) => row.condition_attribut_code === null);
}

/** The lowest rank wins; null for a pack that does not apply. */
export function pack_rank({ pack, company_id }: AttributeProfileRow, scope: PackScope): number | null {
  if (scope !== null && typeof scope !== 'string') {
    const position = scope.indexOf(pack);
    return position === -1 ? null : 2 * position + (company_id === null ? 1 : 0);
  }
  if (pack !== UNIVERSAL_PACK && pack !== scope) return null;
  if (company_id !== null) return 0;
  return pack === UNIVERSAL_PACK ? 2 : 1;
}

/** One winning row for each attribute, in display order. */
export function best_profile_rows(rows: ProfileRows, scope: PackScope): AttributeProfileRow[] {
  return winning_rows(rows, (row) => pack_rank(row, scope));
}

export type AddressField = { code: string } & Pick<
  AttributeProfileRow,
  'label' | 'type_champ' | 'referentiel' | 'obligatoire' | 'sensible' | 'origine'
>;

/** The fields of the firm's own address. Here any row of the firm wins over the platform's. */
export function attribute_fields_for_system(rows: ProfileRows, country: string | null): AddressField[] {
  const rank = ({ attribut_code, pack, company_id }: AttributeProfileRow) => {
    if (attribut_code === 'geolocalisation') return null;
    if (pack !== UNIVERSAL_PACK && pack !== country?.toLowerCase()) return null;
    return (company_id === null ? 2 : 0) + (pack === UNIVERSAL_PACK ? 1 : 0);
  };
  // Only now: the row by which a country derives a field must win over the universal one, which asks for it.
  const asked = winning_rows(rows, rank).filter(({ ordre }) => ordre < DERIVED_ATTRIBUTE_ORDER);
  return asked.map(({ attribut_code, label, type_champ, referentiel, obligatoire, sensible, origine }) => ({
    code: attribut_code,
    label,
    type_champ,
    referentiel,
    obligatoire,
    sensible,
    origine,
  }));
}

function winning_rows(rows: ProfileRows, rank_of: (row: AttributeProfileRow) => number | null): AttributeProfileRow[] {
  const winners = new Map<string, { row: AttributeProfileRow; rank: number }>();
  for (const row of rows) {
    const rank = rank_of(row);
    if (rank === null || rank >= (winners.get(row.attribut_code)?.rank ?? Infinity)) continue;
    winners.set(row.attribut_code, { row, rank });
  }
  return [...winners.values()]
    .map(({ row }) => row)
    .sort((a, b) => a.ordre - b.ordre || compare_french(a.attribut_code, b.attribut_code));
}

function row_identity(code: string, { pack, origine }: Pick<AttributeProfileRow, 'pack' | 'origine'>): string {
  return [code, pack, origine].join(':');
}

/** Identifies a set of labels, whatever their order. */
export function label_map_fingerprint(pairs: Iterable<readonly [string, string]>): string {
  return JSON.stringify([...pairs].sort(([a], [b]) => a.localeCompare(b)));
}

export function profiles_fingerprint(profiles: readonly ProfileRows[]): string {
  return label_map_fingerprint(profiles.flat().map((row) => [row_identity(row.attribut_code, row), row.label]));
}

/** The labels of a table's natures by code. Given `labels`, it is the long-lived copy under their fingerprint. */
export function generated_table_natures_query(
  keys: QueryKeys,
  { natures }: Pick<ProfiledTable, 'natures'>,
  language: VocabularyLanguage,
  labels?: ReadonlyMap<string, string>,
) {
  return {
    queryKey: keys.generatedTableNatures(natures.join(','), language, labels && label_map_fingerprint(labels)),
    queryFn: async ({ signal }: { signal: AbortSignal }): Promise<ReadonlyMap<string, string>> => {
      if (labels) return labels;
      const { dictionary } = await entites_natures(language, signal);
      return new Map(dictionary.filter(({ code }) => natures.includes(code)).map(({ code, label }) => [code, label]));
    },
  };
}

/** One list of rows for each nature of the table. Given `profiles`, it is the long-lived copy of them. */
export function generated_table_profile_query(
  keys: QueryKeys,
  { id, natures }: ProfiledTable,
  system: string | null,
  language: string,
  chain: readonly string[] | undefined,
  profiles?: AttributeProfileRow[][],
) {
  const fingerprint = profiles && profiles_fingerprint(profiles);
  return {
    queryKey: keys.generatedTableProfile(id, natures.join(','), system, language, fingerprint),
    queryFn: async ({ signal }: { signal: AbortSignal }): Promise<AttributeProfileRow[][]> =>
      profiles ??
      Promise.all(natures.map((nature) => read_nature_attribute_profile(nature, system, signal, chain, language))),
  };
}
