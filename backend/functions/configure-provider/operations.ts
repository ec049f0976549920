import { randomUUID } from 'node:crypto';
import { PROVIDER_CONFIGURE_CALL } from '#contract/ai/provider-credentials.ts';
import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { pasted_key, same_address } from '../../http/pasted-key.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';

/** The columns of a key that may be returned; never the secret. */
const READABLE_COLUMNS = 'id, provider, category, model, endpoint_url, has_secret, libelle, created_at, updated_at';

/**
 * Stores the one key of a provider, replacing the former one. Without a new secret the stored one is kept, unless the
 * address changes.
 */
const configure_provider = define_operation({
  ...PROVIDER_CONFIGURE_CALL,
  rights: 'admin',
  action: 'set_tenant_provider_credential',
  recent_sign_in: true,
}).run(async ({ request, identity, backend, headers, tx }) => {
  const { provider, model, endpoint_url, libelle } = request;
  const api_key = pasted_key(request.api_key, 'La clé');
  const stored = await tx.row<{ id: string; endpoint_url: string | null; has_secret: boolean }>(
    'select id, model, endpoint_url, libelle, has_secret from tenant_provider_credentials where provider = $1',
    [provider],
  );
  await check_replaced_members(headers, { ...stored }, { model, endpoint_url, libelle });
  const address_of = (given?: string | null) => given || find_provider(provider)?.api_base || '';
  if (stored?.has_secret && !api_key && !same_address(address_of(stored.endpoint_url), address_of(endpoint_url))) {
    throw refuse('refus_metier', 'L’adresse change : donnez aussi la clé. Celle d’avant n’y est pas envoyée.');
  }
  const id = stored?.id ?? randomUUID();
  const credential = await tx.one<{ id: string }>(
    `insert into tenant_provider_credentials (id, company_id, provider, model, endpoint_url, libelle, secret_chiffre)
     values ($1, $2, $3, $4, $5, $6, $7)
     on conflict (company_id, provider) do update
       set category = 'ia', model = excluded.model, endpoint_url = excluded.endpoint_url, libelle = excluded.libelle,
         secret_chiffre = coalesce(excluded.secret_chiffre, tenant_provider_credentials.secret_chiffre)
     returning ${READABLE_COLUMNS}`,
    [
      id,
      identity.company_id,
      provider,
      model,
      endpoint_url || null,
      libelle || null,
      api_key ? backend.secrets.encrypt(api_key, id) : null,
    ],
  );
  return { credential };
});

export const CONFIGURE_PROVIDER: Operation[] = [configure_provider];
