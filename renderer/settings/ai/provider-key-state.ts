import type { ProviderCredential } from '#renderer/app/clients/ai-providers.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { provider_required_fields } from '#renderer/manifest/registries/ai-models.ts';
import { credential_usages, find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import {
  cantoned_router_endpoint_error,
  ENDPOINT_UNREADABLE,
  foreign_provider_endpoint_error,
  is_private_host,
  provider_endpoint_error,
} from '#renderer/manifest/registries/provider-endpoints.ts';

/** The texts are as typed; an empty one means none. */
export type ProviderKeyFormState = {
  provider: string;
  model: string;
  /** Empty keeps the stored key. */
  api_key: string;
  endpoint_url: string;
  libelle: string;
  /** The form replaces a stored credential, so its provider is fixed. */
  modification: boolean;
  has_secret: boolean;
};

const FIRST_PROVIDER = 'mistral';

export const empty_key_form = (): ProviderKeyFormState => ({
  provider: FIRST_PROVIDER,
  model: '',
  api_key: '',
  endpoint_url: '',
  libelle: '',
  modification: false,
  has_secret: false,
});

/** Check that the registry knows the provider before saving this form: otherwise it names another provider's key. */
export const key_form_from_credential = (credential: ProviderCredential): ProviderKeyFormState => ({
  provider: find_provider(credential.provider)?.id ?? FIRST_PROVIDER,
  model: credential.model ?? '',
  api_key: '',
  endpoint_url: credential.endpoint_url ?? '',
  libelle: credential.libelle ?? '',
  modification: true,
  has_secret: credential.has_secret,
});

/** Why the back end would refuse the endpoint; null when it would not. */
export function endpoint_refusal({ provider, endpoint_url }: ProviderKeyFormState): string | null {
  const address = endpoint_url.trim();
  const error = provider_endpoint_error(provider, address) ?? foreign_provider_endpoint_error(provider, address);
  if (error === ENDPOINT_UNREADABLE) return translate('settings.providers_settings.endpoint_invalid');
  if (error !== null || cantoned_router_endpoint_error(provider, address) === null) return error;
  return translate('settings.providers_settings.endpoint_restricted');
}

/** Whether to remind the user that the key and the firm's content go to the address that they chose. */
export function warns_of_destination(form: ProviderKeyFormState): boolean {
  const destination = form.endpoint_url.trim() || (find_provider(form.provider)?.api_base ?? '');
  if (endpoint_refusal(form) !== null || !URL.canParse(destination)) return false;
  const { hostname } = new URL(destination);
  return hostname !== '' && (!is_private_host(hostname) || credential_usages(form.provider).includes('reranker'));
}

export function is_form_complete(form: ProviderKeyFormState): boolean {
  const required = provider_required_fields(form.provider);
  return (
    endpoint_refusal(form) === null &&
    (!required.api_key || form.has_secret || form.api_key !== '') &&
    (!required.endpoint_url || form.endpoint_url.trim() !== '') &&
    (!required.model || form.model.trim() !== '')
  );
}
