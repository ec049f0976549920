import { randomUUID } from 'node:crypto';
import type { StorageCheckCode } from '#contract/ai/storage-backends.ts';
import { OutgoingError } from '../http/outgoing-guard.ts';
import { refuse } from '../http/refusals.ts';
import { type S3Store, s3_fetch } from './s3.ts';

/** The timeout of each step; a user is waiting for the result. */
const STEP_MS = 20_000;

/** Writes a small object, reads it back and removes it. */
export async function try_store(store: S3Store): Promise<StorageCheckCode> {
  const key = `zelu-essai-${randomUUID()}.txt`;
  const body = Buffer.from(key);
  try {
    for (const method of ['PUT', 'GET', 'DELETE'] as const) {
      const answer = await s3_fetch(store, { method, key, timeout_ms: STEP_MS, ...(method === 'PUT' && { body }) });
      const content = await answer.text();
      if (answer.status === 401 || answer.status === 403) return 'invalid_credentials';
      if (method === 'PUT') check_settings(store, answer, content);
      if (!answer.ok || (method === 'GET' && content !== key)) return 'unreachable';
    }
    return 'ok';
  } catch (error) {
    if (error instanceof OutgoingError) return error.kind;
    throw error;
  }
}

/** Throws when the store reports a wrong region or bucket, for which there is no verdict. */
function check_settings({ bucket }: S3Store, { ok, status, headers }: Response, content: string): void {
  if (ok) return;
  if (status === 404) throw refuse('refus_metier', `L’entrepôt répond, mais le bucket « ${bucket} » n’y existe pas.`);
  const region = /<Region>([\w-]{1,40})<\/Region>/.exec(content)?.[1] ?? headers.get('x-amz-bucket-region');
  if ((status === 400 || status === 301) && region && /^[\w-]{1,40}$/.test(region)) {
    throw refuse('refus_metier', `L’entrepôt répond, mais ce bucket se trouve dans la région « ${region} ».`);
  }
}

export const STORE_FAILURES: Record<Exclude<StorageCheckCode, 'ok'>, string> = {
  not_configured: 'Ajoutez les clés de l’entrepôt avant de l’activer.',
  invalid_credentials: 'L’entrepôt refuse ces clés : vérifiez-les.',
  unreachable: 'L’entrepôt ne répond pas : vérifiez son adresse, ou réessayez plus tard.',
  blocked: 'Cette adresse désigne un réseau privé : l’entrepôt doit être joignable depuis Internet.',
};

/** For a store that receives the firm's files: each import would fail there, and trying it again couldn't help. */
export async function require_working_store(store: S3Store | null): Promise<void> {
  const check = store ? await try_store(store) : 'not_configured';
  if (check !== 'ok') throw refuse('refus_metier', STORE_FAILURES[check]);
}
