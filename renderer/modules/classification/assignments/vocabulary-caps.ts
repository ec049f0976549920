import { skipToken, useQuery } from '@tanstack/react-query';
import { CLASSIFICATION_HARD_CAPS, ClassificationKind } from '#contract/kit/text-patterns.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import {
  classification_limits_title,
  hierarchical_type_code,
  read_vocabulary_cap,
} from '#renderer/app/clients/classification-limits.ts';
import { is_finite_number } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { universal_classification_code } from '#renderer/manifest/classification-lookups.ts';

const vocabulary_cap_query = (keys: QueryKeys, table: string, vocabulary: ClassificationKind) => ({
  queryKey: keys.plafondVocabulaire(table, vocabulary),
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: () => read_vocabulary_cap(table, vocabulary),
});

/** The maximum number of values for a record of the table. Until the cap is read, `raisonVerrou` locks the editor. */
export function useVocabularyCap(table: string, vocabulary: ClassificationKind = hierarchical_type_code()) {
  const t = useTranslate();
  const { data: lu, error, isPending } = useQuery(vocabulary_cap_query(useQueryKeys(), table, vocabulary));
  const loading =
    vocabulary === universal_classification_code('hierarchique')
      ? t('app.classification_limits.loading_categories')
      : t('app.classification_limits.loading_for', { label: classification_limits_title(vocabulary) });
  return {
    lu,
    isPending,
    plafond: lu ?? CLASSIFICATION_HARD_CAPS[vocabulary],
    error: lu === undefined ? error : null,
    raisonVerrou: lu === undefined ? (error?.message ?? loading) : undefined,
  };
}

/** The recommended number of tags; undefined while it is unread or unreadable. */
export function useTagVocabularyCap(table: string): number | undefined {
  const vocabulary = ClassificationKind.safeParse(universal_classification_code('entree_libre')).data;
  return useQuery({
    queryKey: useQueryKeys().plafondVocabulaire(table, vocabulary),
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: vocabulary ? () => read_vocabulary_cap(table, vocabulary) : skipToken,
  }).data;
}

export function validate_cap_input(
  input: unknown,
  max: number,
  label = translate('app.classification_limits.categories'),
): { ok: true; valeur: number } | { ok: false; motif: string } {
  const range = translate('app.classification_limits.enter_range', { max });
  const value = typeof input === 'string' && input.trim() !== '' ? Number(input) : input;
  if (!is_finite_number(value)) return { ok: false, motif: range };
  if (!Number.isInteger(value)) {
    return { ok: false, motif: translate('app.classification_limits.integer_required', { label, range }) };
  }
  if (value < 1 || value > max) {
    return { ok: false, motif: translate('app.classification_limits.outside_range', { value, range }) };
  }
  return { ok: true, valeur: value };
}
