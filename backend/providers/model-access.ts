import type { ModelRef } from '#contract/ai/process-models.ts';
import { type AiUsage, credential_usages, find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import type { Secrets } from '../database/secrets.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { platform_key, read_model_settings } from './model-settings.ts';
import { KEY_GONE, ProviderError } from './provider-error.ts';
import { resolve_model } from './resolve-model.ts';

/** The address and key of a provider. The key is sent to that address only. */
export type ProviderAccess = {
  provider: string;
  address: string;
  api_key: string | null;
  /** Only a reranker may be hosted on the firm's private network. */
  may_be_private: boolean;
};

/** A model that is ready to be called. */
export type Model = ProviderAccess & { model: string };

/**
 * The model that a process runs with, or `chosen` in its place. Returns null when the firm has none for this usage.
 * Throws when a chosen model has lost its key: the firm's content must not go to another provider instead.
 */
export async function open_model(
  tx: FirmTransaction,
  secrets: Secrets,
  process_id: string,
  usage: AiUsage,
  chosen?: ModelRef,
): Promise<Model | null> {
  const settings = await read_model_settings(tx);
  const choices = chosen ? [{ process_id, usage, ...chosen }, ...settings.choices] : settings.choices;
  const { effective, cle, reason } = resolve_model({ ...settings, choices }, process_id, usage);
  const access = effective && cle && (await open_provider(tx, secrets, effective.provider, cle));
  if (effective && access) return { ...access, model: effective.model };
  if (effective || reason === KEY_GONE) throw new ProviderError('no_key');
  return null;
}

type StoredKey = { id: string; endpoint_url: string | null; secret_chiffre: string | null };

/** Returns null when neither the firm nor the platform has a key. */
export async function open_provider(
  tx: FirmTransaction,
  secrets: Secrets,
  provider: string,
  cle: 'propre' | 'plateforme',
): Promise<ProviderAccess | null> {
  const declared_address = find_provider(provider)?.api_base ?? null;
  const may_be_private = credential_usages(provider).every((usage) => usage === 'reranker');
  if (cle === 'plateforme') {
    const api_key = platform_key(provider);
    return api_key && declared_address ? { provider, address: declared_address, api_key, may_be_private } : null;
  }
  const stored = await tx.row<StoredKey>(
    'select id, endpoint_url, secret_chiffre from tenant_provider_credentials where provider = $1',
    [provider],
  );
  const address = stored?.endpoint_url ?? declared_address;
  if (!stored || !address) return null;
  const api_key = stored.secret_chiffre === null ? null : secrets.decrypt(stored.secret_chiffre, stored.id);
  return { provider, address, api_key, may_be_private };
}
