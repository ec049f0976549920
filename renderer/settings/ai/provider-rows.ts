/*
 * Builds the rows of the provider keys table and describes its columns. Registry entries that the
 * platform can serve and credentials that the firm has stored take the same row shape, so the
 * table and the panel handle both alike. The lock functions read a row's origin, state, provider
 * and usage codes to tell why a cell can't be edited, and `PROVIDER_KEY_FIELDS` ties them to the
 * columns. Most texts are translated while a row is built, so rows must be built again when the
 * language changes.
 */
import type { ProviderCredential } from '#renderer/app/clients/ai-providers.ts';
import { PROVIDER_USAGE_LABELS } from '#renderer/core/processes/process-fields.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import type { EnumOption, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import {
  AI_PROVIDER_REGISTRY,
  type AiProviderEntry,
  type CredentialUsage,
  credential_usages,
  find_provider,
  provider_primary_usage,
} from '#renderer/manifest/registries/ai-providers.ts';
import { merge_column_presentations } from '#renderer/manifest/runtime/declared-projections.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { COUNTRY_OPTIONS } from './benchmark-fields.ts';
import { badge_option, locked_column } from './column-texts.ts';

/** Stands for a secret that exists and is never shown. */
export const KEY_MASK = '•'.repeat(12);
export const SELF_HOSTED_RERANKER_MODEL = 'mmarco-mMiniLMv2-L12-H384-v1';
/** The providers that the key form offers. */
export const PROVIDER_CATALOGUE = AI_PROVIDER_REGISTRY;

/** The hosting "country" of a provider that runs on the platform's own instance. */
const ON_INSTANCE = 'instance';

/** A provider that the platform serves itself, or a key that the firm has stored. */
export type ProviderKeyRow = {
  /**
   * Prefixed with the origin, so that `plateforme:mistral` and `propre:mistral` can stand in the
   * same table. It is unique only as long as the firm has one credential per provider.
   */
  id: string;
  origine: 'plateforme' | 'propre';
  fournisseur: string;
  /** Null for a provider that the registry doesn't know. */
  fournisseur_id: string | null;
  siege: string | null;
  /**
   * `instance` when the registry gives no hosting country; null when it doesn't know the provider.
   */
  hebergement: string | null;
  usages: string[];
  /**
   * The codes behind the labels of `usages`, in the same order. Rules must test these, since the
   * labels change with the language.
   */
  usages_codes: readonly CredentialUsage[];
  libelle: string | null;
  modele: string | null;
  /**
   * Never the secret itself: a mask when there is one, otherwise a text that says why there is
   * none, or '' while that isn't known.
   */
  cle: string;
  /** Null on a platform row while it isn't known whether the platform serves it. */
  etat: 'propre' | 'sans_cle' | 'plateforme' | 'plateforme_off' | 'instance' | 'indisponible' | null;
  endpoint_url: string | null;
  created_at: string | null;
  updated_at: string | null;
  /** The stored credential; null on platform rows. */
  state: ProviderCredential | null;
};

/**
 * A code without a label is shown as it is.
 */
export const usage_label = (code: string) => own_entry<string>(PROVIDER_USAGE_LABELS, code) ?? code;
export const usage_labels = (codes: readonly string[]) => codes.map(usage_label);
export const provider_label = (id: string) => find_provider(id)?.label ?? id;

/**
 * The stored category counts too: an `object_store` credential has a usage although the registry
 * has no such provider.
 */
export const credential_row_usages = ({ provider, category }: ProviderCredential) =>
  credential_usages(provider, category);

/** A private reranker or a storage endpoint may run without a key. */
export function credential_usable(credential: ProviderCredential): boolean {
  const usages = credential_row_usages(credential);
  // Must come first. `every` is true for an empty list, so an unknown provider with an address and
  // no key would otherwise pass as usable. It also turns down a secret that serves no known usage.
  if (usages.length === 0) return false;
  if (credential.has_secret) return true;
  // Each usage has to do without a key. A provider that reranks and also generates text would
  // still need one.
  return Boolean(credential.endpoint_url) && usages.every((usage) => usage === 'reranker' || usage === 'object_store');
}

/**
 * Keeps the entries that have a platform key and those without a hosting country, which run on the
 * instance. Their order in the registry is the order of the platform rows.
 */
const PLATFORM_ENTRIES = AI_PROVIDER_REGISTRY.filter(
  ({ cle_plateforme, hebergement }) => cle_plateforme || !hebergement,
);

/**
 * The platform's rows, then the firm's. `served` names the providers that this server really offers. It and
 * `platform_key_active` are null when they are not known.
 */
export function provider_rows(
  credentials: readonly ProviderCredential[],
  platform_key_active: boolean | null,
  served: readonly string[] | null = PLATFORM_ENTRIES.map(({ id }) => id),
): ProviderKeyRow[] {
  const platform_rows = PLATFORM_ENTRIES.map((entry): ProviderKeyRow => {
    // Built as if the provider were served, then stripped below of what no longer holds.
    const row = platform_row(entry, platform_key_active);
    // A null list fails this test as well, so both "not offered" and "not known" go on to the next
    // lines.
    if (served?.includes(entry.id)) return row;
    const cle = served ? translate('settings.providers_fields.row_none') : '';
    // `served &&` keeps the two cases apart: a null list gives a null state, while an empty list
    // is truthy and marks every platform row `indisponible`.
    return { ...row, libelle: null, modele: null, cle, etat: served && 'indisponible' };
  });
  return [...platform_rows, ...credentials.map(firm_row)];
}

function platform_row(entry: AiProviderEntry, is_active: boolean | null): ProviderKeyRow {
  // Holds only for `PLATFORM_ENTRIES`: there, an entry without a platform key has no hosting
  // country and so runs on the instance.
  const is_hosted = !entry.cle_plateforme;
  // Null is kept apart from false, so that a switch that couldn't be read isn't shown as switched
  // off.
  const key_state = is_active === null ? null : is_active ? 'plateforme' : 'plateforme_off';
  return {
    id: `plateforme:${entry.id}`,
    origine: 'plateforme',
    fournisseur: entry.label,
    fournisseur_id: entry.id,
    siege: entry.siege,
    hebergement: entry.hebergement ?? ON_INSTANCE,
    usages: usage_labels(entry.usages),
    usages_codes: entry.usages,
    libelle: translate(is_hosted ? 'settings.providers_fields.row_hosted' : 'settings.providers_fields.row_provided'),
    modele: platform_model_text(entry),
    cle: is_hosted ? translate('settings.providers_fields.row_key_not_required') : KEY_MASK,
    etat: is_hosted ? 'instance' : key_state,
    endpoint_url: entry.api_base,
    created_at: null,
    updated_at: null,
    state: null,
  };
}

/**
 * The first match wins: the reranker with its fixed model name, then entries without a platform
 * key, then those with a `cantonnement`. The rest get the general text.
 */
function platform_model_text({ id, cle_plateforme, cantonnement }: AiProviderEntry): string {
  if (id === 'bge_selfhost') return SELF_HOSTED_RERANKER_MODEL;
  if (!cle_plateforme) return translate('settings.providers_fields.row_instance_setting');
  if (cantonnement) return translate('settings.providers_fields.row_platform_step_setting');
  return translate('settings.providers_fields.row_platform_default');
}

/**
 * Also works for a provider that the registry doesn't know: the row keeps its credential, but its
 * provider id, head office and hosting are null, and the null id locks it.
 */
function firm_row(credential: ProviderCredential): ProviderKeyRow {
  const { provider } = credential;
  const entry = find_provider(provider);
  const usages = credential_row_usages(credential);
  // An AI provider is named with its id in a sentence. For other categories the id is looked up
  // among the usage labels, so `object_store` gets a readable name.
  const unlisted_name =
    credential.category === 'ia'
      ? translate('settings.providers_fields.unknown_provider', { provider })
      : usage_label(provider);
  return {
    id: `propre:${provider}`,
    origine: 'propre',
    fournisseur: entry?.label ?? unlisted_name,
    fournisseur_id: entry?.id ?? null,
    siege: entry?.siege ?? null,
    hebergement: entry && (entry.hebergement ?? ON_INSTANCE),
    usages: usage_labels(usages),
    usages_codes: usages,
    libelle: credential.libelle,
    modele: credential.model,
    cle: credential.has_secret ? KEY_MASK : translate('settings.providers_fields.row_none'),
    etat: credential_usable(credential) ? 'propre' : 'sans_cle',
    endpoint_url: credential.endpoint_url,
    created_at: credential.created_at,
    updated_at: credential.updated_at,
    state: credential,
  };
}

/** Why a row can't be edited; null when it can. */
export function provider_row_lock({ origine, etat, fournisseur_id }: ProviderKeyRow): string | null {
  // The state of a firm row plays no part: one without a key can still be edited, which is how it
  // gets completed.
  if (origine === 'propre') {
    return fournisseur_id === null ? translate('settings.providers_fields.other_family_locked') : null;
  }
  // The instance and unavailable states have their own reasons. All other platform rows, including
  // those whose state is null, get the general one, so no platform row can be edited.
  if (etat === 'instance') return translate('settings.providers_fields.instance_locked');
  if (etat === 'indisponible') return translate('settings.providers_fields.unavailable_locked');
  return translate('settings.providers_fields.platform_locked');
}

/** The model of a provider that only computes vectors is chosen in the models settings. */
export function provider_model_lock(row: ProviderKeyRow): string | null {
  const lock = provider_row_lock(row);
  // A locked row keeps its own reason, and a provider without embeddings needs no further check.
  if (lock !== null || !row.usages_codes.includes('embeddings')) return lock;
  // A null primary usage is taken to mean that the provider only computes vectors. `openai`
  // computes vectors and also serves text, so its model stays editable here. The id can't be null
  // at this point, as the row lock has ruled that out.
  const serves_more = row.fournisseur_id !== null && provider_primary_usage(row.fournisseur_id) !== null;
  return serves_more ? null : translate('settings.providers_fields.vector_model_locked');
}

const INSTANCE_OPTION: EnumOption = {
  value: ON_INSTANCE,
  tone: 'neutral',
  icon: Icon.Building,
  // Read at each access. This object is created once, when the module loads, and a plain string
  // would stay in the language of that moment.
  get label() {
    return translate('settings.providers_fields.instance');
  },
  get title() {
    return translate('settings.providers_fields.instance_title');
  },
};

/**
 * Has an option for each state that `etat` can take apart from null; a new state needs one here
 * too.
 */
const STATE_OPTIONS = [
  badge_option('propre', 'settings.providers_fields.own_key', 'success'),
  badge_option('sans_cle', 'settings.providers_fields.no_key', 'warning'),
  badge_option('plateforme', 'settings.providers_fields.provided', 'info'),
  badge_option('plateforme_off', 'settings.providers_fields.provided_off', 'error'),
  badge_option('instance', 'settings.providers_fields.hosted', 'info'),
  badge_option('indisponible', 'settings.providers_fields.unavailable', 'neutral'),
];

const SECONDARY = { priorite_adaptative: 'secondaire' } as const;
const IMPRINT = { defaultHidden: true, group: 'imprint' };

const country_column = (reason: TextKey, enumValues: readonly EnumOption[]) =>
  locked_column(reason, { ...SECONDARY, metaCategory: 'admin', enumValues });

/**
 * Only `libelle`, `modele` and `endpoint_url` are declared editable, and `lockedFor` can still
 * close them row by row.
 */
export const PROVIDER_KEY_FIELDS = merge_column_presentations<FieldDescriptor>(
  projection_column_descriptors('settings', 'provider_keys'),
  {
    fournisseur: () => locked_column('settings.providers_fields.provider_locked', { metaCategory: 'general' }),
    siege: () => country_column('settings.providers_fields.headquarters_locked', COUNTRY_OPTIONS),
    usages: () => locked_column('settings.providers_fields.usages_locked', { metaCategory: 'general' }),
    libelle: () => ({ ...SECONDARY, editable: true, lockedFor: provider_row_lock, metaCategory: 'general' }),
    cle: () => locked_column('settings.providers_fields.key_locked', { ...SECONDARY, metaCategory: 'technique' }),
    // Rows can hold `instance` in place of a country, so this column needs one option more than
    // the head office.
    hebergement: () =>
      country_column('settings.providers_fields.inference_locked', [...COUNTRY_OPTIONS, INSTANCE_OPTION]),
    etat: () =>
      locked_column('settings.providers_fields.state_locked', { metaCategory: 'general', enumValues: STATE_OPTIONS }),
    created_at: () => ({ ...SECONDARY, editable: false, metaCategory: 'admin' }),
    // Has a stricter lock than the other two editable columns, as a provider that only computes
    // vectors closes this cell alone.
    modele: () => ({ editable: true, lockedFor: provider_model_lock, metaCategory: 'ia' }),
    endpoint_url: () => ({ ...IMPRINT, editable: true, lockedFor: provider_row_lock, metaCategory: 'technique' }),
    updated_at: () => ({ ...IMPRINT, editable: false, metaCategory: 'admin' }),
  },
);
