import { randomUUID } from 'node:crypto';
import { type S3StorageInput, STORAGE_CONFIGURE_CALL } from '#contract/ai/storage-backends.ts';
import { is_private_host, is_reserved_address } from '#renderer/manifest/registries/provider-endpoints.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { type Call, define_operation, type Operation } from '../../http/operation.ts';
import { pasted_key, same_address } from '../../http/pasted-key.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { holds_files, read_firm_store, STORE_COLUMNS } from '../../storage/firm-store.ts';
import { require_working_store, STORE_FAILURES } from '../../storage/try-store.ts';

type StoredPlace = { id: string; endpoint_url: string; bucket: string; region: string | null };

/**
 * The store as the request leaves it, or a refusal. Without new keys the stored ones are kept, unless the address
 * changes. `given` holds the keys of the request.
 */
async function changed_store(tx: FirmTransaction, { request, backend: { secrets }, headers }: Call<S3StorageInput>) {
  const { endpoint_url, bucket } = request;
  const region = pasted_key(request.region, 'La région');
  const given = {
    access_key_id: pasted_key(request.access_key_id, 'La clé d’accès'),
    secret_access_key: pasted_key(request.secret_access_key, 'La clé secrète'),
  };
  const { hostname } = new URL(endpoint_url);
  if (is_private_host(hostname) || is_reserved_address(hostname)) throw refuse('refus_metier', STORE_FAILURES.blocked);

  const stored = await tx.row<StoredPlace>('select id, endpoint_url, bucket, region from storage_backends');
  await check_replaced_members(headers, { ...stored }, { endpoint_url, bucket, region });
  const former = await read_firm_store(tx, secrets);
  const kept = former && same_address(former.endpoint_url, endpoint_url) ? former : undefined;
  if (!kept && Boolean(given.access_key_id) !== Boolean(given.secret_access_key)) {
    throw refuse('refus_metier', 'Les deux clés de l’entrepôt vont ensemble : donnez aussi l’autre.');
  }
  const has_moved = stored && (stored.endpoint_url !== endpoint_url || stored.bucket !== bucket);
  if (has_moved && (await holds_files(tx, stored.id))) {
    throw refuse(
      'refus_metier',
      'Des fichiers du cabinet sont stockés à l’adresse actuelle : ils deviendraient illisibles. Purgez ces documents d’abord.',
    );
  }
  if (former && !kept && !given.secret_access_key) {
    throw refuse(
      'refus_metier',
      'L’adresse change : donnez aussi les deux clés. Celles d’avant n’y sont pas envoyées.',
    );
  }
  const access_key_id = given.access_key_id ?? kept?.access_key_id;
  const secret_access_key = given.secret_access_key ?? kept?.secret_access_key;
  const store =
    access_key_id && secret_access_key ? { endpoint_url, bucket, region, access_key_id, secret_access_key } : null;
  return { id: stored?.id ?? randomUUID(), region, given, store, is_active: former?.is_active === true };
}

/** A firm has one store, which receives no files until it is activated. From then on, only what works may change it. */
const configure_storage_backend = define_operation({
  ...STORAGE_CONFIGURE_CALL,
  rights: 'admin',
  action: 'set_storage_backend',
  recent_sign_in: true,
})
  .prepare(async (call) => {
    const { is_active, store } = await call.look((tx) => changed_store(tx, call));
    if (is_active) await require_working_store(store);
  })
  .run(async (call) => {
    const { request, identity, tx } = call;
    const { secrets } = call.backend;
    const { id, region, given } = await changed_store(tx, call);
    const seal = (secret: string | null) => (secret ? secrets.encrypt(secret, id) : null);
    const backend = await tx.one<{ id: string }>(
      `insert into storage_backends (id, company_id, endpoint_url, bucket, region, access_key_chiffre, secret_chiffre)
       values ($1, $2, $3, $4, $5, $6, $7)
       on conflict (company_id) do update
         set endpoint_url = excluded.endpoint_url, bucket = excluded.bucket, region = excluded.region,
           access_key_chiffre = coalesce(excluded.access_key_chiffre, storage_backends.access_key_chiffre),
           secret_chiffre = coalesce(excluded.secret_chiffre, storage_backends.secret_chiffre)
       returning ${STORE_COLUMNS}`,
      [
        ...[id, identity.company_id, request.endpoint_url, request.bucket, region],
        ...[seal(given.access_key_id), seal(given.secret_access_key)],
      ],
    );
    return { backend };
  });

export const CONFIGURE_STORAGE_BACKEND: Operation[] = [configure_storage_backend];
