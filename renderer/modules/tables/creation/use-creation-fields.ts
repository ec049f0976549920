import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_active_value_lists } from '#renderer/app/clients/value-lists.ts';
import { useRevisionedRead } from '#renderer/core/entities/use-revisioned-read.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { label_map_fingerprint } from '../fields/attribute-profiles.ts';
import { shown_creation_fields } from './creation-fields.ts';

type Fields = readonly FieldDescriptor[];

/** Decides which legal system, and so which fields, a new record has. */
export type LegalPlace = { pays: string | null; subdivision: string | null };

export type CreationFieldSources = {
  /** The firm's legal system, such as "fr" or "fr-als". */
  country?: string | null;
  /** The fields of each nature in the firm's own legal system. */
  champs_par_nature: ReadonlyMap<string, Fields>;
  /** Without it the fields do not follow the place entered in the form. */
  charger_champs?: (nature: string, place: LegalPlace, signal: AbortSignal) => Promise<Fields>;
  /** By nature, then by attribute code: the code of its value list. */
  referentiels_par_nature?: ReadonlyMap<string, ReadonlyMap<string, string>>;
};

const NO_FIELDS: Fields = [];

/** The fields to show for a nature and the values entered so far, with the choices of their value lists. */
export function useCreationFields(sources: CreationFieldSources, nature: string, values: Row) {
  const { charger_champs, champs_par_nature } = sources;
  const t = useTranslate();
  const keys = useQueryKeys();
  const locale = useLocale();
  const firm_country = sources.country?.split('-')[0] || null;
  const pays = typeof values.pays === 'string' ? values.pays : firm_country;
  const subdivision = typeof values.subdivision === 'string' ? values.subdivision : null;

  const profile = useRevisionedRead({
    key: (fingerprint) => keys.generatedCreationProfile(nature, pays, subdivision, locale, fingerprint),
    read: async (signal) => (await charger_champs?.(nature, { pays, subdivision }, signal)) ?? NO_FIELDS,
    fingerprint: (fields) => label_map_fingerprint(fields.map(({ key, label }) => [key, label])),
    enabled: charger_champs !== undefined,
  });
  const fields = charger_champs ? profile.data : (champs_par_nature.get(nature) ?? NO_FIELDS);

  const list_of_field = sources.referentiels_par_nature?.get(nature);
  const list_codes = [...new Set(list_of_field?.values())].sort();
  const lists = useRevisionedRead({
    key: (fingerprint = '') => [...keys.referentielsValeurs(list_codes.join(',')), nature, locale, fingerprint],
    read: (signal) => read_active_value_lists(list_codes, signal),
    fingerprint: ({ revision_fingerprint }) => revision_fingerprint,
    enabled: list_codes.length > 0,
  });

  function lock_reason(): TextKey {
    if (lists.error) return 'generated.creation.value_list_unreadable';
    const is_read = lists.data !== undefined || list_codes.length === 0;
    return is_read ? 'generated.creation.value_list_empty' : 'generated.creation.value_list_loading';
  }

  function with_choices(field: FieldDescriptor): FieldDescriptor {
    if (field.type !== 'enum') return field;
    const choices = lists.data?.valeurs[list_of_field?.get(field.key) ?? ''] ?? [];
    const enumValues = choices.map(({ code, label }) => ({ value: code, label }));
    if (enumValues.length > 0) return { ...field, enumValues };
    const reason = lock_reason();
    const awaits_names = reason === 'generated.creation.value_list_loading';
    return { ...field, enumValues, awaits_names, editable: false, lockedReason: t(reason) };
  }

  const failed_reads = [profile, lists].filter(({ error }) => error);
  const has_country = fields?.some(({ key, creation }) => key === 'pays' && creation !== undefined);
  const defaults: Row = firm_country && has_country ? { pays: firm_country } : {};
  return {
    /** All of the nature's fields; undefined while they are read, and when that failed. */
    fields,
    shown: shown_creation_fields(fields ?? NO_FIELDS, { ...defaults, ...values }).map(with_choices),
    defaults,
    loading: charger_champs !== undefined && profile.loading,
    /** Present when the fields or their value lists could not be read. */
    retry: failed_reads.length > 0 ? () => failed_reads.forEach((read) => void read.retry()) : undefined,
  };
}
