/*
 * Reads and changes the provider keys of a firm and its choice to use the platform's key. Lists
 * and settings are read straight from their tables, while changes go through a function call or a
 * database procedure. Nearly all results come back as a CallResult, so callers test ok instead of
 * catching errors; the list of platform providers is returned bare. Rows from the database count
 * as unknown data and are checked field by field before they leave.
 */
import type { z } from 'zod';
import {
  PLATFORM_PROVIDERS_CALL,
  PROVIDER_CONFIGURE_CALL,
  PROVIDER_CREDENTIAL_DELETE_PROCEDURE,
  type ProviderCredentialInput,
  SET_PLATFORM_KEY_PROCEDURE,
} from '#contract/ai/provider-credentials.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { text_or_null } from '#renderer/core/views/model/unknown-values.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import {
  type CredentialCategory,
  type CredentialUsage,
  credential_category,
  credential_usages,
} from '#renderer/manifest/registries/ai-providers.ts';
import { asks_sign_in, type CallResult, capability_failure } from '../errors/capability-error.ts';
import { call_function, invoke_function, post_procedure } from './function-calls.ts';
import { database_call_error, is_missing_setting_error, NO_RIGHT_CODE, setting_refusal } from './setting-errors.ts';

/** A key that the firm has stored. The key itself is never read. */
export type ProviderCredential = {
  id: string;
  provider: string;
  category: CredentialCategory;
  usages: readonly CredentialUsage[];
  model: string | null;
  endpoint_url: string | null;
  has_secret: boolean;
  updated_at: string;
  libelle: string | null;
  created_at: string | null;
};

/**
 * A new field of ProviderCredential needs its column here too, unless it is computed like usages.
 */
const CREDENTIAL_COLUMNS = 'id, provider, category, model, endpoint_url, has_secret, updated_at, libelle, created_at';

type CredentialRow = Record<keyof Omit<ProviderCredential, 'usages'>, unknown>;

/** The firm's keys, oldest first. Without an explicit order, editing a key would move it. */
export async function list_provider_credentials(): Promise<CallResult<ProviderCredential[]>> {
  const query = backend_client.from('tenant_provider_credentials').select(CREDENTIAL_COLUMNS);
  // The id settles the order of keys created at the same moment.
  const { data, error } = await query.order('created_at').order('id');
  if (error) return { ok: false, error: database_call_error(error) };
  return { ok: true, value: data.flatMap(credential_of_row) };
}

/**
 * Returns a list of one, or an empty one for a row without a usable provider, which flatMap then
 * drops.
 */
function credential_of_row(row: CredentialRow): ProviderCredential[] {
  const { provider } = row;
  if (typeof provider !== 'string' || provider === '') return [];
  // Only these two stored categories are believed. Whatever else the row holds, the category is
  // worked out again from the provider.
  const category =
    row.category === 'object_store' || row.category === 'seo_data' ? row.category : credential_category(provider);
  // has_secret is true only for a literal true, so null or a text counts as no key.
  return [
    {
      id: String(row.id),
      provider,
      category,
      usages: credential_usages(provider, category),
      model: text_or_null(row.model),
      endpoint_url: text_or_null(row.endpoint_url),
      has_secret: row.has_secret === true,
      updated_at: String(row.updated_at),
      libelle: text_or_null(row.libelle),
      created_at: text_or_null(row.created_at),
    },
  ];
}

/** Stores a key, or replaces the one of the same provider. Without a new key the stored one stays. */
export async function configure_provider(
  input: z.input<typeof ProviderCredentialInput>,
  marks: RequestMarks = {},
): Promise<CallResult<{ credential: unknown }>> {
  const network = describe_message('app.providers.network_configure');
  const answer = await call_function(PROVIDER_CONFIGURE_CALL, input, network, {
    read_refusal: setting_refusal,
    headers: mark_headers(marks),
  });
  // Object() turns a null or undefined value into an empty object, so reading credential cannot
  // throw and gives null. A failed answer is passed on unchanged.
  return answer.ok ? { ok: true, value: { credential: Object(answer.value).credential ?? null } } : answer;
}

/** False when no key was stored for this provider. */
export async function delete_provider_credential(provider: string): Promise<CallResult<boolean>> {
  const { data, error } = await post_procedure(PROVIDER_CREDENTIAL_DELETE_PROCEDURE, { p_provider: provider });
  // An answer other than true, null included, means that nothing was deleted. That is still a
  // success.
  return error ? { ok: false, error: database_call_error(error) } : { ok: true, value: data === true };
}

export const read_platform_providers = async () => (await invoke_function(PLATFORM_PROVIDERS_CALL, {})).providers;

/** Whether the firm's processes may use the platform's key. True by default. */
export async function get_cle_plateforme_ia(): Promise<CallResult<boolean>> {
  const { data, error } = await backend_client.from('company_settings').select('cle_plateforme_ia_active').limit(1);
  // Only a stored false switches the key off. No row, null and true all give true.
  if (!error) return { ok: true, value: data[0]?.cle_plateforme_ia_active !== false };
  // A database that lacks the setting cannot hold a refusal, so the default applies and nothing is
  // logged.
  if (is_missing_setting_error(error.code)) return { ok: true, value: true };
  console.error('GET_CLE_PLATEFORME_IA_ERROR', error);
  return capability_failure(
    error.code === NO_RIGHT_CODE ? 'no_tenant' : 'internal_error',
    'app.platform_key.read_failed',
  );
}

/** Returns the switch as it was stored. */
export async function set_cle_plateforme_ia(active: boolean): Promise<CallResult<boolean>> {
  const { data, error } = await post_procedure(SET_PLATFORM_KEY_PROCEDURE, { p_active: active });
  // If the procedure sends back no boolean, the requested value is taken as the stored one.
  if (!error) return { ok: true, value: typeof data === 'boolean' ? data : active };
  // PGRST202 is PostgREST's code for a procedure it cannot find. Unlike the read above, a save has
  // no default to fall back on, so it fails.
  if (is_missing_setting_error(error.code) || error.code === 'PGRST202') {
    return capability_failure('internal_error', 'app.platform_key.migration_missing');
  }
  if (error.code === NO_RIGHT_CODE) return capability_failure('no_tenant', 'app.errors.admin_only_firm');
  // A call that needs a new sign-in keeps its own error. The general message below would hide what
  // the user has to do.
  if (asks_sign_in(error)) return { ok: false, error: database_call_error(error) };
  console.error('SET_CLE_PLATEFORME_IA_ERROR', error);
  return capability_failure('internal_error', 'app.errors.save_setting');
}
