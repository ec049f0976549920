import { randomUUID } from 'node:crypto';
import { STORAGE_CONFIGURE_CALL } from '#contract/ai/storage-backends.ts';
import { is_private_host, is_reserved_address } from '#renderer/manifest/registries/provider-endpoints.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { pasted_key } from '../../http/pasted-key.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { holds_files, STORE_COLUMNS } from '../../storage/firm-store.ts';

type StoredPlace = { id: string; endpoint_url: string; bucket: string; region: string | null; has_keys: boolean };

/** A firm has one store, which receives no files until it is activated. Without new keys the stored ones are kept. */
const configure_storage_backend = define_operation({
  ...STORAGE_CONFIGURE_CALL,
  rights: 'admin',
  action: 'set_storage_backend',
}).run(async ({ request, identity, backend: { secrets }, headers, tx }) => {
  const { endpoint_url, bucket } = request;
  const region = pasted_key(request.region, 'La région');
  const access_key_id = pasted_key(request.access_key_id, 'La clé d’accès');
  const secret_access_key = pasted_key(request.secret_access_key, 'La clé secrète');
  const { hostname } = new URL(endpoint_url);
  if (is_private_host(hostname) || is_reserved_address(hostname)) {
    throw refuse(
      'refus_metier',
      'Cette adresse désigne un réseau privé : l’entrepôt doit être joignable depuis Internet.',
    );
  }
  const stored = await tx.row<StoredPlace>(
    'select id, endpoint_url, bucket, region, has_secret as has_keys from storage_backends',
  );
  await check_replaced_members(headers, { ...stored }, { endpoint_url, bucket, region });
  if (!stored?.has_keys && Boolean(access_key_id) !== Boolean(secret_access_key)) {
    throw refuse('refus_metier', 'Les deux clés de l’entrepôt vont ensemble : donnez aussi l’autre.');
  }
  const has_moved = stored && (stored.endpoint_url !== endpoint_url || stored.bucket !== bucket);
  if (has_moved && (await holds_files(tx, stored.id))) {
    throw refuse(
      'refus_metier',
      'Des fichiers du cabinet sont stockés à l’adresse actuelle : ils deviendraient illisibles. Purgez ces documents d’abord.',
    );
  }
  const id = stored?.id ?? randomUUID();
  const seal = (secret: string | null) => (secret ? secrets.encrypt(secret, id) : null);
  const backend = await tx.one<{ id: string }>(
    `insert into storage_backends (id, company_id, endpoint_url, bucket, region, access_key_chiffre, secret_chiffre)
     values ($1, $2, $3, $4, $5, $6, $7)
     on conflict (company_id) do update
       set endpoint_url = excluded.endpoint_url, bucket = excluded.bucket, region = excluded.region,
         access_key_chiffre = coalesce(excluded.access_key_chiffre, storage_backends.access_key_chiffre),
         secret_chiffre = coalesce(excluded.secret_chiffre, storage_backends.secret_chiffre)
     returning ${STORE_COLUMNS}`,
    [id, identity.company_id, endpoint_url, bucket, region, seal(access_key_id), seal(secret_access_key)],
  );
  return { backend };
});

export const CONFIGURE_STORAGE_BACKEND: Operation[] = [configure_storage_backend];
