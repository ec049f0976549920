import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { read_letters } from '#backend/auth/mailbox.ts';

export const PASSWORD = 'Motdepasse-2026';

/** The client library as the page uses it, without anything that outlives the test. */
export function make_client(origin: string): SupabaseClient {
  return createClient(origin, 'zelu-local', {
    auth: { persistSession: false, autoRefreshToken: false, detectSessionInUrl: false },
    realtime: { transport: class {} as never },
  });
}

/** Where a back end answers and keeps its data, in this process or another. */
type Reachable = { origin: string; data_folder: string };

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
