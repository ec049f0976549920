import { credential_usages, find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import type { Secrets } from '../database/secrets.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { platform_key } from './model-settings.ts';

/** What it takes to call a provider. The key leaves this back end for that address only. */
export type ProviderAccess = {
  provider: string;
  address: string;
  api_key: string | null;
  /** Only a service that sees none of the firm's content but what it ranks may stand in the firm's own network. */
  may_be_private: boolean;
};

type StoredKey = { id: string; endpoint_url: string | null; secret_chiffre: string | null };

/** Nothing when neither the firm nor the platform has a key. */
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
