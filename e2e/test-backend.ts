import { constants, cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { afterAll, vi } from 'vitest';
import { read_letters } from '#backend/auth/mailbox.ts';
import { open_backend, type RunningBackend } from '#backend/open-backend.ts';
import { make_data_template } from './database-template.ts';

/** A database opens in half a second, but in many on a machine that is busy with other tests. */
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

export const PASSWORD = 'Motdepasse-2026';

export type TestBackend = RunningBackend & { data_folder: string };

/** A back end of its own for one test file, on a copy of the prepared database; it ends with the file. */
export async function open_test_backend(): Promise<TestBackend> {
  const data_folder = mkdtempSync(join(tmpdir(), 'zelu-test-'));
  cpSync(await make_data_template(), data_folder, { recursive: true, mode: constants.COPYFILE_FICLONE });
  const backend = await open_backend({ data_folder, port: 0, durable: false });
  afterAll(async () => {
    await backend.close();
    rmSync(data_folder, { recursive: true, force: true });
  });
  return { ...backend, data_folder };
}

/** The client library as the page uses it, without anything that outlives the test. */
export function make_client(origin: string): SupabaseClient {
  return createClient(origin, 'zelu-local', {
    auth: { persistSession: false, autoRefreshToken: false, detectSessionInUrl: false },
    realtime: { transport: class {} as never },
  });
}

/** Where a back end answers and keeps its data, in this process or another. */
type Reachable = Pick<TestBackend, 'origin' | 'data_folder'>;

/** The newest letter to an address. */
export function last_letter(backend: Reachable, email: string) {
  const letter = read_letters(backend.data_folder).find(({ to }) => to === email);
  if (!letter) throw new Error(`no letter for ${email}`);
  return letter;
}

/** Opens a firm and answers its administrator's client, signed in. */
export async function open_firm(backend: Reachable, firm_name: string, email: string): Promise<SupabaseClient> {
  const client = make_client(backend.origin);
  const signed_up = await client.auth.signUp({ email, password: PASSWORD, options: { data: { firm_name } } });
  if (signed_up.error) throw signed_up.error;
  const token = last_letter(backend, email).code ?? '';
  const confirmed = await client.auth.verifyOtp({ email, token, type: 'signup' });
  if (confirmed.error) throw confirmed.error;
  return client;
}
