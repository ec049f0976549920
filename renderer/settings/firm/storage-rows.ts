import type { StorageBackendState } from '#renderer/app/clients/storage-backends.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { merge_column_presentations } from '#renderer/manifest/runtime/declared-projections.ts';

export type StorageBackendRow = Row & { id: string; fournisseur: string; state: StorageBackendState | null };

/** The platform's storage, then the firm's own if it has one. */
export function storage_backend_rows(state: StorageBackendState | null, t: Translate): StorageBackendRow[] {
  const firm_routing = state?.is_active && state.has_secret;
  const platform = {
    id: 'plateforme:storage',
    origine: 'plateforme',
    fournisseur: t('settings.storage_fields.platform_provider'),
    endpoint_url: null,
    bucket: null,
    region: null,
    etat: firm_routing ? 'plateforme_veille' : 'plateforme',
    cles: 'plateforme',
    routage: t(firm_routing ? 'settings.storage_fields.none_firm_active' : 'settings.storage_fields.stored_platform'),
    updated_at: null,
    state: null,
  };
  if (!state) return [platform];
  const { endpoint_url, bucket, region, is_active, has_secret } = state;
  const fallback = is_active
    ? 'settings.storage_fields.stored_platform_no_keys'
    : 'settings.storage_fields.stored_platform_inactive';
  const firm = {
    id: 'propre:storage',
    origine: 'propre',
    fournisseur: t('settings.storage_fields.firm_backend'),
    endpoint_url,
    bucket,
    region,
    etat: is_active ? 'actif' : 'inactif',
    cles: has_secret ? 'definies' : 'absentes',
    routage: t(firm_routing ? 'settings.storage_fields.stored_you' : fallback),
    updated_at: local_time(state.updated_at),
    state,
  };
  return [platform, firm];
}

export function storage_backend_fields(t: Translate): FieldDescriptor[] {
  const locked = (reason: TextKey) => ({ editable: false, lockedReason: t(reason) });
  const platform_lock_reason = (row: Row) =>
    row['origine'] === 'plateforme' ? t('settings.storage_fields.platform_locked') : null;
  const address = (): Partial<FieldDescriptor> => ({ metaCategory: 'technique', lockedFor: platform_lock_reason });
  return merge_column_presentations<FieldDescriptor>(projection_column_descriptors('settings', 'storage_backend'), {
    fournisseur: () => ({ ...locked('settings.storage_fields.backend_name_locked'), metaCategory: 'general' }),
    endpoint_url: address,
    bucket: address,
    region: address,
    etat: () => ({
      ...locked('settings.storage_fields.state_locked'),
      metaCategory: 'general',
      enumValues: [
        { value: 'actif', label: t('settings.storage_fields.active'), tone: 'success' },
        { value: 'inactif', label: t('settings.storage_fields.inactive'), tone: 'neutral' },
        { value: 'plateforme', label: t('settings.storage_fields.provided_by_platform'), tone: 'info' },
        { value: 'plateforme_veille', label: t('settings.storage_fields.provided_standby'), tone: 'neutral' },
      ],
    }),
    cles: () => ({
      ...locked('settings.storage_fields.keys_locked'),
      metaCategory: 'technique',
      enumValues: [
        { value: 'definies', label: t('settings.storage_fields.defined'), tone: 'success' },
        { value: 'absentes', label: t('settings.storage_fields.missing'), tone: 'warning' },
        { value: 'plateforme', label: t('settings.storage_fields.held_by_platform'), tone: 'info' },
      ],
    }),
    routage: () => ({ ...locked('settings.storage_fields.routing_locked'), metaCategory: 'admin' }),
    updated_at: () => ({ editable: false, group: 'imprint', metaCategory: 'admin' }),
  });
}
