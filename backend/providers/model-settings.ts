import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import type { FirmTransaction } from '../database/transaction.ts';

export type ProviderKey = {
  id: string;
  provider: string;
  model: string | null;
  endpoint_url: string | null;
  has_secret: boolean;
};
export type ChosenModel = { process_id: string; usage: string; provider: string; model: string };

/** The settings that decide which model a process uses. */
export type ModelSettings = {
  /** The firm's own, the oldest first. */
  keys: ProviderKey[];
  choices: ChosenModel[];
  /** The providers for which this back end has a key that the firm may use. */
  platform_providers: readonly string[];
};

export async function read_model_settings(tx: FirmTransaction): Promise<ModelSettings> {
  const switches = await tx.row<{ is_on: boolean }>('select cle_plateforme_ia_active as is_on from company_settings');
  return {
    keys: await tx.rows<ProviderKey>(
      `select id, provider, model, endpoint_url, has_secret from tenant_provider_credentials
       where category = 'ia' order by created_at, id`,
    ),
    choices: await tx.rows<ChosenModel>('select process_id, usage, provider, model from company_process_models'),
    platform_providers: switches?.is_on === false ? [] : keyed_providers(),
  };
}

const KEY_VARIABLE = 'ZELU_CLE_';

/** The operator of the back end can lend its firms a key: `ZELU_CLE_MISTRAL=…`. */
export function platform_key(provider: string): string | null {
  return (find_provider(provider)?.cle_plateforme && process.env[KEY_VARIABLE + provider.toUpperCase()]) || null;
}

export const keyed_providers = () =>
  Object.keys(process.env)
    .filter((name) => name.startsWith(KEY_VARIABLE))
    .map((name) => name.slice(KEY_VARIABLE.length).toLowerCase())
    .filter((provider) => platform_key(provider) !== null);
