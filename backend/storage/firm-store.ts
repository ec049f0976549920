import type { Secrets } from '../database/secrets.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import type { S3Store } from './s3.ts';

/** The columns of the firm's store that may be returned; never its keys. */
export const STORE_COLUMNS = `id, kind, endpoint_url, bucket, region, force_path_style, has_secret, is_active,
  activated_at, updated_at`;

/** How a file's row names the store that holds it. */
export const store_name = (id: string) => `tenant_s3:${id}`;

/** `is_active`: new files go there. */
export type FirmStore = S3Store & { is_active: boolean };

type StoredStore = Omit<FirmStore, 'access_key_id' | 'secret_access_key'> & {
  id: string;
  access_key_chiffre: string | null;
  secret_chiffre: string | null;
};

/** Returns null without a store, or without its keys. */
export async function read_firm_store(tx: FirmTransaction, secrets: Secrets): Promise<FirmStore | null> {
  const stored = await tx.row<StoredStore>(
    'select id, endpoint_url, bucket, region, is_active, access_key_chiffre, secret_chiffre from storage_backends',
  );
  if (!stored?.access_key_chiffre || !stored.secret_chiffre) return null;
  const { id, access_key_chiffre, secret_chiffre, ...store } = stored;
  return {
    ...store,
    access_key_id: secrets.decrypt(access_key_chiffre, id),
    secret_access_key: secrets.decrypt(secret_chiffre, id),
  };
}

/** Whether files are in the store: losing its address or its keys would then lose them. */
export async function holds_files(tx: FirmTransaction, id: string): Promise<boolean> {
  return (await tx.row('select from fichiers where backend_id = $1 limit 1', [store_name(id)])) !== undefined;
}
